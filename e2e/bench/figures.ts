import type { Times } from './stopwatch'

const figures = new Map<string, number[]>()

export function note(times: Times): void {
  for (const [name, time] of Object.entries(times)) figures.set(name, [...(figures.get(name) ?? []), time])
}

/** One line for each thing that was waited for, in the order of their first times. */
export function printFigures(): void {
  const line = (name: string, ...cells: string[]) =>
    console.info(name.padEnd(52) + cells.map((cell) => cell.padStart(9)).join(''))
  console.info()
  line('milliseconds', 'median', 'fastest', 'slowest', 'rounds')
  for (const [name, times] of figures) {
    const sorted = times.toSorted((a, b) => a - b)
    const shown = [sorted[sorted.length >> 1], sorted[0], sorted.at(-1)]
    line(name, ...shown.map((time = NaN) => time.toFixed(0)), String(times.length))
  }
}
