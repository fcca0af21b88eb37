import { companyOf, findModel } from '../company/company'
import { bindParameters } from '../company/parameters'
import type { Source, Sources } from '../company/source'
import { whereOf } from '../company/where'
import type { Sql } from '../core/database'
import { mayUseSource } from './access'
import { listedRows, mayRead, type Caller } from './forms'

/** Whether somebody sees a record in whichever way: in a form, by a task, or in a list or reference that is theirs. */
export function seesRecord(code: string, key: string, caller: Caller): boolean {
  if (mayRead(code, key, caller)) return true
  const { lists, refers } = companyOf(caller.db)
  const model = findModel(caller.db, code)
  const over = (sources: Sources) =>
    [...sources.values()].filter(
      (source) =>
        source.origins.includes(model) && source.fields.has('keyid') && mayUseSource(source, caller),
    )
  const wanted = { text: '?', values: [key] }
  return (
    over(refers).some((source) => showsOneOf(wanted, source, caller)) ||
    over(lists).some((source) => showsOneOf(wanted, source, caller, listedRows(source.name, caller)))
  )
}

/** Whether a list or reference has a row with one of these keys, among those that are visible if some are not. */
export function showsOneOf(keys: Sql, source: Source, { db, user }: Caller, visible?: Sql): boolean {
  const rows = bindParameters(source, user)
  const tests = [whereOf([source.condition], source.fields), ...(visible ? [visible] : [])]
  return db.has(
    `select 1 from ${rows.text} m where m.keyid in (${keys.text})
     and ${tests.map(({ text }) => text).join(' and ')}`,
    ...[rows, keys, ...tests].flatMap(({ values }) => values),
  )
}
