// A page of a list tells the length of a long text in place of it, which costs nothing to read. Then as many come whole
// as there is room for, because scripts take values from these rows. Pictures are texts too, and have more room. Of the
// others comes the beginning: nobody reads more in a list. So no record keeps the others from being shown.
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
/** For a picture as large as a record may hold, and not for a page of them. */
const roomOfPictures = 8_000_000

/** The column, with the length in bytes in place of a long text. */
export function pageColumn(field: ModelField): string {
  const column = columnOf(field)
  return holdsText(field)
    ? `iif(octet_length(${column}) > ${longestWhole}, '${cutMark}' || octet_length(${column}), ${column}) as ${column}`
    : column
}

const pictureMark = 'data:'

interface LongText {
  row: Row
  name: string
  size: number
}

/** The long texts of a page, by how much of them is read. */
export interface LongTexts {
  whole: LongText[]
  /** Those of them that are pictures come whole. */
  maybePictures: LongText[]
  begun: LongText[]
}

interface Reader {
  /** For whole texts, in bytes. */
  room: number
  /** Whether some page shows a column as a picture. Else nobody needs more of it than of other texts. */
  mayBePicture: (name: string) => boolean
}

/** Finds them in rows of page columns. The shortest come first. */
export function longTextsIn(rows: Row[], fields: ModelField[], { room, mayBePicture }: Reader): LongTexts {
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
  const longer = found.slice(whole.length)
  const drawn = new Set([...new Set(longer.map(({ name }) => name))].filter(mayBePicture))
  const maybePictures = new Set(
    fitting(
      longer.filter(({ name }) => drawn.has(name)),
      roomOfPictures,
    ),
  )
  const begun = fitting(
    longer.filter((text) => !maybePictures.has(text)),
    mostRead,
  )
  return { whole, maybePictures: [...maybePictures], begun }
}

/** As many of the first ones as there is room for. */
function fitting(texts: LongText[], room: number): LongText[] {
  let size = 0
  return texts.filter((text) => (size += text.size) <= room)
}

/** What is read of them, by the key that no two rows share. */
export function longColumns({ whole, maybePictures, begun }: LongTexts, identity: string): Sql {
  const key = quoteName(identity)
  const names = [...new Set([...whole, ...maybePictures, ...begun].map(({ name }) => name))]
  const keysIn = (texts: LongText[], name: string): SqlValue =>
    JSON.stringify(texts.filter((text) => text.name === name).map(({ row }) => row[identity]))
  const columns = names.map((name) => {
    const column = quoteName(name)
    return `case when ${key} in (select value from json_each(?)) then ${column}
      when ${key} in (select value from json_each(?)) and substr(${column}, 1, 5) = '${pictureMark}' then ${column}
      when ${key} in (select value from json_each(?)) then substr(${column}, 1, ${shownLength}) end as ${column}`
  })
  return {
    text: columns.join(', '),
    values: names.flatMap((name) => [
      keysIn(whole, name),
      keysIn(maybePictures, name),
      keysIn([...maybePictures, ...begun], name),
    ]),
  }
}

/** Puts what was read into the page. */
export function fillLongTexts(
  { whole, maybePictures, begun }: LongTexts,
  identity: string,
  read: Row[],
): void {
  const byKey = new Map(read.map((row) => [row[identity], row]))
  const textOf = ({ row, name }: LongText) => byKey.get(row[identity] ?? null)?.[name] ?? ''
  for (const text of whole) text.row[text.name] = textOf(text)
  const beginningOf = (text: LongText) => cutText(String(textOf(text)), shownLength - 1) || cutMark
  for (const text of maybePictures)
    text.row[text.name] = String(textOf(text)).startsWith(pictureMark) ? textOf(text) : beginningOf(text)
  for (const text of begun) text.row[text.name] = beginningOf(text)
}
