/*
 * Lets a filter value come from a reference form instead of being typed. A click notes the field
 * and which of its two values is meant, then opens the dialog with a callback; the callback gets
 * just the row, so the target must be noted before the dialog opens.
 */
import type { Row } from '@/components/host'
import type { FilterFeature } from './list-filter'

/** A field whose value can be picked from a reference list. */
interface ReferField {
  field: string
  reftype?: string | undefined
  retfield?: string | undefined
  value: unknown
  picked?: unknown
  value1?: unknown
}

type Bound = 'value' | 'value1'

export interface References {
  /** The field that is being picked for, and which of its values. */
  currefitem: { item: ReferField; bound: Bound } | undefined
  inputbtnClick(item: ReferField, bound?: Bound): void
  refconfirm(row?: Row): void
}

export const references: FilterFeature<References> = (filter) => ({
  currefitem: undefined,

  inputbtnClick(item, bound = 'value') {
    const { reftype, retfield, field } = item
    if (!reftype) return
    filter.currefitem = { item, bound }
    filter.form.showDialog({
      id: `form_filter_${reftype}`,
      name: `form_refer_${reftype}`,
      width: '60%',
      height: '500px',
      fullscreen: false,
      reload: true,
      formpara: {
        bhead: true,
        refervue: filter,
        refconfig: item,
        reffield: retfield,
        retfield: field,
        currentfield: filter.config.field,
        filter: { [reftype.toLowerCase()]: { lock: '' } },
        userpara: { optype: 'custom', obj: (row?: Row) => filter.refconfirm(row) },
      },
    })
  },

  refconfirm(row) {
    if (!row || !filter.currefitem) return
    const { item, bound } = filter.currefitem
    item[bound] = row[item.retfield ?? '']
    // Picking for `value1` leaves `picked` as it was, because it mirrors the first value alone.
    if (bound === 'value') item.picked = item.value
  },
})
