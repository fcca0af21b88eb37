/** A colour as a drawing surface reports it: "red" gives "#ff0000". */
export function colorNameToHex(colour: string): string {
  const surface = document.createElement('canvas').getContext('2d')
  if (!surface) return colour
  surface.fillStyle = colour
  return surface.fillStyle
}

/** A colour as style sheets know it, also where somebody left out its "#"; nothing for what is none. */
export function readColour(text: string, property: 'color' | 'background' = 'color'): string | undefined {
  const colour = text.trim().replace(/^(?=[\da-f]{6}$)/i, '#')
  return CSS.supports(property, colour) ? colour : undefined
}

/** A colour with a transparency of its own, as rgba text. */
export function hexToRgb(colour: string, alpha: number | string): string {
  const hex = (colour.startsWith('#') ? colour : colorNameToHex(colour)).slice(1)
  const digits = hex.length === 3 ? hex.replace(/./g, '$&$&') : hex
  const parts = [0, 2, 4].map((at) =>
    digits.length === 6 ? Number.parseInt(digits.slice(at, at + 2), 16) || 0 : 0,
  )
  return `rgba(${parts.join(',')},${alpha})`
}
