/*
 * Turns the rows of a grid into a spreadsheet file and into the data of a printed page. Both ways
 * end the edit state first, then gather rows through allRows, which asks for the whole list where
 * the grid holds a part of it, and put the header filters into words through headerNotes. For a
 * file the rows go on to sheetOf, whose Blob is then saved. For paper they are returned with their
 * total, and textsForPaper renders one column of such rows at a time.
 */
import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import type { PageTexts } from '@common/shown-fields'
import { mostPrintedRows } from '@common/wire/print'
import { wordsOf } from '@/kit/markup-text'
import { withBusy } from '@/lib/busy'
import { saveFile } from '@/lib/files/save'
import { isLine } from '@/lib/lines'
import { toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import { rowKeyIn, sourceOf } from '@/components/host/bodies'
import type { Row } from '@/components/host/host'
import type { RowsForPaper } from '@/components/host/registries'
import { textOf } from '@/lib/format/text'
import { tickText } from '../core/captions'
import { isTickColumn } from '../core/cell-text'
import { countText } from '../core/count-text'
import { hasBounds } from '../core/filter'
import { rawRows } from '../core/raw-rows'
import { fileOf, isFileColumn } from '../files/cell-file'
import type { Grid, GridFeature } from '../grid'
import { wholeList } from './whole-list'

export interface Exporting {
  /** Saves all rows that the filters leave as a spreadsheet file; only the selected ones when told so. */
  doExport(all?: boolean): Promise<void>
  doExportCmd(command: string): Promise<void>
  rowsForPaper(most?: number): Promise<RowsForPaper | undefined>
  textsForPaper(column: GridColumn, rows: readonly Row[]): PageTexts
}

/**
 * The limit itself still passes: 300 000 rows are exported, 300 001 are refused with a warning.
 */
export const mostExportedRows = 300_000

/** Tells the user, too. */
function isTooLong(count: number): boolean {
  if (count > mostExportedRows) toast.warning('数据量过大，不能导出')
  return count > mostExportedRows
}

/** In the order in which they were selected; but in a tree children stand below their parents. */
function selectedRows({ reportedRows, isTree, selectableRows }: Grid): Row[] {
  // The set drops a row that is reported twice and keeps the order of insertion, which gives a
  // flat grid its order of selection.
  const selected = new Set(rawRows(reportedRows))
  return isTree ? selectableRows.filter((row) => selected.has(row)) : [...selected]
}

/** Nothing when the user has read why there are none. */
async function allRows(grid: Grid, enough?: number): Promise<readonly Row[] | undefined> {
  if (!grid.isPartOfList) return grid.withChildren(grid.orderedRows).filter(isLine)
  const { rows, hasFailed } = await wholeList(grid, enough)
  if (hasFailed) return undefined
  // A grid that pages by itself counts only the rows that it has.
  const total = grid.config.listcount || grid.totalCount
  // No rows and no failure means that the export goes on with the rows at hand, so the user has to
  // read how few of the total these are.
  if (!rows) toast.warning(countText('仅导出本页的 {0} 条，共 {1} 条', grid.boundRows.length, total))
  return grid.withChildren(rows ? grid.arranged(rows) : grid.orderedRows)
}

/** What the headers are filtered by, in words. */
function headerNotes({ headerFilters, columnsByField, columnText }: Grid): string[] {
  // With bounds of 5 and 9 that columnText leaves as they are, a column labelled Price gives
  // "Price: >= 5, <= 9"; a blank bound drops out with its sign.
  return Object.values(headerFilters).flatMap((filter) => {
    if (!filter || !hasBounds(filter)) return []
    const { type, value, value1, value2, arrsel = [] } = filter
    const column = columnsByField[type] ?? {}
    const write = (one: unknown) => wordsOf(textOf(columnText(column, one)))
    const ends = Object.entries({ '>=': value1, '<=': value2 })
    const texts = [
      ...arrsel.map(write),
      ...(isBlank(value) ? [] : [textOf(value)]),
      ...ends.flatMap(([sign, end]) => (isBlank(end) ? [] : `${sign} ${write(end)}`)),
    ]
    return `${getLang(wordsOf(textOf(column.label)))}: ${texts.join(', ')}`
  })
}

async function sheetOf(grid: Grid, rows: readonly Row[]): Promise<Blob> {
  const [{ exportHead, exportParts, cellWriter }, { writeSheetFile }] = await Promise.all([
    import('../core/export-sheet'),
    import('@/lib/workbook/write-sheet'),
  ])
  /** The value of a cell and what the table draws for it, check boxes and files in words. */
  function shownOf(row: Row, column: GridColumn): [value: unknown, shown: unknown] {
    const value = grid.cellValue(row, column)
    if (grid.canedit && isTickColumn(column)) return [value, tickText(column, value)]
    if (grid.canedit && isFileColumn(column)) return [value, fileOf(grid, column, value)?.extension]
    return [value, grid.cellText(row, column)]
  }
  // A column without a field has nothing to read from a row, unless its kind computes the value.
  const exported = grid.drawnColumns.filter(({ column }) => column.field || columnKind(column).isComputed)
  const columns = exported.map((leaf) => {
    const write = cellWriter(leaf.column)
    const cellOf = (row: Row) => write(...shownOf(row, leaf.column))
    return { ...leaf, digits: grid.shownDigits(leaf.column), cellOf }
  })
  const style = grid.cellstyle1
  const styleOf = style && ((...cell: unknown[]) => style(...cell, grid.config.name))
  // The conditions come as one text, parted by two spaces. An empty text splits into one empty
  // piece, which filter(Boolean) takes out below.
  const narrowed = grid.listHost?.narrowedBy(sourceOf(grid.config)).split('  ') ?? []
  const lines = [...narrowed, ...headerNotes(grid)].filter(Boolean)
  const notes = lines.length ? { name: getLang('筛选条件'), lines } : undefined
  return writeSheetFile({ ...exportHead(columns, getLang), notes }, exportParts(rows, columns, styleOf))
}

export const exporting: GridFeature<Exporting> = (grid) => ({
  async doExport(all = true) {
    grid.commitCell()
    if (!all && !grid.reportedRows.length) return
    // The grid's own counts are asked first, so that a list that is too long is refused before any
    // of it is fetched.
    if (isTooLong(all ? Math.max(grid.totalCount, grid.keptRows.length) : grid.keptRows.length)) return
    const file = await withBusy('数据处理中', async () => {
      const rows = all ? await allRows(grid) : selectedRows(grid)
      // Counted again on the rows that have come, as withChildren may have added to them.
      return rows && !isTooLong(rows.length) ? sheetOf(grid, rows) : undefined
    })
    // Without a file the user has already read the reason.
    if (file) saveFile(`${getLang(textOf(grid.config.des) || '导出明细')}.xlsx`, file)
  },
  doExportCmd: (command) => grid.doExport(command === 'all'),
  async rowsForPaper(most = mostPrintedRows) {
    grid.commitCell()
    const { isFiltered, totalCount } = grid
    // Behind a filter the total is the number of rows that are left, so no limit is passed on.
    // Otherwise 5000 rows with a limit of 1000 give 1000 rows and a total of 5000.
    const rows = await allRows(grid, isFiltered ? undefined : most)
    return (
      rows && {
        total: isFiltered ? rows.length : Math.max(rows.length, totalCount),
        filter: headerNotes(grid).join('  '),
        rows: rows.slice(0, most),
      }
    )
  },
  textsForPaper(column, rows) {
    const shown = rows.map((row) => grid.cellText(row, column))
    return {
      keys: rows.map((row) => textOf(rowKeyIn(row, grid.rowSource))),
      texts: shown.map((text) => wordsOf(textOf(text))),
      isNumber: shown.some((text) => typeof text === 'number'),
    }
  },
})
