import { isEmptyText } from '../../common/blank'
import type { RecordFromClient, RowFromClient } from '../../common/wire/record'
import { findUserRecord } from '../accounts/user'
import type { DataModel } from '../company/model'
import type { CallContext } from '../core/operation'
import type { ImportRow } from './check'
import { importFields, keysOf, type Importer, type ImportField } from './fields'
import { rowComputer, type DefaultOf } from './formulas'

/**
 * Gives what makes one record of its rows. `begun` holds what a new record and its rows begin with on the form, by
 * "head" and body.
 */
export function recordMaker(
  context: Importer<CallContext>,
  model: DataModel,
  begun: Record<string, unknown>,
): (rows: readonly ImportRow[]) => RecordFromClient {
  const { db, user, businessDate } = context
  const fields = importFields(context, model)
  const keys = new Map(fields.map(({ name }) => [name, keysOf(fields, name).map((field) => field.name)]))
  /** Whether the file itself says which row of a reference is meant, and no other reference has brought that along. */
  const isNamed: IsNamed = (row, { by }) =>
    Boolean(keys.get(by)?.some((name) => !isEmptyText(row[name]) && isEmptyText(row._filled?.[name])))
  const computedIn = rowComputer(context, model, fields)
  const defaults = begun.head
    ? ({ body = 'head', own }: ImportField) => (begun[body] as RowFromClient | undefined)?.[own] ?? ''
    : modelDefaults({ ...findUserRecord(db, user), date: businessDate })
  return (rows) => recordOf(model, fields, rows, { defaultOf: defaults, computedIn, isNamed })
}

/** For callers that have no form open. */
function modelDefaults(person: Record<string, unknown>): DefaultOf {
  return ({ value = '' }) => {
    const macro = /^@@(\w+)$/.exec(String(value))?.[1]
    return macro ? (person[macro === 'maker' ? 'opername' : macro] ?? '') : value
  }
}

type IsNamed = (row: ImportRow, reference: { by: string }) => boolean

interface Known {
  defaultOf: DefaultOf
  computedIn: ReturnType<typeof rowComputer>
  isNamed: IsNamed
}

function recordOf(
  model: DataModel,
  fields: readonly ImportField[],
  rows: readonly ImportRow[],
  { defaultOf, computedIn, isNamed }: Known,
): RecordFromClient {
  const [first] = rows
  const part = (row: ImportRow, members: readonly ImportField[]) => {
    // What the reference leaves empty belongs to its row, too.
    const beginning: DefaultOf = (field) =>
      [field.filled, ...field.lent].some((source) => source && isNamed(row, source)) ? '' : defaultOf(field)
    const computed = computedIn(row, beginning)
    const valueOf = (field: ImportField) => {
      if (!isEmptyText(row[field.name])) return row[field.name]
      const result = computed(field)
      return result === undefined ? beginning(field) : result
    }
    return Object.fromEntries(members.map((field) => [field.own, valueOf(field) ?? null]))
  }
  const bodies = (model.bodies ?? []).map(({ name }) => {
    const members = fields.filter(({ body }) => body === name)
    const filled = rows.filter((row) => members.some((field) => !isEmptyText(row[field.name])))
    return [name, filled.map((row) => part(row, members))]
  })
  return {
    head: first
      ? part(
          first,
          fields.filter(({ body }) => !body),
        )
      : {},
    bodies: Object.fromEntries(bodies) as RecordFromClient['bodies'],
    deleted: {},
  }
}
