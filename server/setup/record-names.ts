/** Records hold the names of people and departments: lists, filters, queries and charts know them by these alone. */
import { colleagues } from '../company/colleagues'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import { columnsNaming, type Kind } from '../form-words/naming-columns'
import { formsOf, rereadForm } from '../rights/stored-forms'

export interface Renamed {
  code: string
  former: string
  name: string
  /** The name alone tells who is meant. */
  isAlone: boolean
}

/** Who has another name in the company's files than at the last start. */
export function renamedIn(db: Db, kind: Kind): Renamed[] {
  const known = db.all<{ code: string; name: string }>(`select code, name from ${kind}`)
  return companyOf(db).staff[kind].flatMap(({ code, name }) => {
    const { name: former = name } = known.find((one) => one.code === code) ?? {}
    const isAlone = !known.some((one) => one.code !== code && one.name === former)
    return former.trim() === name.trim() ? [] : [{ code, former, name, isAlone }]
  })
}

/** Stands around new names until all are there: somebody may get the one that another has had. No text has this letter. */
const mark = '\ue000'

/** Gives them their new names in all records, in the filters that people have kept, and in what pages show. */
export function followNames(db: Db, kind: Kind): void {
  const renamed = renamedIn(db, kind)
  if (!renamed.length) return
  for (const { former, name } of renamed)
    db.run('insert or ignore into former_names (former, name) values (?, ?)', former, name)
  const places: Place[] = [
    ...[...companyOf(db).models.values()]
      .flatMap((model) => columnsNaming(db, kind, model))
      .map(({ table, column, code }) => ({
        table,
        column: quoteName(column),
        ...(code && { code: quoteName(code) }),
      })),
    { table: 'filter_solutions', column: 'solution', sign: '"', written: inJson },
    { table: 'filter_sets', column: 'sets', sign: '"', written: inJson },
    // Its conditions and queries write them as "'Ann'".
    { table: 'form_data_sets', column: 'definition', sign: "''", written: inQuery },
  ]
  for (const { table, column, code = "''", sign = ',', written = String } of places) {
    const writtenThere = JSON.stringify(
      renamed.map((one) => ({ ...one, former: written(one.former), name: written(one.name) })),
    )
    const within = (text: string) => `'${sign}' || ${text} || '${sign}'`
    const names = `replace(${within(column)}, ${within('_former')}, ${within(`'${mark}' || _name || '${mark}'`)})`
    // Of two people with one name in a field, nobody knows which of them is meant where.
    const isOnce = `length(${column}) - length(replace(${column}, _former, '')) = length(_former)`
    const replaceOne = () =>
      db.run(
        `update ${table} set ${column} = substr(${names}, 2, length(${names}) - 2)
         from (select value ->> 'code' as _code, value ->> 'former' as _former, value ->> 'name' as _name,
           value ->> 'isAlone' as _alone from json_each(?))
         where instr(${within(column)}, ${within('_former')})
           and (_alone or instr(${within(code)}, ${within('_code')}) and ${isOnce})`,
        writtenThere,
      )
    // Each row gets one new name at a time.
    while (replaceOne().changes);
    db.run(
      `update ${table} set ${column} = replace(${column}, '${mark}', '') where instr(${column}, '${mark}')`,
    )
  }
  for (const form of formsOf(db).keys()) rereadForm(db, form)
}

interface Place {
  table: string
  column: string
  /** Tells by a code whom a record means. */
  code?: string
  /** Stands around each name, where there may be several. */
  sign?: string
  /** How a name is written there. */
  written?: (name: string) => string
}

const inJson = (text: string) => JSON.stringify(text).slice(1, -1)
const inQuery = (text: string) => inJson(text.replaceAll("'", "''"))

/** Two colleagues with one name: each in a line. */
export const namesakes = (db: Db): string[] =>
  db
    .all<{ name: string; codes: string }>(
      `select name, group_concat(code, ', ') as codes from ${colleagues} group by name having count(*) > 1`,
    )
    .map(
      ({ name, codes }) =>
        `Several people are called ${name} (${codes}): lists, filters and charts can't tell them apart. Add something to their names in company/people.json, and records follow`,
    )
