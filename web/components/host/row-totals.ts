import { toRaw } from 'vue'

/** How many rows a list has, by those of them that are here. */
const totals = new WeakMap<object, number>()

export function withTotal<Rows extends object>(rows: Rows, total: unknown): Rows {
  totals.set(toRaw(rows), Number(total ?? 0))
  return rows
}

/** For whoever draws rows as if they were all: how many there are, where some are missing. */
export function wholeLength(rows: unknown): number | undefined {
  const total = Array.isArray(rows) ? totals.get(toRaw(rows)) : undefined
  return total !== undefined && total > (rows as unknown[]).length ? total : undefined
}
