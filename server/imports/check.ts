import { isEmptyText } from '../../common/blank'
import { dateOfCell, type CellContent } from '../../common/cell-content'
import { withinBounds, type InputLimits } from '../../common/input-limits'
import { readNumber } from '../../common/read-number'
import { fixedText } from '../../common/rounding'
import { shortened } from '../../common/shortened'
import { isNumber, tableOf, type DataModel, type ModelField } from '../company/model'
import { knownField } from '../company/where'
import type { Db, Row } from '../core/database'
import { timeOf } from '../core/dates'
import { Refused } from '../core/operation'
import { eachInPieces, mapInPieces, yieldToOthers } from '../core/pace'
import { quoteName } from '../core/quote-name'
import { findSource, readPage, selectionOf } from '../lists/selection'
import { sentValue, storedValue } from '../records/values'
import type { Caller } from '../rights/forms'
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
  { db, user }: Caller,
  model: DataModel,
  sent: readonly Record<string, unknown>[],
): Promise<ImportRow[]> {
  const fields = importFields(db, model)
  const rows = await mapInPieces(sent.entries(), ([index, row]): ImportRow => ({
    ...row,
    link_id: String(row.link_id || `#${index + 1}`),
    cerror_msg: '',
  }))
  for (const field of fields) {
    if (field.filled?.by === field.name)
      await fillReferences({ db, user }, rows, field as FilledField, fields)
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
        const fault = limitFault(field, row[name])
        if (fault) addFault(row, fault)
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

type FilledField = ImportField & Required<Pick<ImportField, 'filled'>>

/** What the file leaves empty comes from the reference, and what it says must belong to one row of it. */
async function fillReferences(
  caller: Caller,
  rows: ImportRow[],
  key: FilledField,
  fields: ImportField[],
): Promise<void> {
  const targets = fields.filter((field): field is FilledField => field.filled?.by === key.name)
  const fixed = targets.filter((field) => field.filled.isFixed && field !== key)
  const keys = [key, ...fixed.filter((field) => field.filled.isKey)]
  const keyIn = (row: ImportRow) => keys.find(({ name }) => !isEmptyText(row[name]))
  // Each row is looked up once. A town or a unit alone names none.
  const rowsBy = new Map<FilledField, ImportRow[]>(keys.map((field) => [field, []]))
  await eachInPieces(rows, (row) => {
    const field = keyIn(row)
    if (field) rowsBy.get(field)?.push(row)
  })
  for (const [field, meant] of rowsBy) {
    const others = fixed.filter((other) => other !== field)
    for await (const batch of batchesOf(meant, field.name)) {
      const found = await offeredRows(caller, field, targets, batch)
      for (const row of batch) {
        if (typeof found === 'string') addFault(row, `“${field.title}”：${found}`)
        else
          fillRow(row, found.get(textIn(row, field)) ?? [], {
            field,
            others: others.filter(({ name }) => !isEmptyText(row[name])),
            targets,
          })
      }
    }
  }
}

const textIn = (row: Record<string, unknown>, { name }: Pick<ImportField, 'name'>) =>
  String(row[name] ?? '').trim()

function fillRow(
  row: ImportRow,
  found: readonly Row[],
  { field, others, targets }: { field: FilledField; others: FilledField[]; targets: FilledField[] },
): void {
  if (!found.length) {
    const isFreeText = field.filled.by === field.name && field.filled.takesOthers && !others.length
    if (!isFreeText) addFault(row, `“${field.title}”[${shortened(textIn(row, field))}]不存在`)
    return
  }
  const isFitting = (other: FilledField, match: Row) => isSame(other, row[other.name], match[other.name])
  const [match, ...more] = found.filter((one) => others.every((other) => isFitting(other, one)))
  if (!match) {
    const wrong = others.find((other) => !found.some((one) => isFitting(other, one))) ?? others[0]
    addFault(
      row,
      `“${wrong?.title}”[${shortened(String(row[wrong?.name ?? '']))}]与“${field.title}”[${shortened(textIn(row, field))}]不符`,
    )
  } else if (more.length) {
    addFault(row, `“${field.title}”[${shortened(textIn(row, field))}]不唯一`)
  } else {
    for (const { name } of targets) if (isEmptyText(row[name])) row[name] = match[name] ?? ''
  }
}

/** The rows that the reference offers for the values of a field, by field names; a text when it can't be asked. */
async function offeredRows(
  caller: Caller,
  { name, filled }: FilledField,
  targets: readonly FilledField[],
  rows: readonly ImportRow[],
): Promise<Map<string, Row[]> | string> {
  try {
    const source = findSource('refers', filled.type, caller)
    const columns = targets.map(
      (target) => [target.name, knownField(source.fields, target.filled.from)] as const,
    )
    const values = [...new Set(rows.map((row) => textIn(row, { name })))]
    const selection = selectionOf(source, caller.user, {
      conditions: [{ kind: 'in', field: filled.from, values }],
    })
    const read = await readPage(caller, selection, {
      fields: [...new Set(columns.map(([, column]) => column))],
      limit: Infinity,
    })
    const found = new Map<string, Map<string, Row>>()
    for (const one of read) {
      const row = Object.fromEntries(columns.map(([target, column]) => [target, one[column.name] ?? '']))
      const value = textIn(row, { name })
      // Rows of which the reference takes the same are one.
      found.set(value, (found.get(value) ?? new Map<string, Row>()).set(JSON.stringify(row), row))
    }
    return new Map([...found].map(([value, same]) => [value, [...same.values()]]))
  } catch (error) {
    if (error instanceof Refused) return error.message
    throw error
  }
}

/** What can't be read is told by its own check. */
function isSame(field: ImportField, given: unknown, held: unknown): boolean {
  try {
    return String(readValue(field, given)) === (isEmptyText(held) ? '' : String(readValue(field, held)))
  } catch (error) {
    if (error instanceof Refused) return true
    throw error
  }
}

/** A value is fine when one of the forms takes it. */
function limitFault({ title, limits }: ImportField, value: unknown): string | undefined {
  const faults = limits.map((limit) => limit && faultOf(limit, value))
  return faults.every(Boolean) && faults[0] ? `“${title}”${faults[0]}` : undefined
}

function faultOf(limits: InputLimits, value: unknown): string | undefined {
  if (limits.kind === 'text') {
    const { length = Infinity } = limits
    return String(value).length > length ? `不能超过 ${length} 个字` : undefined
  }
  const number = Number(value)
  const kept = withinBounds(number, limits)
  if (Number.isNaN(number) || kept === number) return undefined
  return kept > number ? `不能小于 ${kept}` : `不能大于 ${kept}`
}

/** No number or date is longer. */
const longestFigure = 100

/** What a cell says in words or in a form of its own, as records are sent. */
function plainValue(field: ModelField, value: unknown): unknown {
  const text = String(value).trim()
  if (text.length > longestFigure) return text
  if (isNumber(field)) {
    const number = readNumber(text)
    return number === undefined || field.precision === undefined
      ? (number ?? text)
      : Number(fixedText(number, field.precision))
  }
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
      `select ${quoteName(key)} as name from ${tableOf({ code })} where ${quoteName(key)} in (select value from json_each(?))`,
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
