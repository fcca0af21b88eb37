import { computed, reactive, ref, toRaw } from 'vue'
import { columnsByField, type GridColumn } from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { showsNumbers } from '@common/fields/value-kinds'
import { fieldOf } from '@common/fields/field'
import { say } from '@common/sentence'
import { uuid } from '@/lib/format/keys'
import { bMobile } from '@/lib/environment'
import { toast } from '@/lib/messages'
import { tellFailure } from '@/lib/tell-failure'
import { keepsRows, keyFieldOf, removeRows } from '@/components/host/bodies'
import type { BodyRow, Row } from '@/components/host/host'
import { referPairs } from '@/components/host/refer'
import {
  buildPivot,
  editedLines,
  editsSoFar,
  hasPivotColumns,
  pivotColumns,
  pivotEdits,
  pivotPlan,
  type PivotEdits,
  type PivotPlan,
  type PivotReference,
  type PivotResult,
  type PivotValues,
} from '../core/pivot'
import { followed, rawRows } from '../core/raw-rows'
import { lacksPivot } from '../core/unset'
import { textOf } from '@/lib/format/text'
import type { GridFeature } from '../grid'
import { isRecordLocked } from './permissions'
import { referSettings } from './references'

export interface Pivot {
  /** The values of one column stand beside each other, as columns. On phones the rows stay as they are. */
  readonly isPivoted: boolean
  /** Its design doesn't say what to pivot by. */
  readonly isPivotUnset: boolean
  /** How the rows are pivoted, and what came of it; nothing in other grids. */
  readonly pivotPlan: PivotPlan | undefined
  readonly pivotResult: PivotResult | undefined
  /** The pivoted rows. What the user writes into them reaches the body when the record is saved. */
  pivotData: BodyRow[]
  /** The rows that go on to the filters: the pivoted ones, or those of the host. */
  readonly pivotedRows: readonly Row[]
  /** The columns of these rows, shown or hidden: the design's and the user's own, or those that the pivot has made. */
  readonly allColumns: GridColumn[]
  col2row(body: string, keyField: string): BodyRow[]
  linesNow(): readonly Row[]
  /**
   * Takes over into the body what the user has changed in the pivoted rows, before they are made anew. When it can't,
   * the user is told, and they must stay.
   */
  commitPivot(): boolean
  /** Body rows for an import to write into. */
  bodyForImport(count: number, isReplacing: boolean): Row[]
  /** Shows what was written into the body since. */
  refreshPivot(): void
  /** A row as it is now: pivoted ones are made anew when another grid of the same lines gives up its entries. */
  rowNow(row: Row): Row
}

interface CurrentPivot extends PivotResult {
  /** What the rows were made of. */
  causes: unknown[]
  /** The list of the body, a new one with every record. */
  body: unknown
}

