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
  const pairs = hex.length === 3 ? [...hex].map((digit) => digit + digit) : (hex.match(/../g) ?? [])
  const parts =
    hex.length === 3 || hex.length === 6 ? pairs.map((pair) => Number.parseInt(pair, 16) || 0) : [0, 0, 0]
  return `rgba(${parts.join(',')},${alpha})`
}
