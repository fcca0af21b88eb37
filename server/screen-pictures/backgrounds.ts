/*
 * Turns a number and a name into the SVG text of a full-screen ground. The number selects a scene
 * and a palette, and the name seeds the random source, so the same pair gives the same picture
 * again. A scene joins strings in painting order: its opaque ground first, then what lies above
 * it. Gradients and patterns are reached by id, so an id has to stay unique within one picture.
 * The random source is shared by the whole scene, so an added, dropped or moved call changes what
 * is drawn after it.
 */
import {
  circle,
  coloursOf,
  cover,
  ellipse,
  linear,
  outline,
  path,
  pattern,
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

/** Grounds of whole screens. Their middle stays calm, because figures stand on it. */
type Scene = (colours: Colours, random: Random) => string

/**
 * The units of the viewBox, not screen pixels. Scenes also write the middle out as 960 and 540, so
 * these two can't change alone.
 */
const wide = 1920
const high = 1080

/**
 * Lays a flat colour, a vertical shade and a light on each other. The flat one comes first because
 * the two gradients are partly transparent. The light's centre is given in parts of the picture,
 * so 0.5 and 1 put it at the middle of the lower edge.
 */
const ground = ({ deep, panel, line }: Colours, x: number, y: number) =>
  linear('ground', stop(0, panel, 0.55) + stop(0.45, deep, 0) + stop(1, panel, 0.35)) +
  radial('light', stop(0, line, 0.42) + stop(0.5, panel, 0.25) + stop(1, deep, 0), {
    cx: x,
    cy: y,
    r: 0.65,
  }) +
  cover(deep) +
  cover('url(#ground)') +
  cover('url(#light)')

/**
 * Takes four random numbers for each star. The last parameter is the lowest y a star may have,
 * which keeps stars off what stands below.
 */
const stars = (colours: Colours, random: Random, count: number, to = high) =>
  times(count, () =>
    circle(random(0, wide), random(0, to), random(0.6, 2), {
      fill: colours.glow,
      opacity: random(0.15, 0.75),
    }),
  )

/** A floor of lines that run to the horizon. */
const floor: Scene = (colours, random) => {
  // The lines start here and the stars end 60 above it.
  const horizon = random(620, 720)
  // The 33 lines lie 26 apart at the horizon and 300 apart at the bottom, mirrored around index
  // 16. The power of 2.2 crowds the 13 level lines near the horizon: with the horizon at 680, the
  // middle one (index 6) lies at about 767, not at 880.
  const lines =
    times(33, (index) => `M${960 + (index - 16) * 26} ${horizon}L${960 + (index - 16) * 300} ${high}`) +
    times(13, (index) => `M0 ${horizon + (high - horizon) * (index / 12) ** 2.2}H${wide}`)
  // The bright horizon is a thin rectangle, not a stroke, because a gradient measured by the
  // shape's own box paints nothing on a line without height.
  return (
    ground(colours, 0.5, horizon / high) +
    stars(colours, random, 90, horizon - 60) +
    linear('floor', stop(0, colours.glow, 0.1) + stop(1, colours.line, 0.65), {
      gradientUnits: 'userSpaceOnUse',
      y1: horizon,
      y2: high,
    }) +
    linear('edge', stop(0, colours.glow, 0) + stop(0.5, colours.glow) + stop(1, colours.glow, 0), {
      x2: 1,
      y2: 0,
    }) +
    outline(lines, 'url(#floor)', 1.5) +
    rect(0, horizon - 1, wide, 3, { fill: 'url(#edge)' })
  )
}

/**
 * Three rows of houses, from the faint one at the back to the full one in front; later rows paint
 * over earlier ones.
 */
const city: Scene = (colours, random) =>
  ground(colours, 0.5, 1) +
  stars(colours, random, 60, 500) +
  linear('houses', stop(0, colours.line, 0.5) + stop(1, colours.deep, 0.95)) +
  [0.35, 0.6, 1]
    .map((depth) => {
      let x = -40
      let houses = ''
      let windows = ''
      while (x < wide) {
        const width = random(50, 120) * (0.6 + depth / 2)
        // 0 in the middle of the screen and about 1 at its sides.
        const edge = Math.abs(x + width / 2 - 960) / 960
        // Before the random part, a house is 90 high in the middle and 420 at the sides. The last
        // factor is 1.075 for the back row and 0.75 for the front, so the back shows above it.
        const height = (90 + 330 * edge ** 1.4) * random(0.55, 1.1) * (1.25 - depth / 2)
        const top = high - height
        // The roof has a step: the right 40 percent of the width rises up to 26 higher.
        houses += `M${x} ${high}V${top}H${x + width * 0.6}V${top - random(0, 26)}H${x + width}V${high}Z`
        for (let row = top + 22; depth === 1 && row < high - 12; row += 20)
          for (let column = x + 10; column < x + width - 10; column += 14)
            if (random(0, 1) < 0.3) windows += `M${column} ${row}h6v8h-6z`
        x += width + random(0, 10)
      }
      // Rows without windows get a path that draws nothing. The colour is still drawn by lot
      // there, which uses up a random number.
      return (
        path(houses, { fill: 'url(#houses)', opacity: depth }) +
        path(windows || 'M0 0', { fill: random(0, 1) < 0.5 ? colours.glow : colours.accent, opacity: 0.55 })
      )
    })
    .join('')

/**
 * A sine whose height swells and fades with a slower cosine, so it never strays more than the
 * given height from y. It runs from -20 to 1940, which keeps both ends out of sight.
 */
const wave = (y: number, height: number, length: number, shift: number) => {
  let line = `M-20 ${y + height * Math.sin(shift)}`
  for (let x = 20; x <= wide + 40; x += 40)
    line += `L${x} ${y + height * Math.sin(shift + x / length) * Math.cos(x / (length * 2.7))}`
  return line
}

/**
 * From line to line the base sinks by 5, the height shrinks by 4 and the phase moves by 0.09, so
 * the lines fan out like a twisted sheet. They stay between y 670 and 995, below the calm middle.
 */
const waves: Scene = (colours, random) => {
  const length = random(220, 380)
  const start = random(0, 6)
  return (
    ground(colours, random(0.2, 0.8), 0.9) +
    times(26, (index) =>
      path(wave(820 + index * 5, 150 - index * 4, length, start + index * 0.09), {
        fill: 'none',
        stroke: index % 6 === 0 ? colours.glow : colours.line,
        'stroke-width': index % 6 === 0 ? 2 : 1,
        opacity: 0.12 + index * 0.02,
      }),
    ) +
    stars(colours, random, 50)
  )
}

/**
 * Stands on a point, with its centre at x and y. The size reaches from the centre to a corner, and
 * 0.866 of it is half the width.
 */
const hexagon = (x: number, y: number, size: number) =>
  `M${x} ${y - size}l${size * 0.866} ${size / 2}v${size}l${-size * 0.866} ${size / 2}l${-size * 0.866} ${-size / 2}v${-size}z`

const comb: Scene = (colours, random) => {
  const size = random(38, 62)
  let lines = ''
  let filled = ''
  for (let row = 0; row * size * 1.5 < high + size; row++)
    for (let column = 0; column * size * 1.732 < wide + size; column++) {
      // Odd rows move by half a cell, so that the cells interlock.
      const x = (column + (row % 2) / 2) * size * 1.732
      const y = row * size * 1.5
      // 0 in the centre, 1 at the middle of each side, about 1.41 in the corners.
      const edge = Math.hypot((x - 960) / 960, (y - 540) / 540)
      // Chances grow outwards: no outline within 0.45, and at 1 about 37 percent (0.55 of 1.5).
      // Fillings start at 0.6 and reach 5 percent at 1. The 4 taken off the size leaves a gap
      // between neighbours.
      if (random(0, 1.5) < edge - 0.45) lines += hexagon(x, y, size - 4)
      if (random(0, 8) < edge - 0.6) filled += hexagon(x, y, size - 4)
    }
  return (
    ground(colours, 0.5, 0.45) +
    outline(lines, colours.line, 1.5, { opacity: 0.4 }) +
    path(filled, { fill: colours.line, opacity: 0.22 })
  )
}

/** Conductors that come in from both sides. */
const circuit: Scene = (colours, random) => {
  let lines = ''
  let ends = ''
  for (const side of [-1, 1])
    for (let y = 40; y < high; y += random(24, 42)) {
      const bend = random(20, 110) * (random(0, 1) < 0.5 ? -1 : 1)
      const first = random(60, 260)
      // At most 260 + 110 + 190 = 560 from the side, so the middle 800 units stay free.
      const last = first + Math.abs(bend) + random(20, 190)
      // Measures from the left edge for side -1 and from the right edge for side 1, so one path
      // serves both.
      const x = (from: number) => 960 + side * (960 - from)
      lines += `M${x(0)} ${y}H${x(first)}L${x(first + Math.abs(bend))} ${y + bend}H${x(last)}`
      ends += circle(x(last), y + bend, random(3, 6))
    }
  return (
    ground(colours, 0.5, 0.5) +
    outline(lines, colours.line, 1.6, { opacity: 0.45 }) +
    tag('g', { fill: colours.deep, stroke: colours.glow, 'stroke-width': 2, opacity: 0.7 }, ends)
  )
}

const planet: Scene = (colours, random) => {
  const radius = random(1300, 1900)
  const top = random(760, 860)
  // The centre lies far below the screen, so just the cap of the globe is seen.
  const y = top + radius
  // First the meridians, narrowing towards the axis, then the parallels. The first parallel is
  // 0.34 of the radius wide because the globe has that half-width at 0.94 of its height.
  const lines =
    times(15, (index) => ellipse(960, y, radius * Math.sin((index * Math.PI) / 30), radius)) +
    times(7, (index) =>
      ellipse(960, y - radius * 0.94 + index * 60, radius * (0.34 + index * 0.07), 40 + index * 26),
    )
  // The globe's edge lies at 1 / 1.08, about 0.926 of the air's radius, so the brightest stop at
  // 0.93 shows just outside it. The opaque globe is painted later and hides the air and stars
  // behind it.
  return (
    ground(colours, 0.5, 0.8) +
    stars(colours, random, 160, top + 60) +
    radial('air', stop(0.9, colours.line, 0) + stop(0.93, colours.glow, 0.5) + stop(1, colours.line, 0)) +
    radial('globe', stop(0.75, colours.deep) + stop(1, colours.panel)) +
    circle(960, y, radius * 1.08, { fill: 'url(#air)' }) +
    circle(960, y, radius, { fill: 'url(#globe)', stroke: colours.glow, 'stroke-width': 2 }) +
    tag('g', { fill: 'none', stroke: colours.line, opacity: 0.28 }, lines)
  )
}

const net: Scene = (colours, random) => {
  // Points lie in a ring around the centre: none nearer than 0.62 of the way to the edge, some
  // beyond it, so that links run off the screen.
  const points = Array.from({ length: 110 }, () => {
    const angle = random(0, Math.PI * 2)
    const far = random(0.62, 1.35)
    return { x: 960 + Math.cos(angle) * far * 960, y: 540 + Math.sin(angle) * far * 540 }
  })
  // Comparing with later points alone gives each pair one link and no point a link to itself.
  const links = points
    .flatMap((point, index) =>
      points
        .slice(index + 1)
        .filter((other) => Math.hypot(point.x - other.x, point.y - other.y) < 170)
        .map((other) => `M${point.x} ${point.y}L${other.x} ${other.y}`),
    )
    .join('')
  return (
    ground(colours, random(0.3, 0.7), 0.5) +
    outline(links, colours.line, 1, { opacity: 0.35 }) +
    points.map(({ x, y }) => circle(x, y, random(1.5, 4.5), { fill: colours.glow, opacity: 0.6 })).join('')
  )
}

/** Beams of light from above. */
const beams: Scene = (colours, random) =>
  ground(colours, 0.5, 0) +
  radial('beam', stop(0, colours.glow, 0.3) + stop(1, colours.line, 0), {
    gradientUnits: 'userSpaceOnUse',
    cx: 960,
    cy: -80,
    r: 1150,
  }) +
  times(17, (index) => {
    // Each beam stays in its own seventeenth of the half circle below the source; index 8 with a
    // random 0.5 points straight down.
    const angle = ((index + random(0.1, 0.9)) / 17) * Math.PI
    const width = random(0.015, 0.07)
    const end = (turn: number) =>
      `${960 + Math.cos(angle + turn) * 1500} ${-80 + Math.sin(angle + turn) * 1500}`
    // The gradient ends 1150 from the source and the triangle at 1500, so the beam fades out
    // before its cut end.
    return path(`M960 -80L${end(-width)}L${end(width)}Z`, { fill: 'url(#beam)', opacity: random(0.3, 0.9) })
  }) +
  stars(colours, random, 70)

/** Slow clouds of colour. */
const aurora: Scene = (colours, random) =>
  ground(colours, 0.2, 0.2) +
  [colours.line, colours.panel, colours.accent]
    .map((colour, index) =>
      radial(`cloud${index}`, stop(0, colour, index === 2 ? 0.16 : 0.5) + stop(1, colour, 0)),
    )
    .join('') +
  times(7, (index) =>
    ellipse(
      pick([100, 1750, 480, 1400, 960, 300, 1650], index) + random(-120, 120),
      pick([900, 120, 80, 1000, 1120, 300, 650], index),
      random(420, 820),
      random(240, 420),
      { fill: `url(#cloud${index % 3})` },
    ),
  )

/** A place for the title above, rails at both sides. */
const hall: Scene = (colours, random) => {
  const half = random(300, 420)
  // The plate drawn below repeats these numbers; change both together or the bright line leaves
  // its edge.
  const head = `M0 34H${960 - half - 90}l44 46H${960 + half + 46}l44 -46H${wide}`
  const rails = [26, wide - 26].map((x) => `M${x} 150V${high - 60}`).join('')
  const feet = `M60 ${high - 26}H${960 - half}l20 -14H${960 + half - 20}l20 14H${wide - 60}`
  return (
    ground(colours, 0.5, 0) +
    pattern('grid', 48, outline('M48 0H0V48', colours.line, 1, { opacity: 0.14 })) +
    linear('title', stop(0, colours.line, 0.1) + stop(1, colours.line, 0.45)) +
    cover('url(#grid)') +
    path(`M${960 - half - 90} 0v34l44 46H${960 + half + 46}l44 -46V0Z`, { fill: 'url(#title)' }) +
    outline(head, colours.glow, 2.5) +
    path(`M${960 - half} 92H${960 + half}`, { stroke: colours.accent, 'stroke-width': 3, opacity: 0.8 }) +
    outline(rails + feet, colours.line, 2, { opacity: 0.7 }) +
    times(10, (index) =>
      path(`M${(index < 5 ? 90 : 1720) + (index % 5) * 22} 52l12 0l-9 12h-12z`, {
        fill: colours.glow,
        opacity: 0.25 + (index % 5) * 0.14,
      }),
    )
  )
}

/** Points whose size follows a swell. */
const swell: Scene = (colours, random) => {
  const shift = random(0, 6)
  let dots = ''
  for (let y = 12; y < high; y += 30)
    for (let x = 12; x < wide; x += 30) {
      const edge = Math.abs(y - 470) / 610
      // Dots grow with the square of the distance from y 470. With the swell at most 2, they stay
      // below 0.8 and are left out within about 164 of that height; the largest, near the bottom,
      // has a radius of about 10 and can't touch its neighbour 30 away.
      const size = (1 + Math.sin(x / 190 + shift + Math.cos(y / 160) * 2)) * edge * edge * 5.5
      if (size > 0.8)
        dots += `M${x} ${y}m${-size} 0a${size} ${size} 0 1 0 ${size * 2} 0a${size} ${size} 0 1 0 ${-size * 2} 0`
    }
  return ground(colours, 0.5, 0.1) + path(dots, { fill: colours.line, opacity: 0.42 })
}

/** Runs evenly up and down between 0 and 1. */
const zigzag = (x: number) => Math.abs((((x % 2) + 2) % 2) - 1)

const ridges: Scene = (colours, random) =>
  ground(colours, random(0.25, 0.75), 0.62) +
  stars(colours, random, 110, 560) +
  linear('ridge', stop(0, colours.line, 0.5) + stop(0.7, colours.deep, 0.95)) +
  times(5, (index) => {
    const base = 800 + index * 62
    const shift = random(0, 50)
    let line = `M0 ${high}V${base}`
    for (let x = 0; x <= wide; x += 20) {
      const edge = 0.35 + Math.abs(x / 960 - 1) * 0.75
      // Three zigzags of different lengths add up to at most 294. The factor above makes ridges
      // low in the middle (0.35) and high at the sides (1.1); nearer ridges are flattened down to
      // 0.6.
      const peaks = 190 * zigzag(x / 310 + shift) + 80 * zigzag(x / 117 + shift) + 24 * zigzag(x / 41 + shift)
      line += `L${x} ${base - peaks * edge * (1 - index * 0.1) - random(0, 9)}`
    }
    return path(`${line}V${high}Z`, { fill: 'url(#ridge)', opacity: 0.4 + index * 0.13 })
  })

/**
 * The place in this list is part of a picture's number, so a new scene in between changes the
 * later ones. The length stands again as 12 in the function below.
 */
const scenes: readonly Scene[] = [
  hall,
  floor,
  net,
  waves,
  planet,
  comb,
  city,
  circuit,
  aurora,
  beams,
  swell,
  ridges,
]

/**
 * Numbers start at 1; 0 would find no scene. Number 1 has the first scene in palette 0, number 13
 * the same scene in palette 6 (12 + 1 = 13, and 13 % 7 = 6).
 */
export const drawBackground = (name: string, number: number): string =>
  sized(
    wide,
    high,
    'slice',
    pick(scenes, number - 1)(coloursOf(number - 1 + Math.floor(number / 12)), randomOf(name)),
  )
