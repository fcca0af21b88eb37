/*
 * Geometry of rectangles given by their edges, and an index that finds those in an area without
 * going through all of them. Crowd files a rectangle under each grid field it touches; a lookup
 * visits the fields of its area and then tests the rectangles there exactly.
 */
import type { FlowNode } from '@common/flow/graph'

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

/**
 * Edges that only touch do not count: [0, 0, 10, 10] and [10, 0, 20, 10] do not meet.
 */
export const isMet = (one: Rect, other: Rect): boolean =>
  one[0] < other[2] && one[2] > other[0] && one[1] < other[3] && one[3] > other[1]

/** The smallest rectangle around them. */
export function hull(rects: readonly Rect[]): Rect {
  // Without rectangles this comes back as it is, inside out.
  const whole: [number, number, number, number] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const rect of rects) {
    whole[0] = Math.min(whole[0], rect[0])
    whole[1] = Math.min(whole[1], rect[1])
    whole[2] = Math.max(whole[2], rect[2])
    whole[3] = Math.max(whole[3], rect[3])
  }
  return whole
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
    // A new array instead of a push, so that assigning it also reaches those who watch a shallow
    // field.
    for (const field of this.fieldsAt(rect)) field.value = [...field.value, rect]
  }

  remove(rect: Rect): void {
    // Compared by identity: it takes the very object that was added, with unchanged edges.
    for (const field of this.fieldsAt(rect)) field.value = field.value.filter((other) => other !== rect)
  }

  /** Those that have a part in the area. */
  in(area: Rect): Rect[] {
    // A rectangle across several fields is found in each, but listed once.
    const found = new Set<Rect>()
    for (const { value } of this.fieldsAt(area))
      for (const rect of value) if (isMet(rect, area)) found.add(rect)
    return [...found]
  }

  private fieldsAt([left, top, right, bottom]: Rect): Field[] {
    const found: Field[] = []
    for (let x = fieldOf(left); x <= fieldOf(right); x++)
      for (let y = fieldOf(top); y <= fieldOf(bottom); y++) {
        const key = x * 10_000 + y
        let field = this.fields.get(key)
        // Lookups create empty fields too, so a watcher hears of what is added there later.
        if (!field) this.fields.set(key, (field = this.newField()))
        found.push(field)
      }
    return found
  }
}
