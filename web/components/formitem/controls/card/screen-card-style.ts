import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { textOf } from '../../item/item'

/** A card of a big screen is nothing but a ground, as large as its design says. */
export const screenCardStyle = ({
  bgcolor,
  width,
  height,
  innerpadding,
}: ControlDescriptor): CSSProperties => ({
  boxSizing: 'border-box',
  // What stands anywhere in it counts from its corner.
  position: 'relative',
  overflow: 'hidden',
  background: textOf(bgcolor) || undefined,
  width: withUnit(width) || undefined,
  height: withUnit(height) || undefined,
  padding: withUnit(innerpadding) || undefined,
})
