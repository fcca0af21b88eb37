import { refuse } from '../core/refusal'

// An import is held in memory whole, and each of its rows is worked on in one go.
export const mostImportedRows = 200_000
const mostValues = 8_000_000
const mostCharacters = 160_000_000
export const mostColumns = 1000
export const longestRow = 300_000

export function tooMuch(): never {
  return refuse('数据量过大，请分次导入')
}

/** A line of an import by the names of its columns. */
export type SheetRow = Record<string, unknown>

/** Gives a function that lets the rows of one import pass, and refuses the one that is too much. */
export function rowCounter(): (row: SheetRow) => SheetRow {
  const names = new Set<string>()
  const total = { rows: 0, values: 0, characters: 0 }
  let length = 0

  function measure(value: unknown): void {
    length += typeof value === 'string' ? value.length + 1 : 1
    if (++total.values > mostValues || length > longestRow) tooMuch()
    if (Array.isArray(value)) value.forEach(measure)
    else if (typeof value === 'object' && value !== null) {
      for (const [name, member] of Object.entries(value)) {
        // Rows bring a few names of their own beside those of the columns.
        if (names.add(name).size > 2 * mostColumns) tooMuch()
        length += name.length
        measure(member)
      }
    }
  }

  return (row) => {
    length = 0
    measure(row)
    total.characters += length
    return ++total.rows > mostImportedRows || total.characters > mostCharacters ? tooMuch() : row
  }
}

/** Each record of an import gets a copy of what it begins with. */
export function checkCopies(count: number, { length }: string): void {
  if (count * length > mostCharacters) tooMuch()
}
