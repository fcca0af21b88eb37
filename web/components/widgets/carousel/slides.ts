import { pictureAddress } from '@/lib/files/picture-address'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import type { Row } from '@/components/host'
import { widgetRows, widgetWords, type Widget } from '../widget'

export interface Slide {
  picture: string
  /** Absent: there is no band for it. */
  caption?: string
  /** The row or the entry of the design that the click script gets. */
  item: Row
}

/** Designers see them where the pictures come later, so that the other settings show. */
const samples: Slide[] = ['图片1', '图片2'].map((caption) => ({ picture: 'img/demo.jpg', caption, item: {} }))

export function slidesOf(widget: Widget): Slide[] {
  const { options = {} } = widget.config
  const entries = Array.isArray(options.options) && !options.fromdatasource ? (options.options as Row[]) : []
  if (widget.bdev && !entries.length) return inLanguage(samples)
  if (!options.fromdatasource) {
    return entries.map((item) => ({
      picture: pictureAddress(item.imgurl),
      caption: textOf(item.imgtext),
      item,
    }))
  }
  const [field, captionField] = [textOf(options.field), textOf(options.desfield)]
  const words = widgetWords(widget)
  return widgetRows(widget).map((item) => ({
    picture: pictureAddress(item[field]),
    ...(captionField && { caption: textOf(words(captionField, item[captionField])) }),
    item,
  }))
}
