import { isOn, type GridColumn } from '@common/design'
import { columnKind, isReadable } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { twoLineWidth } from '@common/two-lines'
import { textWidth } from '@/kit/text-width'
import { getLang } from '@/lib/translation'
import { columnTitles } from '@/components/host/column-names'
import { isTicked } from '../core/cell-text'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'

export interface CardColumns {
  title: GridColumn | undefined
  lines: GridColumn[]
  /** Buttons and links, at the card's end. */
  actions: GridColumn[]
  titleOf(column: GridColumn): string
}

const isLine = (column: GridColumn) =>
  isReadable(column) && (!!column.field || !!columnKind(column).isComputed)
const place = ({ sort }: GridColumn) => Number(sort) || 0

/**
 * What a card shows of a row: the columns that the design marks for phones. A grid that marks none shows all it has.
 */
export function cardColumns(
  cols: readonly GridColumn[],
  isShown: (column: GridColumn) => boolean,
): CardColumns {
  const isAll = !cols.some(({ bmobileshow }) => isOn(bmobileshow))
  // Titles and buttons may be there for phones alone, but not for people from whom they are kept.
  const isAllowed = (column: GridColumn) => isShown(column.withheld ? column : { ...column, visible: true })
  const marked = cols.filter((column) =>
    isAll ? isShown(column) : isOn(column.bmobileshow) && isAllowed(column),
  )
  const shown = marked.filter(isLine).sort((a, b) => place(a) - place(b))
  const title = cols.find((column) => isOn(column.btitle) && isAllowed(column)) ?? shown[0]
  return {
    title,
    lines: shown.filter((column) => column !== title && isShown(column)),
    actions: marked.filter((column) => {
      const { holds, isLink } = columnKind(column)
      return holds === 'parts' || (isLink && column !== title)
    }),
    titleOf: columnTitles(marked),
  }
}

/** One width for these captions, at which none takes more than two lines. */
export function captionWidth(captions: readonly string[]): string {
  const widths = captions.map((caption) => twoLineWidth(caption, textWidth))
  // A colon or a star may stand beside them.
  return `${(Math.max(0, ...widths) + 0.4).toFixed(1)}em`
}

/** Check boxes are texts on a card. */
export function tickText(column: GridColumn, row: Row): string {
  const { trueview, falseview } = fieldOf(column).settings
  const view = isTicked(column, row[column.field ?? '']) ? (trueview ?? true) : (falseview ?? false)
  return getLang(textOf(view))
}
