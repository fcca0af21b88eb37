import { isEmptyText } from './blank'
import { isCellError, type CellContent } from './cell-content'
import { countedIn, type CountedIn } from './counted-in'
import { halfWidth } from './half-width'
import { readNumber } from './read-number'
import type { Sheet } from './read-workbook'
import type { OmittedRows } from './wire/import-remarks'

/** A row of a sheet with all that is known of it. */
export interface ReadRow<Cell = unknown> {
  /** As sheets count them. */
  number: number
  cells: readonly Cell[]
  /** The places of cells that only repeat what a merged area shows in a row above. */
  repeated: readonly number[]
  /** The same of cells on their left. */
  spread: readonly number[]
  isHidden: boolean
}

/** The rows that hold something. */
export function* rowsOf({
  rows,
  repeated,
  spread,
  hidden,
}: Omit<Sheet, 'name'>): Generator<ReadRow<CellContent>> {
  const isHidden = new Set(hidden)
  for (const [at, cells] of rows.entries())
    if (cells.length)
      yield {
        number: at + 1,
        cells,
        repeated: repeated[at] ?? [],
        spread: spread[at] ?? [],
        isHidden: isHidden.has(at),
      }
}

const textOf = (cell: unknown) => String(cell ?? '').trim()

/** A heading and notes may stand above the titles. */
export const mostAbove = 10

/** What the numbers of a sheet are counted in, as far as the rows above its titles or the notes below them say it. */
export function countedBeside(
  rows: readonly ReadRow[],
  titles: number,
  { others }: OmittedRows,
): CountedIn | undefined {
  const above = rows.filter(({ number }) => number < titles).map(({ cells }) => cells.map(textOf).join(' '))
  return [...others.map(({ text }) => text), ...above].flatMap((text) => countedIn(text) ?? []).at(-1)
}

/** What a row of titles stands for, which is the row `number`. */
export interface Head {
  /** How many titles are known. */
  known: number
}

/**
 * The titles are the first row, unless one below it names more fields. Where they have two rows, the lower one says more,
 * or repeats what is merged with it.
 */
export function findHead<Found extends Head>(
  rows: readonly ReadRow[],
  read: (titles: string[], upper: string[]) => Found,
): (Found & { number: number }) | undefined {
  const shown = rows.filter(({ isHidden }) => !isHidden).slice(0, mostAbove)
  const heads = shown.map(({ number, cells, repeated }, at) => {
    // A title that takes both rows stands below none.
    const upper = Array.from(shown[at - 1]?.cells ?? [], (cell, place) =>
      repeated.includes(place) ? '' : textOf(cell),
    )
    return { ...read(Array.from(cells, textOf), upper), number, at, isLower: repeated.length > 0 }
  })
  const [first, ...others] = heads
  return others.reduce((best, head) => {
    if (!best) return head
    // One title may as well be a value, and what comes later may be the titles of another table.
    const mayBe = head.known > 0 && (best.known < 2 || head.at === best.at + 1)
    const saysMore = head.known > Math.max(best.known, 1)
    return mayBe && (saysMore || (head.isLower && head.known === best.known)) ? head : best
  }, first)
}

const totals =
  /^(?:合计|小计|总计|共计|累计)|(?:合计|小计|总计|共计|累计|汇总)[:：]?$|^(?:grand|sub)?-?totals?\b|totals?[:：]?$/i
/** Lines that tell a part of a sum, write it in words or explain. */
const asides = /^(?:其中|注|附注|备注|说明|notes?|\S{0,5}大写\)?):/i
/** Ledgers close each day, month and year, and carry sums and balances to the next sheet, month or year. */
const closings = new RegExp(
  `^(?:${[
    '(?:[本当][日周旬月季年期页]度?|\\d+月份?)?(?:合计|小计|总计|累计)',
    '承[前上]页|接[上下]页|(?:过|结?转)[次下][页月季年期]度?',
    '上[月季年期]度?结转|(?:[上本][月季年期]度?|[期月季年][初末])(?:余额|结[余存])',
  ].join('|')})$`,
)
/** Such a line has its day, and says on which side the balance is. */
const besideClosings = /^(?:\d[\d年月日./ -]*|[借贷平])$/
/** Who has made and checked a sheet signs below it. */
const roles =
  /^(?:(?:制[表单]|填[表报]|编制|审[核批]|复核|核准|批准|会计|出纳|财务|记账|经办|主管|负责|验收|签[字章名])[^:]{0,4}|(?:prepared|made|checked|reviewed|approved) by):/i
/** What stands alone in its row above a group of records or below all of them: "一、轴承", "【油封】", "以上价格含税". */
const groups =
  /^(?:[一二三四五六七八九十]+|\([一二三四五六七八九十]+\))[、,.]|^【.*】$|^(?:以上|以下|联系(?:人|电话|方式))/
/** More of the same tell nothing new. */
const mostNamed = 50

/** Tells which rows below the titles are records, and notes the others: what a filter hides, totals, notes and titles. */
export function recordFinder(titles: readonly string[]): {
  isRecord: (row: ReadRow) => boolean
  omitted: OmittedRows
} {
  const omitted: OmittedRows = { hidden: [], others: [] }
  return {
    omitted,
    isRecord(row) {
      if (row.isHidden) {
        const last = omitted.hidden.at(-1)
        if (last?.[1] === row.number - 1) last[1] = row.number
        else omitted.hidden.push([row.number, row.number])
        return false
      }
      const text = textBeside(row, titles)
      if (text !== undefined && omitted.others.length < mostNamed)
        omitted.others.push({ row: row.number, text })
      return text === undefined
    },
  }
}

/** What a row says that is no record. */
function textBeside({ cells, spread }: ReadRow, titles: readonly string[]): string | undefined {
  const filled = [...cells.keys()].filter((place) => !isEmptyText(cells[place]))
  const [start = 0] = filled
  // Printed sheets repeat them on each page.
  if (filled.length > 1 && filled.every((place) => textOf(cells[place]) === titles[place]))
    return textOf(cells[start])
  const said = filled.map((place) => halfWidth(textOf(cells[place])))
  const isSigned = (text: string, at: number) => text.includes(':') || said[at - 1]?.endsWith(':')
  if (roles.test(said[0] ?? '') && said.every(isSigned)) return textOf(cells[start])
  const words = filled.filter((place) => !spread.includes(place) && !isFigure(cells[place]))
  const [closing = '', ...more] = words
    .map((place) => textOf(cells[place]))
    .filter((text) => !besideClosings.test(text))
  if (!more.length && closings.test(closing.replace(/\s/g, ''))) return closing
  const [word, ...others] = words
  if (word === undefined || word !== start || others.length) return undefined
  const text = textOf(cells[word])
  // Notes and the words of totals are merged over columns that have titles of their own.
  const covered = [word, ...spread.filter((place) => cells[place] === cells[word])]
  const isMerged = new Set(covered.map((place) => titles[place]).filter(Boolean)).size > 1
  const plain = halfWidth(text.replace(/\s/g, ''))
  const isAlone = filled.length === 1 && titles.filter(Boolean).length > 2
  return isMerged || totals.test(plain) || asides.test(plain) || (isAlone && groups.test(plain))
    ? text
    : undefined
}

const isFigure = (cell: unknown) =>
  typeof cell !== 'string' ||
  isCellError(cell as CellContent) ||
  /^[-–—/]*$/.test(cell.trim()) ||
  readNumber(cell) !== undefined
