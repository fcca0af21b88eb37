/** A colour as a drawing surface reports it: "red" gives "#ff0000". */
export function colorNameToHex(colour: string): string {
  const surface = document.createElement('canvas').getContext('2d')
  if (!surface) return colour
  surface.fillStyle = colour
  return surface.fillStyle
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
