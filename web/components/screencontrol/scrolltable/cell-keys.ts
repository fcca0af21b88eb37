/**
 * Moves a highlight over the cells of a table by arrow keys and clicks the highlighted cell on
 * Enter or the space bar. The returned handlers share one chosen element, which arrows replace and
 * a lost focus clears. Rows are read from the page at each key press, so a board whose lines
 * change needs no notice here.
 */
const steps: Readonly<Record<string, readonly [rows: number, cells: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}

/** The cells of a scrolling table by keyboard: arrows choose one, Enter clicks it. */
export function cellKeys() {
  let chosen: Element | null = null

  function choose(cell: Element | null): void {
    chosen?.classList.remove('chosen')
    chosen = cell
    chosen?.classList.add('chosen')
  }

  return {
    onBlur: () => choose(null),
    onKeydown(event: KeyboardEvent) {
      const board = event.currentTarget as Element
      const { bottom } = board.getBoundingClientRect()
      // Lines that begin below the lower edge of the board, give or take a pixel, can't be
      // reached.
      const rows = [...board.querySelectorAll('.line')].filter(
        (one) => one.getBoundingClientRect().top < bottom - 1,
      )
      const step = steps[event.key]
      // This is -1 when nothing is chosen or the chosen cell has left the reachable lines. Any
      // arrow then starts at the first cell of the first row, and Enter does nothing.
      const row = rows.findIndex((one) => chosen && one.contains(chosen))
      if (!step && !['Enter', ' '].includes(event.key)) return
      event.preventDefault()
      if (!step) return void (row >= 0 && (chosen as HTMLElement).click())
      const cell = row < 0 ? 0 : [...(rows[row]?.children ?? [])].indexOf(chosen as Element)
      // Beyond an edge the index finds nothing, as rows[-1] does, and the choice stays where it
      // is.
      const next = row < 0 ? rows[0] : rows[row + step[0]]
      const found = next?.children[row < 0 ? 0 : cell + step[1]]
      if (found) choose(found)
    },
  }
}
