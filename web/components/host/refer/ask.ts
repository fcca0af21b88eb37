import { joinConditions } from '@common/condition/join'
import { printComparison, printCondition, printName } from '@common/condition/print'
import { isCut } from '@common/cut-text'
import { parseRecord } from '@common/record-text'
import type { OpReply } from '@common/reply'
import { encode } from '@/lib/encoding'
import { TransportError } from '@/lib/request/failure'
import { accepted, callOperation, type CallOptions } from '@/lib/request/operation'
import type { Row } from '../host'
import type { ReferPair } from './fill'

export interface LookUp {
  refertype: string
  /** The column that must hold the value. */
  column: string
  value: unknown
  /** What the reference takes of the row. */
  pairs: readonly ReferPair[]
  /** A further condition, from the form's scripts. */
  condition?: string
  /** The columns that the reference takes, as its settings list them. */
  columns?: string
}

/** The reference row that a value stands for: null when there is none, a list when only the user can tell which of it. */
export type Found = Row | Row[] | null

export async function findRow(question: LookUp): Promise<Found> {
  const { refertype, column, value, pairs, condition = '', columns = '' } = question
  const request = { refertype, field: column, val: value, con: condition, reffields: columns }
  const { result } = accepted(await callOperation('sysdesign_refercheck', request))
  if (!Array.isArray(result)) throw new TransportError('garbled')
  const rows = distinctRows(result, pairs)
  return rows.length > 1 ? rows : (rows[0] ?? null)
}

/** A row of a reference list with the whole of its long texts, if the reference takes one that its page has cut. */
export async function wholeRow(
  refertype: string,
  row: Row,
  pairs: readonly ReferPair[],
  key = 'keyid',
): Promise<Row> {
  if (!row[key] || !pairs.some(({ column }) => isCut(row[column]))) return row
  const found = await findRow({ refertype, column: key, value: row[key], pairs })
  return found && !Array.isArray(found) ? found : row
}

interface PickedFrom {
  refertype: string
  /** The column that no two rows share. */
  key: string
  pairs: readonly ReferPair[]
  /** What else holds for the rows that may be picked. */
  condition: string
}

/** Milliseconds: nobody can do anything else meanwhile. */
const mostWaited = 30_000

/** Picked rows as the server has them now, each in its place. Those that may be picked no more have none. */
export async function rowsNow(
  picked: readonly Row[],
  { refertype, key, pairs, condition }: PickedFrom,
): Promise<(Row | undefined)[]> {
  const keys = picked.map((row) => String(row[key]))
  const where = joinConditions({
    lock: condition,
    where: printCondition({ kind: 'in', field: key, values: keys }),
  })
  const asked = { refertype, query: '', where, limit: keys.length }
  const rows = accepted(await referRows(asked, { timeout: mostWaited }))?.data
  if (!Array.isArray(rows)) throw new TransportError('garbled')
  const whole = await Promise.all((rows as Row[]).map((row) => wholeRow(refertype, row, pairs, key)))
  const byKey = new Map(whole.map((row) => [String(row[key]), row]))
  return keys.map((one) => byKey.get(one))
}

/** Rows of which the reference takes the same are one. */
export function distinctRows(rows: readonly Row[], pairs: readonly ReferPair[]): Row[] {
  const taken = rows.map((row) => JSON.stringify(pairs.map((pair) => row[pair.column] ?? null)))
  return rows.filter((_row, place) => taken.indexOf(taken[place] ?? '') === place)
}

/** Why a look-up has found nothing out: the server refuses it, or was not heard of. */
export type Unanswered = 'refused' | 'lost'

/** The same for look-ups that nobody waits for, so that their failures are told only where somebody does. */
export async function lookUp(question: LookUp, tell?: (error: unknown) => void): Promise<Found | Unanswered> {
  try {
    return await findRow(question)
  } catch (error) {
    console.error(`参照[${question.refertype}]检查失败`, error)
    tell?.(error)
    return error instanceof TransportError ? 'lost' : 'refused'
  }
}

/** Many new rows begin with the same values: one run asks the same question once. */
export function askOnce<Answer>(ask: (question: LookUp) => Promise<Answer>): typeof ask {
  const answers = new Map<string, Promise<Answer>>()
  return (question) => {
    const key = JSON.stringify(question)
    const answer = answers.get(key) ?? ask(question)
    answers.set(key, answer)
    return answer
  }
}

interface RowsAsked {
  refertype: string
  query: string
  where: string
  limit: number
}

async function referRows(
  { refertype, query, where, limit }: RowsAsked,
  options?: CallOptions,
): Promise<(OpReply & { data?: unknown }) | null> {
  const request = { query, where: encode(where), reftype: refertype, limit }
  return parseRecord(await callOperation('referdata', request, options))
}

/** How many rows a drop-down offers. */
const mostOffered = 20

/**
 * The rows that a typed text finds, for drop-downs; undefined when the server didn't say. Those that have it in full in
 * their `column` come first where there are more rows than are offered.
 */
export async function searchRefer(
  refertype: string,
  { query, column = '', condition = '' }: { query: string; column?: string | undefined; condition?: string },
): Promise<Row[] | undefined> {
  async function ask(where: string): Promise<Row[] | undefined> {
    const reply = await referRows({ refertype, query, where, limit: mostOffered })
    return Array.isArray(reply?.data) ? (reply.data as Row[]) : undefined
  }
  const rows = await ask(condition)
  const name = query.trim()
  if (!rows || rows.length < mostOffered || !name || !column) return rows
  const isNamed = `${printName(column)} ${printComparison("like N'*'", name)}`
  const named = await ask(joinConditions({ lock: condition, where: isNamed }))
  const others = rows.filter((row) => String(row[column] ?? '').toLowerCase() !== name.toLowerCase())
  return named && [...named, ...others]
}
