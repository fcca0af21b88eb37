import { computed, reactive, toRaw, type ComputedRef } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { columnKind, holdsData, writesItself } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { holdsNumbers } from '@common/fields/source-types'
import { isFormatted, linesOf } from '@common/formatted-text'
import { withUnit } from '@/kit/design-values'
import { asMarkup } from '@/kit/escape'
import { wordsOf } from '@/kit/markup-text'
import type { Script } from '@/lib/scripts/compile'
import { compileEvent } from '@/lib/scripts/events'
import { server } from '@/lib/server'
import { getLang, isChinese } from '@/lib/translation'
import type { CellText } from '@/components/host/code-text'
import type { Row } from '@/components/host/host'
import { cellText } from '../core/cell-text'
import { columnOf } from '../core/event-column'
import { patternDigits, shownNumber } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { refuses } from '../core/settings'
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
  /**
   * The value as a cell of a column shows it: the stored value itself, or a text of the design, which may hold markup.
   * Where nothing but a field is known, its name stands for the column.
   */
  shownValue(row: Row, column: GridColumn | string, value: unknown, index: number): unknown
  /**
   * The same for the screen: names that the design gives, as those of choices, are in the user's language. What is stored
   * under no name is shown as it is stored, so that it can be searched for, copied and edited.
   */
  readableValue(row: Row, column: GridColumn | string, value: unknown): unknown
  /** What stands in a row's cell, be it stored or computed. */
  cellValue(row: Row, column: GridColumn): unknown
  /** What the cell shows of it. */
  cellText(row: Row, column: GridColumn): unknown
  /** The words that people read in a row's cell. */
  cellWords(row: Row, field: string): string
  /** The same without the design's script, which wants a row. */
  columnText(column: GridColumn, value: unknown): unknown
  /** The fraction digits that the cells of a number column show. */
  shownDigits(column: GridColumn): number
  /** The column whose settings tell how a column's values are written: those of pivoted ones are written as their measure. */
  writtenAs(column: GridColumn): GridColumn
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

/** A formatted text has no room for its formats in a cell. */
const plainLines = (stored: unknown) =>
  typeof stored === 'string' && isFormatted(stored) ? asMarkup(linesOf(stored).trim()) : stored

