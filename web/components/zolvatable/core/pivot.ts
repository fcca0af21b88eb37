import { isBlank } from '@common/blank'
import { columnsByField, type GridColumn } from '@common/design'
import { shownAs } from '@common/fields/value-kinds'
import { sumUp } from '@common/sum'
import { md5 } from '@/lib/format/digest'
import { uuid } from '@/lib/format/keys'
import { isLine } from '@/lib/lines'
import type { BodyRow, Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { amountOf } from './amount'
import { isNumberColumn } from './cell-form'
import { dateTextOf } from './dates'
import { datePattern } from './settings'

/** How rows are pivoted: the values of one column become columns, under which the measures stand. */
export interface PivotPlan {
  pivot: {
    field: string
    /** Dates that read the same by it are one value. Empty where values are taken as they are. */
    pattern: string
  }
  /** The measures in the order of their columns; the numbers among them are added up. */
  measures: { field: string; isText: boolean }[]
  /** The fields that tell the pivoted rows apart. */
  identity: string[]
  /** What references to these fill beside them: new lines of a row take it along. */
  filled: string[]
}

/** A field that is looked up in a list, and the fields that it fills. */
export interface PivotReference {
  field: string
  fills: string[]
}

/**
 * The texts that became columns, as they first came, each with what the rows hold for it. "" is among them when lines
 * hold measures and no value.
 */
export type PivotValues = ReadonlyMap<string, unknown>

/** Whether columns stand for values. Until a line has one, pivoted rows keep the body's own columns and their fields. */
export const hasPivotColumns = (values: PivotValues) => values.size > Number(values.has(''))

export interface PivotResult {
  rows: BodyRow[]
  values: PivotValues
  origin: readonly Row[]
  /** What each row was made of, by its `sys_zolvaguid`. */
  sources: ReadonlyMap<string, PivotSource>
}

interface PivotSource {
  /** The pivoted row before anybody wrote into it. */
  made: Row
  lines: Row[]
  /** The lines by the text of their value. */
  cells: Map<string, Row[]>
}

export function pivotPlan(
  columns: readonly GridColumn[],
  pivotField: string,
  measured: readonly string[],
  references: readonly PivotReference[] = [],
): PivotPlan | undefined {
  const byField = columnsByField(columns)
  const pivot = byField[pivotField]
  if (!pivot) return undefined
  // A user's layout must not decide which records are one.
  const identity = columns.flatMap(({ field, useradded }) =>
    field && !useradded && field !== pivotField && !measured.includes(field) ? field : [],
  )
  const known = new Set([...identity, ...measured, pivotField])
  return {
    pivot: {
      field: pivotField,
      // Scripts know the columns of moments by the stored value.
      pattern: ['date', 'time'].includes(shownAs(pivot)) ? datePattern(pivot) : '',
    },
    measures: measured.flatMap((field) => {
      const column = byField[field]
      return column ? [{ field, isText: !isNumberColumn(column) }] : []
    }),
    identity,
    filled: references
      .filter(({ field }) => identity.includes(field))
      .flatMap(({ fills }) => fills.filter((field) => !known.has(field))),
  }
}

const cellKey = (value: string, measure: string) => `${value}$${measure}`

const hasValue = (row: Row) => Object.values(row).some((value) => !isBlank(value))

/** The measures of a line, or those that a pivoted row holds for a value. */
const measuresOf = (row: Row, { measures }: PivotPlan, value?: string): Row =>
  Object.fromEntries(
    measures.map(({ field }) => [field, row[value === undefined ? field : cellKey(value, field)]]),
  )

function pivotText({ pattern }: PivotPlan['pivot'], value: unknown): string {
  if (isBlank(value)) return ''
  return (pattern && dateTextOf(value, pattern)) || textOf(value)
}

const identityText = (row: Row, fields: readonly string[]) =>
  JSON.stringify(fields.map((field) => textOf(row[field]).trim()))

/** What a cell shows of its rows: numbers are added up, of anything else the first one stands. */
export function measureValue(rows: readonly Row[], field: string, isText: boolean): unknown {
  if (isText) return rows.length ? rows[0]?.[field] : ''
  return sumUp(rows.map((row) => amountOf(row[field]) || 0))
}

/** Makes pivoted rows of body rows. Each body row learns to which one it belongs. */
export function buildPivot(origin: readonly Row[], plan: PivotPlan): PivotResult {
  const { pivot, measures, identity, filled } = plan
  const values = new Map<string, unknown>()
  const groups = new Map<string, { row: BodyRow; lines: Row[]; cells: Map<string, Row[]> }>()
  for (const row of origin) {
    const text = identityText(row, identity)
    let group = groups.get(text)
    if (!group) {
      const known = identity.filter((field) => row[field] !== undefined && row[field] !== null)
      const own = Object.fromEntries(known.map((field) => [field, row[field]]))
      const made = { ...own, sys_keyvalue: md5(text), sys_zolvaguid: uuid() }
      group = { row: made, lines: [], cells: new Map() }
      groups.set(text, group)
    }
    group.lines.push(row)
    row.sys_keyvalue = group.row.sys_keyvalue
    const value = pivotText(pivot, row[pivot.field])
    if (!values.has(value) && (value || hasValue(measuresOf(row, plan))))
      values.set(value, value ? row[pivot.field] : undefined)
    const cell = group.cells.get(value)
    if (cell) cell.push(row)
    else group.cells.set(value, [row])
  }
  const isTurned = hasPivotColumns(values)
  const sources = new Map<string, PivotSource>()
  for (const { row, lines, cells } of groups.values()) {
    for (const field of filled) {
      const [first, ...others] = lines.map((line) => line[field])
      if (first !== undefined && others.every((value) => textOf(value) === textOf(first))) row[field] = first
    }
    for (const value of values.keys()) {
      const found = cells.get(value) ?? []
      for (const { field, isText } of measures) {
        const measured = found.filter((source) => !isBlank(source[field]))
        // Of lines that nobody has entered the row shows one.
        const counted = measured.some(isLine) ? measured.filter(isLine) : measured.slice(0, 1)
        row[isTurned ? cellKey(value, field) : field] = counted.length
          ? measureValue(counted, field, isText)
          : null
      }
    }
    if (!lines.some(isLine)) row.sys_zolvaflag = ''
    sources.set(textOf(row.sys_zolvaguid), { made: { ...row }, lines, cells })
  }
  return { rows: Array.from(groups.values(), ({ row }) => row), values, origin, sources }
}

/** The columns of pivoted rows: each value heads a copy of every measure's column, by the name that it is given. */
export function pivotColumns(
  columns: readonly GridColumn[],
  { pivot, measures }: PivotPlan,
  names: ReadonlyMap<string, string>,
): GridColumn[] {
  const byField = columnsByField(columns)
  const isMeasure = new Set(measures.map(({ field }) => field))
  const others = columns.filter(({ field }) => field !== pivot.field && !isMeasure.has(field ?? ''))
  const pivoted = [...names.keys()].sort().flatMap((value) =>
    measures.flatMap(({ field }) => {
      const column = byField[field]
      const label = textOf(column?.label)
      const name = names.get(value) ?? value
      const header = measures.length > 1 ? { parentlabel: name, label } : { parentlabel: label, label: name }
      const key = cellKey(value, field)
      const own = { field: key, measure: field, key, zeroshow: 0 }
      return column
        ? [{ ...column, ...header, ...own, options: { ...column.options, showfilter: false } }]
        : []
    }),
  )
  return [...others, ...pivoted.map((column, place) => ({ ...column, colindex: 100 + place }))]
}

/** The measures of a pivoted row, by the text of their value. */
function cellsOf(row: Row, values: PivotValues, plan: PivotPlan): Map<string, Row> {
  const measured = measuresOf(row, plan)
  if (!hasPivotColumns(values)) return new Map([['', measured]])
  const cells = new Map(Array.from(values.keys(), (value) => [value, measuresOf(row, plan, value)]))
  // Scripts and references write rows as the body has them.
  const value = pivotText(plan.pivot, row[plan.pivot.field])
  if (value && hasValue(measured)) cells.set(value, measured)
  return cells
}

function refuseDuplicates(rows: readonly Row[], values: PivotValues, plan: PivotPlan): void {
  const { pivot, identity } = plan
  const taken = new Set<string>()
  for (const row of rows.filter(isLine)) {
    const isEmpty = identity.every((field) => isBlank(row[field]))
    if (isEmpty && ![...cellsOf(row, values, plan).values()].some(hasValue)) continue
    const name = JSON.stringify([identityText(row, identity), pivotText(pivot, row[pivot.field])])
    if (taken.has(name)) throw new Error('存在重复行，请检查')
    taken.add(name)
  }
}

function changesOf(now: Row, before: Row = {}): Row | undefined {
  const changed = Object.entries(now).filter(([field, value]) => textOf(value) !== textOf(before[field]))
  return changed.length ? Object.fromEntries(changed) : undefined
}

/** Whether nobody has written into pivoted rows, added or removed some since they were made. */
export const areAsMade = ({ rows, sources }: Pick<PivotResult, 'rows' | 'sources'>): boolean =>
  rows.length === sources.size &&
  rows.every((row) => !changesOf(row, sources.get(textOf(row.sys_zolvaguid))?.made))

/** The line of a cell is the same one however often it is made: a save that is repeated would else have another to store. */
const keyOfCell = (row: string, value: string) =>
  md5(JSON.stringify([row, value])).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')

/** What was written into pivoted rows, as changes to the lines of their body. */
export interface PivotEdits {
  /** The new values of the changed lines. */
  written: Map<Row, BodyRow>
  gone: Set<Row>
  added: BodyRow[]
}

/**
 * What was written into a cell goes into its lines, which become one; what was written beside the cells goes into all
 * lines of the row. Everything else stays as it is.
 */
export function pivotEdits(
  pivoted: Omit<PivotResult, 'origin'>,
  plan: PivotPlan,
  keyField: string,
): PivotEdits {
  refuseDuplicates(pivoted.rows, pivoted.values, plan)
  return editsSoFar(pivoted, plan, keyField)
}

/** The same while the user is still at it: two rows may be alike for a moment. */
export function editsSoFar(
  { rows, values, sources }: Omit<PivotResult, 'origin'>,
  plan: PivotPlan,
  keyField = '',
): PivotEdits {
  const { pivot, measures } = plan
  const written: PivotEdits['written'] = new Map()
  const gone: PivotEdits['gone'] = new Set()
  const added: PivotEdits['added'] = []
  const write = (line: Row, changes: Row) =>
    written.set(line, { ...written.get(line), ...changes, sys_zolvaflag: '1' })

  const isFilled = (line: Row) => hasValue(measuresOf(line, plan))
  const counts = (line: Row) => written.has(line) || isLine(line)

  const cellFields = new Set(measures.map(({ field }) => field))
  if (hasPivotColumns(values)) cellFields.add(pivot.field)
  for (const value of values.keys()) for (const { field } of measures) cellFields.add(cellKey(value, field))
  const isCommon = (field: string) => !cellFields.has(field) && !field.startsWith('sys_')

  const removed = new Map(sources)
  for (const row of rows) {
    const guid = textOf(row.sys_zolvaguid)
    const { made, lines, cells }: PivotSource = removed.get(guid) ?? { made: {}, lines: [], cells: new Map() }
    removed.delete(guid)
    // Scripts write into rows without telling anybody.
    if ((!isLine(row) && !sources.has(guid)) || !changesOf(row, made)) continue
    // References also fill fields that have no column.
    const common = Object.fromEntries(Object.entries(row).filter(([field]) => isCommon(field)))

    const newLine = (cell: Row, value = '') => ({
      ...common,
      ...cell,
      ...(keyField && { [keyField]: null }),
      sys_zolvaguid: keyOfCell(guid, value),
      sys_zolvaflag: '1',
    })
    const known = added.length
    const before = cellsOf(made, values, plan)
    for (const [value, cell] of cellsOf(row, values, plan)) {
      const changes = changesOf(cell, before.get(value))
      if (!changes) continue
      const found = cells.get(value) ?? []
      const [first = found[0], ...others] = found.filter(isFilled)
      for (const line of others) gone.add(line)
      if (!first)
        added.push(newLine({ [pivot.field]: values.get(value) ?? row[pivot.field], ...cell }, value))
      else if (hasValue(cell)) write(first, others.length ? cell : changes)
      else gone.add(first)
    }

    const changes = changesOf(common, made)
    if (!changes) continue
    const counting = lines.filter(counts)
    for (const line of counting.length ? counting : lines.slice(0, 1)) write(line, changes)
    // What was typed beside empty cells isn't lost: the save tells what is missing.
    if (!lines.length && added.length === known) added.push(newLine({}))
  }
  for (const { lines } of removed.values()) for (const line of lines) gone.add(line)
  return { written, gone, added }
}

/** The lines as the edits leave them; none is written into. */
export function editedLines(lines: readonly Row[], { written, gone, added }: PivotEdits): BodyRow[] {
  const kept = lines.filter((line) => !gone.has(line))
  return [...kept.map((line) => (written.has(line) ? { ...line, ...written.get(line) } : line)), ...added]
}
