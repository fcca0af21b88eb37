/*
 * Stores the first records of a model: fills in keys and numbers, checks all the records, then
 * inserts them and after them the lines of their bodies. The checks come before the first insert,
 * so a refused entry leaves no rows of this call behind, though numbers may have been drawn by
 * then. Lines are tied to their record by headid, which holds its keyid.
 */
import { isBlank } from '../../common/blank'
import { storedNumber } from '../../common/rounding'
import type { StartRow } from '../company/company'
import { bodyTableOf, decimalsOf, isNumber, tableOf } from '../company/model'
import type { DataModel, ModelField } from '../company/model'
import { emptyValue, stateFieldsOf } from '../company/tables'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import { dayOf } from '../core/dates'
import { nextNumber } from '../records/numbers'
import { noteCompanies, noteDepartments } from './record-places'

/**
 * Stores records to begin with. Those without a key of their own are "order-1", "order-2" and so on, and those without a
 * number get one where the model numbers its records.
 */
export function fillTable(db: Db, model: DataModel, rows: StartRow[], now = new Date()): void {
  // The row is spread last, so its own keyid wins. Positions count all rows: in model "order" the
  // third is order-3 even if the first two bring their own keys.
  const records = withNumbers(
    db,
    model,
    rows.map((row, index): StartRow => ({ keyid: `${model.code}-${index + 1}`, ...row })),
    now,
  )
  // Comes after withNumbers, since a record may lack its number until then.
  for (const name of ['keyid', model.key]) checkKeys(records, name)
  const bodies = model.bodies ?? []
  const own = ['keyid', 'zolva_maker', ...stateFieldsOf(model)]
  const names = [...own, ...model.fields.map((field) => field.name)]
  // Body names count as known because a record holds its lines under them.
  const known = new Set([...names, ...bodies.map((body) => body.name)])
  for (const record of records) {
    const stranger = Object.keys(record).find((name) => !known.has(name))
    if (stranger !== undefined) throw new Error(`Data model "${model.code}" has no field "${stranger}"`)
  }
  insertAll(db, tableOf(model), [...keyFields(own), ...model.fields], records)
  noteCompanies(db, model)
  noteDepartments(db, model)
  for (const body of bodies) {
    // Numbering starts anew in each record: the third line of order-2 gets headid order-2 and
    // line_sortno 15. Both stand after the spread, so they replace what a line says itself.
    const lines = records.flatMap((record) =>
      rowsOf(record[body.name]).map((line, index) => ({
        ...line,
        headid: record.keyid ?? null,
        line_sortno: (index + 1) * 5,
      })),
    )
    insertAll(db, bodyTableOf(body), [...keyFields(['headid', 'line_sortno']), ...body.fields], lines)
  }
}

function withNumbers(db: Db, model: DataModel, records: StartRow[], now: Date): StartRow[] {
  const { key, numbering } = model
  if (!numbering) return records
  // Numbers that the rows bring themselves are passed over, wherever in the list they stand.
  const given = new Set(records.map((record) => record[key]))
  const freeNumber = (): string => {
    let number: string
    do number = nextNumber(db, model, numbering, dayOf(now))
    while (given.has(number))
    return number
  }
  return records.map((record) => (isBlank(record[key]) ? { ...record, [key]: freeNumber() } : record))
}

/** Records are known by these, so each has one of its own. */
function checkKeys(records: StartRow[], name: string): void {
  // Maps each value to its entry's position, counted from 1, so that a found twin is never 0 and
  // the messages count as people do.
  const known = new Map<unknown, number>()
  for (const [index, record] of records.entries()) {
    // Trimmed for the comparison alone: "A1" and "A1 " are twins.
    const value = typeof record[name] === 'string' ? record[name].trim() : record[name]
    if (isBlank(value)) throw new Error(`entry ${index + 1} lacks "${name}", by which people know the record`)
    const twin = known.get(value)
    if (twin) throw new Error(`entries ${twin} and ${index + 1} have the same "${name}": "${String(value)}"`)
    known.set(value, index + 1)
  }
}

/**
 * A record without lines for a body adds none.
 */
const rowsOf = (value: StartRow[string] | undefined): StartRow[] => (Array.isArray(value) ? value : [])

type Column = Pick<ModelField, 'name' | 'type' | 'precision'>

const keyFields = (names: string[]): Column[] => names.map((name) => ({ name, type: 'text' }))

/** One statement for all rows: thousands of them are there at the first start. */
function insertAll(db: Db, table: string, columns: Column[], rows: StartRow[]): void {
  const valueOf = (row: StartRow, { name, ...field }: Column) => {
    // Only null and missing values become the empty value of the type; 0, false and empty text
    // stay as given.
    const value = row[name] ?? emptyValue(field.type)
    return typeof value === 'number' && isNumber(field) ? storedNumber(value, decimalsOf(field)) : value
  }
  // Values stand in the order of the columns, since the statement below picks them by position:
  // value ->> 0 is the first column.
  const values = rows.map((row) => columns.map((column) => valueOf(row, column)))
  // All rows travel as one JSON parameter, so their number doesn't run into the limit on bound
  // values. With no rows, json_each yields nothing and nothing is inserted.
  db.run(
    `insert into ${table} (${columns.map(({ name }) => quoteName(name)).join(', ')})
     select ${columns.map((_, index) => `value ->> ${index}`).join(', ')} from json_each(?)`,
    JSON.stringify(values),
  )
}
