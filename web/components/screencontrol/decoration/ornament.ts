import { isOn } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { stringFormat, textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import type { Widget } from '@/components/widgets/widget'
import { figureText } from '../figures'
import { firstRow } from '../screen-widget'

/** The text of an ornament, as markup: its designer's own, or a value of its data set. */
export function ornamentText({ config, bdev, rows }: Pick<Widget, 'config' | 'bdev' | 'rows'>): string {
  const { isbind, text, field, formatter } = config
  if (!isOn(isbind)) return textOf(text)
  if (bdev) return getLang('绑定')
  const row = firstRow(rows)
  if (!row) return ''
  return stringFormat(textOf(formatter) || '{value}', asMarkup(figureText(row[textOf(field)])))
}
