import { computed } from 'vue'
import { getLang } from '../../../lib/translation'
import type { Row } from '../../host/host'
import { isSummed, sumOf, sumText } from '../core/sums'
import { isEmpty } from '../core/settings'
import type { EventColumn, GridFeature } from '../grid'

export interface Sums {
  readonly showSummary: boolean
  /** Goes up when a value that may be summed has changed. */
  sumsChanged: number
  /** The texts of the sum row, one for each column. */
  getSummaries(asked: { columns: readonly EventColumn[] }): string[]
}

export const sums: GridFeature<Sums> = (grid) => {
  function customSum(field: string, values: unknown[], text: string): string {
    const answer = grid.customSum?.(field, values)
    return answer === undefined || answer === null ? text : String(answer)
  }

  /** The server's sum over the whole list; without one that of the rows that are here. */
  function wholeSum(field: string): unknown {
    const found = grid.parent?.data[`${grid.config.datasource}_summary`] as Row | undefined
    return found?.[field] ?? sumOf(grid.keptRows, field) ?? 0
  }

  const pageSums = computed(() => {
    void grid.sumsChanged
    const fields = grid.shownCols.filter(isSummed).map(({ field = '' }) => field)
    return new Map(fields.map((field) => [field, sumOf(grid.summedRows, field)]))
  })

  /** Cards have no columns: one text names all sums. */
  function cardSums(): string {
    void grid.sumsChanged
    const rows = grid.keptRows
    const parts = grid.config.cols.filter(isSummed).flatMap((column) => {
      const { field = '', label = '' } = column
      const sum = sumOf(rows, field)
      if (sum === undefined) return []
      const values = grid.customSum ? rows.map((row) => row[field]) : []
      return `${getLang(label)}: ${customSum(field, values, sumText(column, sum))}`
    })
    return parts.join(' ')
  }

  return {
    showSummary: computed(() =>
      grid.config.cols.some((column) => isSummed(column) && column.viewtype === 'number'),
    ),
    sumsChanged: 0,
    getSummaries({ columns }) {
      if (grid.ismobile) return [cardSums()]
      const shown = grid.summedRows
      const texts = columns.map(({ property = '' }) => {
        const column = grid.colobj[property]
        if (!column || !isSummed(column)) return ''
        const sum = pageSums.value.get(property)
        let text = sum === undefined ? 'N/A' : sumText(column, sum)
        if (grid.config.summarytype === 'server' && !grid.isTurned)
          text += `/${sumText(column, wholeSum(property))}`
        if (!grid.customSum) return text
        return customSum(
          property,
          shown.map((row) => row[property]),
          text,
        )
      })
      if (isEmpty(texts[0])) texts[0] = '合计'
      return texts
    },
  }
}
