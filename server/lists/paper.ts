import { readFileSync } from 'node:fs'
import { paperStyle, roomOn, type PaperLayout } from '../../common/paper-size'
import type { RawReply } from '../core/operation'
import { page } from '../core/page'

/** Small letters take a little more than their share, and the lines around a table half of their width. */
const tableRoom = (layout: PaperLayout) => Math.floor(roomOn(layout) * 0.97)

/** Below this scale nobody can read a table: its columns go on below instead. */
const leastScale = 0.5

/**
 * Browsers leave off what is too wide for the paper, without a word. So wide tables shrink to it, and where they would get
 * too small their columns stand in several tables, each with the first one.
 */
const fitting = (layout: Layout) => `<script>
  {
    const measured = 'width: min-content; font-size: 11px; zoom: 1'
    const size = document.head.appendChild(document.createElement('style'))
    const split = new Map()

    const splitColumns = (table, room) => {
      const widths = Array.from(table.rows[0].cells, (cell) => cell.offsetWidth)
      const parts = []
      let left = 0
      widths.forEach((width, column) => {
        if (!column) return
        if (left < width) [left] = [room / ${leastScale} - widths[0], parts.push([])]
        left -= width
        parts.at(-1).push(column)
      })
      const tables = parts.map((columns) => {
        const part = table.cloneNode(true)
        for (const row of part.rows)
          row.replaceChildren(...[0, ...columns].flatMap((column) => row.cells[column] ?? []))
        return part
      })
      split.set(table, tables)
      table.replaceWith(...tables)
      return tables
    }

    addEventListener('beforeprint', () => {
      const tables = [...document.querySelectorAll('table')]
      for (const table of tables) table.style.cssText = measured
      const isWide = ${layout === 'any' ? `tables.some((table) => table.offsetWidth > ${tableRoom('portrait')})` : layout === 'landscape'}
      const room = isWide ? ${tableRoom('landscape')} : ${tableRoom('portrait')}
      size.textContent = isWide ? '${paperStyle('landscape')}' : ''
      const parts = tables.flatMap((table) =>
        table.offsetWidth * ${leastScale} > room ? splitColumns(table, room) : table,
      )
      const whole = new Set(tables)
      const scales = parts.map((table) => room / table.offsetWidth)
      parts.forEach((table, at) => {
        const scale = whole.has(table) ? scales[at] : Math.min(scales[at], ${leastScale})
        table.style.cssText = scale < 1 ? '--scale: ' + scale : ''
        if (!whole.has(table)) table.style.width = 'auto'
      })
    })
    addEventListener('afterprint', () => {
      for (const [table, [first, ...others]] of split) {
        for (const other of others) other.remove()
        first.replaceWith(table)
      }
      split.clear()
      for (const table of document.querySelectorAll('table')) table.style.cssText = ''
    })
  }
</script>`

/** "any" is upright as long as everything has room there. */
export type Layout = PaperLayout | 'any'

/** A page that is made to be printed. Its tools stay on the screen. */
export function paper(title: string, content: string, layout: Layout): RawReply {
  const style = readFileSync(new URL('../pages/print.css', import.meta.url), 'utf8')
  return page(title, content + fitting(layout), {
    style: style + paperStyle(layout === 'any' ? 'portrait' : layout),
  })
}
