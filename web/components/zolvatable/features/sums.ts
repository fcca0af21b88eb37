import { computed, reactive } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { showsNumbers } from '@common/fields/value-kinds'
import { amountText, shownFigure, shownNumber } from '@/lib/format/numbers'
import { isLine } from '@/lib/lines'
import { getLang } from '@/lib/translation'
import { columnTitles } from '@/components/host/column-names'
import type { Row } from '@/components/host/host'
import { sumsName } from '@/components/host/record-names'
import { amountOf } from '../core/amount'
import { columnOf } from '../core/event-column'
import { sumOf, sumsOf, sumText } from '../core/sums'
import type { EventColumn, GridFeature } from '../grid'

export interface Sums {
  readonly showSummary: boolean
  /** Goes up when a value that may be summed has changed. */
  sumsVersion: number
  /** What the ticked rows come to, where the table has sums. */
  readonly pickedSums: string
  /** The texts of the sum row, one for each column. */
  getSummaries(asked: { columns: readonly EventColumn[] }): string[]
}

const longestWatched = 500

/** Stands where there is no sum. */
const none = 'N/A'

/** Scripts write into rows that aren't in sight too. Sums of an ordinary page follow them; longer ones wait for a sign. */
const watched = (rows: readonly Row[]) =>
  rows.length > longestWatched ? rows : rows.map((row) => reactive(row))

export const sums: GridFeature<Sums> = (grid) => {
  /** Texts such as "1,200.50" stand in number columns, too. */
  const hasText = (rows: readonly Row[], field: string) =>
    rows.some(({ [field]: value }) => typeof value === 'string' && Number.isNaN(Number(value)))

  /** Cells that no setting rounds show all their decimals, and so does their sum. */
  function shownSum(column: GridColumn, sum: unknown): string {
    const written = grid.writtenAs(column)
    const digits = grid.shownDigits(written)
    const isRounded = digits > 0 || !isBlank(written.viewformatter) || Number.isInteger(Number(sum))
    const isWhole = !isRounded && (!showsNumbers(written) || hasText(grid.keptRows, column.field ?? ''))
    return isWhole ? amountText(shownFigure(Number(sum))) : sumText(written, sum, digits)
  }

  const isSummed = (column: GridColumn) => isOn(column.autosum) && grid.isColumnShown(column)

  const isServerSum = () => grid.config.summarytype === 'server' && !grid.isPivoted

  function customSum(field: string, rows: readonly Row[], text: string): string {
    // Rows hold amounts as texts too, which a script's "+" would join.
    const answer = grid.customSum?.(
      field,
      rows.filter(isLine).map((row) => amountOf(row[field])),
    )
    return answer === undefined || answer === null ? text : String(shownNumber(answer))
  }

  /** The sum over the whole list: the server's, unless all rows are here and some are filtered out. */
  function wholeSum(column: GridColumn): string {
    const { field = '' } = column
    const { listHost, config, isPartOfList, isFiltered, keptRows } = grid
    const found = (listHost && listHost.data[sumsName(listHost, config.datasource)]) as Row | undefined
    if (isPartOfList) return isBlank(found?.[field]) ? none : shownSum(column, found?.[field])
    return shownSum(column, (isFiltered ? undefined : found?.[field]) ?? sumOf(keptRows, field) ?? 0)
  }

  const pageSums = computed(() => {
    void grid.sumsVersion
    const fields = grid.allColumns.filter(isSummed).map(({ field = '' }) => field)
    return sumsOf(watched(grid.summedRows), fields)
  })

  /** Each sum with the name of its column. */
  function namedSums(rows: readonly Row[], more: (column: GridColumn) => string = () => ''): string[] {
    void grid.sumsVersion
    const summed = grid.config.cols.filter(isSummed)
    const titleOf = columnTitles(summed)
    const sums = sumsOf(
      watched(rows),
      summed.map(({ field = '' }) => field),
    )
    return summed.flatMap((column) => {
      const { field = '' } = column
      const sum = sums.get(field)
      if (sum === undefined) return []
      return `${titleOf(column)}: ${customSum(field, rows, shownSum(column, sum) + more(column))}`
    })
  }

  /** Cards have no columns: one text names all sums. */
  function cardSums(): string {
    // The sum of one page must not pass for that of the list.
    const { isPartOfList, config } = grid
    const hasWhole = config.summarytype === 'server'
    const parts = namedSums(grid.keptRows, (column) =>
      isPartOfList && hasWhole ? `/${wholeSum(column)}` : '',
    )
    return [isPartOfList && !hasWhole && parts.length ? getLang('本页合计') : '', ...parts].join(' ').trim()
  }

  return {
    showSummary: computed(
      () => !grid.props.nosums && grid.config.cols.some((column) => isSummed(column) && showsNumbers(column)),
    ),
    sumsVersion: 0,
    pickedSums: computed(() => (grid.showSummary ? namedSums(grid.pickedRows).join(' ') : '')),
    getSummaries({ columns }) {
      if (grid.isPhoneList) return [cardSums()]
      const texts = columns.map((event) => {
        const { property = '' } = event
        const column = property && columnOf(grid, event)
        if (!column || !isSummed(column)) return ''
        const sum = pageSums.value.get(property) ?? (grid.isPivoted ? 0 : undefined)
        let text = sum === undefined ? none : shownSum(column, sum)
        if (isServerSum()) text += `/${wholeSum(column)}`
        return customSum(property, grid.summedRows, text)
      })
      // Pivoted rows are summed over all pages.
      const isPageSum = (grid.isPartOfList || (grid.pageCount > 1 && !grid.isPivoted)) && !isServerSum()
      if (isBlank(texts[0])) texts[0] = getLang(isPageSum ? '本页合计' : '合计')
      return texts
    },
  }
}
