/*
 * Draws frames and plates as SVG text that takes any size. The number alone decides the look: each
 * list of parts is entered with its remainder, so the parts change at different paces. Corners and
 * ornaments are measured in pixels from an anchor, while grounds and edges follow the size in
 * percent. The parts are tied together by the ids of gradients, pattern and mask, so a part that
 * paints with an id relies on the drawing function to have put it into the same picture.
 */
import {
  at,
  circle,
  coloursOf,
  cover,
  ellipse,
  inCorners,
  linear,
  outline,
  path,
  pattern,
  pick,
  radial,
  rect,
  stop,
  stretching,
  tag,
  times,
  type Colours,
} from './drawing'

/** One corner, drawn for the upper left. */
interface Corner {
  /** Where the edges begin. */
  from: number
  /** What the ground leaves out. */
  cut?: string
  /** The thin line between the two edges. */
  line?: string
  /** The bright part. */
  mark: string
  /**
   * The bright part is painted as an area; without this it is a stroke of 2.5.
   */
  isFilled?: boolean
}

/**
 * Within an entry the numbers belong together. In the second, the ground loses a triangle of 18,
 * the edges begin at 18, and the thin line joins them from 1,18 to 18,1. A changed start alone
 * would leave a gap or an overlap.
 */
const corners: readonly Corner[] = [
  { from: 1, mark: 'M2 26V2H26' },
  { from: 18, cut: 'M0 0H18L0 18Z', line: 'M1 18L18 1', mark: 'M2 30V19L19 2H30' },
  { from: 1, line: 'M8 20V8H20', mark: 'M2 14V2H14' },
  {
    from: 16,
    cut: 'M0 0H16A16 16 0 0 0 0 16Z',
    line: 'M1 16A15 15 0 0 1 16 1',
    mark: 'M2 24V16A14 14 0 0 1 16 2H24',
  },
  { from: 14, cut: 'M0 0H14V14H0Z', line: 'M1 14H14V1', mark: 'M1 30V14H14V1H30' },
  { from: 1, mark: 'M0 0H16L0 16Z', isFilled: true },
  { from: 34, cut: 'M0 0H34L24 10H10V24L0 34Z', line: 'M1 34L10 24V10H24L34 1', mark: 'M14 22V14H22' },
  { from: 1, mark: 'M0 0H9V9H0ZM13 0H18V4H13ZM0 13H4V18H0Z', isFilled: true },
  { from: 24, cut: 'M0 0H24L0 24Z', line: 'M1 24L24 1', mark: 'M0 15L15 0H8L0 8Z', isFilled: true },
  { from: 10, cut: 'M0 0H10L0 10Z', line: 'M1 10L10 1', mark: 'M2 44V12L12 2H44' },
  { from: 6, mark: 'M6 0A6 6 0 1 0 6 .1ZM20 5H44V7H20ZM5 20H7V44H5Z', isFilled: true },
]

/** What stands in the middle of the upper edge. */
const crests: readonly ((colours: Colours) => string)[] = [
  () => '',
  ({ glow }) => path('M-60 0H60L50 5H-50Z', { fill: glow }),
  ({ glow, line }) =>
    path('M-70 0L-58 11H58L70 0Z', { fill: line, 'fill-opacity': 0.45, stroke: glow }) +
    path('M-12 5H12', { stroke: glow, 'stroke-width': 2 }),
  ({ glow }) =>
    times(5, (index) =>
      path(`M${index * 14 - 32} 2h7l-5 7h-7z`, { fill: glow, opacity: 0.35 + index * 0.15 }),
    ),
  ({ glow }) =>
    ellipse(0, 0, 130, 16, { fill: 'url(#shine)' }) + path('M-90 1H90', { stroke: glow, 'stroke-width': 2 }),
]

/**
 * Each draws one tile of 24 by 24. In the last one the short strokes run over two corners of the
 * tile, because the long diagonal is cut off there and the stripes would show notches. Two of the
 * six are empty, so a third of the numbers have a plain ground.
 */
const textures: readonly ((colours: Colours) => string)[] = [
  () => '',
  () => '',
  ({ line }) => outline('M24 0H0V24', line, 1, { opacity: 0.22 }),
  ({ line }) => circle(6, 6, 1, { fill: line, opacity: 0.5 }),
  ({ line }) => path('M0 4H24M0 10H24M0 16H24M0 22H24', { stroke: line, opacity: 0.1 }),
  ({ line }) => path('M-6 6L6 -6M0 24L24 0M18 30L30 18', { stroke: line, opacity: 0.16 }),
]

/**
 * Each has to define the id "fill", which both the frame's ground and nothing else in it paints
 * with. The opacities below 1 let what lies behind the widget shine through.
 */
const grounds: readonly ((colours: Colours) => string)[] = [
  ({ panel, deep }) => linear('fill', stop(0, panel, 0.6) + stop(1, deep, 0.6)),
  ({ panel, deep }) => radial('fill', stop(0, deep, 0.35) + stop(1, panel, 0.75), { r: 0.75 }),
  ({ panel, line }) => linear('fill', stop(0, line, 0.28) + stop(0.35, panel, 0.28) + stop(1, line, 0.1)),
  ({ panel, deep }) =>
    linear('fill', stop(0, panel, 0.85) + stop(0.5, deep, 0.5) + stop(1, panel, 0.85), { x2: 1, y2: 0 }),
]

