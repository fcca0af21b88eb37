import { h, type Component } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { ControlComponent } from '../control'
import type { FormItem } from '../item/item'
import { lazily } from './lazily'

interface View<Props> {
  new (...given: never[]): { $props: Props }
}

/** What a view gets of an item, or of one of several buttons in it. Without anything it isn't drawn. */
type Given<Props> = (item: FormItem, config: ControlDescriptor) => NoInfer<Props> | undefined

/** Draws a control by a component that knows no item. */
export function placed<Props>(view: View<Props>, given: Given<Props>): ControlComponent {
  const Placed = ({ item, entry }: { item: FormItem; entry?: ControlDescriptor }) => {
    const props = given(item, entry ?? item.config)
    return props && h(view as Component, props)
  }
  Placed.props = ['item', 'entry']
  return Placed as never
}

/** The same with one that few forms have; see `lateView`. */
export const lazilyPlaced = <Props>(
  load: () => Promise<{ default: View<Props> }>,
  given: Given<Props>,
): ControlComponent => lazily(async () => ({ default: placed((await load()).default, given) }))
