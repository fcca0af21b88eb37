/** What people have entered and no page shows any more, because the company's files have lost its place. */
import { fieldPath } from '../../common/following-fields'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf } from '../company/company'
import { lostFieldsOf } from '../company/lost-fields'
import { bodyTableOf, sectionsOf, tableOf, type DataModel } from '../company/model'
import { sharingOf } from '../company/where'
import type { Db, Sql } from '../core/database'
import { quoteName } from '../core/quote-name'
import { goneChoices } from './field-words'

/** Each in a line, with the way back. */
export function lostData(db: Db): string[] {
  const { models } = companyOf(db)
  // Keyed by the table of a model's records, since a table of rows is known only by the table its
  // foreign key points to. This is how a lost body gets the file it belongs in.
  const owners = new Map([...models.values()].map((model) => [tableOf(model), fileOf(model)]))
  const bodies = new Set([...models.values()].flatMap((model) => (model.bodies ?? []).map(bodyTableOf)))
  const gone = goneChoices(db)
  return [
    ...[...models.values()].flatMap((model) => [...lostFields(db, model), ...lostChoices(db, model, gone)]),
    ...recordTables(db).flatMap(({ table, head }) => {
      // Tables that a present model still claims are done: what they lack came out of the fields
      // and choices above.
      if (owners.has(table) || bodies.has(table)) return []
      // Without a foreign key the table holds records itself, and its name gives the model's code:
      // "vo_order" becomes "order".
      if (!head) return lostModel(db, table.replace('vo_', ''))
      // The rows of a lost model come back with it.
      const owner = owners.get(head)
      return owner ? lostBody(db, table, owner) : []
    }),
  ]
}

const fileOf = ({ code }: DataModel) => `models/${code}.json`

/** All that were ever made; those of rows name the table of their records. */
const recordTables = (db: Db) =>
  db.all<{ table: string; head: string | null }>(
    `select name as "table", (select "table" from pragma_foreign_key_list(name)) as head from sqlite_master
     where type = 'table' and (name glob 'vo_*' or name glob 'vb_*') order by rowid`,
  )

/**
 * An entry of the model, and the column in which it leaves its mark on records. Values there
 * without the entry show that it was once in use.
 */
const states = [
  ['flow', 'cstate'],
  ['audit', 'cvery'],
] as const

/**
 * A lost entry or field is told only if its column still holds something, so taking out one that
 * nobody filled in stays silent.
 */
function lostFields(db: Db, model: DataModel): string[] {
  const file = fileOf(model)
  const lost = lostFieldsOf(db, model)
  const places = sectionsOf(model).flatMap(({ body, table }) =>
    (body ? (lost.bodies[body] ?? []) : lost.head).map((name) => ({
      table,
      name,
      title: fieldPath(body, name),
    })),
  )
  return [
    ...states
      .filter(([entry, column]) => !model[entry] && holdsValues(db, tableOf(model), column))
      .map(
        ([entry]) =>
          `${file} has no "${entry}" any more: records that had gone through it can be changed, and count as before when it comes back${entry === 'flow' ? waitingFor(db, model) : ''}`,
      ),
    ...places
      .filter(({ table, name }) => holdsValues(db, table, name))
      .map(
        ({ title }) =>
          `${file} has no field "${title}" any more, in which people have entered something: ${wayBack('field')}`,
      ),
  ]
}

/**
 * Goes on from the sentence before it, hence the leading full stop, and is empty when nothing
 * waits.
 */
function waitingFor(db: Db, { code }: DataModel): string {
  const running = runningIn(db, code)
  return running ? `. Until then nobody can decide on the ${running} that wait for an approval` : ''
}

const runningIn = (db: Db, code: string): number =>
  db.value<number>('select count(*) as count from flow_runs where model = ? and running = 1', code) ?? 0

function holdsValues(db: Db, table: string, column: string): boolean {
  // Has to come first: the query below names the column in its own text, and so needs one that
  // exists.
  if (!db.has('select 1 from pragma_table_xinfo(?) where name = ?', table, column)) return false
  // Null, an empty text and the number 0 all count as nothing entered. The first other value
  // settles it.
  return db.has(`select 1 from ${table} where coalesce(${quoteName(column)}, '') not in ('', 0) limit 1`)
}

/** Texts that never were choices are none here either, and a code that reads like its name is no loss. */
function lostChoices(db: Db, model: DataModel, gone: ReadonlyMap<string, FieldChoice[]>): string[] {
  // The key has to be spelled as in `gone`: "body lines.colour" for a field of rows, "model
  // order.colour" for one of the records themselves.
  return sectionsOf(model).flatMap(({ body, table, fields }) =>
    fields.flatMap((field) =>
      (gone.get(`${body ? `body ${body}` : `model ${model.code}`}.${field.name}`) ?? []).flatMap((choice) => {
        if (choice.code === choice.name) return []
        // The field may have another type since, in which the code is no value.
        const holding =
          field.type === 'list'
            ? sharingOf(field, [choice.code])
            : { text: `${quoteName(field.name)} = ?`, values: [choice.code] }
        // A list can hold the code among others, where a plain comparison would miss it. The count
        // comes as words, or empty if no row has the code, which drops the message.
        const found = countOf(db, table, body ? 'row' : 'record', holding)
        return found
          ? `${fileOf(model)} has no choice "${choice.name}" for "${field.title}" any more, and ${found} with it: people read its code "${choice.code}" there, until the choice comes back or the field gets another one`
          : []
      }),
    ),
  )
}

function lostBody(db: Db, table: string, file: string): string[] {
  const rows = countOf(db, table, 'row')
  return rows
    ? [
        `${file} has no body "${table.replace('vb_', '')}" any more, in which people have entered ${rows}: ${wayBack('body')}`,
      ]
    : []
}

/**
 * Runs are mentioned only along with records: if the table is empty, nothing is told, even if
 * `flow_runs` still has some for this code.
 */
function lostModel(db: Db, code: string): string[] {
  const records = countOf(db, `vo_${code}`, 'record')
  const running = runningIn(db, code)
  const underWay = running
    ? `, ${running} of them on the way through an approval, which nobody can decide or withdraw`
    : ''
  return records
    ? [`There is no models/${code}.json any more, but ${records}${underWay}: ${wayBack('model')}`]
    : []
}

/**
 * `what` is "field", "body" or "model". The part about saved pages is left out for fields.
 */
const wayBack = (what: string) =>
  `it all comes back with the ${what}. To call a ${what} otherwise, change its "title" alone${what === 'field' ? '' : ', and on pages that a designer has saved'}`

/**
 * Without a condition the text "1" is true for every row, so the whole table is counted. The table
 * stands in the query's text because a name can't be bound as a value.
 */
function countOf(
  db: Db,
  table: string,
  what: string,
  { text, values }: Sql = { text: '1', values: [] },
): string {
  const count = db.value<number>(`select count(*) from ${table} where ${text}`, ...values)
  // 1 gives "1 record", 3 gives "3 records", and 0 gives an empty text, which callers take as
  // nothing to tell.
  return count ? `${count} ${what}${count === 1 ? '' : 's'}` : ''
}
