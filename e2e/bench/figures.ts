import type { Times } from './stopwatch'

const figures = new Map<string, number[]>()

export function note(times: Times): void {
  for (const [name, time] of Object.entries(times)) figures.set(name, [...(figures.get(name) ?? []), time])
}

export const median = (values: number[]): number =>
  values.toSorted((a, b) => a - b)[values.length >> 1] ?? NaN

/** One line for a figure of the client beside that of something simpler. */
export function printBeside(name: string, ours: number, other: string, theirs: number): void {
  console.info(
    `${name.padEnd(46)}${ours.toFixed(1)}; ${other} ${theirs.toFixed(1)}: ${(ours / theirs).toFixed(2)} times`,
  )
}

/** One line for each thing that was waited for, in the order of their first times. */
export function printFigures(): void {
  const line = (name: string, ...cells: string[]) =>
    console.info(name.padEnd(52) + cells.map((cell) => cell.padStart(9)).join(''))
  console.info()
  line('milliseconds', 'median', 'fastest', 'slowest', 'rounds')
  for (const [name, times] of figures) {
    const shown = [median(times), Math.min(...times), Math.max(...times)]
    line(name, ...shown.map((time) => time.toFixed(0)), String(times.length))
  }
}
