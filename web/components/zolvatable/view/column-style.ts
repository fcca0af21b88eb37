/*
 * Turns a placed column into the class names and inline style of its cells, along with the side
 * and offset that keep a fixed column in place.
 */
import { isOn } from '@common/design'
import { columnKind, isReadable } from '@common/fields/column-kinds'
import { textOf } from '@/lib/format/text'
import { cellPadding } from '../core/figure'
import type { PlacedColumn } from '../core/header'

export function fixedClass({ side, isInner }: PlacedColumn): string {
  return side && (isInner ? `fixed inner-${side}` : 'fixed')
}

export function cellClass(placed: PlacedColumn): string {
  const { align, showoverflow } = placed.column
  const { holds } = columnKind(placed.column)
  // Texts may break into lines.
  const kind = isReadable(placed.column) ? 'value' : holds === 'parts' && 'custom'
  // Empty entries drop out: a readable column with no alignment, no fixed side and no cut-off
  // texts comes to `center value`.
  const names = [textOf(align) || 'center', kind, fixedClass(placed), isOn(showoverflow) && 'line']
  return names.filter(Boolean).join(' ')
}

/** Figures that are longer than their column have to know its room: see `.unbroken`. */
export function cellStyle(placed: PlacedColumn): string {
  return `--room:${placed.width - cellPadding}px;${stickyStyle(placed)}`
}

export function stickyStyle({ side, offset }: PlacedColumn): string {
  // An offset of 80 on the left gives `left:80px`.
  return side ? `${side}:${offset}px` : ''
}
