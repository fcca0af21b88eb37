import type { FlowNode } from '@common/flow/graph'
import type { Point } from './canvas'

export type Rect = readonly [left: number, top: number, right: number, bottom: number]

export const rectOf = ({
  coordinate: [x, y],
  width,
  height,
}: Pick<FlowNode, 'coordinate' | 'width' | 'height'>): Rect => [x, y, x + width, y + height]

export const grown = ([left, top, right, bottom]: Rect, by: number): Rect => [
  left - by,
  top - by,
  right + by,
  bottom + by,
]

export const within = (rect: Rect, outer: Rect): Rect => [
  Math.max(rect[0], outer[0]),
  Math.max(rect[1], outer[1]),
  Math.min(rect[2], outer[2]),
  Math.min(rect[3], outer[3]),
]

/** The smallest rectangle around both. */
export const hull = (one: Rect, other: Rect): Rect => [
  Math.min(one[0], other[0]),
  Math.min(one[1], other[1]),
  Math.max(one[2], other[2]),
  Math.max(one[3], other[3]),
]

export const isMet = (one: Rect, other: Rect): boolean =>
  one[0] < other[2] && one[2] > other[0] && one[1] < other[3] && one[3] > other[1]

/** The smallest rectangle around all points of a line. */
export function areaOf(points: readonly Point[]): Rect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const point of points) {
    left = Math.min(left, point[0])
    top = Math.min(top, point[1])
    right = Math.max(right, point[0])
    bottom = Math.max(bottom, point[1])
  }
  return [left, top, right, bottom]
}

interface Field {
  value: readonly Rect[]
}

const fieldSize = 200
const fieldOf = (place: number) => Math.floor(place / fieldSize)

/** Rectangles, looked up by the fields of a coarse grid. With reactive fields, who looks around hears of changes there. */
export class Crowd {
  private readonly fields = new Map<number, Field>()

  constructor(private readonly newField: () => Field = () => ({ value: [] })) {}

  add(rect: Rect): void {
    for (const field of this.fieldsAt(rect)) field.value = [...field.value, rect]
  }

  remove(rect: Rect): void {
    for (const field of this.fieldsAt(rect)) field.value = field.value.filter((other) => other !== rect)
  }

  /** Those that have a part in the area. */
  in(area: Rect): Rect[] {
    const found: Rect[] = []
    for (let x = fieldOf(area[0]); x <= fieldOf(area[2]); x++)
      for (let y = fieldOf(area[1]); y <= fieldOf(area[3]); y++)
        for (const rect of this.fieldAt(x, y).value)
          // One that lies in several fields is found in the first of them.
          if (
            isMet(rect, area) &&
            x === fieldOf(Math.max(rect[0], area[0])) &&
            y === fieldOf(Math.max(rect[1], area[1]))
          )
            found.push(rect)
    return found
  }

  private fieldsAt([left, top, right, bottom]: Rect): Field[] {
    const found: Field[] = []
    for (let x = fieldOf(left); x <= fieldOf(right); x++)
      for (let y = fieldOf(top); y <= fieldOf(bottom); y++) found.push(this.fieldAt(x, y))
    return found
  }

  private fieldAt(x: number, y: number): Field {
    const key = x * 10_000 + y
    let field = this.fields.get(key)
    if (!field) this.fields.set(key, (field = this.newField()))
    return field
  }
}
