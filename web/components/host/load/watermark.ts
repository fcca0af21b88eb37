import { watermark } from '@/lib/page/watermark'
import { textOf } from '@/lib/format/text'

interface Watermark {
  show?: unknown
  text?: unknown
  fontsize?: string | number
  width?: string | number
  height?: string | number
}

/** Repeats the text that a design's settings name over an element of the page. */
export function drawWatermark(id: string, water: unknown): ReturnType<typeof watermark> | undefined {
  const { show: isShown, text, fontsize = '', width = '', height = '' } = (water ?? {}) as Watermark
  return isShown ? watermark({ id, fontSize: fontsize, width, height, text: textOf(text) }) : undefined
}
