/*
 * Draws the bands behind titles as SVG text that stretches to any width. The number is split into
 * a band and a round: the band gives the shape, the round gives the colours, small variations and
 * the grain. The drawing function defines the gradients "right", "middle", "shine" and "down", and
 * the bands paint with them by id, so these names must match. Ornaments are placed by percent but
 * drawn in pixels, which keeps their shape on a wide title.
 */
import { at, coloursOf, linear, path, pick, stop, stretching, tag, times, type Colours } from './drawing'

/** Bands behind titles. They grow in width; what they are decorated with keeps its shape. */
type Band = (colours: Colours, variant: number) => string

/**
 * Each arrow is 13 wide and 16 high, centred on the anchor's height. Opacity falls evenly from 0.9
 * and stays above 0.2: with five arrows it is 0.9, 0.76, 0.62, 0.48 and 0.34.
 */
const arrows = (glow: string, count: number, step: number) =>
  times(count, (index) =>
    path(`M${index * step} -8h6l7 8l-7 8h-6l7 -8z`, { fill: glow, opacity: 0.9 - index * (0.7 / count) }),
  )

/**
 * Places a drawing twice, mirrored around the middle. The offset must be a percentage: "22%" gives
 * 22 and 78. The left copy is the flipped one, so both grow outwards, away from the title.
 */
const both = (content: string, offset: string) => {
  const [left, right] = [offset, `${100 - parseFloat(offset)}%`]
  return at(left, '50%', content, true) + at(right, '50%', content)
}

/**
 * A rectangle, because the gradients used here are measured by the shape's box and would not paint
 * a stroke without height. Positions are text, so they can be percentages.
 */
const line = (x: string, y: string, width: string, fill: string, height = 2) =>
  tag('rect', { x, y, width, height, fill })

/**
 * The second argument is the round, and bands that use it test whether it is odd. Lengths of 400
 * and 4000 are meant to pass the edge of the picture, where they are cut off.
 */
const bands: readonly Band[] = [
  // A bar, then a band that fades to the right.
  ({ glow, accent }, variant) =>
    tag('rect', { width: '100%', height: '100%', fill: 'url(#right)' }) +
    line('0', '0', '5', variant % 2 ? accent : glow, 400) +
    at(
      '100%',
      '50%',
      times(4, (index) =>
        path(`M${-20 - index * 14} 6l7 -12h6l-7 12z`, { fill: glow, opacity: 0.8 - index * 0.18 }),
      ),
    ),
  // A bright middle between two rows of arrows.
  ({ glow }, variant) =>
    tag('rect', { x: '15%', width: '70%', height: '100%', fill: 'url(#middle)' }) +
    line('15%', '0', '70%', 'url(#shine)') +
    (variant % 2 ? '' : at('0', '100%', line('0', '-2', '100%', 'url(#shine)'))) +
    both(arrows(glow, 5, 16), '22%'),
  // A slanted plate at the left, a rail below.
  ({ glow, line: colour }) =>
    path('M0 0H210L180 400H0Z', { fill: 'url(#right)' }) +
    at(
      '0',
      '100%',
      path('M0 -3H4000V-1H0Z', { fill: colour, opacity: 0.6 }) + path('M0 -5H90V0H0Z', { fill: glow }),
    ) +
    at(
      '0',
      '50%',
      path('M14 0l8 -9l8 9l-8 9z', { fill: glow }) +
        path('M14 0l8 -9l8 9l-8 9z', {
          fill: 'none',
          stroke: glow,
          opacity: 0.5,
          transform: 'translate(-11 0) scale(1.5)',
        }),
    ),
  // A plate hanging from the upper edge.
  ({ glow, accent }, variant) =>
    at(
      '50%',
      '0',
      path('M-190 0L-160 38H160L190 0Z', { fill: 'url(#down)', stroke: glow, 'stroke-width': 1.5 }) +
        path('M-60 42H60', { stroke: variant % 2 ? glow : accent, 'stroke-width': 3 }),
    ) +
    line('0', '0', '100%', 'url(#shine)') +
    both(
      times(4, (index) => path(`M${index * 15} -8h8l-6 9h-8z`, { fill: glow, opacity: 0.75 - index * 0.11 })),
      '5%',
    ),
  // Brackets.
  ({ glow }) =>
    tag('rect', { width: '100%', height: '100%', fill: 'url(#middle)' }) +
    at('0', '50%', path('M14 -17H3V17H14', { fill: 'none', stroke: glow, 'stroke-width': 3 })) +
    at('100%', '50%', path('M-14 -17H-3V17H-14', { fill: 'none', stroke: glow, 'stroke-width': 3 })) +
    both(path('M0 0H46', { stroke: glow, 'stroke-width': 2 }) + tag('circle', { r: 4, fill: glow }), '16%'),
  // Wings in steps.
  ({ glow, line: colour }, variant) =>
    both(
      path('M0 12H40L58 -6H4000', { fill: 'none', stroke: colour, 'stroke-width': 2 }) +
        path('M8 4H34L50 -12H130', { fill: 'none', stroke: glow, 'stroke-width': variant % 2 ? 3 : 2 }),
      '30%',
    ) + tag('rect', { x: '30%', width: '40%', height: '100%', fill: 'url(#middle)' }),
  // A lamp and a thin line that leaves it.
  ({ glow, accent }, variant) =>
    at(
      '0',
      '50%',
      tag('circle', { cx: 16, r: 13, fill: glow, opacity: 0.22 }) +
        tag('circle', { cx: 16, r: 6, fill: variant % 2 ? glow : accent }),
    ) +
    at('0', '100%', line('0', '-2', '100%', 'url(#right)', 2)) +
    tag('rect', { width: '65%', height: '100%', fill: 'url(#right)', opacity: 0.7 }),
]

/** What lies under the bands from their second round on, so that none comes twice. */
const grains = ['', 'M0 3h1v1h-1zM4 7h1v1h-1z', 'M0 2H8M0 6H8']

export function drawHead(_: string, number: number): string {
  // Numbers start at 1. With seven bands, 1 to 7 are round 0, and 8 is the first band again in
  // round 1.
  const round = Math.floor((number - 1) / bands.length)
  // One palette serves a whole round, so the colours come back after seven rounds.
  const colours = coloursOf(round)
  const { line: colour, glow, panel } = colours
  const across = { x2: 1, y2: 0 }
  // The grain changes just when the palettes start again: none up to number 49, dots from 50,
  // stripes from 99. From 148 on the list gives undefined, which draws no grain, as the empty text
  // does.
  const grain = grains[Math.floor(round / 7)]
  // The band comes last, so that it covers the grain. The stripes of the grain have no area and
  // need a stroke; for the dots it is undefined, and the attribute is left out.
  return stretching(
    linear('right', stop(0, colour, 0.75) + stop(0.5, panel, 0.5) + stop(1, panel, 0), across) +
      linear('middle', stop(0, colour, 0) + stop(0.5, colour, 0.55) + stop(1, colour, 0), across) +
      linear('shine', stop(0, glow, 0) + stop(0.5, glow) + stop(1, glow, 0), across) +
      linear('down', stop(0, colour, 0.15) + stop(1, colour, 0.65)) +
      (grain
        ? tag(
            'pattern',
            { id: 'grain', width: 8, height: 8, patternUnits: 'userSpaceOnUse' },
            path(grain, { fill: glow, stroke: grain.includes('H') ? glow : undefined, opacity: 0.22 }),
          )
        : '') +
      (grain ? tag('rect', { width: '100%', height: '100%', fill: 'url(#grain)' }) : '') +
      pick(bands, number - 1)(colours, round),
  )
}
