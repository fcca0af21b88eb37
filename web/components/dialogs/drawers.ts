import { markRaw, shallowReactive } from 'vue'
import { bMobile } from '@/lib/environment'
import { toast } from '@/lib/messages'
import type { FormParameters } from './dialogs'
import type { MakeOverlays, Overlay, OverlayView } from './overlays'

interface DrawerSettings {
  /** The edge that it slides in from, as the kit names it. */
  direction: 'rtl' | 'ltr' | 'ttb' | 'btt'
  /** Width or height. */
  size: string
  title: string
  modal: boolean
  showclose: boolean
  showheader: boolean
  autoclose: boolean
  reload: boolean
  formpara: FormParameters
  type?: string
  /** Asked with the drawer's id before the user closes it; false or 0 keeps it open. */
  beforeClose: (id: string) => unknown
  closed: () => void
}

export interface DrawerOptions extends Partial<DrawerSettings> {
  id: string
  name: string
  mobilesize?: string
  [option: string]: unknown
}

export interface DrawerEntry extends Overlay, DrawerSettings {}

export interface Drawers {
  draweritems: DrawerEntry[]
  /** The one shown last. */
  curDrawer: DrawerEntry | undefined
  drawerViews: Map<string, OverlayView>
  openDrawer(options: DrawerOptions): void
  hideDrawer(entry: DrawerEntry): void
  leaveDrawer(entry: DrawerEntry): Promise<void>
  /** The questions of `leaveDrawer`, about the newest drawer unless one is named: calls `done` when it may close. */
  handleClose(done?: () => void, entry?: DrawerEntry): Promise<void>
}

const defaults = {
  direction: 'rtl',
  size: '40%',
  title: '',
  modal: true,
  showclose: true,
  showheader: true,
  autoclose: true,
  reload: true,
  beforeClose: () => true,
  closed: () => undefined,
} as const

export interface DrawerRules {
  /**
   * A drawer that opens again takes no option that it did not have, so that it keeps showing the same kind of page. A
   * portal page in it stays as it was left.
   */
  keepsKind?: boolean
}

export function createDrawers(host: Drawers, overlays: MakeOverlays, { keepsKind }: DrawerRules): Drawers {
  const drawerViews = markRaw(new Map<string, OverlayView>())
  const drawers = overlays<DrawerEntry>({
    views: drawerViews,
    beforeClose: ({ beforeClose, id }) => beforeClose(id),
    closed: ({ closed }) => closed(),
  })

  return {
    draweritems: [],
    curDrawer: undefined,
    drawerViews,

    openDrawer(options) {
      const { id, name } = options
      if (!String(id ?? '').trim()) return toast.warning('抽屉弹窗未设置窗体id')
      const { mobilesize, ...given } = withValues(options)
      const size = bMobile() ? { size: mobilesize || '100%' } : {}
      const old = host.draweritems.find((item) => item.id === id)
      if (old) {
        const names = Object.entries(given).filter(([name]) => !keepsKind || name in old)
        const taken = { ...Object.fromEntries(names), ...size }
        const { reload, type, formpara } = { ...old, ...taken }
        const isOther = Boolean(name) && name !== old.name
        return drawers.reopen(old, formpara, isOther || (reload && !(keepsKind && type === 'portal')), () => {
          host.curDrawer = Object.assign(old, taken)
        })
      }
      const added = { ...defaults, formpara: {}, ...given, ...size, id, name, key: 1, visible: false }
      const entry = shallowReactive<DrawerEntry>(added)
      host.draweritems.push(entry)
      host.curDrawer = entry
      drawers.show(entry)
    },

    hideDrawer: drawers.hide,
    leaveDrawer: async (entry) => host.handleClose(() => drawers.hide(entry), entry),
    handleClose: (done, entry = host.curDrawer) => drawers.guard(entry, done),
  }
}

/** Options without a value leave what holds. */
function withValues(options: DrawerOptions): Partial<DrawerOptions> {
  return Object.fromEntries(
    Object.entries(options).filter(([, value]) => value !== undefined && value !== null),
  )
}
