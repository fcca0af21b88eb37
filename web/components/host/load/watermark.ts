import { watermark } from '@/lib/page/watermark'
import type { Host } from '../host'

interface Watermark {
  show?: unknown
  text?: unknown
  fontsize?: string | number
  width?: string | number
  height?: string | number
}

/** Repeats the text that a design's settings name over the page. */
export function drawWatermark({ mainid }: Host, water: unknown): void {
  const { show: isShown, text, fontsize = '', width = '', height = '' } = (water ?? {}) as Watermark
  if (!isShown) return
  watermark({ id: 'div_' + mainid, fontSize: fontsize, width, height, text: String(text ?? '') })
}
