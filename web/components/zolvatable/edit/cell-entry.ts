import { textOf } from '@/lib/format/text'
import { isLine } from '@/lib/lines'
import type { Row } from '@/components/host/host'
import { beginningRow } from '@/components/host/record/changes'

/**
 * Lends a row the text that is being typed into one of its cells: scripts find it there. Whatever else stands in the row is
 * the value that the user starts from.
 */
export function cellEntry(row: Row, field: string) {
  /** The text as it was put into the row, and the value that it covers. */
  let lent: { text: string; covered: unknown } | undefined

  /** What is being typed makes no line of a row that stands ready: only what somebody has finished does. */
  const put = (value: unknown) => void ((isLine(row) ? row : beginningRow(row))[field] = value)

  const startValue = () => (lent && row[field] === lent.text ? lent.covered : row[field])

  return {
    startValue,
    lend(text: string): void {
      const covered = startValue()
      const isBack = text === textOf(covered)
      lent = isBack ? undefined : { text, covered }
      put(isBack ? covered : text)
    },
    takeBack(): void {
      if (lent) put(startValue())
      lent = undefined
    },
    /** Something else has written the cell. */
    forget(): void {
      lent = undefined
    },
  }
}
