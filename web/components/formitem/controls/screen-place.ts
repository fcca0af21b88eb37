import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { placeStyle } from '@/components/screencontrol/box-style'

/** The box of a text or picture of a big screen, which stands over its neighbours. */
export const raisedBox = (config: ControlDescriptor): CSSProperties => ({
  ...placeStyle(config),
  zIndex: 999,
})
