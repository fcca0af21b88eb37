import { toRaw } from 'vue'
import { frameAround, functionAddress, hostAround } from '@/lib/frame-host'
import { msg } from '@/lib/messages'
import type { HostFeature } from '@/components/host'
import type { HostDialogs } from '@/components/host/dialogs'
import type { PortalLoad } from '@/components/host/portal'

/** What scripts and controls ask of a portal page beyond any host, or what it does otherwise. */
export interface PageMembers extends Pick<HostDialogs, 'addTab' | 'closeDrawer'> {
  VoucherInit(): void
  /** Nothing on a page has rules. */
  validateField(field: string): void
  setCalendarData(name: string, data: unknown): void
  leave(): void
}

export const pageMembers: HostFeature<PageMembers, PortalLoad> = (host) => ({
  VoucherInit: () => void host.afterFormInit?.(),
  validateField: () => undefined,

  setCalendarData(name, data) {
    const calendar = host.calendar[name]
    if (calendar) calendar.setData(data)
    else msg('日历控件未找到', 4)
  },

  addTab(entry) {
    const around = frameAround() ?? hostAround()
    if (around?.openTab) return around.openTab(entry)
    const address = functionAddress(entry.cpage)
    if (address) window.open(address, '_blank', 'noopener')
  },

  /** Pages know of no drawer around them. */
  closeDrawer: () => undefined,

  leave() {
    host.scope.stop()
    if (toRaw(window.activehost) === toRaw(host)) window.activehost = host.parent ?? undefined
  },
})
