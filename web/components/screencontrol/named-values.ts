import { textOf } from '@/lib/format/text'
import { widgetRows, widgetWords, type Widget } from '@/components/widgets/widget'
import { getLang } from '@/lib/translation'
import { measureOf, measureText } from './figures'

export interface NamedValue {
  name: string
  value: number
  /** The value as it is written. */
  shown: string
}

/** An entry for each row of a widget that draws names and values. */
export function namedValues(widget: Widget): NamedValue[] {
  const { namefield, valuefield } = widget.config
  const words = widgetWords(widget)
  return widgetRows(widget).map((row) => {
    const value = row[textOf(valuefield)]
    return {
      name: getLang(textOf(words(namefield, row[textOf(namefield)]))),
      value: measureOf(value) ?? 0,
      shown: measureText(value),
    }
  })
}

/** What designers see. */
export const exampleValues = (values: Readonly<Record<string, number>>): NamedValue[] =>
  Object.entries(values).map(([name, value]) => ({ name: getLang(name), value, shown: String(value) }))
