import type { ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'

/** Any other `tabtype` is a plain bar with a line below the open tab. */
const barClasses: Record<string, string> = { card: 'as-cards', 'border-card': 'framed' }

/** The tabs that the design doesn't hide. */
export function shownTabs({ cols = [] }: ControlDescriptor): ControlDescriptor[] {
  return cols.filter(({ visible }) => visible ?? true)
}

export function tabClasses({ tabPosition, tabtype, stretch }: ControlDescriptor): unknown[] {
  return [`at-${textOf(tabPosition) || 'top'}`, barClasses[textOf(tabtype)], { stretch }]
}

export function captionStyle({ titlefontweight, titlefontsize, titlecolor }: ControlDescriptor) {
  return {
    fontWeight: textOf(titlefontweight) || undefined,
    fontSize: withUnit(titlefontsize) || undefined,
    color: textOf(titlecolor) || undefined,
  }
}
