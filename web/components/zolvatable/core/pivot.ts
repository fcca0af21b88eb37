import { isBlank } from '@common/blank'
import { columnsByField, type GridColumn } from '@common/design'
import { md5 } from '@/lib/format/digest'
import { uuid } from '@/lib/format/keys'
import type { BodyRow, Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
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
}

/** The texts that became columns, as they first came, each with what the rows hold for it. */
export type PivotValues = ReadonlyMap<string, unknown>

export interface PivotResult {
  rows: BodyRow[]
  values: PivotValues
  origin: readonly Row[]
}

export function pivotPlan(
  columns: readonly GridColumn[],
  pivotField: string,
  measured: readonly string[],
): PivotPlan | undefined {
  const byField = columnsByField(columns)
  const pivot = byField[pivotField]
  if (!pivot) return undefined
  return {
    pivot: {
      field: pivotField,
      pattern: ['date', 'time'].includes(textOf(pivot.viewtype)) ? datePattern(pivot) : '',
    },
    measures: measured.flatMap((field) => {
      const column = byField[field]
      return column ? [{ field, isText: column.edittype !== 'number' }] : []
    }),
    // A user's layout must not decide which records are one.
    identity: columns.flatMap(({ field, useradded }) =>
      field && !useradded && field !== pivotField && !measured.includes(field) ? field : [],
    ),
  }
}

const cellKey = (value: string, measure: string) => `${value}$${measure}`

function pivotText({ pattern }: PivotPlan['pivot'], value: unknown): string {
  if (isBlank(value)) return ''
  return (pattern && dateTextOf(value, pattern)) || textOf(value)
}

const identityText = (row: Row, fields: readonly string[]) =>
  JSON.stringify(fields.map((field) => textOf(row[field]).trim()))

/** What a cell shows of its rows: numbers are added up, of anything else the first one stands. */
export function measureValue(rows: readonly Row[], field: string, isText: boolean): unknown {
  if (isText) return rows.length ? rows[0]?.[field] : ''
  const sum = rows.reduce((total, row) => total + (Number(row[field]) || 0), 0)
  // Binary fractions must not reach the record.
  return Number(sum.toPrecision(15))
}

/** Makes pivoted rows of body rows. Each body row learns to which one it belongs. */
export function buildPivot(origin: readonly Row[], { pivot, measures, identity }: PivotPlan): PivotResult {
  const { field: pivotField } = pivot
  const values = new Map<string, unknown>()
  const groups = new Map<string, { row: BodyRow; cells: Map<string, Row[]> }>()
  for (const row of origin) {
    const text = identityText(row, identity)
    let group = groups.get(text)
    if (!group) {
      const known = identity.filter((field) => row[field] !== undefined && row[field] !== null)
      const own = Object.fromEntries(known.map((field) => [field, row[field]]))
      group = { row: { ...own, sys_keyvalue: md5(text), sys_zolvaguid: uuid() }, cells: new Map() }
      groups.set(text, group)
    }
    row.sys_keyvalue = group.row.sys_keyvalue
    const value = pivotText(pivot, row[pivotField])
    if (!value) continue
    if (!values.has(value)) values.set(value, row[pivotField])
    const cell = group.cells.get(value)
    if (cell) cell.push(row)
    else group.cells.set(value, [row])
  }
  for (const { row, cells } of groups.values()) {
    for (const value of values.keys()) {
      const found = cells.get(value) ?? []
      for (const { field, isText } of measures) {
        const isFilled = found.some((source) => !isBlank(source[field]))
        row[cellKey(value, field)] = isFilled ? measureValue(found, field, isText) : null
      }
    }
  }
  return { rows: Array.from(groups.values(), ({ row }) => row), values, origin }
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

export interface UnpivotResult {
  rows: BodyRow[]
  /** The body's own row of each, unless it is new. */
  sources: Map<BodyRow, Row>
  gone: Row[]
}

/**
 * The body rows that pivoted rows stand for now, and the ones that are gone. Rows of the body that never had a cell stay
 * as long as their pivoted row does.
 */
export function unpivotRows(
  rows: readonly Row[],
  { origin, values }: Omit<PivotResult, 'rows'>,
  { pivot, measures, identity }: PivotPlan,
  keyField: string,
): UnpivotResult {
  const { field: pivotField } = pivot
  const hasMeasure = (row: Row) => measures.some(({ field }) => !isBlank(row[field]))
  const place = (key: unknown, value: string) => JSON.stringify([key, value])

  const stored = new Map<string, Row>()
  for (const row of origin) {
    const key = place(row.sys_keyvalue, pivotText(pivot, row[pivotField]))
    const known = stored.get(key)
    if (!known || (!hasMeasure(known) && hasMeasure(row))) stored.set(key, row)
  }

  const standing = new Set<string>()
  const taken = new Set<string>()
  const made: BodyRow[] = []
  const sources = new Map<BodyRow, Row>()
  for (const row of rows) {
    const cells = Array.from(values.keys(), (value) => ({
      value,
      measured: Object.fromEntries(measures.map(({ field }) => [field, row[cellKey(value, field)]])),
    }))
    // While there are no columns for values, new rows are written as the body has them.
    const plain = pivotText(pivot, row[pivotField])
    if (plain) {
      const measured = Object.fromEntries(measures.map(({ field }) => [field, row[field]]))
      cells.push({ value: plain, measured })
    }
    const filled = cells.filter(({ measured }) => hasMeasure(measured))
    if (!filled.length && identity.every((field) => isBlank(row[field]))) continue
    const sys_keyvalue = md5(identityText(row, identity))
    const name = place(sys_keyvalue, plain)
    if (taken.has(name)) throw new Error('存在重复行，请检查')
    taken.add(name)
    standing.add(sys_keyvalue)
    const own = Object.fromEntries(identity.map((field) => [field, row[field]]))
    for (const { value, measured } of filled) {
      const source = stored.get(place(sys_keyvalue, value))
      const body: BodyRow = {
        ...own,
        ...measured,
        [pivotField]: (source ?? row)[pivotField] ?? values.get(value),
        ...(keyField && { [keyField]: source?.[keyField] ?? null }),
        sys_keyvalue,
        sys_zolvaguid: textOf(row.sys_zolvaguid),
        sys_zolvaflag: '1',
      }
      made.push(body)
      if (source) sources.set(body, source)
    }
  }

  const kept = new Set(sources.values())
  const hadCell = (row: Row) => !isBlank(row[pivotField]) && hasMeasure(row)
  const gone = origin.filter(
    (row) => !kept.has(row) && (hadCell(row) || !standing.has(textOf(row.sys_keyvalue))),
  )
  return { rows: made, sources, gone }
}
