import { isOn } from '@common/design'
import { toast } from '@/lib/messages'
import { store } from '@/lib/store'
import { contains, containsPlain, equalsPlain } from './comparisons'
import { advancedText, commonText, freshRow, type ConditionFields, type ConditionRow } from './condition'
import { readKept } from './kept'
import type { FilterFeature } from './list-filter'

/** The conditions of the advanced dialog, and what they make of the list. */
export interface Conditions {
  filteritems: ConditionRow[]
  /** Made of the rows when they were applied; every later search sends it again, unlike a solution's fields. */
  filterstr1: string
  dialogVisible: boolean
  addFilterItem(): void
  delFilterItem(index: number): void
  setDBType(field: string, row: ConditionRow): void
  /** The fields that a condition may name. */
  conditionFields(): ConditionFields
  /** The conditions that were applied last stand in the dialog again; they count when they are applied. */
  restoreRows(): void
  applyConditions(): void
  dropRows(): void
  /** Empties the fields of the solution and loads the list by what is left. */
  dropValues(): void
  doAdvanceFilter(): void
  clearFilter(): void
}

export const conditions: FilterFeature<Conditions> = (filter, variant) => {
  const gridName = () => filter.gridinfo?.name ?? ''
  const load = (where: string) => ({ where, start: 1, bsearch: 1 })
  const trimmed = (row: ConditionRow) =>
    typeof row.value === 'string' ? { ...row, value: row.value.trim() } : row

  return {
    filteritems: [freshRow(contains)],
    filterstr1: '',
    dialogVisible: false,

    addFilterItem() {
      filter.filteritems.push(freshRow(containsPlain))
    },
    delFilterItem(index) {
      if (filter.filteritems.length > 1) filter.filteritems.splice(index, 1)
    },

    setDBType(field, row) {
      const column = filter.gridcols.find((candidate) => candidate.field === field)
      row.value = ''
      if (!column) return
      const { dbtype, viewtype, f_reftype, f_retfield, f_enumstr } = column
      const isListed = dbtype === 'refer' || dbtype === 'enum'
      row.dbtype = isListed ? dbtype : variant.kindOf(String(viewtype ?? ''))
      Object.assign(row, { reftype: f_reftype, retfield: f_retfield, f_enumstr })
    },

    conditionFields: () => ({
      offered: new Set(filter.gridcols.map(({ field }) => field)),
      own: new Set(filter.listfields),
    }),

    restoreRows() {
      if (isOn(filter.config.nocache)) return
      const kept = readKept('advfilter_' + gridName())
      if (Array.isArray(kept) && kept.length) {
        filter.filteritems = (kept as Partial<ConditionRow>[]).map((row) => ({ ...freshRow(''), ...row }))
      }
    },

    applyConditions() {
      const { filteritems, myfilterfields: items, curmysolution } = filter
      const fields = filter.conditionFields()
      const advanced = advancedText(variant.trimsValues ? filteritems.map(trimmed) : filteritems, fields)
      if (advanced === undefined) return toast.note('左右括号不匹配')
      store.set('advfilter_' + gridName(), filteritems)
      filter.filterstr1 = advanced
      // While a solution is on its way, the values used last stay as they are.
      if (curmysolution) store.set('myadvfilter_' + gridName(), { id: curmysolution.id, items })
      const options = load([advanced, filter.filterstr, commonText(items, fields)].join(' '))
      if (filter.isStopped(options)) return
      filter.form.loadListData(gridName(), options)
      filter.dialogVisible = false
    },

    dropRows() {
      filter.filteritems = [freshRow(equalsPlain)]
      filter.filterstr1 = ''
    },
    dropValues() {
      for (const field of filter.myfilterfields) Object.assign(field, { value: '', value1: '' })
      filter.form.loadListData(gridName(), load(filter.filterstr))
      filter.dialogVisible = false
    },

    doAdvanceFilter() {
      filter.applyConditions()
    },
    clearFilter() {
      filter.dropRows()
      filter.dropValues()
    },
  }
}
