import { Sum, sumUp } from '../../common/sum'
import type { Row } from '../core/database'
import { eachInPieces, mapInPieces } from '../core/pace'

export interface CrossTable {
  /** The texts that stand across; one empty text when rows are only summed up. */
  columns: string[]
  rows: { name: string; values: (number | undefined)[]; total: number }[]
  totals: number[]
  total: number
}

/** What stands at the head of lines or columns. */
interface Heads {
  textOf: (row: Row) => string
  /** Whether the texts are numbers, such as "1,200.00". */
  areNumbers: boolean
}

interface CrossPlan {
  by: Heads
  across?: Heads | undefined
  /** What is summed up; without it rows are counted. */
  measure?: ((row: Row) => number) | undefined
}

export const mostColumns = 100
export const mostLines = 5000
/** Of the names of all lines and columns, which are sorted in one go. */
const mostCharacters = 500_000

/** Sums up rows by one text, and beside each other by a second one; or says of which there would be too many. */
export async function crossTable(
  rows: readonly Row[],
  { by, across = { textOf: () => '', areNumbers: false }, measure = () => 1 }: CrossPlan,
): Promise<CrossTable | 'columns' | 'lines' | 'texts'> {
  const cells = new Map<string, Map<string, Sum>>()
  const totals = new Map<string, Sum>()
  let characters = 0
  await eachInPieces(rows, (row) => {
    if (characters > mostCharacters) return
    const [name, column, value] = [by.textOf(row), across.textOf(row), measure(row)]
    characters += (cells.has(name) ? 0 : name.length) + (totals.has(column) ? 0 : column.length)
    const line = cells.get(name) ?? new Map<string, Sum>()
    cells.set(name, line)
    for (const sums of [line, totals]) {
      const sum = sums.get(column) ?? new Sum()
      sums.set(column, sum)
      sum.add(value)
    }
  })
  if (totals.size > mostColumns) return 'columns'
  if (cells.size > mostLines) return 'lines'
  if (characters > mostCharacters) return 'texts'
  const columns = [...totals.keys()].sort(orderOf(across))
  const sumOf = (sums: ReadonlyMap<string, Sum>) => sumUp(Array.from(sums.values(), ({ total }) => total))
  return {
    columns,
    rows: await mapInPieces([...cells.keys()].sort(orderOf(by)), (name) => {
      const line = cells.get(name) ?? new Map<string, Sum>()
      return { name, values: columns.map((column) => line.get(column)?.total), total: sumOf(line) }
    }),
    totals: columns.map((column) => totals.get(column)?.total ?? 0),
    total: sumOf(totals),
  }
}

const inWords = new Intl.Collator('zh-CN', { numeric: true }).compare

/** What is blank comes first. */
function orderOf({ areNumbers }: Heads): (one: string, other: string) => number {
  const numberIn = (text: string) => (text ? Number(text.replaceAll(',', '')) : -Infinity)
  return areNumbers ? (one, other) => numberIn(one) - numberIn(other) : inWords
}
