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
  /** What it covers. */
  rect: Rect
}

/** A point of a link at which its text may stand. */
interface Spot {
  at: Point
  path: Line
  /** How much of other links is near. */
  doubts: number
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

  /** Unless it does as much harm as another place. */
  function placeOf({ width }: Text, spot: Spot, choice: Choice, most = Infinity): Place | undefined {
    const least = choice.cost + 3 * spot.doubts
    if (least >= most) return undefined
    const [across, down] = [width / 2, height / 2]
    const x = spot.at[0] - choice.held[0] * (across - 1)
    const y = spot.at[1] - choice.held[1] * (down - 1)
    const at: Point = [
      Math.max(page[0] + across, Math.min(x, page[2] - across)),
      Math.max(page[1] + down, Math.min(y, page[3] - down)),
    ]
    const rect = grown([at[0] - across, at[1] - down, at[0] + across, at[1] + down], gap)
    const covering = least + coveredArea(rect, taken) / 5
    if (covering >= most) return undefined
    const harm = covering + 3 * tracks.othersIn(rect, spot.path)
    return harm < most ? { at, choice, rect, harm } : undefined
  }

  return new Map(
    texts.map((text) => {
      const path = text.path.value
      const spots = new Map<number, Spot>()
      function spotAt(along: number): Spot {
        const known = spots.get(along)
        if (known) return known
        const at = pointAt(path, along)
        const spot = { at, path, doubts: tracks.othersNear(at, doubtful, path) }
        spots.set(along, spot)
        return spot
      }
      const known = earlier?.get(text)
      const first = known?.choice ?? (choices[0] as Choice)
      let best = placeOf(text, spotAt(first.along), first) as Place
      if (!known || best.harm > known.harm)
        for (const choice of choices) {
          // Those that follow cost as much by themselves.
          if (best.harm <= choice.cost) break
          best = placeOf(text, spotAt(choice.along), choice, best.harm) ?? best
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
