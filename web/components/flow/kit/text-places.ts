import type { Box, LinkPath } from './link-path'

interface TextOfLink {
  id: string
  text: string
  shape: { readonly value: LinkPath }
}

export interface PlacedText extends TextOfLink {
  /** As much of it as there is room for. */
  shown: string
  /** Where on its link it stands: the share of the way, and how far above or below. */
  along: number
  beside: number
}

/** Left, top, right and bottom. */
type Rect = readonly [number, number, number, number]

const widest = 126
const padding = 14
const height = 24
const gap = 3

/** Texts are measured roughly: Chinese signs take their whole square. */
function cut(text: string): { shown: string; width: number } {
  let width = 0
  let shown = ''
  for (const sign of text) {
    width += sign > '\u2e80' ? 12 : 7
    if (width > widest) return { shown: `${shown}…`, width: widest + padding }
    shown += sign
  }
  return { shown, width: width + padding }
}

/** The nearest to the middle of the link first. */
const choices = [
  ...[0.5, 0.35, 0.65, 0.2, 0.8].map((along) => ({ along, beside: 0 })),
  ...[20, -20, 52, -52, 80, -80].flatMap((beside) => [0.5, 0.3, 0.7].map((along) => ({ along, beside }))),
]

/** Finds a place for each text where it covers neither a node nor another text, as far as there is one. */
export function placeTexts(texts: readonly TextOfLink[], nodes: readonly Box[]): PlacedText[] {
  const taken = new Crowd()
  for (const { coordinate, width, height } of nodes) {
    const [left, top] = coordinate
    taken.add([left, top, left + width, top + height])
  }
  return texts.map(({ id, text, shape }) => {
    const { shown, width } = cut(text)
    const [across, down] = [width / 2 + gap, height / 2 + gap]
    let best = choices[0] as (typeof choices)[0]
    let taking: Rect | undefined
    let least = Infinity
    for (const choice of choices) {
      const [x, y] = shape.value.at(choice.along)
      const middle = y + choice.beside
      const rect: Rect = [x - across, middle - down, x + across, middle + down]
      const covered = taken.coveredBy(rect)
      if (covered < least) {
        best = choice
        taking = rect
        least = covered
      }
      if (!covered) break
    }
    if (taking) taken.add(taking)
    return { id, text, shape, shown, along: best.along, beside: best.beside }
  })
}

const fieldSize = 200
const fieldOf = (place: number) => Math.floor(place / fieldSize)

/** Rectangles, looked up by the fields of a coarse grid. */
class Crowd {
  private readonly fields = new Map<number, Rect[]>()

  add(rect: Rect): void {
    const [left, top, right, bottom] = rect
    for (let x = fieldOf(left); x <= fieldOf(right); x++)
      for (let y = fieldOf(top); y <= fieldOf(bottom); y++) {
        const here = this.fields.get(x * 10_000 + y)
        if (here) here.push(rect)
        else this.fields.set(x * 10_000 + y, [rect])
      }
  }

  /** How much of the rectangle is taken already; what lies over the border of two fields counts twice. */
  coveredBy([left, top, right, bottom]: Rect): number {
    let area = 0
    for (let x = fieldOf(left); x <= fieldOf(right); x++)
      for (let y = fieldOf(top); y <= fieldOf(bottom); y++)
        for (const other of this.fields.get(x * 10_000 + y) ?? []) {
          const across = Math.min(right, other[2]) - Math.max(left, other[0])
          const down = Math.min(bottom, other[3]) - Math.max(top, other[1])
          if (across > 0 && down > 0) area += across * down
        }
    return area
  }
}
