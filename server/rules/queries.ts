import { AsyncLocalStorage } from 'node:async_hooks'
import { Fault } from '../../common/fault'
import { say, typed } from '../../common/sentence'
import { tableOf, type DataModel } from '../company/model'
import { isMacro, parameterNames } from '../company/parameters'
import { recordFields } from '../company/tables'
import { columnOf } from '../company/where'
import type { Db, Row } from '../core/database'
import { refuse } from '../core/operation'
import { checkDesignerSql, runDesignerSql } from '../rights/designer-sql'
import type { Caller } from '../rights/forms'

interface Question {
  title: string
  sql: string
  /** What the record holds, by field. */
  given: Row
}

/** What the queries of rules have found, by question: whether there is a row, or why they can't be run. */
const found = new AsyncLocalStorage<Map<string, boolean | Fault>>()

/** Ends the work that checks a record, where a query has to be run first. */
class Unanswered extends Error {
  constructor(readonly question: Question) {
    super(question.sql)
  }
}

/** A new record gets another key at each attempt, and is nowhere to be found by it. */
const nameOf = ({ sql, given }: Question) => JSON.stringify([sql, { ...given, keyid: '' }])

/** Whether a designer's query finds a row for a record, whose fields it names as parameters: "{ccustomer}". */
export function queryOf(
  db: Db,
  model: DataModel,
  { title, sql = '' }: { title: string; sql?: string | undefined },
): (key: string) => boolean {
  const fields = parameterNames(sql)
    .filter((name) => !isMacro(name))
    .map((name) => recordFields(model).get(name) ?? refuse(say`${model.title}没有字段[${typed(name)}]`))
  const columns = ["''", ...fields.map(columnOf)].join(', ')
  return (key) => {
    const answers = found.getStore()
    // A start enters the company's own records.
    if (!answers) return true
    const record = db.one(`select ${columns} from ${tableOf(model)} where keyid = ?`, key)
    const given = Object.fromEntries(fields.map(({ name }) => [name, record?.[name] ?? '']))
    const question = { title, sql, given }
    const answer = answers.get(nameOf(question))
    if (answer === undefined) throw new Unanswered(question)
    if (answer instanceof Fault) throw answer
    return answer
  }
}

/**
 * Does work that checks records by rules. Transactions can't wait for a query: the work is undone where one is open, and
 * done anew with the answer. Queries see what was stored before.
 */
export async function withQueries<Result>(caller: Caller, work: () => Result): Promise<Awaited<Result>> {
  const answers = new Map<string, boolean | Fault>()
  for (;;) {
    try {
      return await found.run(answers, work)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      answers.set(nameOf(error.question), await answerTo(caller, error.question))
    }
  }
}

async function answerTo(caller: Caller, { title, sql, given }: Question): Promise<boolean | Fault> {
  const fault = await checkDesignerSql(caller, { sql }, given).then(() => undefined, faultOrThrow)
  if (fault) return fault
  const rows = await runDesignerSql(caller, { sql }, given).catch(faultOrThrow)
  return rows instanceof Fault
    ? refuse(say`业务规则“${typed(title)}”无法检查：${rows.reason}`)
    : rows.length > 0
}

function faultOrThrow(error: unknown): Fault {
  if (error instanceof Fault) return error
  throw error
}
