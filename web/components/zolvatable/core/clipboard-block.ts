const cellPattern = /"([^"]*(?:""[^"]*)*)"(?=[\t\r\n]|$)|[^\t\r\n]*/y
const separator = /\t|\r\n|\r|\n/y

/** The cells of a block as spreadsheets copy it: quoted ones may hold tabs, line ends and doubled quotes. */
function readCells(text: string): string[][] {
  let line: string[] = []
  const lines = [line]
  for (let at = 0; at <= text.length;) {
    cellPattern.lastIndex = at
    const [whole = '', quoted] = cellPattern.exec(text) ?? []
    line.push(quoted?.replaceAll('""', '"') ?? whole)
    separator.lastIndex = at + whole.length
    const [between] = separator.exec(text) ?? []
    if (between === undefined) break
    at = separator.lastIndex
    if (between !== '\t') lines.push((line = []))
  }
  // A block ends with a line end; other empty lines are rows of it.
  if (lines.length > 1 && line.length === 1 && !line[0]) lines.pop()
  return lines
}

/** Spreadsheets write a line end behind a single cell too. */
const withoutEnd = (text: string) => text.replace(/[\r\n]+$/, '')

/**
 * What was copied, when it is more than one value for one cell. Where long texts are written, their lines are a block
 * only when a spreadsheet has put a table on the clipboard too.
 */
export function copiedBlock(copied: DataTransfer | null, isLongText: boolean): string[][] | undefined {
  const text = copied?.getData('text/plain') ?? ''
  if (!text) return undefined
  const isTable = /<table/i.test(copied?.getData('text/html') ?? '')
  const lines = readCells(text)
  const isBlock =
    lines.some(({ length }) => length > 1) ||
    (lines.length > 1 ? isTable || !isLongText : isTable && lines[0]?.[0] !== withoutEnd(text))
  return isBlock ? lines : undefined
}

/** The same for whoever pastes into no text: a single value is a block, too. */
export const copiedCells = (copied: DataTransfer | null): string[][] =>
  copiedBlock(copied, false) ?? [[withoutEnd(copied?.getData('text/plain') ?? '')]]
