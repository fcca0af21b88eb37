/*
 * Draws ornaments of 200 by 200: dials, stages, crystals, spheres and blossoms. drawOrnament
 * chooses one by number, takes its colours from the number and its chance from the name, and moves
 * the drawing, made around 0 0, to the middle. Within a picture the parts share one source of
 * chance, so a call to random that is added, dropped or moved changes what is drawn after it. The
 * drawings refer to the gradients "glow" and "rise" by id, and drawOrnament has to define them
 * under these names.
 */
import {
  circle,
  coloursOf,
  ellipse,
  linear,
  outline,
  path,
  pick,
  radial,
  randomOf,
  rect,
  sized,
  stop,
  tag,
  times,
  type Colours,
  type Random,
} from './drawing'

/** Round drawings of 200 by 200 around their middle, which a border may turn. */
type Ring = (radius: number, colours: Colours, random: Random) => string

/**
 * The further attributes are spread last, so a caller can replace the fill, colour or width set
 * here.
 */
const ring = (r: number, stroke: string, width = 1, attributes = {}) =>
  circle(0, 0, r, { fill: 'none', stroke, 'stroke-width': width, ...attributes })

/**
 * The turn is a share of the full circle: 0 lies to the right, 0.25 at the bottom, since y grows
 * downwards, and 0.75 at the top.
 */
const circleAt = (radius: number, turn: number, r: number, attributes: Record<string, string | number>) =>
  circle(radius * Math.cos(turn * 6.2832), radius * Math.sin(turn * 6.2832), r, attributes)

const point = (radius: number, turn: number) =>
  `${radius * Math.cos(turn * 2 * Math.PI)} ${radius * Math.sin(turn * 2 * Math.PI)}`

/**
 * The first flag tells SVG to take the longer way round, which is right once the arc spans more
 * than half a turn. The 1 after it makes the arc run towards larger turns.
 */
const arc = (radius: number, from: number, to: number) =>
  `M${point(radius, from)}A${radius} ${radius} 0 ${to - from > 0.5 ? 1 : 0} 1 ${point(radius, to)}`

const rings: readonly Ring[] = [
  (r, { line }) => ring(r, line),
  (r, { glow }, random) => ring(r, glow, 2, { 'stroke-dasharray': `${random(2, 9)} ${random(3, 8)}` }),
  (r, { line }, random) => {
    // Gives an even count, from 24 to 60 marks. Indexes 0, 4, 8 and so on begin 6 inside the
    // radius, the others 3, and they end 1 outside it, so a mark is 7 or 4 long.
    const count = Math.round(random(12, 30)) * 2
    return path(
      times(
        count,
        (index) => `M${point(r - (index % 4 ? 3 : 6), index / count)}L${point(r + 1, index / count)}`,
      ),
      { stroke: line, 'stroke-width': 1.4 },
    )
  },
  (r, { glow }, random) => {
    const count = Math.round(random(2, 5))
    // An arc fills 0.62 of its share and leaves the rest open: of two arcs, one runs from 0 to
    // 0.31 and the other from 0.5 to 0.81.
    const arcs = times(count, (index) => arc(r, index / count, (index + 0.62) / count))
    return outline(arcs, glow, random(3, 6), { opacity: 0.85 })
  },
  (r, { accent, line }, random) => {
    const count = Math.round(random(3, 8))
    return (
      ring(r, line, 1, { opacity: 0.6 }) +
      times(count, (index) => circleAt(r, index / count, 3, { fill: accent }))
    )
  },
  (r, { line }, random) => {
    const count = Math.round(random(18, 36))
    return path(
      times(
        count,
        (index) =>
          `M${point(r, index / count)}L${point(r - 6, (index + 0.5) / count)}L${point(r, (index + 0.8) / count)}Z`,
      ),
      { fill: line, opacity: 0.75 },
    )
  },
  (r, { line }, random) => ring(r, line, random(7, 12), { opacity: 0.25 }),
]

const glowing = (r: number) => circle(0, 0, r, { fill: 'url(#glow)' })

const dial: Ring = (_, colours, random) => {
  let radius = 96
  let drawing = glowing(96)
  // Goes inwards from 96 by 8 to 14 at a time until 44 or less is left, which makes four to seven
  // rings. The index moves on by 1 to 6 among seven kinds, so that it doesn't come round to the
  // kind just drawn.
  for (let index = random(0, 7); radius > 44; index += random(1, 6)) {
    drawing += pick(rings, index)(radius, colours, random)
    radius -= random(8, 14)
  }
  return drawing
}

