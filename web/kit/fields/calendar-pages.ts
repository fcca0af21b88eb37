/** What a calendar shows: the days of a month, the months of a year, years, or decades for dates that lie far away. */
export type View = 'days' | 'months' | 'years' | 'decades'

interface Page {
  columns: number
  /** How many months a cell and the whole page hold. A day holds none. */
  cell: number
  months: number
  /** What a cell leads to. */
  inner?: View
}

export const pages: Readonly<Record<View, Page>> = {
  days: { columns: 7, cell: 0, months: 1 },
  months: { columns: 4, cell: 1, months: 12, inner: 'days' },
  years: { columns: 4, cell: 12, months: 120, inner: 'months' },
  decades: { columns: 3, cell: 120, months: 1440, inner: 'years' },
}

const monthsOf = (day: Date) => day.getFullYear() * 12 + day.getMonth()
const monthAt = (months: number) => new Date(Math.floor(months / 12), months % 12)

export function addDays(day: Date, days: number): Date {
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + days)
}

/** The same day of another month, or its last one. */
export function addMonths(day: Date, months: number): Date {
  const last = addDays(monthAt(monthsOf(day) + months + 1), -1)
  return new Date(last.getFullYear(), last.getMonth(), Math.min(day.getDate(), last.getDate()))
}

export function addCells(view: View, day: Date, cells: number): Date {
  const { cell } = pages[view]
  return cell ? addMonths(day, cells * cell) : addDays(day, cells)
}

/** Whether nothing from the first day on may be chosen before the end. */
export function isClosed(first: Date, end: Date, isForbidden: (day: Date) => boolean): boolean {
  for (let day = first; day < end; day = addDays(day, 1)) if (!isForbidden(day)) return false
  return true
}

/** The first day of the cell that a day lies in. */
export function cellOf(view: View, day: Date): Date {
  const { cell } = pages[view]
  return cell ? monthAt(monthsOf(day) - (monthsOf(day) % cell)) : addDays(day, 0)
}

/** The cells of the page that a day lies in, row by row. Weeks begin on Sunday (0) or Monday (1). */
export function calendarRows(view: View, day: Date, weekStart: number): Date[][] {
  const { columns, cell, months } = pages[view]
  const first = monthAt(monthsOf(day) - (monthsOf(day) % months))
  const start = cell ? first : startOfWeek(first, weekStart)
  const length = cell ? months / cell : 42
  return Array.from({ length: Math.ceil(length / columns) }, (_, row) =>
    Array.from({ length: Math.min(columns, length - row * columns) }, (_, column) =>
      addCells(view, start, row * columns + column),
    ),
  )
}

export function startOfWeek(day: Date, weekStart: number): Date {
  return addDays(day, -((day.getDay() - weekStart + 7) % 7))
}
