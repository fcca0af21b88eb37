import { computed, reactive, ref, toRaw } from 'vue'
import { isOn, type GridColumn } from '../../../../common/design'
import { asMarkup } from '../../../kit/escape'
import { uuid } from '../../../lib/format/keys'
import { msg } from '../../../lib/messages'
import type { BodyRow, Row } from '../../host/host'
import {
  bodyRows,
  measureValue,
  pivotColumns,
  pivotPlan,
  turnRows,
  type PivotPlan,
  type PivotValues,
} from '../core/pivot'
import { textOf } from '../../../lib/format/text'
import { isEmpty } from '../core/settings'
import type { GridFeature } from '../grid'

export interface Pivot {
  /** The values of one column stand beside each other, as columns. On phones the rows stay as they are. */
  readonly isTurned: boolean
  /** Its design doesn't say what to turn. */
  readonly isPivotUnset: boolean
  /** The columns that are shown: the design's, or those of turned rows. */
  readonly shownCols: GridColumn[]
  /** The turned rows. What the user writes into them reaches the body when the record is saved. */
  pivotData: BodyRow[]
  readonly pivotOrginData: Row[]
  row2col(rows: Row[], pivotField: string, measures: string[]): BodyRow[] | undefined
  col2row(body: string, keyField: string): BodyRow[]
  getSum(rows: Row[], field: string): unknown
  /** Takes over into the body what the user has changed in the turned rows, before they are made anew. */
  turnBack(): void
  /** Body rows for an import to write into. */
  bodyForImport(count: number, isReplacing: boolean): Row[]
  /** Shows what was written into the body since. */
  turnAnew(): void
}

export const pivot: GridFeature<Pivot> = (grid) => {
  const measures = () =>
    textOf(grid.config.pivotcol1)
      .split(',')
      .map((field) => field.trim())
      .filter(Boolean)

  /** The same plan while nothing changes that the rows depend on: a new one would take the user's edits away. */
  const plan = computed<PivotPlan | undefined>((old) => {
    if (!grid.isTurned) return undefined
    const next = pivotPlan(grid.config.cols, textOf(grid.config.pivotcol), measures())
    return JSON.stringify(next) === JSON.stringify(old) ? old : next
  })

  const turns = ref(0)
  const turned = computed(() => {
    void turns.value
    if (!plan.value) return undefined
    const rows = grid.boundRows as Row[]
    return turnRows(grid.deffilterflag ? grid.userrowfilter([...rows]) : rows, plan.value)
  })

  /** The columns stay when the last row has gone. */
  const values = computed<PivotValues>((old) => {
    const next: PivotValues = turned.value?.values ?? new Map<string, unknown>()
    const isSame = next.size === old?.size && [...next.keys()].every((value) => old.has(value))
    return old && (isSame || !next.size) ? old : next
  })

  /** Body rows that left their list before the save, by that list: a record that is loaded has a new one. */
  const removed = new WeakMap<Row[], Row[]>()

  function bodyNow(keyField = '') {
    if (!plan.value || !turned.value) return undefined
    const { rows, origin } = turned.value
    return bodyRows(rows, { origin, values: values.value }, plan.value, keyField)
  }

  function remove(list: Row[], gone: readonly Row[]): void {
    const rows = new Set(gone)
    removed.set(toRaw(list), [...(removed.get(toRaw(list)) ?? []), ...gone])
    list.splice(0, list.length, ...toRaw(list).filter((row) => !rows.has(toRaw(row))))
  }

  function tellFaults(): void {
    if (grid.isPivotUnset) return msg('交叉列信息未设置', 4)
    for (const field of measures()) {
      if (grid.config.cols.some((column) => column.field === field)) continue
      const text = `交叉列${field}不存在`
      console.error(text)
      msg(asMarkup(text), 4)
    }
  }

  const isTurned = () => isOn(grid.config.bpivot) && !grid.phone
  const isPivotUnset = () => isTurned() && !(grid.config.pivotcol && grid.config.pivotcol1)
  queueMicrotask(() => {
    if (grid.isTurned && !grid.props.bdev) tellFaults()
  })

  return {
    isTurned: computed(isTurned),
    isPivotUnset: computed(isPivotUnset),
    shownCols: computed(() => {
      const { cols } = grid.config
      return plan.value && values.value.size
        ? pivotColumns(cols, plan.value, [...values.value.keys()]).map((column) => reactive(column))
        : cols
    }),
    pivotData: computed(() => reactive(turned.value?.rows ?? [])),
    pivotOrginData: computed(() => reactive([...(turned.value?.origin ?? [])])),
    row2col(rows, pivotField, measured) {
      const asked = pivotPlan(grid.config.cols, pivotField, measured)
      if (asked) return turnRows(rows, asked).rows
      msg('交叉列名不存在', 4)
      return undefined
    },
    col2row(body, keyField) {
      const now = bodyNow(keyField)
      if (!now) {
        msg('交叉列名不存在', 4)
        return []
      }
      const gone = [...(removed.get(toRaw(grid.props.innerdata ?? [])) ?? []), ...now.gone]
      if (grid.parent) grid.parent.bodydeldata[body] = gone.filter((row) => !isEmpty(row[keyField]))
      return now.rows
    },
    turnBack() {
      const list = grid.props.innerdata
      const now = bodyNow()
      if (!list || !now || (grid.isdbmodel && grid.parent?.formlock)) return
      for (const made of now.rows) {
        const source = now.sources.get(made)
        const row = { ...made, sys_zolvaguid: source?.sys_zolvaguid ?? uuid() }
        if (source) Object.assign(source, row)
        else list.push(row)
      }
      remove(list, now.gone)
    },
    bodyForImport(count, isReplacing) {
      const list = grid.props.innerdata ?? []
      if (isReplacing) remove(list, toRaw(list).map(toRaw))
      else grid.turnBack()
      while (list.length < count && grid.canChangeRows())
        list.push({ sys_zolvaguid: uuid(), sys_zolvaflag: '1' })
      return list.slice(0, count)
    },
    turnAnew: () => void turns.value++,
    getSum: (rows, field) => measureValue(rows, field, grid.colobj[field]?.edittype !== 'number'),
  }
}