/** A line along one edge, which leaves the corners free at any size. */
const edge = (isWide: boolean, atEnd: boolean, from: number, attributes: Record<string, string | number>) => {
  // Names the same four properties for either direction, so the style below is written once.
  const [along, across, length, thickness] = isWide
    ? 'x y width height'.split(' ')
    : 'y x height width'.split(' ')
  // An edge is 1 pixel thick, so the far one starts 1 pixel before the end and stays inside.
  const place = atEnd ? 'calc(100% - 1px)' : '0'
  // The calc() takes the corner off at both ends: from 18 on a width of 300, the line is 264 long
  // and ends at 282.
  const style = `${along}:${from}px;${across}:${place};${length}:calc(100% - ${from * 2}px);${thickness}:1px`
  return tag('rect', { style, ...attributes })
}

/** A frame around a widget. The numbers of the parts have no common divisor, so no two frames are alike. */
export function drawFrame(_: string, number: number): string {
  // Colours change with every third number. Number 10 has palette 3, corner 10, ground 2, texture
  // 4 and the empty crest 0.
  const colours = coloursOf(Math.floor(number / 3))
  const corner = pick(corners, number)
  const { glow, line } = colours
  const stroke = { fill: 'none', stroke: line, 'stroke-width': 1 }
  const bright = corner.isFilled ? { fill: glow } : { fill: 'none', stroke: glow, 'stroke-width': 2.5 }
  // Numbers 3, 10, 17 and so on have just the upper and lower edge.
  const hasSides = number % 7 !== 3
  // In the mask, white keeps and black removes. It applies to the ground and texture alone, so the
  // corner lines, drawn later, are not cut. The gradient "shine" is defined for one of the crests.
  return stretching(
    pick(grounds, number)(colours) +
      radial('shine', stop(0, glow, 0.6) + stop(1, line, 0)) +
      pattern('texture', 24, pick(textures, number)(colours)) +
      tag(
        'mask',
        { id: 'shape' },
        cover('#fff') + (corner.cut ? inCorners(path(corner.cut, { fill: '#000' })) : ''),
      ) +
      tag('g', { mask: 'url(#shape)' }, cover('url(#fill)') + cover('url(#texture)')) +
      [false, true]
        .map(
          (atEnd) =>
            edge(true, atEnd, corner.from, { fill: line }) +
            (hasSides ? edge(false, atEnd, corner.from, { fill: line, opacity: 0.8 }) : ''),
        )
        .join('') +
      inCorners((corner.line ? path(corner.line, stroke) : '') + path(corner.mark, bright)) +
      // On a narrow frame it would lie on the corners.
      tag('style', {}, '@media (max-width: 200px) { .crest { display: none } }') +
      tag('g', { class: 'crest' }, at('50%', '0', pick(crests, number)(colours))),
  )
}

/** A bright plate for one figure. */
export function drawPlate(_: string, number: number): string {
  // Look, radius and colours repeat after 4, 3 and 7 numbers, so 84 numbers in a row give
  // different plates.
  const { deep, panel, line, glow, accent } = coloursOf(number)
  // All four are built and one is used. They hang on the right edge, so their parts reach to
  // negative x; what passes the edge is cut off. In the grid of squares the opacity falls by 0.08
  // per step and would drop below zero in the far corner, hence the floor of 0.04.
  const looks = [
    at(
      '100%',
      '100%',
      times(4, (index) =>
        circle(0, 0, 34 + index * 26, {
          fill: 'none',
          stroke: glow,
          'stroke-width': 8,
          opacity: 0.4 - index * 0.08,
        }),
      ),
    ),
    at(
      '100%',
      '50%',
      times(6, (index) =>
        outline(`M${-40 - index * 22} -60l26 60l-26 60`, glow, 5, { opacity: 0.38 - index * 0.06 }),
      ),
    ),
    at(
      '100%',
      '100%',
      path('M0 0V-70C-50 -76 -80 -20 -140 -26C-190 -30 -220 -8 -250 0Z', { fill: glow, opacity: 0.22 }) +
        path('M0 0V-40C-60 -50 -90 -6 -170 0Z', { fill: glow, opacity: 0.3 }),
    ),
    at(
      '100%',
      '0',
      times(5, (row) =>
        times(5, (column) =>
          rect(-22 - column * 18, 12 + row * 18, 9, 9, {
            fill: glow,
            opacity: Math.max(0.04, 0.5 - (row + column) * 0.08),
          }),
        ),
      ),
    ),
  ]
  const radius = pick([0, 6, 14], number)
  // The bar at the left comes last, to lie above the ground and the look. It takes 56 percent of
  // the height from 22 percent down, which centres it.
  return stretching(
    linear('fill', stop(0, line, 0.85) + stop(0.55, panel, 0.9) + stop(1, deep, 0.9), { x2: 1, y2: 0.8 }) +
      cover('url(#fill)', { rx: radius }) +
      pick(looks, number) +
      rect(0, '22%', 4, '56%', { rx: 2, fill: number % 2 ? accent : glow }),
  )
}
