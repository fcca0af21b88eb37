import { computed } from 'vue'
import { lacksField } from '@common/condition/comparisons'
import { isOn } from '@common/design'
import { shownAs } from '@common/fields/value-kinds'
import { toast } from '@/lib/messages'
import { tellMistyped } from '@/lib/typing'
import { contains, containsPlain, equalsPlain } from './comparisons'
import {
  advancedText,
  commonEntries,
  commonText,
  freshRow,
  unreadEntry,
  type ConditionFields,
  type ConditionRow,
} from './condition'
import { keep, readKept } from './kept'
import type { FilterFeature } from './list-filter'

/** The conditions of the advanced dialog, and what they make of the list. */
export interface Conditions {
  filteritems: ConditionRow[]
  /** Made of the rows when they were applied; every later search sends it again, unlike a solution's fields. */
  filterstr1: string
  /** What of it the list was loaded with: a script may stop a search when the rows have been applied. */
  appliedRows: string
  /** The same of a solution's fields, which go with no later search. */
  appliedFields: string
  dialogVisible: boolean
  /** Whether the list is filtered by what stands in the dialog. */
  readonly isApplied: boolean
  /** Whether conditions of the dialog narrow the list. */
  readonly isNarrowed: boolean
  /** How many conditions stand on each tab of the dialog. All of them are applied, whichever tab is shown. */
  readonly conditionCounts: { rows: number; fields: number }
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

export const conditions: FilterFeature<Conditions> = (filter) => {
  const fromFirstPage = (where: string) => ({ where, start: 1, bsearch: 1 })
  const rowsText = () => advancedText(filter.filteritems, filter.conditionFields())
  const fieldsText = () => commonText(filter.myfilterfields, filter.conditionFields())

  /** How values for a field are entered. */
  function inputFor(field: string): Partial<ConditionRow> {
    const column = filter.gridcols.find((candidate) => candidate.field === field)
    if (!column) return {}
    const { dbtype, hasTimes, f_reftype: reftype, f_retfield: retfield, f_enumstr } = column
    const isListed = dbtype === 'refer' || dbtype === 'enum' || hasTimes
    return {
      dbtype: isListed ? dbtype : shownAs(column),
      ...{ reftype, retfield, f_enumstr },
    }
  }

  return {
    filteritems: [freshRow(contains)],
    filterstr1: '',
    appliedRows: '',
    appliedFields: '',
    dialogVisible: false,
    isApplied: computed(() => {
      const [rows, fields] = filter.isInForce ? [filter.appliedRows, filter.appliedFields] : ['', '']
      return rowsText() === rows && fieldsText() === fields
    }),
    isNarrowed: computed(
      () => filter.isInForce && Boolean(filter.appliedRows.trim() || filter.appliedFields.trim()),
    ),
    conditionCounts: computed(() => {
      const fields = filter.conditionFields()
      const asks = (row: ConditionRow) => advancedText([{ ...row, left: '', right: '' }], fields)
      return {
        rows: filter.filteritems.filter(asks).length,
        fields: filter.myfilterfields.filter((item) => commonText([item], fields)).length,
      }
    }),

    addFilterItem() {
      filter.filteritems.push(freshRow(containsPlain))
    },
    delFilterItem(index) {
      if (filter.filteritems.length > 1) filter.filteritems.splice(index, 1)
    },

    setDBType(field, row) {
      Object.assign(row, { value: '', picked: undefined, ...inputFor(field) })
    },

    conditionFields: () => ({
      offered: new Map(filter.gridcols.map((column) => [column.field, column])),
      own: new Set(filter.listfields),
      dataSets: filter.form.remotedata,
    }),

    restoreRows() {
      if (isOn(filter.config.nocache)) return
      const kept = readKept(filter, 'rows')
      // One on a column that is gone would keep all others from being applied, also those of a solution.
      const isKnown = ({ field }: Partial<ConditionRow>) =>
        !field || filter.gridcols.some((column) => column.field === field)
      const rows = Array.isArray(kept) ? (kept as Partial<ConditionRow>[]).filter(isKnown) : []
      if (rows.length)
        filter.filteritems = rows.map((row) => ({ ...freshRow(''), ...row, ...inputFor(row.field ?? '') }))
    },

    applyConditions() {
      const { filteritems, myfilterfields: items, curmysolution } = filter
      const advanced = rowsText()
      if (advanced === undefined) return toast.note('左右括号不匹配')
      if (filteritems.some(lacksField)) return toast.warning('请选择条件的字段')
      const entries = [...filteritems, ...commonEntries(items)]
      const unread = unreadEntry(entries, filter.conditionFields())
      if (unread) return tellMistyped(unread.typed, unread.fault)
      keep(filter, 'rows', filteritems)
      filter.filterstr1 = advanced
      // While a solution is on its way, the values used last stay as they are.
      if (curmysolution) keep(filter, 'fields', { id: curmysolution.id, items })
      const common = fieldsText()
      const options = fromFirstPage([advanced, filter.filterstr, common].join(' '))
      if (filter.isStopped(options)) return
      filter.load(options, undefined, common)
      filter.dialogVisible = false
    },

    dropRows() {
      filter.filteritems = [freshRow(equalsPlain)]
      filter.filterstr1 = ''
    },
    dropValues() {
      for (const field of filter.myfilterfields) Object.assign(field, { value: '', value1: '' })
      filter.load(fromFirstPage(filter.filterstr))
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
