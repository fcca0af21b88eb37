import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { ownPicture } from '@/components/screencontrol/picture'
import { withUnit } from '@/kit/design-values'
import { isOn, textOf } from '../../item/item'

/** The ornamental frame of a border, 1 to 13; 0 for a plain box, nothing for a number that no frame has. */
export function frameOf({ bordertype }: ControlDescriptor): number | undefined {
  const kind = Number(textOf(bordertype).trim() || 0)
  return Number.isInteger(kind) && kind >= 0 && kind <= 13 ? kind : undefined
}

export const minHeight = ({ minheight }: ControlDescriptor) => withUnit(minheight) || undefined

/** The one frame whose title needs room. The padding that every new border has is no choice there. */
const titled = 11
const given = '15px'

export function contentStyle(config: ControlDescriptor, padding: unknown): CSSProperties {
  const { boxlayout, contentalign, alignitems } = config
  const frame = frameOf(config)
  const height = minHeight(config)
  const space = withUnit(padding)
  return {
    // The frame's own lines take the rest.
    minHeight: height && frame ? `max(0px, ${height} - 15px)` : height,
    padding: frame === titled && [given, ''].includes(space) ? '50px 15px 8px' : space || given,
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
  picture: CSSProperties
}

/** The picture behind what a border holds. */
export function backgroundOf(config: ControlDescriptor): Background | undefined {
  const name = textOf(config.bgimg).trim()
  if (!name) return undefined
  const { bgtop, bgleft, bgwidth, bgheight, bgrotate, bgtranslate, opacity, autoroate, duration } = config
  const or = (value: unknown, usual: string) => textOf(value).trim() || usual
  const turn = Number(bgrotate) || 0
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
