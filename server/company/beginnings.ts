import type { ModelField } from './model'
import { columnOf, holdsText } from './where'

/**
 * A column of which no text is read beyond so many characters. Its length in bytes is known without reading it, and a
 * character has four at most.
 */
export function beginningOf(field: ModelField, most: number, end = "''"): string {
  const column = columnOf(field)
  return holdsText(field)
    ? `iif(octet_length(${column}) > ${most * 4}, substr(${column}, 1, ${most}) || ${end}, ${column}) as ${column}`
    : column
}
