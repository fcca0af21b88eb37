import { computed } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import type { Script } from '@/lib/scripts/compile'
import { compileEvent } from '@/lib/scripts/events'
import { server } from '@/lib/server'
import type { Row } from '@/components/host/host'
import { cellText, editorOptions, type CellText } from '../core/cell-text'
import { textOf } from '@/lib/format/text'
import { patternDigits, refuses } from '../core/settings'
import { columnCellStyle } from '../events'
import type { EventColumn, GridFeature } from '../grid'
import { logScriptError } from './scripts'

interface CellAsked {
  row: Row
  column: EventColumn
  rowIndex: number
  columnIndex: number
}

/** What a design says of one part of a custom column. */
export interface CustomElement {
  name: string
  type: string
  [setting: string]: unknown
}

export interface Display {
  /** Fraction digits that the data model demands, by field. */
  readonly modelDigits: Record<string, number>
  /** The value as a cell shows it: the stored value itself, or a text of the design, which may hold markup. */
  shownValue(row: Row, field: string, value: unknown, index: number): unknown
  /** The fraction digits that the cells of a number column show. */
  shownDigits(column: GridColumn): number
  /** The decimals that a formula's result keeps: those of the column's pattern, without one those shown. */
  formulaDigits(column: GridColumn): number
  getPrecision(column: GridColumn): number | undefined
  cellstyle(cell: CellAsked): unknown
  rowstyle(asked: { row: Row; rowIndex: number }): unknown
  headerCssStyle(cell: CellAsked): unknown
  headerRowStyle(asked: { row: unknown; rowIndex: number }): unknown
  /** Whether any cell or row has a style of its own. */
  readonly hasStyles: boolean
  getTagType(row: Row, element: CustomElement): string
  customeShow(row: Row, element: CustomElement): boolean
  imgUrl(value: unknown): string
  iconcss(element: CustomElement): string
  labelStyle(row: Row): unknown
}

export const display: GridFeature<Display> = (grid) => {
  const texts = computed(() => {
    const found = new Map<string, CellText>()
    for (const [field, column] of Object.entries(grid.columnsByField)) {
      found.set(field, cellText(column, grid.modelDigits[field]))
    }
    return found
  })

  const styles = computed(() => {
    const found: Record<string, Script | undefined> = {}
    if (grid.props.bdev) return found
    for (const column of grid.config.cols) {
      if (!column.field) continue
      const onError = logScriptError(column.field)
      const options = { owner: grid.config.name, host: grid, onCompileError: onError, onError }
      const script = compileEvent(columnCellStyle, column, options)
      if (script) found[column.field] = script
    }
    return found
  })

  function modelItem(field = ''): { dbtype?: string; precision?: unknown } | undefined {
    const source = grid.listHost?.bodyitems[grid.config.datasource]
    return source?.precisionitems?.[field] ?? source?.items?.[field]
  }

  return {
    modelDigits: computed(() => {
      const found: Record<string, number> = {}
      for (const field of Object.keys(grid.columnsByField)) {
        const { dbtype, precision } = modelItem(field) ?? {}
        if (dbtype === '数字' && precision !== undefined && Number(precision) !== -1) {
          found[field] = Number(precision)
        }
      }
      return found
    }),
    shownValue(row, field, value, index) {
      // Columns of a pivoted grid are named after the value they stand for, "$" and their field.
      const name = field.includes('$') ? field.slice(field.indexOf('$') + 1) : field
      const shown =
        (texts.value.get(name) ?? texts.value.get(field))?.(value) ?? (isBlank(value) ? '' : value)
      return grid.formatter1?.(row, { property: name }, shown, index) ?? shown
    },
    getPrecision(column) {
      const own = editorOptions(column).precision ?? column.options?.precision
      const digits = grid.modelDigits[textOf(column.measure ?? column.field)] ?? own
      return isBlank(digits) ? undefined : Number(digits)
    },
    shownDigits: ({ measure, field, viewformatter }) =>
      grid.modelDigits[textOf(measure ?? field)] ?? patternDigits(viewformatter),
    formulaDigits: (column) =>
      isBlank(column.viewformatter) ? grid.shownDigits(column) : patternDigits(column.viewformatter),
    hasStyles: computed(
      () =>
        !!(grid.cellstyle1 ?? grid.rowstyle1 ?? grid.props.tbrowstyle) ||
        Object.keys(styles.value).length > 0,
    ),
    cellstyle({ row, column, rowIndex, columnIndex }) {
      const { property } = column
      if (grid.cellstyle1) return grid.cellstyle1(row, property, rowIndex, columnIndex, grid.config.name)
      return property ? styles.value[property]?.(row, property, rowIndex, columnIndex) : undefined
    },
    rowstyle({ row, rowIndex }) {
      const { name } = grid.config
      return grid.rowstyle1?.(row, rowIndex, name) ?? grid.props.tbrowstyle?.(row, rowIndex, name)
    },
    headerCssStyle: ({ row, column, rowIndex, columnIndex }) =>
      grid.headercssstyle1?.(row, column, rowIndex, columnIndex),
    headerRowStyle: ({ row, rowIndex }) => grid.headerrowstyle1?.(row, rowIndex),
    getTagType: (row, element) => textOf(grid.customtag1?.(row, element.name)) || textOf(element.csstype),
    customeShow: (row, element) => !refuses(grid.rowbind1?.(row, element)),
    imgUrl(value) {
      const address = textOf(value)
      return !address || /base64,|http/i.test(address) ? address : server().baseUrl + address
    },
    iconcss: ({ iconfontsize, iconcss }) =>
      `font-size:${textOf(iconfontsize) || '16px'};${textOf(iconcss)};cursor:pointer`,
    labelStyle(row) {
      const { cardview, cardlabelcss, cardlabelcssfield } = grid.config
      return isOn(cardview) ? [textOf(cardlabelcss), row[textOf(cardlabelcssfield)]] : undefined
    },
  }
}
