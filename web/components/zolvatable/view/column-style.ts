import { isOn } from '@common/design'
import { textOf } from '@/lib/format/text'
import { cellPadding } from '../core/figure'
import type { PlacedColumn } from '../core/header'

export function fixedClass({ side, isInner }: PlacedColumn): string {
  return side && (isInner ? `fixed inner-${side}` : 'fixed')
}

export function cellClass(placed: PlacedColumn): string {
  const { align, coltype, showoverflow } = placed.column
  // A link is a text that may break into lines, as values do.
  const kind = !coltype || coltype === 'link' ? 'value' : coltype === 'custom' && coltype
  const names = [textOf(align) || 'center', kind, fixedClass(placed), isOn(showoverflow) && 'line']
  return names.filter(Boolean).join(' ')
}

/** Figures that are longer than their column have to know its room: see `.unbroken`. */
export function cellStyle(placed: PlacedColumn): string {
  return `--room:${placed.width - cellPadding}px;${stickyStyle(placed)}`
}

export function stickyStyle({ side, offset }: PlacedColumn): string {
  return side ? `${side}:${offset}px` : ''
}
