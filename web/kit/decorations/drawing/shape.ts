/** A line or an area of a drawing. */
export interface Shape {
  /** SVG path data. */
  path: string
  fill?: string
  stroke?: string
  /** Of the stroke. */
  width?: number
  /** The lengths of strokes and gaps of a circle, in degrees. */
  dash?: string
  opacity?: number
  blur?: number
  /** An SVG transform. The shape turns and stretches around the point 0,0 that it leads to. */
  place?: string
  motion?: Motion
}

/** Browsers move these without drawing anew. */
export interface Motion {
  name: 'blink' | 'run' | 'grow' | 'turn' | 'beat'
  /** For one round. */
  seconds: number
  /** How far to the right a shape runs that comes from outside. */
  way?: number
  /** The part of a round by which it is ahead of others. */
  ahead?: number
}

interface Size {
  width: number
  height: number
}

export interface Room extends Size {
  /** The width of the text in it. */
  text: number
  isReversed: boolean
  /** For one round of the slowest motion. */
  seconds: number
}

export interface Kind {
  colours: readonly [main: string, second: string]
  /** In less room than this the whole drawing becomes smaller. */
  least: readonly [width: number, height: number]
  /** A text stands at the top, in a strip of this height, instead of in the middle. */
  strip?: number
  /** A CSS transform for the reversed drawing, where its shapes are the same. */
  reversed?: string
  shapes: (room: Room) => readonly Shape[]
}

/** What stands in a frame keeps so many pixels from its top, right, bottom and left, and so off its lines. */
export interface Frame extends Kind {
  lines: readonly [top: number, right: number, bottom: number, left: number]
}

/** The two colours of a drawing. */
export const main = 'var(--main)'
export const second = 'var(--second)'

type Mirrored = 'sides' | 'corners'

/**
 * Shapes by their distances from the edges: "5" is from the left or the top, "-5" from the right or the bottom, "40%+5"
 * is 5 behind a part of the room. A mirrored shape is that of the left side or of the upper left corner. Paths hold
 * points alone: M, L, Q, C and z.
 */
export const fitted =
  (...shapes: readonly (Shape & { mirrored?: Mirrored })[]): Kind['shapes'] =>
  (room) =>
    shapes.map(({ mirrored, ...shape }) => ({ ...shape, path: pathIn(room, shape.path, mirrored) }))

export function pathIn({ width, height }: Size, path: string, mirrored?: Mirrored): string {
  const one = mapped(path, (x, y) => [distance(x, width), distance(y, height)])
  if (!mirrored) return one
  const both = one + mapped(one, (x, y) => [width - Number(x), y])
  return mirrored === 'sides' ? both : both + mapped(both, (x, y) => [x, height - Number(y)])
}

const mapped = (path: string, map: (x: string, y: string) => readonly (string | number)[]) =>
  path.replace(/([^\s,A-Za-z]+),([^\s,A-Za-z]+)/g, (_, x: string, y: string) => map(x, y).join())

function distance(text: string, length: number): number {
  const [part, more] = text.split('%')
  if (more !== undefined) return (length * Number(part)) / 100 + Number(more)
  return text.startsWith('-') ? length + Number(text) : Number(text)
}

export const box = (x: number, y: number, width: number, height: number) =>
  `M${x},${y}h${width}v${height}h${-width}z`

/** A circle around 0,0 that begins on the right and runs clockwise. */
export const circle = (radius: number) =>
  `M${radius},0A${radius},${radius} 0 1 1 ${-radius},0A${radius},${radius} 0 1 1 ${radius},0`
