import type { Point } from './canvas'
import { Crowd, grown, type Rect } from './crowd'
import { pointAt, type Line } from './lines'
import type { Tracks } from './tracks'

export interface LinkText {
  /** As much of it as there is room for. */
  shown: string
  width: number
  path: { readonly value: Line }
}

const widest = 126
const padding = 14
const height = 24
const gap = 3

/** Roughly: Chinese signs take their whole square. */
const widthOf = (sign: string) => (sign > '\u2e80' ? 12 : ' .,:'.includes(sign) ? 4 : 7)

export function cut(text: string): { shown: string; width: number } {
  let width = 0
  let shown = ''
  for (const sign of text) {
    width += widthOf(sign)
    if (width > widest) return { shown: `${shown}…`, width: widest + padding }
    shown += sign
  }
  return { shown, width: width + padding }
}

interface Choice {
  /** The share of the link's way after which the text stands. */
  along: number
  /** Where in the text its link passes: 0 is the middle, 1 the right or lower edge, 2 as far beside it. */
  held: Point
  cost: number
}

const holds: readonly Point[] = [
  [0, 0],
  [0, -1],
  [0, 1],
  [-1, 0],
  [1, 0],
]
/** Beside a short link, where a long text would cover the arrow. */
const beside: readonly Point[] = [
  [0, 2],
  [0, -2],
]

/** The best come first: the middles of both. */
const choices = [0.5, 0.4, 0.6, 0.3, 0.7, 0.2, 0.8, 0.1, 0.9]
  .flatMap((along) =>
    holds.map((held): Choice => ({
      along,
      held,
      cost: 4 * Math.abs(along - 0.5) + 2 * Math.hypot(...held),
    })),
  )
  .concat(beside.map((held) => ({ along: 0.5, held, cost: 10 })))
  .sort((one, other) => one.cost - other.cost)

export interface Place {
  at: Point
  choice: Choice
  harm: number
}

/** How near other links make it doubtful to which one a text belongs. */
const doubtful = 30

/**
 * Finds a place for each text on its own link, or close beside it: where it covers as little as can be, and where other links are far,
 * as they are after branches have parted. Texts with an earlier place keep it while it is no worse.
 */
export function placeTexts<Text extends LinkText>(
  texts: readonly Text[],
  others: readonly Rect[],
  tracks: Tracks,
  page: Rect,
  earlier?: ReadonlyMap<Text, Place>,
): Map<Text, Place> {
  const taken = new Crowd()
  for (const other of others) taken.add(other)

  function placeOf({ width, path: { value: path } }: Text, choice: Choice): Place & { rect: Rect } {
    const [x, y] = pointAt(path, choice.along)
    const [across, down] = [width / 2, height / 2]
    const at: Point = [
      Math.max(page[0] + across, Math.min(x - choice.held[0] * (across - 1), page[2] - across)),
      Math.max(page[1] + down, Math.min(y - choice.held[1] * (down - 1), page[3] - down)),
    ]
    const rect = grown([at[0] - across, at[1] - down, at[0] + across, at[1] + down], gap)
    const doubts = tracks.othersIn(rect, path) + tracks.othersNear([x, y], doubtful, path)
    return { at, choice, harm: coveredArea(rect, taken) / 5 + 3 * doubts + choice.cost, rect }
  }

  return new Map(
    texts.map((text) => {
      const known = earlier?.get(text)
      let best = placeOf(text, known?.choice ?? (choices[0] as Choice))
      if (!known || best.harm > known.harm)
        for (const choice of choices) {
          // Those that follow cost as much by themselves.
          if (best.harm <= choice.cost) break
          const place = placeOf(text, choice)
          if (place.harm < best.harm) best = place
        }
      taken.add(best.rect)
      return [text, best]
    }),
  )
}

const coveredArea = (rect: Rect, taken: Crowd): number =>
  taken
    .in(rect)
    .reduce(
      (sum, other) =>
        sum +
        (Math.min(rect[2], other[2]) - Math.max(rect[0], other[0])) *
          (Math.min(rect[3], other[3]) - Math.max(rect[1], other[1])),
      0,
    )
