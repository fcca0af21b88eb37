import type { BodyItem, HeadItem, RowSource } from '@/components/host'
import { bodyOf } from '@/components/host/bodies'
import { isRequiredInLine } from '@/components/host/record/line-rules'
import type { FormItem } from './item'

/** Inside a card: the name by which the host knows its rows. */
function rowsName({ form, parentrow }: FormItem): string {
  const card = parentrow && form.bindcards[parentrow]
  return (card && bodyOf(form, card)) || ''
}

/** Inside a card: where its rows come from. */
export const rowSource = (item: FormItem): RowSource | undefined => item.form.bodyitems[rowsName(item)]

/** Inside a card with lines of the record that is being edited: whether this one needs a value. */
export function isRequiredInRow(item: FormItem): boolean {
  const { form, config, formdata } = item
  if (!formdata || form.vostate === 'browse' || rowSource(item)?.type !== 'datamodel') return false
  return isRequiredInLine(form, config, rowsName(item), formdata)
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
