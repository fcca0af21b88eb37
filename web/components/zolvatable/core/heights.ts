import type { TableDescriptor } from '@common/design'
import { isOn } from '@common/design'
import { withUnit } from '@/kit/design-values'

export interface GridHeights {
  /** The grid fills its parent. */
  isWhole: boolean
  height?: string
  maxHeight?: string
}

const toolbarHeight = 35

/** The least height of a row, by the grid's size. */
export const baseRowHeights: Record<string, number> = { '': 40, medium: 36, small: 32, mini: 28 }

/** How high the table is, or how high it may grow. */
export function gridHeights(config: TableDescriptor, isPhone: boolean, hasToolbar: boolean): GridHeights {
  const { autoflex, lockheight, minheight } = config
  const text = withUnit(config.height ?? '200px').trim()
  if (isPhone && text.includes('%') && !autoflex) {
    return { isWhole: false, height: withUnit(minheight) || '400px' }
  }
  if (text === '100%' || (isPhone && autoflex && !text)) return { isWhole: true }
  if (isPhone) return { isWhole: false, height: text }
  const pixels = Number.parseFloat(text)
  if (Number.isNaN(pixels) || !text.endsWith('px')) return { isWhole: false }
  if (isOn(lockheight)) return { isWhole: false, height: `${pixels}px` }
  return { isWhole: false, maxHeight: `${pixels - (hasToolbar ? toolbarHeight : 0)}px` }
}
