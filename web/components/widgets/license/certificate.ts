import { isOn, type ControlDescriptor } from '@common/design'
import { inPixels } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host'

/** A text on a certificate's picture. */
export interface CertificateText {
  left: number
  top: number
  text: string
  color: string
  size: number
  bold: boolean
  black: boolean
}

/** The texts, on a picture as wide as the design says. Their sizes stay what they are. */
export function certificateTexts({ options }: ControlDescriptor, row: Row | undefined): CertificateText[] {
  const { width, oriwidth } = options ?? {}
  const scale = (inPixels(width) ?? 0) / Number(oriwidth)
  const place = (value: unknown) => (inPixels(value) ?? 0) * (scale > 0 && scale < Infinity ? scale : 1)
  const items = Array.isArray(options?.options) ? (options.options as Row[]) : []
  return items
    .filter(({ text, field }) => text || field)
    .map(({ left, top, text, bind, field, color, size, bold, black }) => ({
      left: place(left),
      top: place(top),
      // Without a row, designers see which texts come from one.
      text: isOn(bind) ? (row ? textOf(row[textOf(field)]) : getLang('数据绑定')) : textOf(text),
      color: textOf(color) || '#000',
      size: inPixels(size) || 16,
      bold: isOn(bold),
      black: isOn(black),
    }))
}

/** Draws picture and texts as wide as asked, and sharp on any screen. */
export function drawCertificate(
  canvas: HTMLCanvasElement,
  picture: HTMLImageElement,
  texts: readonly CertificateText[],
  width: number,
): void {
  const height = (picture.naturalHeight / picture.naturalWidth) * width
  const density = Math.max(devicePixelRatio, 1)
  canvas.width = width * density
  canvas.height = height * density
  canvas.style.width = `${width}px`
  const pen = canvas.getContext('2d')
  if (!pen) return
  pen.scale(density, density)
  pen.drawImage(picture, 0, 0, width, height)
  pen.textBaseline = 'top'
  const usual = getComputedStyle(canvas).fontFamily
  for (const { left, top, text, color, size, bold, black } of texts) {
    pen.font = `${bold ? 'bold ' : ''}${size}px ${black ? 'SimHei, "Heiti SC", "Noto Sans CJK SC", sans-serif' : usual}`
    pen.fillStyle = color
    pen.fillText(text, left, top)
  }
}
