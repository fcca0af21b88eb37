import { ReactiveEffect, reactive, toRaw } from 'vue'
import { isTypingOutside } from '@/kit/typing-outside'
import type { Row } from '@/components/host/host'
import type { RowsView } from '../features/view'
import { rowHeights, type RowHeights } from '../core/row-heights'
import type { DrawnLine } from './spans'

/** Puts a row's value into a cell; it is called again whenever something that it read has changed. */
export type Fill = (row: Row, index: number) => void

/** Prepares an empty cell for the rows that it will show. */
export type MakeCell = (cell: HTMLElement) => Fill

export interface BodyColumn {
  className: string
  /** The part of the cell's style that holds for all rows. */
  style: string
  /** Where it stands in the unscrolled table. */
  left: number
  width: number
  isFixed: boolean
  /** Its cells may need more than one line, and so decide how high a row is. */
  isTall: boolean
  make: MakeCell
}

export interface BodyOptions {
  rowHeight: number
  /** What header and sums take at least of the height. */
  frameHeight: number
  /** How many rows the header has. */
  headRows: number
  /** Only in trees: where a row stands, and whether those below it are shown, if it has some. */
  branch?: ((row: Row) => { level: number; isOpen: boolean | undefined }) | undefined
  rowClass(row: Row, index: number): string
  /** Absent while no row and no cell has a style of its own. */
  rowStyle?: ((row: Row, index: number) => unknown) | undefined
  cellStyle?: ((row: Row, index: number, column: number) => unknown) | undefined
  /** Lets cells reach over others, when the lines have their rows. */
  arrange?: ((lines: readonly DrawnLine[]) => void) | undefined
}

interface Line {
  element: HTMLTableRowElement
  /** They end with the last column that has come near; those out of sight are empty. */
  cells: { element: HTMLTableCellElement; fill: Fill | undefined }[]
  index: number
  /** The row as it is; `effect` reads its reactive form. */
  raw: Row | undefined
  effect: ReactiveEffect
}

export interface TableBody {
  setColumns(columns: readonly BodyColumn[], options: BodyOptions): void
  setRows(rows: readonly Row[]): void
  /** Looks what is in sight now, and draws it. */
  draw(): void
  reveal: RowsView['reveal']
  /** The row that stands a screen below another one, or above it. */
  pageFrom(row: Row | undefined, direction: 1 | -1): Row | undefined
  placeOf(
    element: Element,
  ): { row: Row; index: number; column: number; cell: HTMLTableCellElement } | undefined
  /** The cell of a row at the place of a column. */
  cellOf(row: Row, place: number): HTMLTableCellElement | undefined
  /** The top of a row within the table's body. */
  topOf(row: Row): number | undefined
  stop(): void
}

/** Rows and pixels drawn beyond the edges, so that a wheel's next step finds them there. */
const margin = 2
const sideMargin = 50

/** Tables of up to so many rows are soon drawn whole, so that the browser's search finds all that they hold. */
const mostWhole = 100
/** How many rows out of sight are added at a stretch. */
const idleStep = 20

/**
 * The rows of a table, in a long one as many as are in sight. Lines and cells are kept and filled again while the user
 * scrolls, and each line follows the values of its row: a changed value touches its own cell.
 */
