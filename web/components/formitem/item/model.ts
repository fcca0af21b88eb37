import type { BodyItem, HeadItem, RowSource } from '@/components/host'
import { bodyOf } from '@/components/host/bodies'
import type { FormItem } from './item'

/** Inside a card: where its rows come from. */
export function rowSource({ form, parentrow }: FormItem): RowSource | undefined {
  const card = parentrow && form.bindcards[parentrow]
  return card ? form.bodyitems[bodyOf(form, card) ?? ''] : undefined
}

/** It edits a field of the data model that the user may not change now. */
export function isLockedField(item: FormItem): boolean {
  return Boolean(modelItem(item)) && !item.isOpen
}

/** What the data model says of the field that an item edits. */
export function modelItem(item: FormItem): HeadItem | BodyItem | undefined {
  const { form, parentrow, config } = item
  if (config.isfilter) return undefined
  return (parentrow ? rowSource(item)?.items : form.headitems)?.[config.field ?? '']
}
