import { isEmptyText } from '../../common/blank'
import { dateOfCell, type CellContent } from '../../common/cell-content'
import { readNumber } from '../../common/read-number'
import { shortened } from '../../common/shortened'
import { isNumber, tableOf, type DataModel, type ModelField } from '../company/model'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { Refused, type User } from '../core/operation'
import { eachInPieces, mapInPieces, yieldToOthers } from '../core/pace'
import { referRows } from '../lists/refers'
import { findSource } from '../lists/selection'
import { sentValue, storedValue } from '../records/values'
import { importFields, type ImportField } from './fields'

/** A row of an import, with values by the names of its fields. */
export interface ImportRow {
  link_id: string
  /** What is wrong with it. */
  cerror_msg: string
  [field: string]: unknown
}

/** The rows in the form in which they are saved, each with what keeps it from being saved. */
export async function checkRows(
  { db, user }: { db: Db; user: User },
  model: DataModel,
  sent: readonly Record<string, unknown>[],
): Promise<ImportRow[]> {
  const fields = importFields(db, model)
  const rows = await mapInPieces(sent.entries(), ([index, row]): ImportRow => ({
    ...row,
    link_id: String(row.link_id || `#${index + 1}`),
    cerror_msg: '',
  }))
  for (const field of fields.filter(({ name, filled }) => filled?.by === name)) {
    await fillReferences({ db, user }, rows, field, fields)
  }
  const bodies = new Map(
    (model.bodies ?? []).map(({ name }) => [name, fields.filter(({ body }) => body === name)]),
  )
  const hasBody = (row: ImportRow, body: string) =>
    bodies.get(body)?.some(({ name }) => !isEmptyText(row[name]))
  const heads = new Map<string, ImportRow>()
  await eachInPieces(rows, (row) => {
    const first = heads.get(row.link_id) ?? row
    heads.set(row.link_id, first)
    for (const field of fields) {
      const { name, title, required, body } = field
      if (isEmptyText(row[name])) {
        if (required && (body ? hasBody(row, body) : first === row)) addFault(row, `“${title}”不能为空`)
        continue
      }
      try {
        row[name] = readValue(field, row[name])
      } catch (error) {
        if (!(error instanceof Refused)) throw error
        addFault(row, error.message)
      }
      if (!body && first !== row && String(first[name] ?? '') !== String(row[name])) {
        addFault(row, `“${title}”与同一单据的第一行不同`)
      }
    }
  })
  for (const { name, title, required } of model.bodies ?? []) {
    if (!required) continue
    const lacking = new Set(heads.values())
    await eachInPieces(rows, (row) => hasBody(row, name) && lacking.delete(heads.get(row.link_id) ?? row))
    await eachInPieces(lacking, (row) => addFault(row, `“${title}”不能为空`))
  }
  await checkTwins(db, model, heads.values())
  return rows
}

function addFault(row: ImportRow, fault: string): void {
  row.cerror_msg += row.cerror_msg ? `；${fault}` : fault
}

/** The rows that have something in a column, as many at a time as one query can look up without keeping others waiting. */
async function* batchesOf(rows: Iterable<ImportRow>, name: string): AsyncGenerator<ImportRow[]> {
  let batch: ImportRow[] = []
  let length = 0
  for (const row of rows) {
    if (isEmptyText(row[name])) continue
    length += String(row[name]).length
    if (batch.push(row) < 2000 && length < 100_000) continue
    yield batch
    await yieldToOthers()
    batch = []
    length = 0
  }
  if (batch.length) yield batch
}

/** What the file leaves empty comes from the reference. */
async function fillReferences(
  { db, user }: { db: Db; user: User },
  rows: ImportRow[],
  { name, title, filled }: ImportField,
  fields: ImportField[],
): Promise<void> {
  if (!filled) return
  const targets = fields.filter((other) => other.filled?.by === name)
  const valueOf = (row: ImportRow) => String(row[name]).trim()
  for await (const batch of batchesOf(rows, name)) {
    findSource('refers', filled.type, { db, user })
    const found = referRows({ db, user }, filled.type, filled.from, batch.map(valueOf))
    for (const row of batch) {
      const match = found.get(valueOf(row))
      if (!match) addFault(row, `“${title}”[${shortened(String(row[name]))}]不存在`)
      else
        for (const target of targets) {
          if (isEmptyText(row[target.name])) row[target.name] = match[target.filled?.from ?? ''] ?? ''
        }
    }
  }
}

/** No number or date is longer. */
const longestFigure = 100

/** What a cell says in words or in a form of its own, as records are sent. */
function plainValue(field: ModelField, value: unknown): unknown {
  const text = String(value).trim()
  if (text.length > longestFigure) return text
  if (isNumber(field)) return readNumber(text) ?? text
  const date =
    field.type === 'date' || field.type === 'datetime' ? dateOfCell(value as CellContent) : undefined
  return date ? timeOf(date) : text
}

/** People write the names of choices; records keep their codes. */
function readValue({ choices, ...field }: ImportField, value: unknown): unknown {
  const { type, title } = field
  const text = String(value).trim()
  const known = type === 'flag' ? flagChoices : choices
  if (!known) return sentValue(type, storedValue(field, plainValue(field, value)))
  const codes = (type === 'list' ? text.split(/[,，、]/) : [text]).map((part) => {
    const wanted = part.trim()
    const choice = known.find(({ code, name }) => code === wanted || name === wanted)
    if (!choice) throw new Refused(`“${title}”没有选项[${shortened(wanted)}]`)
    return choice.code
  })
  return codes.join(',')
}

export const flagChoices = [
  { code: '1', name: '是' },
  { code: '0', name: '否' },
]

/** Records whose own name is taken: by a stored one, or by another record of the file. */
async function checkTwins(
  db: Db,
  { key, code, fields }: DataModel,
  heads: Iterable<ImportRow>,
): Promise<void> {
  const title = fields.find(({ name }) => name === key)?.title ?? key
  const taken = new Set<string>()
  for await (const batch of batchesOf(heads, key)) {
    const stored = db.all<{ name: string }>(
      `select "${key}" as name from ${tableOf({ code })} where "${key}" in (select value from json_each(?))`,
      JSON.stringify(batch.map((row) => row[key])),
    )
    for (const { name } of stored) taken.add(name)
    for (const row of batch) {
      const name = String(row[key])
      if (taken.has(name)) addFault(row, `${title}“${shortened(name)}”已经存在`)
      taken.add(name)
    }
  }
}
