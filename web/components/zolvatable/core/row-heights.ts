/**
 * Where each row of a long list begins. Rows are `base` high until a higher one was seen, so a list of any length costs
 * nothing before.
 */
export interface RowHeights {
  /** The top of a row; of the row behind the last one: the height of all. */
  top(index: number): number
  /** The row at a height. */
  at(height: number): number
  /** Whether that changed anything. */
  set(index: number, height: number): boolean
}

export function rowHeights(count: number, base: number): RowHeights {
  const extras = new Map<number, number>()
  /** Sums of the extras, as a tree: a change and a look-up take a few steps each. */
  let sums: Float64Array | undefined

  function extraAbove(index: number): number {
    let sum = 0
    if (sums) for (let node = index; node > 0; node -= node & -node) sum += sums[node] ?? 0
    return sum
  }

  const top = (index: number) => index * base + extraAbove(index)

  return {
    top,
    at(height) {
      let low = 0
      let high = Math.max(0, count - 1)
      while (low < high) {
        const middle = (low + high + 1) >> 1
        if (top(middle) <= height) low = middle
        else high = middle - 1
      }
      return low
    },
    set(index, height) {
      const extra = Math.max(0, height - base)
      const change = extra - (extras.get(index) ?? 0)
      if (!change) return false
      extras.set(index, extra)
      sums ??= new Float64Array(count + 1)
      for (let node = index + 1; node <= count; node += node & -node) sums[node] = (sums[node] ?? 0) + change
      return true
    },
  }
}
