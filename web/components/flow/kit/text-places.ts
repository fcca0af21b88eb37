import type { Point } from './canvas'
import { Crowd, type Rect } from './crowd'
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

/** Texts are measured roughly: Chinese signs take their whole square. */
export function cut(text: string): { shown: string; width: number } {
  let width = 0
  let shown = ''
  for (const sign of text) {
    width += sign > '\u2e80' ? 12 : 7
    if (width > widest) return { shown: `${shown}…`, width: widest + padding }
    shown += sign
  }
  return { shown, width: width + padding }
}

interface Choice {
  /** The share of the link's way after which the text stands. */
  along: number
  /** How far from the link. */
  far: number
  /** Beside it, not above or below. */
  isBeside: boolean
}

/** The best come first. */
const choices: readonly Choice[] = [
  ...[0.5, 0.35, 0.65, 0.2, 0.8].map((along) => ({ along, far: 0, isBeside: false })),
  ...[-24, 24, -52, 52, -80, 80].flatMap((far) =>
    [0.5, 0.3, 0.7].flatMap((along) => [false, true].map((isBeside) => ({ along, far, isBeside }))),
  ),
]

export interface Place {
  at: Point
  choice: Choice
  harm: number
}

/**
 * Finds a place for each text where it covers neither another nor anything else that is there, as far as there is one, and
 * rather none on another link, which it would seem to belong to. Texts with an earlier place keep it while it is no worse.
 */
export function placeTexts<Text extends LinkText>(
  texts: readonly Text[],
  others: readonly Rect[],
  tracks: Tracks,
  earlier?: ReadonlyMap<Text, Place>,
): Map<Text, Place> {
  const taken = new Crowd()
  for (const other of others) taken.add(other)

  function placeOf({ width, path: { value: path } }: Text, choice: Choice): Place & { rect: Rect } {
    const { along, far, isBeside } = choice
    const [x, y] = pointAt(path, along)
    const at: Point = isBeside ? [x + far + (Math.sign(far) * (width - height)) / 2, y] : [x, y + far]
    const [across, down] = [width / 2 + gap, height / 2 + gap]
    const rect: Rect = [at[0] - across, at[1] - down, at[0] + across, at[1] + down]
    const harm = 100 * coveredArea(rect, taken) + 2 * tracks.othersIn(rect, path) + Math.abs(far) / 4
    return { at, choice, harm, rect }
  }

  return new Map(
    texts.map((text) => {
      const known = earlier?.get(text)
      let best = placeOf(text, known?.choice ?? (choices[0] as Choice))
      if (!known || best.harm > known.harm)
        for (const choice of choices) {
          // Those that follow are no nearer.
          if (best.harm <= Math.abs(choice.far) / 4) break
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
