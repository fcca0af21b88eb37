import { h, type Component } from 'vue'
import type { CanvasSlots } from '@/components/designer/core/control-design'
import type { ControlComponent } from '../control'
import type { FormItem } from '../item/item'

interface View<Item> {
  new (...given: never[]): { $props: { item: Item } }
}

/** Draws a control as forms do, with an item that has some other members, such as a sample value. */
export function sampled<Item extends FormItem>(
  view: View<Item>,
  members: (item: Item) => object,
): ControlComponent {
  const Sampled = {
    props: ['item'],
    setup({ item }: { item: Item }) {
      const sample = Object.create(item, Object.getOwnPropertyDescriptors(members(item))) as Item
      return () => h(view as Component, { item: sample })
    },
  }
  return Sampled as never
}

type List = Parameters<CanvasSlots['items']>[0]

/** Draws nothing of a container but the list that controls are dropped into. */
export function listAlone(more: (item: FormItem) => List = () => ({})): ControlComponent {
  const ListAlone = ({ item }: { item: FormItem }, { slots }: { slots: Partial<CanvasSlots> }) =>
    slots.items?.({ list: item.config.cols, create: () => (item.config.cols = []), ...more(item) })
  ListAlone.props = ['item']
  return ListAlone as never
}
