/*
 * Describes frames as data: two colours, the smallest room they fit, the strips along the edges
 * that their lines may take, and a function that turns a room into shapes. Most are fixed paths
 * handed to `fitted`; frames 8 and 11 calculate theirs, in `light` and `titled`, because they
 * depend on the way around the room or on the length of the title. Shapes name `main` and `second`
 * instead of colours. Whoever moves a line inwards has to widen `lines` (top, right, bottom, left)
 * with it, or the content will lie on it.
 */
import { fitted, main, pathIn, second, type Frame, type Room, type Shape } from './shape'

/**
 * A CSS variable, so frames 2, 5, 6 and 7 take the text colour of the place where they stand
 * instead of a fixed one.
 */
const text = 'var(--text)'

/**
 * A light with a tail that runs around the edges. Each edge has its own, which is out of sight while the light is
 * elsewhere.
 */
function light({ width, height }: Room): Shape[] {
  // Half the width at most: 30 in a room 60 wide, and the full 110 from a width of 220 on.
  const length = Math.min(110, width / 2)
  const round = 2 * (width + height)
  // The corners clockwise from the top left, each with the way around the edges that lies before
  // it. In a room of 300 by 100 the round is 800 and the corners come after 0, 300, 400 and 700.
  const corners = [
    [0, 0, 0],
    [width, 0, width],
    [width, height, width + height],
    [0, height, 2 * width + height],
  ] as const
  // Turning by another 90 degrees per corner lays the same tail along each edge. All four share
  // one duration and one way, and differ in `ahead` alone: 1, 0.625, 0.5 and 0.125 in a room of
  // 300 by 100. The second still has 0.375 of its round to go when the first sets out, which is
  // the 300 of 800 that lie between their corners. Changing the time of one of them would tear the
  // light apart.
  return corners.map(([x, y, before], at) => ({
    path: `M0,1 ${length},0 ${length},3 0,2z`,
    fill: second,
    place: `translate(${x} ${y}) rotate(${90 * at})`,
    motion: { name: 'run', seconds: 4, way: round - length, ahead: 1 - before / round },
  }))
}

/** A plate that grows with the title, and three marks on each side of it where there is room. */
function titled(room: Room): Shape[] {
  // Half the width of the plate: 34 beyond the text on either side and no less than 90, but the
  // room has the last word and keeps 30 free at each edge. A text of 200 gives 134 in a room of
  // 1000; in one of 260 it is cut to 100.
  const half = Math.min(room.width / 2 - 30, Math.max(room.text / 2 + 34, 90))
  const left = room.width / 2 - half
  // The left half of the outline, from the top middle over the tip to the bottom middle; 'sides'
  // adds the right one. An inset moves the lines inwards while the tip stays at height 22. With
  // `left` at 366, the tip is at 366 for an inset of 0 and at 371 for 5.
  const plate = (inset: number) => {
    const start = left + inset
    const points = `${start + 18},${3 + inset} ${start},22 ${start + 18},${41 - inset}`
    return pathIn(room, `M50%,${3 + inset} ${points} 50%,${41 - inset}`, 'sides')
  }
  // Starts at height 22 exactly where the tip of the plate is, so that both look like one line.
  // The two have to be moved together.
  const edge = pathIn(room, `M${left},22 18,22 5,36 5,-18 18,-5 50%,-5`, 'sides')
  // Counted outwards from the plate: with `left` at 100 they would be at 88, 62 and 36, and the
  // last is dropped. A mark reaches 16 further left than its x, so the limit of 40 keeps it clear
  // of the bend of the edge at 18.
  const marks = [0, 1, 2].map((at) => ({ x: left - 12 - 26 * at, at })).filter(({ x }) => x > 40)
  // The outline comes twice, first wide and blurred as a glow, then thin and sharp. The marks fade
  // outwards with 0.9, 0.6 and 0.3, and each lags a sixth of the blinking behind the one before
  // it.
  return [
    { path: edge + plate(0), stroke: main, width: 5, blur: 4, opacity: 0.7 },
    { path: plate(0), fill: main, opacity: 0.3 },
    { path: edge + plate(0), stroke: second, width: 1 },
    { path: plate(5), stroke: second, width: 1, opacity: 0.45 },
    { path: pathIn(room, 'M5,40% 9,40%+5 9,70%-5 5,70%z', 'sides'), fill: second },
    ...marks.map(({ x, at }): Shape => ({
      path: pathIn(room, `M${x},28 ${x - 16},28 ${x - 11},35 ${x + 5},35z`, 'sides'),
      fill: second,
      opacity: 0.9 - 0.3 * at,
      motion: { name: 'blink', seconds: 3, ahead: 1 - at / 6 },
    })),
  ]
}

