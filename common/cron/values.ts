/** "*", a, a-b, and each of them with a step: a/n. */
const entryForm = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/

interface Bounds {
  low: number
  high: number
  /** 22-3 goes on at the lowest value; the years don't. */
  isCyclic?: boolean
}

/** The values that a field of a cron expression names, ascending. One with anything else in it names none. */
export function fieldValues(text: string, { low, high, isCyclic = true }: Bounds): number[] {
  const entries = text
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean)
    .map((part) => entryForm.exec(part === '?' ? '*' : part))
  if (entries.includes(null)) return []

  const size = high - low + 1
  const found = new Set<number>()
  for (const [, from, to, step] of entries as RegExpExecArray[]) {
    const start = Number(from ?? low)
    const isAlone = from && !to && !step
    const end = Math.min(isAlone ? start : Number(to ?? high), high)
    const isReversed = end < start
    if (start > high || Number(step) < 1 || (isReversed && !isCyclic)) continue
    const last = isReversed ? end + size : end
    for (let value = start; value <= last; value += Number(step ?? 1)) {
      found.add(value > high ? value - size : value)
    }
  }
  return [...found].filter((value) => value >= low).sort((one, other) => one - other)
}
