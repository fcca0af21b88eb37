import type { Row } from '@/components/host'

/** A button in the head of the card. */
export interface HeadButton {
  /** What the click script gets. */
  name?: string
  label?: string
  btntype?: string
  icon?: string
  size?: string
  round?: unknown
  padding?: string
  margin?: string
}

/** One list of a design holds the buttons of the head and those of the grid's bar; the latter have a `btnid`. */
export function splitButtons(stored: unknown): { head: HeadButton[]; toolbar: Row[] } {
  const all = (Array.isArray(stored) ? stored : []) as Row[]
  return { head: all.filter(({ btnid }) => !btnid), toolbar: all.filter(({ btnid }) => btnid) }
}