/** The frames of big screens, by their number. */
export const frames: Readonly<Record<number, Frame>> = {
  1: {
    colours: ['#4bd0d9', '#2c7fd0'],
    least: [220, 100],
    lines: [14, 14, 14, 14],
    shapes: fitted(
      { path: 'M2,52 2,18 18,2 66,2', mirrored: 'corners', stroke: main, width: 2 },
      { path: 'M3,34 3,18.5 18.5,3 36,3', mirrored: 'corners', stroke: main, width: 4 },
      {
        path: 'M72,1 88,1 85,4 69,4z',
        mirrored: 'corners',
        fill: second,
        motion: { name: 'blink', seconds: 3 },
      },
    ),
  },
  2: {
    colours: [text, text],
    least: [60, 40],
    lines: [11, 11, 11, 11],
    shapes: fitted(
      { path: 'M0.5,0.5 -0.5,0.5 -0.5,-0.5 0.5,-0.5z', stroke: main, width: 1, opacity: 0.75 },
      { path: 'M4.5,4.5 -4.5,4.5 -4.5,-4.5 4.5,-4.5z', stroke: second, width: 1, opacity: 0.35 },
      { path: 'M8,8 12,8 8,12z', mirrored: 'corners', fill: main },
    ),
  },
  3: {
    colours: ['#2a6fd6', '#2a6fd6'],
    least: [100, 60],
    lines: [8, 20, 20, 8],
    shapes: fitted(
      { path: 'M1,1 -13,1 -13,-13 1,-13z', stroke: main, width: 2 },
      { path: 'M4.5,-8.5 -8.5,-8.5 -8.5,4.5', stroke: second, width: 1, opacity: 0.8 },
      { path: 'M8.5,-4.5 -4.5,-4.5 -4.5,8.5', stroke: second, width: 1, opacity: 0.6 },
      { path: 'M12.5,-0.5 -0.5,-0.5 -0.5,12.5', stroke: second, width: 1, opacity: 0.4 },
    ),
  },
  4: {
    colours: ['#f5484d', '#3d6df2'],
    least: [200, 100],
    lines: [25, 25, 25, 25],
    reversed: 'rotate(180deg)',
    shapes: fitted(
      { path: 'M-2,12 42%+10,12 42%,2 28,2 7,23 7,-24 27,-4 40%,-4', stroke: main, width: 1.5 },
      {
        path: 'M62%,8 42%+17,8 42%+11,2 M11,75% 11,-26 29,-8 62%,-8',
        stroke: second,
        width: 1.5,
      },
      { path: 'M50%,12 74%,12 M7,30% 7,23 18,12', stroke: main, width: 4 },
      { path: 'M2,38% 2,80%', stroke: main, width: 2 },
    ),
  },
  5: {
    colours: [text, text],
    least: [160, 90],
    lines: [15, 15, 25, 15],
    reversed: 'rotate(180deg)',
    shapes: fitted(
      { path: 'M5.5,0.5 -0.5,0.5 -0.5,-34 -34,-0.5 5.5,-0.5z', stroke: main, width: 1, opacity: 0.6 },
      { path: 'M0.5,0.5 -5.5,0.5 -5.5,-22 -27,-0.5 0.5,-0.5z', stroke: second, width: 1, opacity: 0.25 },
      { path: 'M40,6 -30,6 M14,-6 70%,-6', stroke: main, width: 4, opacity: 0.3 },
      { path: 'M40,10.5 -30,10.5 M14,-10.5 70%,-10.5', stroke: main, width: 1, opacity: 0.45 },
    ),
  },
  6: {
    colours: [text, text],
    least: [80, 80],
    lines: [8, 8, 8, 8],
    shapes: fitted(
      { path: 'M0.5,3 3,0.5 5.5,3 3,5.5z', mirrored: 'corners', fill: main, opacity: 0.75 },
      { path: 'M9,2.5 50%,2.5', mirrored: 'corners', stroke: main, width: 1, opacity: 0.4 },
      {
        path: 'M1.5,12 1.5,22% M4.5,16% 4.5,36%',
        mirrored: 'corners',
        stroke: main,
        width: 1.5,
        opacity: 0.5,
      },
      { path: 'M2.5,32% 2.5,68%', mirrored: 'sides', stroke: main, width: 1, opacity: 0.5 },
    ),
  },
  7: {
    colours: [text, text],
    least: [60, 40],
    lines: [6, 6, 6, 6],
    shapes: fitted(
      { path: 'M0,0 -0,0 -0,-0 0,-0z', stroke: main, width: 14, blur: 10, opacity: 0.22 },
      { path: 'M0.5,0.5 -0.5,0.5 -0.5,-0.5 0.5,-0.5z', stroke: main, width: 1, opacity: 0.3 },
      { path: 'M1,18 1,1 18,1', mirrored: 'corners', stroke: second, width: 2, opacity: 0.45 },
      { path: 'M2,9 2,2 9,2', mirrored: 'corners', stroke: second, width: 4, opacity: 0.45 },
    ),
  },
  8: {
    colours: ['#2c66b8', '#4bd0d9'],
    least: [60, 30],
    lines: [5, 5, 5, 5],
    // Written as a function because the tails need the size of the room itself, while the border
    // is a fixed path like those of the other frames.
    shapes: (room) => [
      { path: pathIn(room, 'M1.5,1.5 -1.5,1.5 -1.5,-1.5 1.5,-1.5z'), stroke: main, width: 1 },
      ...light(room),
    ],
  },
  9: {
    colours: ['#16e0f5', '#0a86da'],
    least: [160, 90],
    lines: [10, 10, 10, 10],
    shapes: fitted(
      { path: 'M44%,2 2,2 2,42% M2,54% 2,-2 30%,-2', stroke: main, width: 3 },
      { path: 'M54%,2 -2,2 -2,30% M-2,40% -2,-2 35%,-2', stroke: second, width: 3 },
      { path: 'M0,0 44,0 38,6 8,6 8,24 0,32z M0,58% 6,58%+5 6,72%-5 0,72%z', fill: main },
      {
        path: 'M-0,-0 -44,-0 -38,-6 -8,-6 -8,-24 -0,-32z M54%,0 54%+32,0 54%+26,6 54%+6,6z',
        fill: second,
      },
    ),
  },
  10: {
    colours: ['#1f49c8', '#d5e0ff'],
    least: [100, 50],
    lines: [6, 6, 6, 6],
    shapes: fitted(
      { path: 'M0,0 -0,0 -0,-0 0,-0z', stroke: main, width: 12, blur: 10 },
      { path: 'M0,16 0,0 38,0 34,3 3,3 3,13z', mirrored: 'corners', fill: second },
    ),
  },
  11: {
    colours: ['#2b46d8', '#93aaff'],
    least: [260, 80],
    lines: [50, 15, 15, 15],
    strip: 44,
    shapes: titled,
  },
  12: {
    colours: ['#2f7fb0', '#7ce9ee'],
    least: [60, 40],
    lines: [6, 6, 6, 6],
    shapes: fitted(
      { path: 'M3,50% 3,15 Q3,3 15,3 L50%,3', mirrored: 'corners', stroke: main, width: 1 },
      {
        path: 'M3,22 3,15 Q3,3 15,3 L22,3',
        mirrored: 'corners',
        stroke: second,
        width: 4,
        blur: 2,
        opacity: 0.6,
      },
      { path: 'M3,22 3,15 Q3,3 15,3 L22,3', mirrored: 'corners', stroke: second, width: 2 },
    ),
  },
  13: {
    colours: ['#5f7fe6', '#3ed6e6'],
    least: [140, 70],
    lines: [14, 14, 14, 14],
    shapes: fitted(
      { path: 'M3,18 3,-16 16,-3 -3,-3 -3,22 -17,8 70,8', stroke: main, width: 1 },
      { path: 'M3,18 3,9 10,2 62,2 68,8', stroke: second, width: 1.5 },
      { path: 'M14,6 26,6 M31,6 43,6 M48,6 60,6', stroke: main, width: 3 },
      { path: 'M-3,-28 -3,-3 -28,-3', stroke: second, width: 2 },
    ),
  },
}
