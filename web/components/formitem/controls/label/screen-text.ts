import type { ControlDescriptor } from '@common/design'
import { dataSetNear } from '@/components/host/data-set-at'
import { figureText } from '@/components/screencontrol/figures'
import { firstRow } from '@/components/screencontrol/screen-widget'
import { asMarkup } from '@/kit/escape'
import { stringFormat } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { isOn, textOf, type FormItem } from '../../item/item'

/** What a label of a big screen shows, as markup: its own text, or a value of a data set or of the card around it. */
export function screenText(item: Pick<FormItem, 'config' | 'remotedata' | 'form' | 'part'>) {
  const { config, remotedata } = item
  const { isbindparent, isbind, datasource, field, formatter, text } = config
  const isOfCard = isOn(isbindparent)
  if (!isOfCard && !isOn(isbind)) return getLang(textOf(text))

  const data = isOfCard ? remotedata : dataSetNear(item, datasource, false)
  const value = figureText(firstRow(data)?.[textOf(field)])
  return stringFormat(getLang(textOf(formatter)) || '{value}', asMarkup(isOfCard ? value : getLang(value)))
}

/** The same on the canvas, which has no data: the label's own text, else the name of the field, stands for the value. */
export function sampleText({ isbindparent, isbind, field, formatter, text }: ControlDescriptor): string {
  if (!isOn(isbindparent) && !isOn(isbind)) return getLang(textOf(text))
  return stringFormat(
    getLang(textOf(formatter)) || '{value}',
    getLang(textOf(text)) || asMarkup(textOf(field)),
  )
}
