import { textOf } from '@/lib/format/text'
import { rowsOf, type Widget } from '@/components/widgets/widget'
import { figureText } from './figures'

/** An entry for each row of a widget that draws names and values. */
export function namedValues(widget: Widget) {
  const { namefield, valuefield } = widget.config
  return rowsOf(widget).map((row) => {
    const shown = figureText(row[textOf(valuefield)])
    return { name: textOf(row[textOf(namefield)]), value: Number(shown) || 0, shown }
  })
}
