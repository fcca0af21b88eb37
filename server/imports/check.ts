import { readNumber } from '../../common/read-number'
import { shortened } from '../../common/shortened'
import type { Db } from '../core/database'
import { Refused, type User } from '../core/operation'
import { referRows } from '../lists/refers'
import { refers } from '../lists/registry'
import { findSource } from '../lists/selection'
import { isNumber, tableOf, type DataModel } from '../records/model'
import { sentValue, storedValue } from '../records/values'
import { importFields, type ImportField } from './fields'

/** A row of an import, with values by the names of its fields. */
export interface ImportRow {
  link_id: string
  /** What is wrong with it. */
  cerror_msg: string
  [field: string]: unknown
}

export const isBlank = (value: unknown) =>
  value === undefined || value === null || String(value).trim() === ''

/** The rows in the form in which they are saved, each with what keeps it from being saved. */
export function checkRows(
  { db, user }: { db: Db; user: User },
  model: DataModel,
  sent: readonly Record<string, unknown>[],
): ImportRow[] {
  const fields = importFields(model)
  const faults = sent.map((): string[] => [])
  const rows = sent.map((row, index): ImportRow => ({
    ...row,
    link_id: String(row.link_id || `#${index + 1}`),
    cerror_msg: '',
  }))
  const tell = (index: number, fault: string) => faults[index]?.push(fault)

  for (const field of fields.filter(({ name, filled }) => filled?.by === name)) {
    fillReferences({ db, user }, rows, field, { fields, tell })
  }
  const bodies = new Map(
    (model.bodies ?? []).map(({ name }) => [name, fields.filter(({ body }) => body === name)]),
  )
  const heads = new Map<string, ImportRow>()
  for (const [index, row] of rows.entries()) {
    const first = heads.get(row.link_id) ?? row
    heads.set(row.link_id, first)
    for (const field of fields) {
      const { name, title, required, body } = field
      if (isBlank(row[name])) {
        const isMeant = body ? bodies.get(body)?.some((other) => !isBlank(row[other.name])) : first === row
        if (required && isMeant) tell(index, `“${title}”不能为空`)
        continue
      }
      try {
        row[name] = readValue(field, row[name])
      } catch (error) {
        if (!(error instanceof Refused)) throw error
        tell(index, error.message)
      }
      if (!body && first !== row && String(first[name] ?? '') !== String(row[name])) {
        tell(index, `“${title}”与同一单据的第一行不同`)
      }
    }
  }
  const places = new Map(rows.map((row, index) => [row, index]))
  for (const { name, title, required } of model.bodies ?? []) {
    if (!required) continue
    const isFilled = (row: ImportRow) => bodies.get(name)?.some((field) => !isBlank(row[field.name]))
    const filled = new Set(rows.filter(isFilled).map((row) => row.link_id))
    for (const [link, row] of heads) if (!filled.has(link)) tell(places.get(row) ?? 0, `“${title}”不能为空`)
  }
  for (const [row, fault] of twins(db, model, [...heads.values()])) tell(places.get(row) ?? 0, fault)
  for (const [index, row] of rows.entries()) row.cerror_msg = (faults[index] ?? []).join('；')
  return rows
}

/** Looks a whole column up at once. What the file leaves empty comes from the reference. */
function fillReferences(
  { db, user }: { db: Db; user: User },
  rows: ImportRow[],
  field: ImportField,
  { fields, tell }: { fields: ImportField[]; tell: (index: number, fault: string) => void },
): void {
  const { name, title, filled } = field
  const values = rows.flatMap((row) => (isBlank(row[name]) ? [] : [String(row[name]).trim()]))
  if (!filled || !values.length) return
  findSource(refers, filled.type, user)
  const found = referRows({ db, user }, filled.type, filled.from, values)
  const targets = fields.filter((other) => other.filled?.by === name)
  for (const [index, row] of rows.entries()) {
    if (isBlank(row[name])) continue
    const match = found.get(String(row[name]).trim())
    if (!match) tell(index, `“${title}”[${shortened(String(row[name]))}]不存在`)
    else
      for (const target of targets) {
        if (isBlank(row[target.name])) row[target.name] = match[target.filled?.from ?? ''] ?? ''
      }
  }
}

/** People write the names of choices; records keep their codes. */
function readValue({ choices, ...field }: ImportField, value: unknown): unknown {
  const { type, title } = field
  const text = String(value).trim()
  const known = type === 'flag' ? flagChoices : choices
  if (!known) return sentValue(type, storedValue(field, isNumber(field) ? (readNumber(text) ?? text) : text))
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
function twins(db: Db, { key, code, fields }: DataModel, heads: readonly ImportRow[]): [ImportRow, string][] {
  const title = fields.find(({ name }) => name === key)?.title ?? key
  const named = heads.filter((row) => !isBlank(row[key]))
  const stored = db.all<{ name: string }>(
    `select "${key}" as name from ${tableOf({ code })} where "${key}" in (select value from json_each(?))`,
    JSON.stringify(named.map((row) => row[key])),
  )
  const taken = new Set(stored.map(({ name }) => name))
  return named.flatMap((row): [ImportRow, string][] => {
    const name = String(row[key])
    if (taken.has(name)) return [[row, `${title}“${shortened(name)}”已经存在`]]
    taken.add(name)
    return []
  })
}
