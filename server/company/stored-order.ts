import { createHash } from 'node:crypto'
import type { Db } from '../core/database'
import { letterCode, letterPlaces } from '../core/letter-places.mjs'
import { quoteName } from '../core/quote-name'
import { tableOf, type DataModel, type ModelField } from './model'
import { isReadByLetters } from './reading-order'
import type { Sources } from './source'

/**
 * The database has no order of its own for how people read texts. So each record keeps, in one column, where the letters
 * stand of those texts by which its lists open: an index of them gives any page at once.
 */
export const orderColumn = 'zolva_order'

/** Texts that are alike as far as this are sorted by the codes of their letters. */
const comparedLetters = 32

interface Sorted {
  lists: Sources
  refers: Sources
}

/** The texts of a model by which its lists and references open. */
export function openingTexts({ lists, refers }: Sorted, model: DataModel): string[] {
  const names = [...lists.values(), ...refers.values()]
    .filter((source) => source.model?.code === model.code)
    .flatMap(({ sort, fields }) => sort.flatMap(({ property }) => fields.get(property) ?? []))
    .filter((field) => isReadByLetters(field) && model.fields.some(({ name }) => name === field.name))
    .map(({ name }) => name)
  return [...new Set(names)].sort()
}

/** What records are sorted by before a field itself, if it is one of these texts. A list may give it choices. */
export function storedOrder(texts: readonly string[], field: ModelField, owner = ''): string[] {
  const at = isReadByLetters(field) ? texts.indexOf(field.name) : -1
  return at < 0 ? [] : [`substr(${owner}${orderColumn}, ${at * comparedLetters + 1}, ${comparedLetters})`]
}

const placesOf = (from: number, to: number) =>
  Array.from(
    { length: to - from },
    (_, at) =>
      `coalesce((select place from letter_places where letter = min(${letterCode('text', from + at + 1)}, ${lastLetter})), '')`,
  ).join(' || ')

/** Most texts are short, and each letter takes its time. */
const shortText = 8

function orderOf(texts: readonly string[], row = ''): string {
  const keys = texts.map((name) => {
    const [start, rest] = [placesOf(0, shortText), placesOf(shortText, comparedLetters)]
    return `(select ${start} || iif(length(text) > ${shortText}, ${rest}, '')
      from (select ${row + quoteName(name)} as text))`
  })
  // All but the last have one length, so that each has its place.
  return keys
    .map((key, at) => (at < keys.length - 1 ? `printf('%-!${comparedLetters}s', ${key})` : key))
    .join(' || ')
}

/** They serve whoever writes to the table. */
export function orderTriggers(sorted: Sorted, model: DataModel): string[] {
  const texts = openingTexts(sorted, model)
  if (!texts.length) return []
  const table = tableOf(model)
  return Object.entries({ new: 'insert', changed: `update of ${texts.map(quoteName).join(', ')}` }).map(
    ([name, event]) => `create trigger ${table}_order_of_${name} after ${event} on ${table} begin
  update ${table} set ${orderColumn} = ${orderOf(texts, 'new.')} where _rowid_ = new._rowid_;
end;`,
  )
}

/** Signs beyond it are rare, and stand behind all others. */
const lastLetter = 0xffff

/** As texts that the database compares by their codes, among which some are taken. */
function writtenPlaces(places: Buffer): string[] {
  const [first, taken, afterTaken] = [0x21, 0xd800, 0xe000]
  return Array.from({ length: lastLetter }, (_, letter) => {
    const code = places.readUInt16BE(letter * 2) + first
    return String.fromCharCode(code < taken ? code : code - taken + afterTaken)
  }).concat('\uffff')
}

/** Another version of Node.js may sort letters otherwise, and other lists by other texts: then all records are done anew. */
export function renewOrder(db: Db, sorted: Sorted & { models: ReadonlyMap<string, DataModel> }): void {
  const places = letterPlaces()
  const fingerprintOf = (content: string | Buffer) => createHash('sha256').update(content).digest('hex')
  const letters = fingerprintOf(places)
  const isKnown = (name: string, fingerprint: string) =>
    db.has('select 1 from stored_orders where name = ? and fingerprint = ?', name, fingerprint)
  const note = (name: string, fingerprint: string) =>
    db.run('insert or replace into stored_orders (name, fingerprint) values (?, ?)', name, fingerprint)
  db.transaction(() => {
    if (!isKnown('letters', letters)) {
      db.run(
        'insert or replace into letter_places (letter, place) select key, value from json_each(?)',
        JSON.stringify(writtenPlaces(places)),
      )
      note('letters', letters)
    }
    for (const model of sorted.models.values()) {
      const texts = openingTexts(sorted, model)
      const fingerprint = fingerprintOf(letters + orderOf(texts))
      if (isKnown(tableOf(model), fingerprint)) continue
      if (texts.length) fillColumn(db, tableOf(model), orderOf(texts))
      note(tableOf(model), fingerprint)
    }
  })
}

/** Indexes are made faster than changed. */
function fillColumn(db: Db, table: string, order: string): void {
  const indexes = db.all<{ name: string; sql: string }>(
    `select name, sql from sqlite_master where type = 'index' and tbl_name = ? and sql like '%${orderColumn}%'`,
    table,
  )
  for (const { name } of indexes) db.script(`drop index ${quoteName(name)}`)
  db.run(`update ${table} set ${orderColumn} = ${order}`)
  for (const { sql } of indexes) db.script(sql)
}
