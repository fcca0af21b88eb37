const measured = { normal: new Map<string, number>(), bold: new Map<string, number>() }
let pen: CanvasRenderingContext2D | null | undefined

function characterWidth(written: string, weight: keyof typeof measured): number {
  // Digits are all as wide.
  const character = /\d/.test(written) ? '0' : written
  const widths = measured[weight]
  const known = widths.get(character)
  if (known !== undefined) return known
  pen ??= document.createElement('canvas').getContext('2d')
  if (!pen) return 0.6
  pen.font = `${weight} 100px ${getComputedStyle(document.body).fontFamily || 'sans-serif'}`
  const width = pen.measureText(character).width / 100
  widths.set(character, width)
  return width
}

/** How wide a text is in the page's font, in parts of its size. */
export const textWidth = (text: string, weight: keyof typeof measured = 'normal') =>
  Array.from(text).reduce((sum, character) => sum + characterWidth(character, weight), 0)
