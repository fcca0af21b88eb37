/*
 * Puts one of 28 line signs into one of five holders, which gives 140 different pairings. drawIcon
 * works out from the number which holder and which sign are due: the signs run through in order,
 * and each new round brings the next holder. The holder returns its shapes around the point 0 0,
 * the sign is laid over them, and both are moved to the middle of a 64 by 64 picture. Holders
 * refer to the gradients "fill" and "shine" by id, so both are defined in the picture under these
 * names.
 */
import { coloursOf, linear, path, pick, radial, sized, stop, tag, type Colours } from './drawing'

/** Signs of 24 by 24, drawn as lines. */
const signs: readonly string[] = [
  'M4 20V10M9 20V4M14 20V13M19 20V7M2 22H22',
  'M12 3A9 9 0 1 0 21 12H12ZM16 2A7 7 0 0 1 22 8H16Z',
  'M3 17L9 11L13 14L21 5M15 5H21V11M3 21H21',
  'M12 3A9 9 0 1 0 12.1 3ZM12 7V12L16 14',
  'M12 4A4 4 0 1 0 12.1 4ZM4 21C4 15 8 14 12 14S20 15 20 21',
  'M9 5A3.5 3.5 0 1 0 9.1 5ZM2 20C2 15 5 14 9 14S16 15 16 20M16 5A3.5 3.5 0 0 1 16 12M18 14C21 15 22 17 22 20',
  'M2 4H5L8 15H18L21 7H6M9 18A1.5 1.5 0 1 0 9.1 18ZM17 18A1.5 1.5 0 1 0 17.1 18Z',
  'M2 6H14V17H2ZM14 10H19L22 13V17H14ZM6 16A2 2 0 1 0 6.1 16ZM18 16A2 2 0 1 0 18.1 16Z',
  'M3 21V10L9 13V10L15 13V4H20V21ZM7 17H9M12 17H14M16 17H18',
  'M5 21V3H15V21M15 9H20V21M3 21H22M8 7H12M8 11H12M8 15H12',
  'M3 5H21V19H3ZM3 6L12 13L21 6',
  'M5 17H19L17 14V9A5 5 0 0 0 7 9V14ZM10 20H14',
  'M12 2L20 5V11C20 17 16 20 12 22C8 20 4 17 4 11V5ZM8 12L11 15L16 9',
  'M5 11H19V21H5ZM8 11V7A4 4 0 0 1 16 7V11M12 15V17',
  'M12 8A4 4 0 1 0 12.1 8ZM12 2V5M12 19V22M2 12H5M19 12H22M5 5L7 7M17 17L19 19M5 19L7 17M17 7L19 5',
  'M13 2L5 14H11L10 22L19 9H13Z',
  'M12 2C16 8 19 11 19 15A7 7 0 0 1 5 15C5 11 8 8 12 2ZM9 15A3 3 0 0 0 12 18',
  'M12 2C13 7 18 9 18 15A6 6 0 0 1 6 15C6 12 8 11 8 8C10 9 11 6 12 2Z',
  'M4 20C4 9 10 4 20 4C20 15 14 19 7 17M4 20L14 10',
  'M12 3A9 9 0 1 0 12.1 3ZM3 12H21M12 3C7 8 7 16 12 21C17 16 17 8 12 3Z',
  'M12 22C6 15 5 12 5 9A7 7 0 0 1 19 9C19 12 18 15 12 22ZM12 7A2.5 2.5 0 1 0 12.1 7Z',
  'M3 7H7L9 4H15L17 7H21V19H3ZM12 9A4 4 0 1 0 12.1 9Z',
  'M4 6C4 2 20 2 20 6V18C20 22 4 22 4 18ZM4 6C4 10 20 10 20 6M4 12C4 16 20 16 20 12',
  'M7 19A5 5 0 0 1 7 9A6 6 0 0 1 18 9A5 5 0 0 1 18 19Z',
  'M12 3A9 9 0 1 0 12.1 3ZM8 7L12 12L16 7M12 12V18M8 13H16M8 16H16',
  'M12 2L21 7V17L12 22L3 17V7ZM3 7L12 12L21 7M12 12V22',
  'M7 3H17V10A5 5 0 0 1 7 10ZM7 5H3V7A4 4 0 0 0 7 10M17 5H21V7A4 4 0 0 1 17 10M12 15V19M8 21H16',
  'M12 3L22 20H2ZM12 9V14M12 17V17.5',
]

/** What a sign stands in. */
const holders: readonly ((colours: Colours) => string)[] = [
  ({ glow }) =>
    tag('circle', { r: 30, fill: 'url(#fill)', stroke: glow, 'stroke-width': 1.5 }) +
    tag('circle', { r: 25, fill: 'none', stroke: glow, opacity: 0.5, 'stroke-dasharray': '10 4' }),
  ({ glow }) =>
    path('M0 -31L27 -15.5V15.5L0 31L-27 15.5V-15.5Z', {
      fill: 'url(#fill)',
      stroke: glow,
      'stroke-width': 1.8,
    }),
  ({ glow }) =>
    tag('rect', {
      x: -28,
      y: -28,
      width: 56,
      height: 56,
      rx: 13,
      fill: 'url(#fill)',
      stroke: glow,
      'stroke-opacity': 0.6,
    }),
  ({ glow, line }) =>
    tag('ellipse', { cy: 23, rx: 29, ry: 7.5, fill: 'url(#shine)', stroke: glow }) +
    tag('ellipse', { cy: 19, rx: 20, ry: 4.5, fill: 'none', stroke: line }) +
    tag('circle', { cy: -5, r: 24, fill: 'url(#shine)' }),
  ({ glow }) => path('M0 -31L31 0L0 31L-31 0Z', { fill: 'url(#fill)', stroke: glow, 'stroke-width': 1.5 }),
]

export function drawIcon(_: string, number: number): string {
  // Icons count from 1, so 1 is taken off before dividing: icon 28 still belongs to round 0, icon
  // 29 opens round 1 with the first sign again, and icon 140 ends round 4.
  const round = Math.floor((number - 1) / signs.length)
  // Icons with the same sign lie 28 apart; adding the round makes that 29 for the colours. Icons
  // 1, 29 and 57 ask for colours 1, 30 and 59.
  const colours = coloursOf(number + round)
  const { line, panel, glow } = colours
  // The holder of round 3 has its ball of light 5 above the middle, so the sign goes up by 5 too.
  // Half of 24 at a scale of 1.2 is 14.4, which puts the middle of the sign at 0 -5 here and at 0
  // 0 in the other rounds.
  const lift = round === 3 ? 5 : 0
  return sized(
    64,
    64,
    'meet',
    linear('fill', stop(0, line, 0.75) + stop(1, panel, 0.85)) +
      radial('shine', stop(0, line, 0.8) + stop(1, panel, 0)) +
      tag(
        'g',
        { transform: 'translate(32 32)' },
        pick(holders, round)(colours) +
          path(pick(signs, number - 1), {
            transform: `translate(-14.4 ${-14.4 - lift}) scale(1.2)`,
            fill: 'none',
            stroke: round === 3 ? glow : '#fff',
            'stroke-width': 1.7,
            'stroke-linecap': 'round',
            'stroke-linejoin': 'round',
          }),
      ),
  )
}
