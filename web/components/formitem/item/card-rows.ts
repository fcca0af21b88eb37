import { computed, toRaw, type ComputedRef } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { Row } from '@/components/host'
import type { FormItem } from './item'

/** What the controls in a row know their card by, and find it in the host's `bindcards`. */
export const cardName = ({ name, key }: ControlDescriptor): string => name || (key ?? '')

type Copies = WeakMap<Row, WeakMap<ControlDescriptor, ComputedRef<ControlDescriptor>>>

/**
 * The descriptors that an item's children are drawn from. Inside cards a script may change them for each row: every row
 * keeps its copies, and one is made anew when something changes that the script has read.
 */
export function childDescriptors(
  item: FormItem,
): (child: ControlDescriptor, card?: string, row?: Row) => ControlDescriptor {
  let copies: Copies | undefined
  return (child, card, row = item.formdata ?? item.form.data) => {
    if (!card && !item.parentrow) return child
    copies ??= new WeakMap()
    const ofRow = copies.get(toRaw(row)) ?? new WeakMap<ControlDescriptor, ComputedRef<ControlDescriptor>>()
    copies.set(toRaw(row), ofRow)
    const bound = ofRow.get(toRaw(child)) ?? computed(() => item.cardDataBind(child, card, row))
    ofRow.set(toRaw(child), bound)
    return bound.value
  }
}
