import { isOff, isOn, type GridColumn } from '@common/design'
import { twoLineWidth } from '@common/two-lines'
import { textWidth } from '@/kit/text-width'
import { getLang } from '@/lib/translation'
import { editorOptions, isTicked } from '../core/cell-text'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'

export interface CardColumns {
  title: GridColumn | undefined
  lines: GridColumn[]
  /** Buttons and links, at the card's end. */
  actions: GridColumn[]
}

const isData = ({ coltype, field }: GridColumn) =>
  coltype === 'formula' || (!!field && (!coltype || coltype === 'link'))
const place = ({ sort }: GridColumn) => Number(sort) || 0

/**
 * What a card shows of a row: the columns that the design marks for phones. A grid that marks none shows all it has.
 */
export function cardColumns(cols: readonly GridColumn[]): CardColumns {
  const isAll = !cols.some(({ bmobileshow }) => isOn(bmobileshow))
  const marked = cols.filter((column) => (isAll ? !isOff(column.visible) : isOn(column.bmobileshow)))
  const shown = marked.filter(isData).sort((a, b) => place(a) - place(b))
  const title = cols.find(({ btitle }) => isOn(btitle)) ?? shown[0]
  return {
    title,
    lines: shown.filter((column) => column !== title && !isOff(column.visible)),
    actions: marked.filter(
      (column) => column.coltype === 'custom' || (column.coltype === 'link' && column !== title),
    ),
  }
}

/** One width for the captions of these columns, at which none takes more than two lines. */
export function captionWidth(columns: readonly GridColumn[]): string {
  const widths = columns.map(({ label }) => twoLineWidth(getLang(textOf(label)), textWidth))
  // A colon or a star may stand beside them.
  return `${(Math.max(0, ...widths) + 0.4).toFixed(1)}em`
}

/** Check boxes are texts on a card. */
export function tickText(column: GridColumn, row: Row): string {
  const { trueview, falseview } = editorOptions(column)
  return isTicked(column, row[column.field ?? '']) ? textOf(trueview ?? true) : textOf(falseview ?? false)
}
