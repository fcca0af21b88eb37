import { designerAddress, type ListedDesign } from '@common/designs'
import { frameAround, openWindow } from '@/lib/frame-host'

/** Opens the designer: each design has one tab, also when it was still without a name as that opened. */
export function openDesign({ kind, code, title }: Pick<ListedDesign, 'kind' | 'code' | 'title'>): void {
  const cpage = designerAddress(kind, code)
  const frame = frameAround()
  if (frame) frame.openTab({ ccode: `design ${kind} ${code}`, cname: title || code, cpage })
  else openWindow(cpage)
}
