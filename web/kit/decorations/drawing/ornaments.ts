/*
 * Turns a room into the shapes of an ornament, by functions that work from its size, its duration
 * and its direction. Patterns of boxes first choose a cell size that limits their number, then
 * number the cells and let `inGroups` join them into a few paths that move at different times.
 * Lines through the middle share `middleLine`, round ones are drawn about 0 and put in the middle
 * by their place. The table at the end ties each function to its colours and to the smallest room
 * it has to cope with.
 */
import { box, circle, fitted, main, pathIn, second, type Kind, type Room, type Shape } from './shape'

/**
 * Whole numbers from 0 on: 3 gives 0, 1, 2, and 0 gives none.
 */
const range = (length: number) => Array.from({ length }, (_, at) => at)

/** A pattern that looks like chance and is the same in every drawing: 0 to 1. */
const chance = (at: number) => Math.abs(Math.sin(at * 12.99 + 1) * 4375.85) % 1

/**
 * Divides places among as many groups as move on their own: a path with all boxes of a group costs no more than one box.
 * With more shares than groups some places stay empty.
 */
const inGroups = (groups: number, shares: number, places: readonly number[], draw: (at: number) => string) =>
  range(groups).map((group) =>
    places
      .filter((at) => Math.floor(chance(at) * shares) === group)
      .map(draw)
      .join(''),
  )

/** Where a line through the middle begins, and how long it is. */
const middleLine = ({ width, height }: Room, isUpright: boolean) =>
  isUpright
    ? { place: `translate(${width / 2} 0) rotate(90)`, length: height }
    : { place: `translate(0 ${height / 2})`, length: width }

/**
 * Lies flat, and stands upright when reversed. The path runs along x in both cases, as the place
 * turns it: a room of 200 by 40 gives a line of 200, or one of 40 when reversed.
 */
function growingLine(room: Room): Shape[] {
  const { place, length } = middleLine(room, room.isReversed)
  const motion = { name: 'grow', seconds: room.seconds } as const
  return [{ place, path: `M0,0 ${length},0`, stroke: main, width: 2, motion }]
}

/**
 * The other way round than `growingLine`: upright unless it is reversed. The light is a fifth as
 * long as the line.
 */
function lineWithLight(room: Room): Shape[] {
  const { place, length } = middleLine(room, !room.isReversed)
  const motion = { name: 'run', seconds: room.seconds, way: length } as const
  return [
    { place, path: `M0,0 ${length},0`, stroke: main, width: 1 },
    { place, path: `M0,0 ${length / 5},0`, stroke: second, width: 3, motion },
  ]
}

function dots({ width, height, seconds }: Room): Shape[] {
  // Aims at 200 cells however large the room is: 400 by 200 gives cells of 20, in 10 rows of 20.
  // The lower limit of 12 leaves small rooms with fewer; 80 by 24 gets 2 rows of 6.
  const cell = Math.max(12, Math.sqrt((width * height) / 200))
  const rows = Math.floor(height / cell)
  const columns = Math.floor(width / cell)
  const size = cell / 3
  // Cells are numbered row by row. A dot is a third of its cell and starts a third into it, which
  // puts it in the middle.
  const dot = (at: number, length = size) =>
    box((at % columns) * cell + size, Math.floor(at / columns) * cell + size, length, size)
  // The end of the middle row holds two bars.
  const end = (Math.floor(rows / 2) + 1) * columns
  // Leaves out the four cells that the bars take, or dots would blink beneath them. With 10 rows
  // of 20, `end` is 120 and cells 116 to 119 stay free.
  const free = range(rows * columns).filter((at) => at < end - 4 || at >= end)
  // Four groups out of 8 shares leave about half of the cells empty. The long bar spans three
  // cells, 46.7 wide for cells of 20, and the fourth cell holds the short one.
  return [
    ...inGroups(4, 8, free, (at) => dot(at)).map((path, group): Shape => ({
      path,
      fill: main,
      motion: { name: 'blink', seconds: seconds / 2, ahead: group / 4 },
    })),
    { path: dot(end - 4, 2 * cell + size) + dot(end - 1), fill: second, motion: { name: 'blink', seconds } },
  ]
}

