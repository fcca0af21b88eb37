/** The colours of one picture, from its ground to its brightest point. */
export interface Colours {
  deep: string
  panel: string
  line: string
  glow: string
  /** Stands out from the others. */
  accent: string
}

const palettes = (
  [
    ['#030c1f', '#0b3a6f', '#1f8fe0', '#6fe3ff', '#ffc857'],
    ['#04101c', '#08485a', '#12a8b8', '#7dfff0', '#ff9f5a'],
    ['#0a0a24', '#2a2b7c', '#6a72f2', '#b9c4ff', '#5ff0d2'],
    ['#06131a', '#0b4a43', '#17b890', '#a2ffd9', '#ffd166'],
    ['#0d0a1f', '#472476', '#a45ee5', '#f0b8ff', '#4fd8ff'],
    ['#0c1220', '#3b3a52', '#c9963c', '#ffe2a0', '#53b7ff'],
    ['#050d22', '#123a8c', '#3a78ff', '#a8cdff', '#ff7b9c'],
  ] as const
).map(([deep, panel, line, glow, accent]): Colours => ({ deep, panel, line, glow, accent }))

export const coloursOf = (index: number): Colours => palettes[index % palettes.length] as Colours

export type Random = (from: number, to: number) => number

/** Numbers that are the same each time for the same name. */
export function randomOf(name: string): Random {
  let state = 2166136261
  for (const character of name) state = Math.imul(state ^ character.charCodeAt(0), 16777619)
  return (from, to) => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return from + (((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296) * (to - from)
  }
}

export const pick = <T>(list: readonly T[], index: number): T => list[Math.floor(index) % list.length] as T

/** Draws something several times. */
export const times = (count: number, draw: (index: number) => string): string =>
  Array.from({ length: Math.round(count) }, (_, index) => draw(index)).join('')

type Attributes = Record<string, string | number | undefined>

/** An element as text; numbers are cut to what an eye can see. */
export function tag(name: string, attributes: Attributes, content = ''): string {
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => ` ${key}="${typeof value === 'number' ? Math.round(value * 100) / 100 : value}"`)
  return content ? `<${name}${written.join('')}>${content}</${name}>` : `<${name}${written.join('')}/>`
}

export const path = (d: string, attributes: Attributes): string =>
  tag('path', {
    d: d.replace(/-?\d+\.\d+/g, (number) => String(Math.round(Number(number) * 10) / 10)),
    ...attributes,
  })

type Length = string | number

export const circle = (cx: Length, cy: Length, r: number, attributes: Attributes = {}): string =>
  tag('circle', { cx, cy, r, ...attributes })
export const ellipse = (
  cx: Length,
  cy: Length,
  rx: number,
  ry: number,
  attributes: Attributes = {},
): string => tag('ellipse', { cx, cy, rx, ry, ...attributes })
export const rect = (x: Length, y: Length, width: Length, height: Length, attributes: Attributes): string =>
  tag('rect', { x, y, width, height, ...attributes })

/** A line that fills nothing. */
export const outline = (d: string, stroke: string, width = 1, attributes: Attributes = {}): string =>
  path(d, { fill: 'none', stroke, 'stroke-width': width, ...attributes })

/** Covers the whole picture. */
export const cover = (fill: string, attributes: Attributes = {}): string =>
  rect(0, 0, '100%', '100%', { fill, ...attributes })

/** What is repeated in squares of this size. */
export const pattern = (id: string, size: number, content: string): string =>
  tag('pattern', { id, width: size, height: size, patternUnits: 'userSpaceOnUse' }, content)

/** One colour of a gradient, at its place between 0 and 1. */
export const stop = (offset: number, colour: string, opacity = 1) =>
  tag('stop', { offset, 'stop-color': colour, 'stop-opacity': opacity })

/** A gradient from the top to the bottom, or as the attributes say. */
export const linear = (id: string, stops: string, place: Attributes = {}) =>
  tag('linearGradient', { id, x1: 0, y1: 0, x2: 0, y2: 1, ...place }, stops)

export const radial = (id: string, stops: string, place: Attributes = {}) =>
  tag('radialGradient', { id, ...place }, stops)

/** A picture with a size of its own: it fills its place without being distorted, or fits into it. */
export const sized = (width: number, height: number, fit: 'slice' | 'meet', content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" preserveAspectRatio="xMidYMid ${fit}">${content}</svg>`

/** A picture that takes any size: its edges grow, its corners stay as they are. */
export const stretching = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="100%" height="100%">${content}</svg>`

/** Puts a drawing at a place given in parts of the picture, turned over for the right and the lower half. */
export const at = (x: string, y: string, content: string, flipX = false, flipY = false) =>
  tag(
    'svg',
    { x, y, overflow: 'visible' },
    flipX || flipY ? tag('g', { transform: `scale(${flipX ? -1 : 1} ${flipY ? -1 : 1})` }, content) : content,
  )

export const inCorners = (content: string) =>
  at('0', '0', content) +
  at('100%', '0', content, true) +
  at('0', '100%', content, false, true) +
  at('100%', '100%', content, true, true)
