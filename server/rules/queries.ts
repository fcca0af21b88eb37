import { AsyncLocalStorage } from 'node:async_hooks'
import { addTo } from '../../common/add-to'
import { Fault } from '../../common/fault'
import { say, typed } from '../../common/sentence'
import { sectionsOf, tableOf, viewsOf, type DataModel } from '../company/model'
import { isMacro, mapTokens, parameterNames, tokensOf, withoutEnd } from '../company/parameters'
import { recordFields } from '../company/tables'
import { columnOf } from '../company/where'
import type { Db, Row, SqlValue } from '../core/database'
import { NotAnswered, type Query } from '../core/query-pool'
import { refuse, Refused } from '../core/refusal'
import { checkDesignerSql, readOrRefuse } from '../rights/designer-sql'
import type { Caller } from '../rights/forms'

/** What the database is asked about a record that is being checked. */
export interface Question {
  title: string
  /** Whether it reads records of the model that is being stored. */
  readsOwn: boolean
  /** Equal ones are asked once. A new record gets another key at each attempt, so that stands in none. */
  name: string
  /** The query, or why it can't be run. */
  read: (caller: Caller) => Query | Promise<Query | Fault>
}

/** Whether there is a row, or why the query can't be run. */
type Answer = boolean | Fault
/** By the names of the questions. */
export type Answers = Map<string, Answer>

interface Run {
  /** Holds for this work alone, whose records change it. */
  own: Answers
  others: Answers
  /** Those that the work has met, by their names: they are asked together. */
  open: Map<string, Question>
  /** Whether it goes on to its next records before they are answered. */
  looksAhead: boolean
  /** Whether it has checked a record by others of its model. */
  readsOwn: boolean
}

const found = new AsyncLocalStorage<Run>()

/** Ends the work that checks a record, where queries have to be run first. */
class Unanswered extends Error {}

/** Whether there is a row. Until somebody has asked the database, there passes for one. */
export function findsRow(question: Question): boolean {
  const run = found.getStore()
  // A start enters the company's own records.
  if (!run) return true
  run.readsOwn ||= question.readsOwn
  const answer = (question.readsOwn ? run.own : run.others).get(question.name)
  if (answer instanceof Fault) throw answer
  if (answer !== undefined) return answer
  run.open.set(question.name, question)
  return true
}

/** Checks a record. All that has to be asked about it is asked in one go, before anybody hears of the result. */
export function withAnswers<Result>(check: () => Result): Result {
  const result = check()
  const { looksAhead, readsOwn } = found.getStore() ?? {}
  if (readsOwn || !looksAhead) checkAnswers()
  return result
}

/**
 * The query without the record that it is asked for: a new one isn't stored yet, and no other is to count against itself,
 * as "there is one already".
 */
export function amongOthers(model: DataModel, sql: string): string {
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
    const record = db.one(`select ${columns} from ${tableOf(model)} where keyid = ?`, key)
    const given = Object.fromEntries(fields.map(({ name }) => [name, record?.[name] ?? '']))
    return findsRow({
      title,
      readsOwn: sql !== written,
      name: JSON.stringify([sql, { ...given, keyid: '' }]),
      read: (caller) => checkedQuery(caller, sql, given),
    })
  }
}

/** Whether the next record's queries have to see this one, which they do only when the work has ended. */
export const mustEnd = (): boolean => found.getStore()?.readsOwn === true

/** Work on many records ends with this, before anything of it is kept. */
export function checkAnswers(): void {
  if (found.getStore()?.open.size) throw new Unanswered()
}

/**
 * Does work that checks records by rules. Transactions can't wait for a query: the work is undone where one is open, and
 * done anew with the answer. Queries see what was stored before. Work on many records may share its answers about other
 * models.
 */
export async function withQueries<Result>(
  caller: Caller,
  work: () => Result,
  others?: Answers,
): Promise<Awaited<Result>> {
  const known = { own: new Map() as Answers, others: others ?? new Map(), looksAhead: Boolean(others) }
  for (;;) {
    const open = new Map<string, Question>()
    try {
      return await found.run({ ...known, open, readsOwn: false }, work)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      for (const [question, answer] of await answersTo(caller, open.values()))
        (question.readsOwn ? known.own : known.others).set(question.name, answer)
    }
  }
}

/** Those that differ by their values alone are asked in one go. */
async function answersTo(caller: Caller, questions: Iterable<Question>): Promise<[Question, Answer][]> {
  const answered: [Question, Answer][] = []
  const asked = new Map<string, { question: Question; values: SqlValue[] }[]>()
  for (const question of questions) {
    const query = await question.read(caller)
    if (query instanceof Fault) {
      answered.push([question, query])
      continue
    }
    const { text, values } = query
    addTo(asked, text, { question, values })
  }
  for (const [text, sets] of asked) {
    const each = sets.map(({ values }) => values)
    const query = { text: `select exists (${withoutEnd(text)}\n) as found`, values: [], each }
    const rows = await readOrRefuse(caller, query).catch(faultOrThrow)
    for (const [at, { question }] of sets.entries()) {
      if (!(rows instanceof Fault)) answered.push([question, rows[at]?.found === 1])
      else if (sets.length === 1) refuse(say`业务规则“${typed(question.title)}”无法检查：${rows.reason}`)
      else answered.push(...(await answersTo(caller, [question])))
    }
  }
  return answered
}

/** The query as it is asked, or why it never can be. What holds for the moment alone is thrown. */
export async function checkedQuery(caller: Caller, sql: string, given: Row = {}): Promise<Query | Fault> {
  const checked = await checkDesignerSql(caller, { sql }, given).catch(faultOrThrow)
  if (checked instanceof NotAnswered) throw checked
  return checked
}

function faultOrThrow(error: unknown): Fault {
  if (error instanceof Fault && !(error instanceof Refused && error.rest.undecided)) return error
  throw error
}
