import type { Row } from '../core/database'

export interface CrossTable {
  /** The texts that stand across; one empty text when rows are only summed up. */
  columns: string[]
  rows: { name: string; values: (number | undefined)[]; total: number }[]
  totals: number[]
  total: number
}

export interface CrossPlan {
  by: (row: Row) => string
  across?: ((row: Row) => string) | undefined
  /** What is summed up; without it rows are counted. */
  measure?: ((row: Row) => number) | undefined
}

/** Sums up rows by one text, and beside each other by a second one. */
export function crossTable(
  rows: readonly Row[],
  { by, across = () => '', measure = () => 1 }: CrossPlan,
): CrossTable {
  const cells = new Map<string, Map<string, number>>()
  const totals = new Map<string, number>()
  for (const row of rows) {
    const [name, column, value] = [by(row), across(row), measure(row)]
    const line = cells.get(name) ?? new Map<string, number>()
    cells.set(name, line)
    line.set(column, (line.get(column) ?? 0) + value)
    totals.set(column, (totals.get(column) ?? 0) + value)
  }
  const order = new Intl.Collator('zh-CN', { numeric: true }).compare
  const columns = [...totals.keys()].sort(order)
  const sum = (values: Iterable<number>) => [...values].reduce((total, value) => total + value, 0)
  return {
    columns,
    rows: [...cells.keys()].sort(order).map((name) => {
      const line = cells.get(name) ?? new Map<string, number>()
      return { name, values: columns.map((column) => line.get(column)), total: sum(line.values()) }
    }),
    totals: columns.map((column) => totals.get(column) ?? 0),
    total: sum(totals.values()),
  }
}
