import type { TableDescriptor } from '@common/design'
import { isOn } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'

export interface GridHeights {
  /** The grid fills its parent. */
  isWhole: boolean
  height?: string
  maxHeight?: string
  /** Of one that takes what others leave: what it has where there is nothing to share. */
  basis?: string
}

const toolbarHeight = 35

/** The least height of a row, by the grid's size. */
export const baseRowHeights: Record<string, number> = { large: 40, medium: 36, small: 32, mini: 28 }

/** On phones most grids are lists of cards, which are as long as they are and scroll with the page. */
export const showsCards = (mobiletype: unknown, isPhone: boolean) =>
  isPhone && ['template', 'def'].includes(textOf(mobiletype ?? 'template'))

/** How high the table is, or how high it may grow. */
export function gridHeights(config: TableDescriptor, isPhone: boolean, hasToolbar: boolean): GridHeights {
  const { autoflex, lockheight, minheight } = config
  const text = withUnit(config.height ?? '200px').trim()
  if (isPhone && text.includes('%') && !autoflex) {
    // Of the window, for the page is as long as what stands on it.
    return { isWhole: false, height: withUnit(minheight).replace('%', 'dvh') || '400px' }
  }
  if (isOn(autoflex) && !isPhone) return { isWhole: true, basis: text.endsWith('px') ? text : '200px' }
  if (text === '100%' || (isPhone && autoflex && !text)) return { isWhole: true }
  if (isPhone) return { isWhole: false, height: text }
  const pixels = Number.parseFloat(text)
  if (Number.isNaN(pixels) || !text.endsWith('px')) return { isWhole: false }
  if (isOn(lockheight)) return { isWhole: false, height: `${pixels}px` }
  return { isWhole: false, maxHeight: `${pixels - (hasToolbar ? toolbarHeight : 0)}px` }
}
