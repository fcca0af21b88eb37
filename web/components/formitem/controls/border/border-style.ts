/*
 * Works out the styles of a border from its settings: which ornamental frame it has, the padding
 * and height of its content, and the picture behind it. The frame number picks an entry from the
 * drawing table, whose line widths then set the least padding on each side. Blank settings fall
 * back to usual values or to undefined, which leaves the property out.
 */
import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { ownPicture } from '@/components/screencontrol/picture'
import { frames } from '@/kit/decorations/drawing/frames'
import type { Frame } from '@/kit/decorations/drawing/shape'
import { withUnit } from '@/kit/design-values'
import { isOn, textOf } from '../../item/item'

/** The ornamental frame of a border, 1 to 13; 0 for a plain box, nothing for a number that no frame has. */
export function frameOf({ bordertype }: ControlDescriptor): number | undefined {
  // Blank text counts as 0, the plain box; text such as 'abc' becomes NaN and fails the next
  // check.
  const kind = Number(textOf(bordertype).trim() || 0)
  return Number.isInteger(kind) && kind >= 0 && kind <= 13 ? kind : undefined
}

export const minHeight = ({ minheight }: ControlDescriptor) => withUnit(minheight) || undefined

const usualPadding = '15px'

/** The padding as designed, and more on the sides where the lines of the frame need it. */
function besideLines(padding: string, { lines, reversed }: Frame, reverse: boolean): string {
  // Splits at spaces outside brackets, so 'calc(1px + 2px) 10px' is two parts. Missing sides
  // follow the CSS shorthand: '10px 20px' gives 10, 20, 10, 20.
  const [top, right = top, bottom = top, left = right] = padding.split(/\s+(?![^(]*\))/)
  // Widths run top, right, bottom, left; swapping the halves turns them by 180 degrees, so [1, 2,
  // 3, 4] becomes [3, 4, 1, 2].
  const least = reversed && reverse ? [...lines.slice(2), ...lines.slice(0, 2)] : lines
  return [top, right, bottom, left]
    .map((wished, side) => `max(${least[side] ?? 0}px, ${withUnit(wished)})`)
    .join(' ')
}

export function contentStyle(config: ControlDescriptor, padding: unknown): CSSProperties {
  const { boxlayout, contentalign, alignitems } = config
  // A number that no frame has is looked up as 0.
  const frame = frames[frameOf(config) ?? 0]
  const height = minHeight(config)
  const space = withUnit(padding).trim() || usualPadding
  return {
    // The frame's own lines take the rest.
    minHeight: height && frame ? `max(0px, ${height} - 15px)` : height,
    padding: frame ? besideLines(space, frame, isOn(config.reverse)) : space,
    ...(isOn(boxlayout) && {
      display: 'flex',
      justifyContent: textOf(contentalign) || undefined,
      alignItems: textOf(alignitems) || undefined,
    }),
  }
}

export interface Background {
  address: string
  layer: CSSProperties
  /**
   * Without autoroate there is no duration; with it, a blank, zero or unreadable one counts as
   * 20s.
   */
  picture: CSSProperties
}

/** The picture behind what a border holds. */
export function backgroundOf(config: ControlDescriptor): Background | undefined {
  const name = textOf(config.bgimg).trim()
  if (!name) return undefined
  const { bgtop, bgleft, bgwidth, bgheight, bgrotate, bgtranslate, opacity, autoroate, duration } = config
  const or = (value: unknown, usual: string) => textOf(value).trim() || usual
  const turn = Number(bgrotate) || 0
  // A bare name is looked for under partbg; one with a slash is taken as a path already.
  return {
    address: ownPicture(name.includes('/') ? name : `partbg/${name}`),
    layer: {
      top: withUnit(or(bgtop, '50%')),
      left: withUnit(or(bgleft, '50%')),
      width: withUnit(or(bgwidth, '100%')),
      height: withUnit(or(bgheight, '100%')),
      transform: `rotate(${turn}deg) translate(${or(bgtranslate, '-50%, -50%')})`,
    },
    picture: {
      opacity: or(opacity, '1'),
      animationDuration: isOn(autoroate) ? `${Number(duration) || 20}s` : undefined,
    },
  }
}
