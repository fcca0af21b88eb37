/*
 * Picks the rows and the title of a card menu. Designers get sample rows; otherwise the rows are
 * the widget's own, or those that its rowfilterevent returns when the menu is bound to a
 * container.
 */
import { isOn } from '@common/design'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host'
import { callMember, widgetRows, type Widget } from '../widget'

const examples = ['项目立项', '项目规划', '项目开发', '项目测试', '项目上线']

export function entriesOf(widget: Widget): Row[] {
  const { config, bdev, formdata } = widget
  if (bdev) {
    // Keyed by the field names of the design, so that whatever reads real rows can read these too.
    return inLanguage(examples).map((title) => ({
      [textOf(config.valuefield)]: '01',
      [textOf(config.titlefield)]: title,
    }))
  }
  if (!isOn(config.containerbind) || !widget.rowfilterevent) return widgetRows(widget)
  const found = callMember(widget, 'rowfilterevent', formdata)
  // A script can return anything; what isn't an array counts as no rows.
  return Array.isArray(found) ? (found as Row[]) : []
}

/** In a container that is bound to rows, a field of the row. */
export function titleOf({ config, formdata, bdev }: Widget): string {
  if (!isOn(config.containerbind)) return textOf(config.title)
  const field = textOf(config.menutitlefield)
  return formdata && field && !bdev ? textOf(formdata[field]) : getLang('数据绑定')
}