export const pivot: GridFeature<Pivot> = (grid) => {
  const measures = () =>
    textOf(grid.config.pivotcol1)
      .split(',')
      .map((field) => field.trim())
      .filter(Boolean)

  /** As the data model has them, or the columns. */
  function references(): PivotReference[] {
    const items = Object.values(grid.rowSource?.items ?? {})
    const columns = grid.config.cols.filter((column) => fieldOf(column).holds === 'reference')
    return [
      ...items,
      ...columns.map((column) => ({ ...referSettings(column), field: column.field ?? '' })),
    ].map(({ field, retfield }) => ({ field, fills: referPairs('', retfield).map(({ target }) => target) }))
  }

  /** The same plan while nothing changes that the rows depend on: a new one would take the user's edits away. */
  const plan = computed<PivotPlan | undefined>((old) => {
    if (!grid.isPivoted) return undefined
    const next = pivotPlan(grid.config.cols, textOf(grid.config.pivotcol), measures(), references())
    return JSON.stringify(next) === JSON.stringify(old) ? old : next
  })

  const refreshes = ref(0)
  const pivoted = computed<CurrentPivot | undefined>((old) => {
    if (!plan.value) return undefined
    const { boundRows, scriptFilterKey } = grid
    const causes = [refreshes.value, plan.value, boundRows, scriptFilterKey]
    // Whatever else a script's filter reads must not take the user's edits away.
    if (old?.causes.every((cause, place) => cause === causes[place])) return old
    const lines = scriptFilterKey ? rawRows(grid.userrowfilter([...boundRows])) : boundRows
    const made = buildPivot(lines, plan.value)
    const body = toRaw(bodyList())
    // The columns stay when the last row of a record has gone.
    const values = !made.values.size && old?.body === body ? old.values : made.values
    return { ...made, values, causes, body }
  })

  /** The same while the columns stay as they are. */
  const values = computed<PivotValues>((old) => {
    const next: PivotValues = pivoted.value?.values ?? new Map<string, unknown>()
    const isSame = next.size === old?.size && [...next.keys()].every((value) => old.has(value))
    return isSame ? old : next
  })

  /** What the heads say for the values: what their cells would show, but never the same for two of them. */
  function headNames({ pivot }: PivotPlan): Map<string, string> {
    const column = columnsByField(grid.config.cols)[pivot.field]
    // Most numbers are years, which need no commas.
    const isNamed = column && holdsData(column) && !showsNumbers(column)
    const nameOf = (stored: unknown) => (isNamed ? textOf(grid.columnText(column, stored)) : '')
    const names = new Map(Array.from(values.value, ([value, stored]) => [value, nameOf(stored) || value]))
    const all = [...names.values()]
    for (const [value, name] of names) {
      if (all.indexOf(name) !== all.lastIndexOf(name)) names.set(value, value)
    }
    if (names.has('')) names.set('', '未填写')
    return names
  }

  const bodyList = () => (grid.props.pagetype === 'inner' ? grid.props.innerdata : grid.props.griddata) ?? []

  function editsOf(keyField: string): PivotEdits | undefined {
    if (!plan.value || !pivoted.value) return undefined
    return pivotEdits(pivoted.value, plan.value, keyField)
  }

  function writeBack(): void {
    grid.commitCell()
    if (grid.isRecordBody && isRecordLocked(grid)) return
    const edits = editsOf(keyFieldOf(grid.rowSource?.items ?? {}))
    if (!edits) return
    const list = bodyList()
    for (const [line, values] of edits.written) Object.assign(reactive(line), values)
    removeRows(list, edits.gone)
    for (const line of edits.added) list.push(line)
    // What was written is no edit any more. Lines that come or go have the rows made anew by themselves.
    if (edits.written.size) refreshes.value++
  }

  function tellFaults(): void {
    const lack = lacksPivot(grid.config)
    if (lack) return toast.warning(lack)
    for (const field of measures()) {
      if (grid.config.cols.some((column) => column.field === field)) continue
      const text = say`交叉列${field}不存在`
      console.error(String(text))
      toast.warning(text)
    }
  }

  /** What the user has entered in rows of its own stays there when a tablet is turned. */
  const startsOnPhone = bMobile()
  const isPivoted = () => keepsRows(grid.parent ?? { ismobile: startsOnPhone }, grid.config)
  const isPivotUnset = () => isPivoted() && lacksPivot(grid.config) !== undefined
  queueMicrotask(() => {
    if (grid.isPivoted && !grid.props.bdev) tellFaults()
  })

  return {
    isPivoted: computed(isPivoted),
    isPivotUnset: computed(isPivotUnset),
    pivotPlan: plan,
    pivotResult: pivoted,
    pivotData: computed(() => reactive(pivoted.value?.rows ?? [])),
    pivotedRows: computed(() => {
      // Edited rows may have to find other places.
      void grid.rowsVersion
      return grid.isPivoted ? followed(grid.pivotData) : grid.boundRows
    }),
    allColumns: computed(() => {
      const { cols } = grid.config
      return plan.value && hasPivotColumns(values.value)
        ? pivotColumns(cols, plan.value, headNames(plan.value)).map((column) => reactive(column))
        : cols
    }),
    col2row(_body, keyField) {
      const edits = editsOf(keyField)
      if (!edits) toast.warning('交叉列名不存在')
      return edits ? editedLines(grid.boundRows, edits) : [...grid.boundRows]
    },
    linesNow: () =>
      plan.value && pivoted.value
        ? editedLines(grid.boundRows, editsSoFar(pivoted.value, plan.value))
        : grid.boundRows,
    commitPivot() {
      try {
        writeBack()
        return true
      } catch (error) {
        tellFailure(error)
        return false
      }
    },
    bodyForImport(count, isReplacing) {
      const list = bodyList()
      if (isReplacing && grid.canChangeRows()) list.length = 0
      else writeBack()
      while (list.length < count && grid.canChangeRows())
        list.push({ sys_zolvaguid: uuid(), sys_zolvaflag: '' })
      return list.slice(0, count)
    },
    refreshPivot: () => void refreshes.value++,
    rowNow(row) {
      const { rows = [] } = pivoted.value ?? {}
      if (!rows.length || rows.includes(toRaw(row))) return row
      return rows.find(({ sys_keyvalue: key }) => key && key === row.sys_keyvalue) ?? row
    },
  }
}
