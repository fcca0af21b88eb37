import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'

const given = (value: unknown) => textOf(value) || undefined
const length = (value: unknown) => withUnit(value) || undefined

const isFree = ({ position }: ControlDescriptor) => position === 'absolute'

/** A box that stands beside others or over them is as wide as what it holds. So a share of the width is its own. */
const takesShare = (config: ControlDescriptor) =>
  (isFree(config) || config.display === 'inline-block') && textOf(config.width).includes('%')

/** How large the drawing of a screen's widget is, in its box. */
export const sizeStyle = (config: ControlDescriptor): CSSProperties => ({
  width: takesShare(config) ? '100%' : length(config.width),
  height: length(config.height),
})

/** The box of a screen's widget, which may stand beside its neighbours or anywhere over them. */
export function placeStyle(config: ControlDescriptor): CSSProperties {
  const { position, top, left, right } = config
  return {
    position: (given(position) ?? 'relative') as CSSProperties['position'],
    top: length(top),
    left: length(left),
    right: length(right),
    zIndex: isFree(config) ? 10 : undefined,
    boxSizing: 'border-box',
    width: takesShare(config) ? textOf(config.width) : undefined,
  }
}

/** What is inside that box, around the drawing. Its item keeps the distance to the neighbours. */
export const frameStyle = ({ padding, bordercolor, align }: ControlDescriptor): CSSProperties => ({
  padding: length(padding),
  borderColor: given(bordercolor),
  textAlign: given(align) as CSSProperties['textAlign'],
})
