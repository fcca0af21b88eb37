import { isBlank } from '@common/blank'
import { valuesIn } from '@common/values-in'
import { textOf } from '@/lib/format/text'
import { commas } from '@/lib/read-value'
import type { Row } from '../host'
import { distinctRows, findRow, type LookUp } from './ask'
import { listed, type ReferPair } from './fill'

/*
 * A reference of several rows keeps in each of its fields a list of what it took of them, joined by commas. The lists
 * belong together place by place, and names may hold commas of their own.
 */

/** One text for each row, or nothing when they can't be told apart. */
function textsOf(value: unknown, count: number): string[] | undefined {
  const pieces = listed(value)
  if (count === 1) return [pieces.join()]
  if (isBlank(value)) return Array<string>(count).fill('')
  if (pieces.length === count) return pieces
  const texts = valuesIn(pieces.join())
  return texts.length === count ? texts : undefined
}

/** What a record holds of the rows that a field names. The shortest list says how many there are. */
export function heldRows(record: Row, pairs: readonly ReferPair[], field: string): Row[] {
  if (isBlank(record[field])) return []
  const values = pairs.map(({ target, column }) => [column, record[target]] as const)
  const count = Math.min(...values.flatMap(([, value]) => (isBlank(value) ? [] : listed(value).length)))
  const lists = values.map(([column, value]) => [column, textsOf(value, count)] as const)
  if (lists.some(([, texts]) => !texts)) return []
  const rows = Array.from({ length: count }, (_, place) =>
    Object.fromEntries(lists.map(([column, texts]) => [column, texts?.[place]])),
  )
  // A name alone may be known to the list by now, or have lost its look-up.
  return rows.filter((row) => pairs.length === 1 || Object.values(row).filter(Boolean).length > 1)
}

interface Several {
  /** The column that the field itself shows. */
  column: string
  pairs: readonly ReferPair[]
  /** Those that stood there before. */
  held: readonly Row[]
  /** Unknown names stay, with nothing beside them. */
  isFree: boolean
}

/** More than this is no name. */
const mostPieces = 4

/**
 * What the reference takes of all the rows that a typed text names, and which names are unknown. Those that it doesn't
 * hold yet are looked up.
 */
export async function findSeveral(
  question: LookUp,
  { column, pairs, held, isFree }: Several,
): Promise<{ row: Row; unknown: string[] }> {
  const parts = textOf(question.value).split(new RegExp(`(${commas.source})`))
  const places = Array.from({ length: (parts.length + 1) / 2 }, (_, place) => place)
  function textAt(place: number, length = 1): string {
    const text = parts.slice(2 * place, 2 * (place + length) - 1)
    return text.join('').trim()
  }
  const found = new Map<number, { rows: Row[]; length: number }>()
  const next = (place: number) => place + (found.get(place)?.length ?? 1)

  const left = [...held]
  const open = new Set<number>()
  for (let place = 0; place < places.length; place = next(place)) {
    for (let length = places.length - place; length > 0 && !found.has(place); length--) {
      const at = left.findIndex((row) => textOf(row[column]).trim() === textAt(place, length))
      if (at >= 0) found.set(place, { rows: left.splice(at, 1), length })
    }
    if (!found.has(place)) open.add(place)
  }

  async function rowNamed(value: string): Promise<Row | undefined> {
    for (const by of value ? new Set([question.column, column]) : []) {
      const row = await findRow({ ...question, column: by, value })
      if (row && !Array.isArray(row)) return row
    }
    return undefined
  }
  async function look(place: number, length: number, names = [textAt(place, length)]): Promise<void> {
    const rows = (await Promise.all(names.map(rowNamed))).filter((row) => row !== undefined)
    if (rows.length === names.length) found.set(place, { rows, length })
  }
  await Promise.all([...open].map((place) => look(place, 1)))
  // What is unknown by itself may be part of a name with a comma.
  for (let place = 0; place < places.length; place = next(place)) {
    for (let length = mostPieces; length > 1; length--) {
      const pieces = places.slice(place, place + length)
      const isOpen = pieces.length === length && pieces.every((piece) => open.has(piece))
      if (!isOpen || pieces.every((piece) => found.has(piece))) continue
      await look(place, length)
      if (next(place) === place + length) break
    }
  }

  // The browser puts blanks between cells that are pasted.
  const pasted = [...open].filter((place) => !found.has(place) && /\s/.test(textAt(place)))
  await Promise.all(pasted.map((place) => look(place, 1, textAt(place).split(/\s+/))))

  const rows: Row[] = []
  const unknown: string[] = []
  for (let place = 0; place < places.length; place = next(place)) {
    const [known, name] = [found.get(place)?.rows, textAt(place)]
    if (!known && name) unknown.push(name)
    if (known) rows.push(...known)
    else if (name && isFree) rows.push({ [column]: name })
  }
  const taken = distinctRows(rows, pairs)
  const lists = pairs.map((pair) => [pair.column, taken.map((row) => textOf(row[pair.column])).join()])
  return { row: Object.fromEntries(lists) as Row, unknown }
}
