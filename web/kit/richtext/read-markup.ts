const lines = 'br, p, div, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, pre'
/** Nobody reads a table that is wider. */
const mostColumns = 50

/**
 * Puts the markup of other programs into the few words of the editor. Its tables have cells of one line, no merged ones
 * and no heads: it would move figures under other titles.
 */
export function simplify(page: Document): void {
  for (const head of page.querySelectorAll('th')) {
    const cell = page.createElement('td')
    for (const { name, value } of head.attributes) cell.setAttribute(name, value)
    cell.append(...head.childNodes)
    head.replaceWith(cell)
  }
  // Those within others first.
  for (const table of [...page.querySelectorAll('table')].reverse()) simplifyTable(table)
  for (const picture of page.querySelectorAll('img')) {
    const width = picture.getAttribute('width') ?? ''
    if (/^\d+$/.test(width)) picture.style.width ||= `${width}px`
  }
}

function simplifyTable(table: HTMLTableElement): void {
  const cells = [...table.querySelectorAll('td')].filter((cell) => cell.closest('table') === table)
  if (isFrame(table, cells)) {
    const parts = table.caption ? [table.caption, ...cells] : cells
    return table.replaceWith(...parts.map(partOf))
  }
  for (const cell of cells) {
    // The clipboard makes one blank of all that stands between two words.
    for (const line of cell.querySelectorAll(lines)) line.replaceWith('\n', ...line.childNodes, '\n')
    cell.normalize()
  }
  partMerged(table)
}

/** Whether it only arranges whole texts, or what stands in one cell of another table. */
function isFrame(table: HTMLTableElement, cells: readonly Element[]): boolean {
  if (table.querySelector('table')) return true
  const rows = new Set(cells.map((cell) => cell.parentElement))
  if (rows.size === 1 && table.parentElement?.closest('table')) return true
  return rows.size === cells.length && cells.some((cell) => cell.querySelectorAll(lines).length > 1)
}

function partOf(cell: Element): Element {
  const part = cell.ownerDocument.createElement('div')
  part.append(...cell.childNodes)
  return part
}

/** Puts empty cells where merged ones reach to, so that all others keep their column. */
function partMerged(table: Element): void {
  const empty = () => table.ownerDocument.createElement('td')
  /** Into how many more rows the cells above reach, by column. */
  const reach: number[] = []
  for (const row of table.querySelectorAll('tr')) {
    let column = 0
    const pass = (next: Element | null) => {
      row.insertBefore(empty(), next)
      reach[column] = Math.max((reach[column] ?? 0) - 1, 0)
      column++
    }
    for (const cell of [...row.children]) {
      while (reach[column]) pass(cell)
      const [width = 1, height = 1] = ['colspan', 'rowspan'].map((name) =>
        Math.max(Number(cell.getAttribute(name)) || 1, 1),
      )
      const end = column + Math.min(width, mostColumns)
      cell.after(...Array.from({ length: end - column - 1 }, empty))
      for (; column < end; column++) reach[column] = height - 1
    }
    while (reach.slice(column).some(Boolean)) pass(null)
  }
}
