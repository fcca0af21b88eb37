/*
 * Makes a card of each row of a widget, reading the fields that its options name. With bdev set,
 * fixed examples in the user's language take the place of the rows.
 */
import { formatNumber } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import type { Row } from '@/components/host'
import { widgetRows, type Widget } from '../widget'

/** What the click script gets. */
export interface TextCard {
  title: unknown
  /**
   * A number becomes formatted text, without decimals unless the options give some; a value of
   * another type stays as it is.
   */
  number: unknown
  note: unknown
  /** The row. */
  data: Row
}

const examples: readonly TextCard[] = [
  { title: '分类统计', number: 7993, note: '记录数', data: {} },
  { title: '附件统计', number: 7993, note: '附件数', data: {} },
  { title: '文章统计', number: 7993, note: '评论次数', data: {} },
]

export function textCardsOf(widget: Widget): readonly TextCard[] {
  if (widget.bdev) return inLanguage(examples)
  const { title, number, note, decimals } = widget.config.options ?? {}
  return widgetRows(widget).map((row) => {
    const value = row[textOf(number)]
    return {
      title: row[textOf(title)],
      number: typeof value === 'number' ? formatNumber(value, Number(decimals) || 0) : value,
      note: row[textOf(note)],
      data: row,
    }
  })
}
