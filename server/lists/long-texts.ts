// A page of a list tells the length of a long text in place of it, which costs nothing to read. Then as many come whole
// as there is room for, because scripts take values from these rows. Of the others comes the beginning: nobody reads more
// in a list. In place of a picture stands its address. So no record keeps the others from being shown.
import { cutMark, cutText } from '../../common/cut-text'
import type { ModelField } from '../company/model'
import { columnOf, holdsText } from '../company/where'
import type { Row, Sql, SqlValue } from '../core/database'
import { quoteName } from '../core/quote-name'

const shownLength = 4000
/** In bytes: no shorter text is cut. */
const longestWhole = shownLength * 4
/** In bytes: the database reads the whole of a text for its beginning. */
const mostRead = 40_000_000
/** A picture as its own text. */
export const writtenPicture = /^data:image\/(png|jpe?g|gif|bmp|webp|svg)(?:\+xml)?[^,]{0,100}?(;base64)?,/i

/** The column, with the length in bytes in place of a long text. */
export function pageColumn(field: ModelField): string {
  const column = columnOf(field)
  return holdsText(field)
    ? `iif(octet_length(${column}) > ${longestWhole}, '${cutMark}' || octet_length(${column}), ${column}) as ${column}`
    : column
}

interface LongText {
  row: Row
  name: string
  size: number
}

/** The long texts of a page, by how much of them is read. */
export interface LongTexts {
  whole: LongText[]
  begun: LongText[]
}

/** Finds them in rows of page columns. The shortest come first; the whole ones have so much room, in bytes. */
export function longTextsIn(rows: Row[], fields: ModelField[], room: number): LongTexts {
  const names = fields.filter(holdsText).map(({ name }) => name)
  const found: LongText[] = []
  for (const row of rows) {
    for (const name of names) {
      const value = row[name]
      if (typeof value !== 'string' || !value.startsWith(cutMark)) continue
      row[name] = cutMark
      found.push({ row, name, size: Number(value.slice(cutMark.length)) || 0 })
    }
  }
  found.sort((one, other) => one.size - other.size)
  const whole = fitting(found, room)
  return { whole, begun: fitting(found.slice(whole.length), mostRead) }
}

/** As many of the first ones as there is room for. */
function fitting(texts: LongText[], room: number): LongText[] {
  let size = 0
  return texts.filter((text) => (size += text.size) <= room)
}

/** What is read of them, by the key that no two rows share. */
export function longColumns({ whole, begun }: LongTexts, identity: string): Sql {
  const key = quoteName(identity)
  const names = [...new Set([...whole, ...begun].map(({ name }) => name))]
  const keysIn = (texts: LongText[], name: string): SqlValue =>
    JSON.stringify(texts.filter((text) => text.name === name).map(({ row }) => row[identity]))
  const columns = names.map((name) => {
    const column = quoteName(name)
    return `case when ${key} in (select value from json_each(?)) then ${column}
      when ${key} in (select value from json_each(?)) then substr(${column}, 1, ${shownLength}) end as ${column}`
  })
  return {
    text: columns.join(', '),
    values: names.flatMap((name) => [keysIn(whole, name), keysIn(begun, name)]),
  }
}

/** Puts what was read into the page. */
export function fillLongTexts(
  { whole, begun }: LongTexts,
  identity: string,
  read: Row[],
  addressOf: (key: SqlValue | undefined, field: string) => string,
): void {
  const byKey = new Map(read.map((row) => [row[identity], row]))
  const textOf = ({ row, name }: LongText) => byKey.get(row[identity] ?? null)?.[name] ?? ''
  for (const text of whole) text.row[text.name] = textOf(text)
  for (const text of begun) {
    const beginning = String(textOf(text))
    const address = writtenPicture.test(beginning) && addressOf(text.row[identity], text.name)
    // With the mark no record takes it in place of the picture.
    text.row[text.name] = address ? `${address}#${cutMark}` : cutText(beginning, shownLength - 1) || cutMark
  }
}