export const display: GridFeature<Display> = (grid) => {
  /** Worked out once for a column, and anew when its settings or the data set of its choices change. */
  const texts = new WeakMap<GridColumn, ComputedRef<Record<'written' | 'translated', CellText>>>()

  function textsOf(column: GridColumn): Record<'written' | 'translated', CellText> {
    let text = texts.get(toRaw(column))
    if (!text) {
      const watched = reactive(column)
      text = computed(() => {
        const settings = [watched, grid.modelDigits[watched.field ?? ''], grid.props.remotedata] as const
        return { written: cellText(...settings), translated: cellText(...settings, getLang) }
      })
      texts.set(toRaw(column), text)
    }
    return text.value
  }

  /** Columns of a pivoted grid are named after the value they stand for, "$" and their field. */
  const plainField = (field: string) => (field.includes('$') ? field.slice(field.indexOf('$') + 1) : field)

  function knownColumn(column: GridColumn | string): GridColumn | undefined {
    if (typeof column !== 'string') return column
    return grid.columnsByField[plainField(column)] ?? grid.columnsByField[column]
  }

  function writtenAs(column: GridColumn): GridColumn {
    const { measure, field = '' } = column
    const isOther = measure || !writesItself(column)
    return (isOther ? grid.columnsByField[textOf(measure || field)] : undefined) ?? column
  }

  const styles = computed(() => {
    const found = new Map<GridColumn, Script>()
    if (grid.props.bdev) return found
    for (const column of grid.config.cols) {
      if (!column.field) continue
      const onError = logScriptError(column.field)
      const options = { owner: grid.config.name, host: grid, onCompileError: onError, onError }
      const script = compileEvent(columnCellStyle, column, options)
      if (script) found.set(toRaw(column), script)
    }
    return found
  })

  function modelItem(field = ''): { dbtype?: string; precision?: unknown } | undefined {
    return grid.rowSource?.precisionitems?.[field] ?? grid.rowSource?.items?.[field]
  }

  return {
    writtenAs,
    modelDigits: computed(() => {
      const found: Record<string, number> = {}
      for (const { field } of grid.config.cols) {
        if (!field) continue
        const item = modelItem(field)
        const { precision } = item ?? {}
        if (holdsNumbers(item) && precision !== undefined && Number(precision) !== -1) {
          found[field] = Number(precision)
        }
      }
      return found
    }),
    shownValue(row, column, value, index) {
      const known = knownColumn(column)
      const shown = (known && grid.columnText(known, value)) ?? (isBlank(value) ? '' : value)
      const property = plainField(typeof column === 'string' ? column : (column.field ?? ''))
      const written = grid.formatter1?.(row, { property }, shown, index) ?? shown
      // Names of choices and what scripts give have formats of their own.
      return written === value ? plainLines(value) : written
    },
    cellValue(row, column) {
      if (!columnKind(column).isComputed) return row[column.field ?? '']
      // A commission by steps, or a price by a quantity, is another one for a group's sums than for its rows.
      return grid.membersOf(row) ? '' : grid.formulaVal(grid.formulaKey(column), row)
    },
    cellText(row, column) {
      const value = grid.cellValue(row, column)
      return columnKind(column).isComputed ? shownNumber(value) : grid.readableValue(row, column, value)
    },
    readableValue(row, column, value) {
      const shown = grid.shownValue(row, column, value, 0)
      if (isChinese() || isBlank(shown)) return shown
      const known = knownColumn(column)
      if (known && shown === grid.columnText(known, value)) return textsOf(writtenAs(known)).translated(value)
      // Other texts come from the design's script.
      return typeof shown === 'string' && shown !== value ? getLang(shown) : shown
    },
    cellWords(row, field) {
      const value = row[field]
      const shown = grid.readableValue(row, field, value)
      return shown === value ? textOf(value) : wordsOf(textOf(shown))
    },
    columnText: (column, value) => textsOf(writtenAs(column)).written(value),
    getPrecision(column) {
      const own = fieldOf(column).settings.precision ?? column.options?.precision
      const digits = grid.modelDigits[textOf(column.measure ?? column.field)] ?? own
      return isBlank(digits) ? undefined : Number(digits)
    },
    shownDigits: ({ measure, field, viewformatter }) =>
      grid.modelDigits[textOf(measure ?? field)] ?? patternDigits(viewformatter),
    formulaDigits: (column) =>
      isBlank(column.viewformatter) ? grid.shownDigits(column) : patternDigits(column.viewformatter),
    hasStyles: computed(
      () => !!(grid.cellstyle1 ?? grid.rowstyle1 ?? grid.props.tbrowstyle) || styles.value.size > 0,
    ),
    cellstyle({ row, column, rowIndex, columnIndex }) {
      const { property } = column
      if (grid.cellstyle1) return grid.cellstyle1(row, property, rowIndex, columnIndex, grid.config.name)
      const own = columnOf(grid, column)
      // A link looks as its field does.
      const styled = own && !holdsData(own) ? grid.columnsByField[property ?? ''] : own
      return styled && styles.value.get(toRaw(styled))?.(row, property, rowIndex, columnIndex)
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
      return !address || /base64,|http/i.test(address)
        ? address
        : server().baseUrl + address.replace(/^\//, '')
    },
    iconcss: ({ iconfontsize, iconcss }) =>
      `font-size:${withUnit(iconfontsize) || '16px'};${textOf(iconcss)};cursor:pointer`,
    labelStyle(row) {
      const { cardview, cardlabelcss, cardlabelcssfield } = grid.config
      return isOn(cardview) ? [textOf(cardlabelcss), row[textOf(cardlabelcssfield)]] : undefined
    },
  }
}
