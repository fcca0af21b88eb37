import { setImmediate } from 'node:timers/promises'
import { isEmptyText } from '../../common/blank'
import type { DataModel } from '../company/model'
import { Refused, type CallContext } from '../core/operation'
import { eachInPieces } from '../core/pace'
import { findUserRecord } from '../accounts/user'
import { checkRowCount, saveRecord, type SentRecord, type SentRow } from '../records/store'
import { checkRows, type ImportRow } from './check'
import { importFields, type ImportField } from './fields'
import { checkCopies } from './limits'

/** How long one transaction goes on, in milliseconds: others are served between two. */
const timeSlice = 25

/**
 * Saves each record of an import, or none of its rows, and gives the rows that could not be saved. `begun` holds what a
 * new record and its rows begin with on the form, by "head" and body.
 */
export async function saveRows(
  { db, user, now, businessDate }: CallContext,
  model: DataModel,
  sent: readonly SentRow[],
  begun: Record<string, unknown> = {},
): Promise<ImportRow[]> {
  const fields = importFields(db, model)
  checkCopies(sent.length, JSON.stringify(begun))
  const defaults = begun.head
    ? ({ body = 'head', own }: ImportField) => (begun[body] as SentRow | undefined)?.[own] ?? ''
    : modelDefaults({ ...findUserRecord(db, user), date: businessDate })
  const saver = { person: user.code, now, businessDate }
  const groups = await groupRows(await checkRows({ db, user }, model, sent))
  const failed: ImportRow[] = []
  const save = (rows: ImportRow[]) => {
    const fault = rows.some((row) => row.cerror_msg)
      ? ''
      : problemOf(() => {
          checkRowCount(rows.length)
          saveRecord(db, model, recordOf(model, fields, rows, defaults), saver)
        })
    if (fault === undefined) return
    for (const row of rows) {
      row.cerror_msg ||= fault
      failed.push(row)
    }
  }
  for (let next = 0; next < groups.length;) {
    const end = performance.now() + timeSlice
    db.transaction(() => {
      do save(groups[next++] ?? [])
      while (next < groups.length && performance.now() < end)
    })
    await setImmediate()
  }
  return failed
}

/** The refusal's text; undefined when there is none. */
function problemOf(work: () => unknown): string | undefined {
  try {
    work()
    return undefined
  } catch (error) {
    if (error instanceof Refused) return error.message
    throw error
  }
}

async function groupRows(rows: readonly ImportRow[]): Promise<ImportRow[][]> {
  const groups = new Map<string, ImportRow[]>()
  await eachInPieces(rows, (row) => {
    const group = groups.get(row.link_id)
    if (group) group.push(row)
    else groups.set(row.link_id, [row])
  })
  return [...groups.values()]
}

type DefaultOf = (field: ImportField) => unknown

/** For callers that have no form open. */
function modelDefaults(person: Record<string, unknown>): DefaultOf {
  return ({ value = '' }) => {
    const macro = /^@@(\w+)$/.exec(String(value))?.[1]
    return macro ? (person[macro === 'maker' ? 'opername' : macro] ?? '') : value
  }
}

function recordOf(
  model: DataModel,
  fields: readonly ImportField[],
  rows: readonly ImportRow[],
  defaultOf: DefaultOf,
): SentRecord {
  const [first] = rows
  const part = (row: ImportRow | undefined, members: readonly ImportField[]) => {
    // What the reference leaves empty belongs to its row, too.
    const isReferred = ({ filled }: ImportField) => filled && !isEmptyText(row?.[filled.by])
    return Object.fromEntries(
      members.map((field) => [
        field.own,
        isEmptyText(row?.[field.name]) ? (isReferred(field) ? '' : defaultOf(field)) : row?.[field.name],
      ]),
    )
  }
  const bodies = (model.bodies ?? []).map(({ name }) => {
    const members = fields.filter(({ body }) => body === name)
    const filled = rows.filter((row) => members.some((field) => !isEmptyText(row[field.name])))
    return [name, filled.map((row) => part(row, members))]
  })
  return {
    head: part(
      first,
      fields.filter(({ body }) => !body),
    ),
    bodies: Object.fromEntries(bodies) as SentRecord['bodies'],
    deleted: {},
  }
}