/** A round stage with light above it, for a figure or a picture to stand on. */
const stage: Ring = (_, { line, glow }, random) => {
  // Lowers the bottom ellipse alone. At a lift of 16 its centre is at 72, and with its half height
  // of 28 it reaches 100, the edge of the picture.
  const lift = random(8, 16)
  return (
    path('M-62 46L-82 -90H82L62 46Z', { fill: 'url(#rise)' }) +
    times(4, (index) =>
      ellipse(0, 56 + (index === 0 ? lift : 0) - index * 4, 94 - index * 15, 28 - index * 4.6, {
        fill: index === 2 ? 'url(#glow)' : 'none',
        stroke: index % 2 ? glow : line,
        'stroke-width': index === 1 ? 3 : 1.4,
        'stroke-dasharray': index === 0 ? `${random(3, 14)} 5` : undefined,
      }),
    ) +
    times(9, () =>
      rect(random(-56, 56), random(-70, 20), 1.4, random(8, 26), { fill: glow, opacity: random(0.2, 0.8) }),
    )
  )
}

const polygon = (radius: number, sides: number, turn = 0) =>
  `M${times(sides, (index) => `${index ? 'L' : ''}${point(radius, index / sides + turn)}`)}Z`

const crystal: Ring = (_, { line, glow, accent }, random) => {
  const sides = Math.round(random(4, 9))
  // Puts the first corner at the top, whatever the number of sides.
  const turn = 0.75
  const inner = random(42, 70)
  return (
    glowing(90) +
    [94, 84, inner]
      .map((radius, index) =>
        path(polygon(radius, sides, turn), {
          fill: index === 2 ? 'url(#rise)' : 'none',
          stroke: index === 1 ? glow : line,
          'stroke-width': index === 1 ? 2.5 : 1,
        }),
      )
      .join('') +
    path(
      times(sides, (index) => `M${point(inner, index / sides + turn)}L${point(84, index / sides + turn)}`),
      { stroke: line },
    ) +
    times(sides, (index) =>
      path(polygon(4, 4, 0), { fill: accent, transform: `translate(${point(94, index / sides + turn)})` }),
    )
  )
}

/**
 * The flat ellipses lie at heights from -52 to 52, and their half widths follow from Pythagoras,
 * so that they end on the outline of the globe: at height 26 it is the root of 72² - 26², about
 * 67.
 */
const sphere: Ring = (_, { line, glow }, random) => {
  const tilt = random(-30, 30)
  return (
    glowing(98) +
    tag(
      'g',
      { fill: 'none', stroke: line, transform: `rotate(${tilt})`, opacity: 0.85 },
      times(6, (index) => ellipse(0, 0, 72 * Math.sin((index * Math.PI) / 10), 72)) +
        times(5, (index) => ellipse(0, (index - 2) * 26, Math.sqrt(72 ** 2 - ((index - 2) * 26) ** 2), 7)),
    ) +
    ellipse(0, 0, 96, random(18, 34), {
      fill: 'none',
      stroke: glow,
      'stroke-width': 2,
      transform: `rotate(${-tilt - 12})`,
      'stroke-dasharray': '60 8 4 8',
    })
  )
}

const blossom: Ring = (_, { line, glow }, random) => {
  const count = Math.round(random(6, 14))
  // A circle's centre lies its own radius inside 94, so it touches the dashed ring from within: a
  // radius of 30 puts the centre at 64.
  const radius = random(30, 46)
  return (
    glowing(96) +
    times(count, (index) =>
      circleAt(94 - radius, index / count, radius, {
        fill: 'none',
        stroke: index % 2 ? line : glow,
        opacity: 0.7,
      }),
    ) +
    ring(94, glow, 2, { 'stroke-dasharray': '3 6' })
  )
}

const drawings = [dial, stage, dial, crystal, dial, sphere, dial, blossom]

export function drawOrnament(name: string, number: number): string {
  const colours = coloursOf(number)
  // A name with a space, such as "source234 (1)", shares its number and colours with the plain
  // one. It moves on to the next drawing, which is of another kind, as every other entry is a
  // dial.
  const drawing = pick(drawings, number + (name.includes(' ') ? 1 : 0))(100, colours, randomOf(name))
  return sized(
    200,
    200,
    'meet',
    radial('glow', stop(0, colours.line, 0.5) + stop(0.6, colours.panel, 0.4) + stop(1, colours.panel, 0)) +
      linear('rise', stop(0, colours.line, 0) + stop(1, colours.glow, 0.4)) +
      tag('g', { transform: 'translate(100 100)' }, drawing),
  )
}
