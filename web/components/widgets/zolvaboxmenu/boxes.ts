/*
 * Turns the design of a box menu into the boxes to draw, from loaded rows if it is remote and
 * otherwise from the entries stored in the design. A designer shows examples for remote menus and
 * empty ones.
 */
import { isOn } from '@common/design'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import type { Row } from '@/components/host'
import { drawnColour } from '../datacards/cards'
import { widgetRows, type Widget } from '../widget'

/** What the click script of a box menu gets. */
export interface Box {
  label: unknown
  icon: string
  color: string
  /** The row, or the entry of the design. */
  item: Row
}

const examples: readonly Box[] = ['green', 'blue', 'orange', 'skyblue', '#3f6f3f'].map((color) => ({
  label: '测试',
  icon: 'icon iconfont qelu-RectangleCopy16',
  color,
  item: {},
}))

export function boxesOf(widget: Widget): readonly Box[] {
  const { options = {} } = widget.config
  const isRemote = isOn(options.bremote)
  // For remote rows, "label" reads the column named in options.labelfield; stored entries have
  // "label" itself as their key.
  const field = (setting: string) => (isRemote ? textOf(options[`${setting}field`]) : setting)
  const stored = Array.isArray(options.options) ? (options.options as Row[]) : []
  if (widget.bdev && (isRemote || !stored.length)) return inLanguage(examples)
  // An empty colour falls back to one chosen with the box's position.
  return (isRemote ? widgetRows(widget) : stored).map((item, at) => ({
    label: item[field('label')],
    icon: textOf(item[field('icon')]),
    color: textOf(item[field('color')]) || drawnColour(widget, at),
    item,
  }))
}
