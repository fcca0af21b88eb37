import { pictureAddress } from '@/lib/files/picture-address'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host'
import { rowsOf, type Widget } from '../widget'

export interface Slide {
  picture: string
  /** Absent: there is no band for it. */
  caption?: string
  /** The row or the entry of the design that the click script gets. */
  item: Row
}

export function slidesOf(widget: Widget): Slide[] {
  const { options = {} } = widget.config
  if (!options.fromdatasource) {
    const entries = Array.isArray(options.options) ? (options.options as Row[]) : []
    return entries.map((item) => ({
      picture: pictureAddress(item.imgurl),
      caption: textOf(item.imgtext),
      item,
    }))
  }
  if (widget.bdev) return []
  const [field, captionField] = [textOf(options.field), textOf(options.desfield)]
  return rowsOf(widget).map((item) => ({
    picture: pictureAddress(item[field]),
    ...(captionField && { caption: textOf(item[captionField]) }),
    item,
  }))
}
