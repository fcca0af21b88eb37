import { markRaw, shallowReactive } from 'vue'
import { withUnit } from '@/kit/design-values'
import { bMobile, screenHeight } from '@/lib/environment'
import { alertBox, toast } from '@/lib/messages'
import { pageAddress } from '@/lib/page/client-route'
import { baseUrl } from '@/lib/server'
import type { DrawerRules } from './drawers'
import { createOverlays, type Overlay, type OverlayRules, type OverlayView } from './overlays'

/** What scripts and hosts ask for; unknown members are kept out. */
export interface DialogOptions {
  id: string
  /** The form to show, or the name of the inline frame. */
  name: string
  /** Another kind of page than a form, where the host shows any. */
  type?: string
  title?: string
  width?: string | number
  height?: string | number
  fullscreen?: boolean
  autoclose?: boolean
  reload?: boolean
  formpara?: FormParameters
  data?: unknown
  /** A page to show in an inline frame instead of a form. */
  src?: string
  /** That page is somebody's file: nothing in it may run. */
  isSandboxed?: boolean
  /** Asked before the user closes the dialog; false or 0 keeps it open. */
  beforeClose?: (name: string) => unknown
  closed?: (name: string) => void
}

export interface FormParameters {
  bhead?: unknown
  /** By list: a condition, and values for the filters of the form. */
  filter?: Record<string, { lock?: unknown; [name: string]: unknown } | undefined>
  [name: string]: unknown
}

/** A dialog of a host: one for each id, kept after it closes and used again when the same id opens. */
export interface DialogEntry extends Overlay, Required<Omit<DialogOptions, 'width' | 'height'>> {
  src: string
  width: string
  height: string
}

/** Where the hosts' dialogs differ. */
export interface DialogRules extends OverlayRules, DrawerRules {
  /** `reload` counts as the dialog was first opened. */
  keepsReload?: boolean
  /** What was typed into a reference field rebuilds the content too, when it has changed. */
  rebuildsOnInput?: boolean
  /** A dialog that shows the same again keeps the hooks of the first time. */
  keepsHooks?: boolean
  /** Shows forms alone, and no addresses. */
  formsOnly?: boolean
  /** Width and height "100%" mean full screen. */
  wholeMeansFull: boolean
  /** Shows it in another place, a tab for instance; true when it did. */
  opensElsewhere?: (wanted: WantedDialog, options: DialogOptions) => boolean
}

export interface Dialogs {
  dialogitems: DialogEntry[]
  currentDialog: DialogEntry | undefined
  dialogViews: Map<string, OverlayView>
  showDialog(options: DialogOptions): void
  /** Hides the dialog with that id, or the newest one, without asking. */
  closeDialog(id?: string): void
  /** Closes the dialog as its user wants: after the question about unsaved data, and when its opener agrees. */
  leaveDialog(entry: DialogEntry): Promise<void>
  /** The questions of `leaveDialog`, about the newest dialog unless one is named: calls `done` when it may close. */
  beforeClose(done?: () => void, entry?: DialogEntry): Promise<void>
  /** Runs when a dialog starts closing. */
  dialogClose(): void
  /** The style of a dialog's body, in pixels for one that fills the screen. */
  dialogHeight(entry: Pick<DialogEntry, 'fullscreen' | 'height'>): { height?: string }
}

/** The dialogs of a host, which is their page's `activehost` whenever one opens or closes. */
export function createDialogs(
  host: Dialogs,
  rules: DialogRules,
  overlays = createOverlays(host, rules),
): Dialogs {
  const dialogViews = markRaw(new Map<string, OverlayView>())
  const dialogs = overlays<DialogEntry>({
    views: dialogViews,
    beforeClose: ({ beforeClose, name }) => beforeClose(name),
    closing: () => host.dialogClose(),
    closed: ({ closed, name }) => closed(name),
  })

  function claim(): void {
    if (!rules.staysPassive) window.activehost = host
  }

  return {
    dialogitems: [],
    currentDialog: undefined,
    dialogViews,

    showDialog(options) {
      claim()
      const { id, name } = options
      if (id === undefined || id === null) return void alertBox('弹窗id未赋值')
      if (!name) return void alertBox('弹窗form名称未赋值')
      if (!String(id).trim()) return toast.warning('弹出窗口id不允许为空')

      const wanted = filled(options, rules)
      if (rules.opensElsewhere?.(wanted, options)) return
      const entry = host.dialogitems.find((item) => item.id === wanted.id)
      if (!entry) {
        const added = shallowReactive({ ...wanted, key: 1, visible: false })
        host.dialogitems.push(added)
        host.currentDialog = added
        return dialogs.show(added)
      }
      const { reload, beforeClose, closed } = entry
      dialogs.reopen(entry, wanted.formpara, needsRebuild(entry, wanted, rules), (isAfresh) => {
        const kept = {
          ...(rules.keepsReload && { reload }),
          ...(rules.keepsHooks && !isAfresh && { beforeClose, closed }),
        }
        host.currentDialog = Object.assign(entry, wanted, kept)
      })
    },

    closeDialog(id = host.currentDialog?.id ?? '') {
      claim()
      const entry = host.dialogitems.find((item) => item.id === String(id))
      if (entry) dialogs.hide(entry)
    },

    leaveDialog: async (entry) => host.beforeClose(() => dialogs.hide(entry), entry),
    beforeClose: (done, entry = host.currentDialog) => dialogs.guard(entry, done),
    dialogClose: () => undefined,

    dialogHeight({ fullscreen, height }) {
      if (fullscreen) return { height: `${screenHeight() - (bMobile() ? 45 : 74)}px` }
      return height ? { height } : {}
    },
  }
}

/** A dialog as it was asked for, with all defaults. */
export type WantedDialog = Omit<DialogEntry, 'key' | 'visible' | 'asked'>

function filled(options: DialogOptions, { wholeMeansFull, formsOnly }: DialogRules): WantedDialog {
  const width = withUnit(options.width) || '50%'
  const height = withUnit(options.height) || '500px'
  const whole = wholeMeansFull && width === '100%' && height === '100%'
  const src = pageAddress((!formsOnly && options.src) || '')
  return {
    id: String(options.id),
    name: options.name,
    type: options.type ?? '',
    title: options.title || '新建窗口',
    width,
    height,
    fullscreen: Boolean(options.fullscreen) || whole || bMobile(),
    autoclose: Boolean(options.autoclose),
    reload: Boolean(options.reload),
    formpara: options.formpara ?? {},
    data: options.data ?? {},
    src: src && !/^#|http/i.test(src) ? baseUrl() + src : src,
    isSandboxed: Boolean(options.isSandboxed),
    beforeClose: options.beforeClose ?? (() => undefined),
    closed: options.closed ?? (() => undefined),
  }
}

function needsRebuild(entry: DialogEntry, wanted: WantedDialog, rules: DialogRules): boolean {
  const isTypedAnew = entry.formpara.inputval !== wanted.formpara.inputval
  const { reload } = rules.keepsReload ? entry : wanted
  return entry.name !== wanted.name || reload || Boolean(rules.rebuildsOnInput && isTypedAnew)
}
