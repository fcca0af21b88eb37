import { toast } from '@/lib/messages'
import type { HostFeature } from '@/components/host'
import type { HostDialogs } from '@/components/host/dialogs'
import type { PortalLoad } from '@/components/host/portal'

/** What scripts and controls ask of a portal page beyond any host, or what it does otherwise. */
export interface PageMembers extends Pick<HostDialogs, 'closeDrawer'> {
  VoucherInit(): void
  /** Nothing on a page has rules. */
  validateField(field: string): void
  setCalendarData(name: string, data: unknown): void
}

export const pageMembers: HostFeature<PageMembers, PortalLoad> = (host) => ({
  VoucherInit: () => void host.afterFormInit?.(),
  validateField: () => undefined,

  setCalendarData(name, data) {
    const calendar = host.calendar[name]
    if (calendar) calendar.setData(data)
    else toast.warning('日历控件未找到')
  },

  /** Pages know of no drawer around them. */
  closeDrawer: () => undefined,
})