function blocks({ width, height, seconds }: Room): Shape[] {
  // No more than 40 columns, and none narrower than 11: a width of 400 gives 36 of 11, one of 800
  // gives 40 of 20.
  const cell = Math.max(11, width / 40)
  const columns = Math.floor(width / cell)
  // The gap behind the last block is not seen, so it is shared out to both sides. At a width of
  // 400 the blocks reach from 4.2 to 395.8.
  const left = (width - columns * cell + cell * 0.4) / 2
  const block = (at: number) =>
    box(left + (at % columns) * cell, height * (at < columns ? 0.22 : 0.57), cell * 0.6, height * 0.21)
  const all = range(2 * columns)
  // Every block is there at rest in `main`. About four tenths of them get a second one at the same
  // place that blinks, so none leaves a hole.
  return [
    { path: all.map(block).join(''), fill: main, opacity: 0.85 },
    ...inGroups(4, 10, all, block).map((path, group): Shape => ({
      path,
      fill: second,
      motion: { name: 'blink', seconds: seconds / 2, ahead: group / 4 },
    })),
  ]
}

function bars({ width, height, seconds }: Room): Shape[] {
  const cell = Math.max(7, width / 60)
  const columns = Math.floor(width / cell)
  const left = (width - columns * cell + cell * 0.3) / 2
  const bar = (at: number) => {
    // Between 0.15 and 0.95 of the height. The added 0.5 matters: `inGroups` takes `chance(at)`
    // for the group, and with the same number the bars of a group would all be about equally tall.
    const tall = height * (0.15 + 0.8 * chance(at + 0.5))
    // Drawn around 0, which the place moves to half the height, so a bar reaches equally far up
    // and down from there.
    return box(left + at * cell, -tall / 2, cell * 0.7, tall)
  }
  // As many shares as groups, so that no bar is missing.
  return inGroups(6, 6, range(columns), bar).map((path, group) => ({
    path,
    fill: group % 2 ? second : main,
    place: `translate(0 ${height / 2})`,
    motion: { name: 'beat', seconds: seconds / 3, ahead: group / 6 },
  }))
}

function valley({ width, height, seconds }: Room): Shape[] {
  // Heights count downwards, so the higher line has the smaller number.
  const [high, low] = [height * 0.2, height * 0.65]
  const step = width * 0.32
  const fromMiddle = { place: `translate(${width / 2} 0)`, motion: { name: 'grow', seconds } } as const
  // x counts from the middle, and the right half repeats these numbers with the opposite sign. At
  // a width of 200 the ledge ends at -64 and the slope at -40. The floor needs `step` above 24,
  // which the least width of 120 grants with 38.4.
  const left = `M${-width / 2},${high} ${-step},${high} ${24 - step},${low}`
  return [
    {
      ...fromMiddle,
      path: `${left} ${step - 24},${low} ${step},${high} ${width / 2},${high}`,
      stroke: main,
      width: 3,
    },
    { ...fromMiddle, path: `M${-step / 2},${low + 8} ${step / 2},${low + 8}`, stroke: second, width: 2 },
  ]
}

/** They point at the text from both sides, where there is room. */
function chevrons(room: Room): Shape[] {
  const tip = (room.width - room.text) / 2 - 4
  // The inner chevron begins 18 before the tip, so 20 is just enough to stay inside the room. A
  // text wider than the room makes the tip negative and ends here too.
  if (tip < 20) return []
  const chevron = (x: number) => pathIn(room, `M${x - 9},50%-10 ${x},50% ${x - 9},50%+10`, 'sides')
  return [
    { path: chevron(tip), stroke: main, width: 4 },
    { path: chevron(tip - 9), stroke: second, width: 2 },
  ]
}

/** Rings that are seen from the side where the room is flat. */
function rings({ width, height, seconds }: Room): Shape[] {
  // The rings are drawn for a square of 200 around 0 and then stretched: 400 by 100 scales by 2
  // and 0.5. The outermost reaches 93 plus half its stroke, 98 of 100.
  const place = `translate(${width / 2} ${height / 2}) scale(${width / 200} ${height / 200})`
  const motion = { name: 'turn', seconds } as const
  // The third ring is mirrored, which makes the same motion turn it the other way. The innermost
  // one rests.
  return [
    { place, path: circle(93), stroke: main, width: 10, dash: '70 110', opacity: 0.75, motion },
    { place, path: circle(86), stroke: second, width: 2, dash: '130 50', opacity: 0.75, motion },
    {
      place: `${place} scale(-1 1)`,
      path: circle(74),
      stroke: main,
      width: 9,
      dash: '12 8',
      opacity: 0.7,
      motion,
    },
    { place, path: circle(66), stroke: second, width: 1, dash: '5 3', opacity: 0.6 },
  ]
}

/**
 * The colour changes at 20%, while short thick pieces mark both ends, 20% and 80%.
 */