export function tableBody(
  body: HTMLTableSectionElement,
  scroller: HTMLElement,
  onDrawn: () => void,
): TableBody {
  let columns: readonly BodyColumn[] = []
  let options: BodyOptions = { rowHeight: 36, frameHeight: 0, headRows: 1, rowClass: () => '' }
  let rows: readonly Row[] = []
  let heights: RowHeights = rowHeights(0, 36)
  /** Heights outlive a new list: rows that come, go or are sent again must not move the others. */
  let tallRows = new Map<unknown, number>()
  const identityOf = (row: Row) => row.sys_zolvaguid ?? row
  const lines: Line[] = []
  const waiting = new Set<Line>()
  const unmeasured = new Set<Line>()
  let measuring = 0
  /** Rows that are drawn beyond those in sight; with the first of them all columns are filled. */
  let spare = 0
  let idle = 0
  /** Which columns have their cells filled, as a text to tell changes by. */
  let near: boolean[] = []
  let nearKey = ''
  /** As it was seen last: every look makes the browser lay the table out. */
  let sight = { scrollTop: 0, scrollLeft: 0, clientWidth: 0, clientHeight: 0 }
  const above = gap()
  const below = gap()
  body.replaceChildren(above, below)

  function newLine(index = -1): Line {
    const element = document.createElement('tr')
    const line: Line = {
      element,
      cells: [],
      index,
      raw: undefined,
      effect: new ReactiveEffect(() => fill(line)),
    }
    line.effect.scheduler = () => {
      if (!waiting.size) queueMicrotask(fillWaiting)
      waiting.add(line)
    }
    return line
  }

  function lengthen({ element, cells }: Line): void {
    for (const { className, style } of columns.slice(cells.length, near.lastIndexOf(true) + 1)) {
      const cell = element.insertCell()
      cell.className = className
      if (style) cell.style.cssText = style
      cells.push({ element: cell, fill: undefined })
    }
  }

  function restyle({ element, index, cells }: Line, before: readonly BodyColumn[]): void {
    element.ariaRowIndex = String(options.headRows + index + 1)
    cells.forEach(({ element }, place) => {
      const { className = '', style = '' } = columns[place] ?? {}
      if (className !== before[place]?.className) element.className = className
      if (style !== before[place]?.style) element.style.cssText = style
    })
  }

  function fillWaiting(): void {
    const changed = [...waiting]
    waiting.clear()
    for (const line of changed) if (line.raw) line.effect.run()
    options.arrange?.(lines)
    for (const line of changed) unmeasured.add(line)
    measuring ||= requestAnimationFrame(measureWaiting)
  }

  /** Once before the page is drawn: a paste changes lines one by one, and each look makes the browser lay the table out. */
  function measureWaiting(): void {
    measuring = 0
    const changed = lines.filter((line) => unmeasured.has(line))
    unmeasured.clear()
    measure(changed)
  }

  function fill({ element, cells, index, raw }: Line): void {
    if (!raw) return
    const row = reactive(raw)
    const className = options.rowClass(row, index)
    if (element.className !== className) element.className = className
    if (options.branch) {
      const { level, isOpen } = options.branch(row)
      element.ariaLevel = String(level)
      element.ariaExpanded = isOpen === undefined ? null : String(isOpen)
    }
    if (options.rowStyle) setStyle(element, '', options.rowStyle(row, index))
    for (let place = 0; place < cells.length; place++) {
      const cell = cells[place]
      const column = columns[place]
      if (!cell || !column) continue
      if (!near[place]) {
        if (cell.fill) cell.element.textContent = ''
        cell.fill = undefined
        continue
      }
      cell.fill ??= column.make(cell.element)
      cell.fill(row, index)
      if (options.cellStyle) {
        setStyle(cell.element, column.style, options.cellStyle(row, index, place))
      }
    }
  }

  function show(line: Line, index: number): boolean {
    const raw = rows[index]
    if (line.raw === raw && line.index === index) return false
    line.raw = raw
    line.index = index
    line.element.ariaRowIndex = String(options.headRows + index + 1)
    line.effect.run()
    return true
  }

  function drop(gone: readonly Line[]): void {
    for (const line of gone) {
      line.effect.stop()
      line.element.remove()
      waiting.delete(line)
    }
  }

  /** Lines in sight stay as they are when others come above them: somebody may be clicking there. */
  function lengthenAbove(start: number, count: number): void {
    const first = lines[0]?.index ?? start
    const length = Math.max(0, Math.min(first - start, count - lines.length))
    const added = Array.from({ length }, (_, place) => newLine(first - length + place))
    lines.unshift(...added)
    above.after(...added.map(({ element }) => element))
  }

  /** Takes the lines that went out of sight at one end to the other one. */
  function roll(start: number): void {
    const shift = start - (lines[0]?.index ?? start)
    if (!shift || Math.abs(shift) >= lines.length) return
    if (shift > 0) {
      const moved = lines.splice(0, shift)
      lines.push(...moved)
      below.before(...moved.map(({ element }) => element))
    } else {
      const moved = lines.splice(shift)
      lines.unshift(...moved)
      above.after(...moved.map(({ element }) => element))
    }
  }

  function setGaps(): void {
    const start = lines[0]?.index ?? 0
    const end = start + lines.length
    setHeight(above, heights.top(start))
    setHeight(below, heights.top(rows.length) - heights.top(end))
  }

  /** Whether other columns than before are in sight. */
  function updateNear(): boolean {
    const { scrollLeft, clientWidth } = sight
    const start = scrollLeft - sideMargin
    const end = scrollLeft + clientWidth + sideMargin
    near = columns.map(
      ({ left, width, isFixed, isTall }) =>
        !!spare || isFixed || isTall || (left < end && left + width > start),
    )
    const key = near.map(Number).join('')
    if (key === nearKey) return false
    nearKey = key
    return true
  }

  function draw(): void {
    const { scrollTop, scrollLeft, clientWidth, clientHeight, scrollHeight } = scroller
    const isToEnd = scrollTop > sight.scrollTop && scrollTop + clientHeight >= scrollHeight - 1
    sight = { scrollTop, scrollLeft, clientWidth, clientHeight }
    drawSight()
    // The last rows may turn out higher than thought: whoever went to the end still wants to see it.
    if (isToEnd) scroller.scrollTop = scroller.scrollHeight
  }

  function drawSight(): void {
    if (!columns.length) return
    const { scrollTop, clientHeight } = sight
    // What is hidden can't be measured.
    if (rows.length > mostWhole || !clientHeight) spare = 0
    const isAside = updateNear()
    const inSight = Math.ceil((clientHeight - options.frameHeight) / options.rowHeight) + 1
    // The first screen has nothing above it.
    const count = Math.min(rows.length, Math.max(0, inSight) + (scrollTop ? 2 * margin : margin) + spare)
    const first = Math.max(0, Math.min(heights.at(scrollTop) - margin, rows.length - count))
    // From an even row on, so that a line keeps its stripe; but the last row must be among them.
    const start = first + count < rows.length ? first - (first % 2) : first
    if (lines.length > count) drop(lines.splice(count))
    lengthenAbove(start, count)
    roll(start)
    if (lines.length < count) {
      const added = Array.from({ length: count - lines.length }, () => newLine())
      lines.push(...added)
      below.before(...added.map(({ element }) => element))
    }
    const changed = lines.filter((line, place) => {
      if (isAside || !line.cells.length) lengthen(line)
      const isNew = show(line, start + place)
      if (isAside && !isNew) line.effect.run()
      return isNew || isAside
    })
    if (rows.length <= mostWhole && clientHeight && (lines.length < rows.length || near.includes(false)))
      idle ||= whenIdle(drawMore)
    if (!changed.length) return
    options.arrange?.(lines)
    setGaps()
    measure(changed)
    onDrawn()
  }

  function drawMore(): void {
    idle = 0
    spare += idleStep
    drawSight()
  }

  /** Rows that are higher than usual push the others down, but never what the user is looking at. */
  function measure(changed: readonly Line[]): void {
    if (!columns.some(({ isTall }) => isTall)) return
    const { scrollTop } = scroller
    const first = heights.at(scrollTop)
    const before = heights.top(first)
    let isMoved = false
    for (const { element, index, raw } of changed) {
      const height = element.offsetHeight
      if (!raw || !height || !heights.set(index, height)) continue
      isMoved = true
      if (height > options.rowHeight) tallRows.set(identityOf(raw), height)
      else tallRows.delete(identityOf(raw))
    }
    if (!isMoved) return
    setGaps()
    const push = heights.top(first) - before
    if (push) scroller.scrollTop = sight.scrollTop = scrollTop + push
    // An open editor lies over its cell and goes with it.
    onDrawn()
  }

  /** What header and sums cover. */
  const frameHeight = () =>
    (scroller.querySelector('thead')?.offsetHeight ?? 0) + (body.nextElementSibling?.clientHeight ?? 0)

  const lineOf = (row: Row) => lines.find(({ raw }) => raw === toRaw(row))

  return {
    setColumns(newColumns, newOptions) {
      const isAlike =
        newColumns.length === columns.length &&
        newColumns.every(({ make }, place) => make === columns[place]?.make) &&
        !options.arrange === !newOptions.arrange &&
        !options.cellStyle === !newOptions.cellStyle
      const before = columns
      columns = newColumns
      if (options.rowHeight !== newOptions.rowHeight) heights = rowHeights(rows.length, newOptions.rowHeight)
      options = newOptions
      above.cells[0]?.setAttribute('colspan', String(columns.length || 1))
      below.cells[0]?.setAttribute('colspan', String(columns.length || 1))
      // Columns that have only changed their widths keep their cells.
      if (isAlike) lines.forEach((line) => restyle(line, before))
      else drop(lines.splice(0))
      nearKey = ''
      drawSight()
    },
    setRows(newRows) {
      if (newRows === rows) return
      // Another list is there at once, too.
      if (newRows[0] !== rows[0]) spare = 0
      rows = newRows
      heights = rowHeights(rows.length, options.rowHeight)
      if (tallRows.size) {
        const known = tallRows
        tallRows = new Map()
        rows.forEach((row, index) => {
          const height = known.get(identityOf(row))
          if (height === undefined) return
          heights.set(index, height)
          tallRows.set(identityOf(row), height)
        })
      }
      if (!rows.length) drop(lines.splice(0))
      setGaps()
      draw()
      // Rows that have gone leave no line that is drawn anew.
      onDrawn()
    },
    draw,
    pageFrom(row, direction) {
      const index = row ? rows.indexOf(toRaw(row)) : 0
      const top = heights.top(index) + direction * (scroller.clientHeight - frameHeight())
      return rows[Math.max(0, Math.min(heights.at(Math.max(0, top)), rows.length - 1))]
    },
    reveal(row, hasComeByItself) {
      const index = rows.indexOf(toRaw(row))
      const frame = frameHeight()
      // Rows on the way may turn out higher than thought, so a second look may be needed.
      for (let turn = 0; index >= 0 && turn < 3; turn++) {
        const lowest = heights.top(index + 1) - (scroller.clientHeight - frame)
        const wanted = Math.max(lowest, Math.min(scroller.scrollTop, heights.top(index)))
        if (Math.abs(wanted - scroller.scrollTop) < 1) break
        scroller.scrollTop = wanted
        draw()
      }
      if (hasComeByItself && isTypingOutside(scroller)) return
      // The table itself may reach beyond the window.
      lineOf(row)?.element.scrollIntoView?.({ block: 'nearest' })
    },
    placeOf(element) {
      const cell = element.closest('td')
      const line = cell && lines.find((candidate) => candidate.element === cell.parentElement)
      if (!cell || !line?.raw) return undefined
      return { row: reactive(line.raw), index: line.index, column: cell.cellIndex, cell }
    },
    cellOf: (row, place) => lineOf(row)?.cells[place]?.element,
    topOf(row) {
      const index = rows.indexOf(toRaw(row))
      return index < 0 ? undefined : heights.top(index)
    },
    stop() {
      for (const { effect } of lines) effect.stop()
      waiting.clear()
      cancelAnimationFrame(measuring)
      cancelIdle(idle)
    },
  }
}

// Safari has no idle time, and busy pages may have none for long.
const whenIdle = (work: () => void): number =>
  'requestIdleCallback' in self ? requestIdleCallback(work, { timeout: 200 }) : window.setTimeout(work, 50)
const cancelIdle = (id: number): void =>
  'cancelIdleCallback' in self ? cancelIdleCallback(id) : window.clearTimeout(id)

/** Stands for the rows that aren't drawn. */
function gap(): HTMLTableRowElement {
  const element = document.createElement('tr')
  element.className = 'gap'
  element.ariaHidden = 'true'
  element.insertCell()
  return element
}

function setHeight(element: HTMLTableRowElement, height: number): void {
  const text = `${height}px`
  element.hidden = height <= 0
  const cell = element.cells[0]
  if (cell && cell.style.height !== text) cell.style.height = text
}

/** A style is a text or a record, as scripts write both. */
function setStyle(element: HTMLElement, always: string, style: unknown): void {
  element.style.cssText = typeof style === 'string' ? `${always};${style}` : always
  if (typeof style === 'object' && style) Object.assign(element.style, style)
}
