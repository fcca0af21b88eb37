export interface Line {
  text: string
  /** Only in the second text, or only in the first. */
  change?: 'added' | 'removed'
}

/** Of one text. */
export const mostCharacters = 2_000_000

/** Beyond this many pairs of lines a comparison would keep the server busy. */
const mostPairs = 25_000_000

/** The lines of two texts in one list: those that both have, and what was added and removed between them. */
export function differences(before: readonly string[], after: readonly string[]): Line[] {
  let start = 0
  while (start < before.length && before[start] === after[start]) start++
  let end = 0
  const shorter = Math.min(before.length, after.length) - start
  while (end < shorter && before.at(-1 - end) === after.at(-1 - end)) end++
  return [
    ...before.slice(0, start).map((text) => ({ text })),
    ...between(before.slice(start, before.length - end), after.slice(start, after.length - end)),
    ...before.slice(before.length - end).map((text) => ({ text })),
  ]
}

function between(before: string[], after: string[]): Line[] {
  const removed = (text: string): Line => ({ text, change: 'removed' })
  const added = (text: string): Line => ({ text, change: 'added' })
  const width = after.length + 1
  if (before.length * width > mostPairs) return [...before.map(removed), ...after.map(added)]

  // The most lines in common from here to both ends.
  const common = new Uint32Array((before.length + 1) * width)
  const at = (i: number, j: number) => common[i * width + j] ?? 0
  for (let i = before.length - 1; i >= 0; i--) {
    for (let j = after.length - 1; j >= 0; j--) {
      common[i * width + j] =
        before[i] === after[j] ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1))
    }
  }
  const lines: Line[] = []
  let [i, j] = [0, 0]
  while (i < before.length || j < after.length) {
    const [old, newer] = [before[i], after[j]]
    if (old !== undefined && old === newer) {
      lines.push({ text: old })
      i++
      j++
    } else if (old !== undefined && (newer === undefined || at(i + 1, j) >= at(i, j + 1))) {
      lines.push(removed(old))
      i++
    } else if (newer !== undefined) {
      lines.push(added(newer))
      j++
    }
  }
  return lines
}
