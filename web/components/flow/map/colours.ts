/** Of nodes for which nobody has chosen one. */
export const defaultColour = 'rgb(47,122,225)'

/** The same colour at 0.6 opacity, where it is written as "rgb(…)"; others stay. */
export const fadedColour = (colour: string): string => colour.replace(')', ',0.6)')

/** The page shows through, so its own text colour can be read on it. */
export const isFaded = (colour: string): boolean => colour.endsWith(',0.6)')

/** What can be read on a colour: dark on light ones, else white. */
export function textColourOn(colour: string): string {
  const [red = 0, green = 0, blue = 0] = (colour.match(/^rgba?\(([^)]*)\)/i)?.[1] ?? '')
    .split(',')
    .map(Number)
  return red * 0.299 + green * 0.587 + blue * 0.114 > 160 ? '#222b38' : '#fff'
}

/** Colours that were picked or typed as "#rrggbb" are stored as the other ones. */
export function rgbText(colour: string): string {
  const [, ...parts] = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(colour.trim()) ?? []
  return parts.length ? `rgb(${parts.map((part) => parseInt(part, 16)).join(',')})` : colour
}
