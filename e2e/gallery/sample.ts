import type { ControlDescriptor } from '@common/design'

/** One widget to look at. Every file in `samples` gives a list of them as `samples`. */
export interface Sample {
  config: ControlDescriptor
  /** What its host holds, by the code of the data set. */
  remotedata?: Record<string, unknown>
  data?: Record<string, unknown>
  /** It is drawn as portal pages draw it. */
  isOnPage?: boolean
  /** It is drawn as big screens draw it. */
  isOnScreen?: boolean
  /** Pixels. */
  width?: number
  height?: number
}
