/*
 * Turns a timeline's settings and rows into the points to draw. In design mode the example entries
 * are read by fixed field names; otherwise the widget's rows are read by the names its options
 * give. The source row travels with its point.
 */
import { kitLook, type KitLook } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host'
import { widgetRows, widgetWords, type Widget } from '../widget'

/** An entry of a timeline. */
export interface Point {
  time: string
  text: string
  icon: string
  look: KitLook
  colour: string
  isLarge: boolean
  /** The row that the click script gets. */
  row: Row
}

/** The names of what designers see before there are rows. */
const exampleFields = {
  datefield: 'timestamp',
  desfield: 'content',
  iconfield: 'icon',
  typefield: 'type',
  colorfield: 'color',
  sizefield: 'size',
}

export function pointsOf(widget: Widget): Point[] {
  const { options = {} } = widget.config
  const examples = Array.isArray(options.options) ? (options.options as Row[]) : []
  const fields: Row = widget.bdev ? exampleFields : options
  const words = widgetWords(widget)
  return (widget.bdev ? examples : widgetRows(widget)).map((row) => {
    // Looks up twice: the setting names a field, and the field gives the value. With sizefield
    // 'size', a row whose size is 'large' yields isLarge true.
    const value = (setting: keyof typeof exampleFields) => textOf(row[textOf(fields[setting])])
    return {
      time: value('datefield'),
      text: textOf(words(fields.desfield, row[textOf(fields.desfield)])),
      icon: value('iconfield'),
      look: kitLook(value('typefield')),
      colour: value('colorfield'),
      isLarge: value('sizefield') === 'large',
      row,
    }
  })
}
