import { ref } from 'vue'
import type { Row } from '@/components/host/host'

/**
 * Keeps what the user types into a cell apart from what references, formulas and scripts write there. Only the first
 * is ever reported or given up; whatever else stands in the row is the value that the user starts from.
 */
export function cellEntry(row: Row, field: string) {
  /** The text that the user has not finished yet. It stays on the screen whoever writes the cell meanwhile. */
  const typed = ref<string>()
  /** That text as it was put into the row, and the value that it covers. */
  let lent: { text: string; covered: unknown } | undefined

  const startValue = () => (lent && row[field] === lent.text ? lent.covered : row[field])

  function forget(): void {
    typed.value = lent = undefined
  }

  function giveUp(): void {
    if (lent) row[field] = startValue()
    forget()
  }

  return {
    typed,
    startValue,
    forget,
    giveUp,
    /** Scripts find a text in the row as it is typed. */
    typeText(text: string): void {
      lent = { text, covered: startValue() }
      row[field] = typed.value = text
    },
  }
}
