import { create } from 'qrcode'

/** The dark squares of a code for cameras, row by row, and how many it has at a side. */
export interface QrCode {
  side: number
  path: string
}

/** Nothing for a text that is too long for a code. */
export function qrCode(text: string): QrCode | undefined {
  try {
    const { modules } = create(text, {})
    const dark = Array.from(modules.data, (isDark, place) =>
      isDark ? `M${place % modules.size} ${Math.floor(place / modules.size)}h1v1h-1z` : '',
    )
    return { side: modules.size, path: dark.join('') }
  } catch {
    return undefined
  }
}