const stations = fitted(
  { path: 'M2,50% 20%,50%', stroke: main, width: 2 },
  { path: 'M20%,50% -2,50%', stroke: second, width: 2 },
  { path: 'M0,50% 4,50% M20%-2,50% 20%+2,50%', stroke: main, width: 4 },
  { path: 'M80%-2,50% 80%+2,50% M-4,50% -0,50%', stroke: second, width: 4 },
)

function lineWithStations(room: Room): Shape[] {
  // The way is the width of the room, so the light is added per call and not kept among the fixed
  // paths.
  const motion = { name: 'run', seconds: room.seconds, way: room.width } as const
  const light = { path: pathIn(room, 'M2,50% 22,50%'), stroke: 'var(--text)', width: 2, opacity: 0.8, motion }
  return [...stations(room), light]
}

/**
 * One outline, filled faintly and then drawn as a line; a change has to go into both.
 */
const plate = fitted(
  { path: 'M1,50% 20,6.5 -20,6.5 -1,50% -20,-6.5 20,-6.5z', fill: main, opacity: 0.2 },
  { path: 'M1,50% 20,6.5 -20,6.5 -1,50% -20,-6.5 20,-6.5z', stroke: main, width: 1 },
  { path: 'M22,5 26,1 46,1 50,5z', mirrored: 'corners', fill: second, opacity: 0.7 },
)

/** A thick circle with one short stroke is a sector. */
function radar({ width, height, seconds }: Room): Shape[] {
  // The 2 leave space for half of the outer stroke: in a room of 100 by 60 the radius is 28, and
  // the ring reaches 29.5 of 30.
  const radius = Math.min(width, height) / 2 - 2
  const place = `translate(${width / 2} ${height / 2})`
  // A stroke as wide as the radius, on a circle of half the radius, covers everything from the
  // middle to the rim: for 28 it lies at 14 and spans 0 to 28.
  const sector = { place, path: circle(radius / 2), width: radius }
  // The four moving sectors all end at 90, as each begins at 90 less its length. They overlap more
  // and more towards that edge, one layer at first and four in the last 15, which makes a beam
  // with a fading tail. Their dashes add up to 360, so each occurs once in a round.
  return [
    ...[1, 0.66, 0.33].map((part) => ({
      place,
      path: circle(radius * part),
      stroke: second,
      width: 1,
      opacity: 0.8,
    })),
    { ...sector, stroke: second, dash: '0 14.6 0.8 14.6', opacity: 0.5 },
    { place, path: circle(radius), stroke: second, width: 3, dash: '0 30 30 30' },
    ...[60, 45, 30, 15].map((length): Shape => ({
      ...sector,
      stroke: main,
      opacity: 0.25,
      dash: `0 ${90 - length} ${length} 270`,
      motion: { name: 'turn', seconds },
    })),
  ]
}

/** The ornaments of big screens, by their number. */
export const ornaments: Readonly<Record<number, Kind>> = {
  1: { colours: ['var(--text)', '#1fe0b8'], least: [80, 24], shapes: dots },
  2: { colours: ['#3fa3d8', '#3fa3d8'], least: [8, 8], shapes: growingLine },
  3: { colours: ['#7cc7ea', '#2a5f86'], least: [60, 26], shapes: blocks },
  4: { colours: ['var(--line-strong)', 'var(--text-soft)'], least: [8, 8], shapes: lineWithLight },
  5: { colours: ['#3f9aa8', '#3f9aa8'], least: [120, 40], shapes: valley },
  6: { colours: ['#7cc7ea', '#7cc7ea'], least: [60, 20], shapes: bars },
  7: { colours: ['#1eb4f5', '#1eb4f5'], least: [60, 24], shapes: chevrons },
  8: {
    colours: ['#3f9aa8', '#3f9aa8'],
    least: [100, 30],
    reversed: 'scaleX(-1)',
    shapes: fitted(
      { path: 'M22,0 52,50% -0,50% M4,0 34,50%', stroke: main, width: 2 },
      { path: 'M0,-2 66%,-2', stroke: second, width: 3 },
    ),
  },
  9: { colours: ['#0aa5dd', '#0aa5dd'], least: [40, 24], shapes: rings },
  10: { colours: ['#14c0f2', '#14628c'], least: [60, 6], shapes: lineWithStations },
  11: { colours: ['#1f78d1', '#22d3d9'], least: [120, 40], shapes: plate },
  12: { colours: ['#2a8be0', '#1fd6dc'], least: [60, 60], shapes: radar },
}
