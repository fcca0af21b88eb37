import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { placeStyle } from '../../item/box-style'

/** On portal pages and parts pictures may stand anywhere, one over the other. */
export const placeOf = (config: ControlDescriptor): CSSProperties | undefined =>
  config.position ? { ...placeStyle(config), width: 'auto', height: 'auto' } : undefined
