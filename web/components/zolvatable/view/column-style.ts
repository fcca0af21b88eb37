import { isOn, type GridColumn } from '@common/design'
import { textOf } from '@/lib/format/text'
import type { PlacedColumn } from '../core/header'
import type { EventColumn } from '../grid'

export function eventColumn({ field, label, key, coltype }: GridColumn): EventColumn {
  // Only columns that hold data have a property.
  return { property: coltype ? undefined : field, label, columnKey: key }
}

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

export function stickyStyle({ side, offset }: PlacedColumn): string {
  return side ? `${side}:${offset}px` : ''
}
