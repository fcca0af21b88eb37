import { openAppWin, closeAppWin } from '@/lib/bridge'
import { encode } from '@/lib/encoding'
import { bMobile, mobiletype } from '@/lib/environment'
import { uuid } from '@/lib/format/keys'
import { frameAround, hostAround, openWindow, type TabEntry } from '@/lib/frame-host'
import { toast } from '@/lib/messages'
import { setPageTitle } from '@/lib/page/title'
import { baseUrl } from '@/lib/server'
import type { RecordHost } from '@/lib/unsaved'
import {
  createDialogs,
  type DialogOptions,
  type DialogRules,
  type Dialogs,
  type WantedDialog,
} from '@/components/dialogs/dialogs'
import { createDrawers, type Drawers } from '@/components/dialogs/drawers'
import { createOverlays, type MakeOverlays, type OverlayView } from '@/components/dialogs/overlays'
import type { Host, HostFeature } from './host'
import { latestRun, runNow } from './run'

export interface FormDialogOptions extends DialogOptions {
  /** 1: opens a tab of the main frame on large screens. */
  newwin?: unknown
  /** 1: opens a window of the phone app inside it. */
  appwindow?: unknown
}

/** Other forms beside this one, and this one inside another. */
export interface HostDialogs extends Omit<Dialogs, 'showDialog'>, Drawers {
  /** For whatever else lies over the page: the newest of all that are open is the active one. */
  overlays: MakeOverlays
  showDialog(options: FormDialogOptions): void
  /** Closes the drawer in which this form stands, or the newest one of its opener. */
  closeDrawer(): void
  /** Closes the dialog, drawer or window in which this form stands. */
  close(): void
  /** The form in the dialog of that id, or its inline frame. */
  getDialogForm(id: string): OverlayView | undefined
  getDrawerForm(id: string): OverlayView | undefined
  /** Runs when a dialog or drawer has closed. */
  dialogClosed(): void
  addTab(entry: TabEntry): void
  closeTab(code: string): void
}

/** Forms may open tabs and windows of the phone app instead, when `opensElsewhere` is not given. */
export const hostDialogs =
  (rules: Partial<DialogRules> = {}): HostFeature<HostDialogs> =>
  (host) =>
    dialogsOf(host, rules)

function dialogsOf(host: Host, others: Partial<DialogRules>): HostDialogs {
  const rules: DialogRules = {
    asksAlways: false,
    wholeMeansFull: true,
    afterClose: () => host.dialogClosed(),
    opensElsewhere,
    whenSaved: afterSave,
    ...others,
  }
  const overlays = createOverlays(host, rules)

  function opensElsewhere(wanted: WantedDialog, { newwin, appwindow }: FormDialogOptions): boolean {
    const { name, title, formpara } = wanted
    if (!bMobile() && Number(newwin) === 1) {
      const para = encodeURIComponent(encode(JSON.stringify(formpara)))
      const cpage = `${baseUrl()}zolva/go.htm#/show?formid=${encodeURIComponent(name)}&sys_para=${para}`
      host.addTab({ ccode: 'pan_' + uuid(), cname: title, cpage })
      return true
    }
    if (mobiletype() !== 'app' || Number(appwindow) !== 1) return false
    openAppWin(name, title, { ...formpara, appwindow: true })
    return true
  }

  /** Older main frames are known as the host of their page only. */
  const frame = () => frameAround() ?? hostAround()

  function viewOf(views: Map<string, OverlayView>, id: string): OverlayView | undefined {
    const view = views.get(String(id))
    if (!view) {
      console.error('窗体不存在', id)
      toast.note('窗体不存在')
    }
    return view
  }

  /** Scripts save and close without a look at what became of the save: what it didn't store stays in sight. */
  function afterSave(form: OverlayView | undefined, close: () => void): void {
    const save = (runNow() ?? latestRun())?.save
    if (!save || !(form as RecordHost | undefined)?.hasEntries?.()) return close()
    void save.then((key) => key !== undefined && close())
  }

  return {
    overlays,
    ...createDialogs(host, rules, overlays),
    ...createDrawers(host, overlays, rules),

    closeDrawer() {
      const { parent } = host
      const drawer = parent?.curDrawer
      if (drawer) parent.hideDrawer(drawer)
    },

    close() {
      afterSave(host, () => {
        if (Number(host.formpara.appwindow) === 1) return closeAppWin()
        window.activehost = host
        host.options.around?.close()
      })
    },

    getDialogForm: (id) => viewOf(host.dialogViews, id),
    getDrawerForm: (id) => viewOf(host.drawerViews, id),

    dialogClosed() {
      if (host.documentTitle) void setPageTitle(host.documentTitle)
    },

    addTab(entry) {
      const around = frame()
      if (around?.openTab) around.openTab(entry)
      else openWindow(entry.cpage)
    },

    closeTab(code) {
      frame()?.removeTab?.(code)
    },
  }
}
