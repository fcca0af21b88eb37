import { isEmptyText } from '../../common/blank'
import { findUserRecord } from '../accounts/user'
import type { DataModel } from '../company/model'
import type { CallContext } from '../core/operation'
import type { SentRecord, SentRow } from '../records/store'
import type { ImportRow } from './check'
import { importFields, type ImportField } from './fields'

/**
 * Gives what makes one record of its rows. `begun` holds what a new record and its rows begin with on the form, by
 * "head" and body.
 */
export function recordMaker(
  { db, user, businessDate }: CallContext,
  model: DataModel,
  begun: Record<string, unknown>,
): (rows: readonly ImportRow[]) => SentRecord {
  const fields = importFields(db, model)
  const defaults = begun.head
    ? ({ body = 'head', own }: ImportField) => (begun[body] as SentRow | undefined)?.[own] ?? ''
    : modelDefaults({ ...findUserRecord(db, user), date: businessDate })
  return (rows) => recordOf(model, fields, rows, defaults)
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
