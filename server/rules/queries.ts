import { AsyncLocalStorage } from 'node:async_hooks'
import { Fault } from '../../common/fault'
import { say, typed } from '../../common/sentence'
import { sectionsOf, tableOf, viewsOf, type DataModel } from '../company/model'
import { isMacro, mapTokens, parameterNames, tokensOf } from '../company/parameters'
import { recordFields } from '../company/tables'
import { columnOf } from '../company/where'
import type { Db, Row } from '../core/database'
import { refuse } from '../core/operation'
import { checkDesignerSql, readOrRefuse } from '../rights/designer-sql'
import type { Caller } from '../rights/forms'

interface Question {
  title: string
  /** Whether it reads records of the model that is being stored. */
  readsOwn: boolean
  sql: string
  /** What the record holds, by field. */
  given: Row
}

/** What the queries of rules have found, by question: whether there is a row, or why they can't be run. */
export type Answers = Map<string, boolean | Fault>

const found = new AsyncLocalStorage<{
  /** Holds for this work alone, whose records change it. */
  own: Answers
  others: Answers
  hasAsked: boolean
}>()

/** Ends the work that checks a record, where a query has to be run first. */
class Unanswered extends Error {
  constructor(readonly question: Question) {
    super(question.sql)
  }
}

/** A new record gets another key at each attempt, and is nowhere to be found by it. */
const nameOf = ({ sql, given }: Question) => JSON.stringify([sql, { ...given, keyid: '' }])

/**
 * The query without the record that it is asked for: a new one isn't stored yet, and no other is to count against itself,
 * as "there is one already".
 */
function amongOthers(model: DataModel, sql: string): string {
  const words = new Set(sql.toLowerCase().split(/\W+/))
  const views = viewsOf(model).map(([table]) => ({ table, record: 'keyid' }))
  const others = [...sectionsOf(model), ...views]
    .filter(({ table }) => words.has(table))
    .map(
      ({ table, record }) =>
        `${table} as not materialized (select * from main.${table} where ${record} <> {keyid})`,
    )
    .join(', ')
  if (!others) return sql
  const [first = '', second = ''] = tokensOf(sql.toLowerCase())
  const hasTables = first === 'with'
  const start = hasTables && second === 'recursive' ? 1 : 0
  return mapTokens(sql, (token, place) => {
    if (place !== start) return token
    return hasTables ? `${token} ${others},` : `with ${others} ${token}`
  })
}

/**
 * Whether a designer's query finds a row for a record, whose fields it names as parameters: "{ccustomer}". Of the model's
 * own records it reads the others.
 */
export function queryOf(
  db: Db,
  model: DataModel,
  { title, sql: written = '' }: { title: string; sql?: string | undefined },
): (key: string) => boolean {
  const sql = amongOthers(model, written)
  const fields = parameterNames(sql)
    .filter((name) => !isMacro(name))
    .map((name) => recordFields(model).get(name) ?? refuse(say`${model.title}没有字段[${typed(name)}]`))
  const columns = ["''", ...fields.map(columnOf)].join(', ')
  return (key) => {
    const run = found.getStore()
    // A start enters the company's own records.
    if (!run) return true
    const record = db.one(`select ${columns} from ${tableOf(model)} where keyid = ?`, key)
    const given = Object.fromEntries(fields.map(({ name }) => [name, record?.[name] ?? '']))
    const question = { title, sql, given, readsOwn: sql !== written }
    const answer = (question.readsOwn ? run.own : run.others).get(nameOf(question))
    if (answer === undefined) throw new Unanswered(question)
    if (answer instanceof Fault) throw answer
    return answer
  }
}

/** Whether the work had to wait for a query. What it stores is seen by the next ones only when it has ended. */
export const hasAsked = (): boolean => found.getStore()?.hasAsked ?? false

/**
 * Does work that checks records by rules. Transactions can't wait for a query: the work is undone where one is open, and
 * done anew with the answer. Queries see what was stored before. Work that belongs together may share its answers about
 * other models.
 */
export async function withQueries<Result>(
  caller: Caller,
  work: () => Result,
  others: Answers = new Map(),
): Promise<Awaited<Result>> {
  const run = { own: new Map() as Answers, others, hasAsked: false }
  for (;;) {
    try {
      return await found.run(run, work)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      const { question } = error
      const answers = question.readsOwn ? run.own : others
      answers.set(nameOf(question), await answerTo(caller, question))
      run.hasAsked = true
    }
  }
}

async function answerTo(caller: Caller, { title, sql, given }: Question): Promise<boolean | Fault> {
  const checked = await checkDesignerSql(caller, { sql }, given).catch(faultOrThrow)
  if (checked instanceof Fault) return checked
  const rows = await readOrRefuse(caller, checked).catch(faultOrThrow)
  return rows instanceof Fault
    ? refuse(say`业务规则“${typed(title)}”无法检查：${rows.reason}`)
    : rows.length > 0
}

function faultOrThrow(error: unknown): Fault {
  if (error instanceof Fault) return error
  throw error
}
