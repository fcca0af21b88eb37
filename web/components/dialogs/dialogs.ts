import { markRaw, nextTick, shallowReactive } from 'vue'
import { bMobile } from '../../lib/environment'
import { alertBox, confirm, msg } from '../../lib/messages'
import { failureText } from '../../lib/request/failure'
import { baseUrl } from '../../lib/server'
import { holdsUnsaved, isUnsaved, type RecordHost } from '../../lib/unsaved'
import { backEntry, type BackEntry } from './back-entry'

export { backEntry }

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
  /** Asked before the user closes the dialog; false or 0 keeps it open. */
  beforeClose?: (name: string) => unknown
  closed?: (name: string) => void
}

export interface FormParameters {
  bhead?: unknown
  filter?: Record<string, { lock?: unknown } | undefined>
  [name: string]: unknown
}

/** A dialog of a host: one for each id, kept after it closes and used again when the same id opens. */
export interface DialogEntry extends Required<Omit<DialogOptions, 'width' | 'height'>> {
  /** A new value builds the content afresh. */
  key: number
  width: string
  height: string
  visible: boolean
}

/** Where the hosts' dialogs differ. */
export interface DialogRules {
  /** A changed `lock` of a filter rebuilds the content too, and `reload` counts as the dialog was first opened. */
  rebuildsOnLocks: boolean
  /** Unsaved forms that opted out of the question are asked about too. */
  asksAlways: boolean
  /** The phone's Back button closes the newest dialog. */
  backButton: boolean
  /** Width and height "100%" mean full screen. */
  wholeMeansFull: boolean
  /** What the host puts right when a dialog has closed, its page's title for instance. */
  afterClose?: () => void
}

/** What stands in a dialog: a form that tells of its record, or an inline frame. */
export type DialogView = RecordHost | HTMLIFrameElement

export interface Dialogs {
  dialogitems: DialogEntry[]
  currentDialog: DialogEntry | undefined
  /** Views by the id of their dialog; they enter themselves when they are there. A closed dialog keeps its view. */
  dialogViews: Map<string, DialogView>
  showDialog(options: DialogOptions): void
  /** Hides the dialog with that id, or the newest one, without asking. */
  closeDialog(id?: string): void
  /** Closes the dialog as its user wants: after the question about unsaved data, and when its opener agrees. */
  leaveDialog(entry: DialogEntry): Promise<void>
}

/** The dialogs of a host, which is their page's `activehost` whenever one opens or closes. */
export function createDialogs(host: Dialogs, rules: DialogRules): Dialogs {
  /** Of the open dialogs, the newest last. */
  const backEntries = new Map<DialogEntry, BackEntry>()

  function open(entry: DialogEntry): void {
    const wasOpen = entry.visible
    entry.visible = true
    host.currentDialog = entry
    if (rules.backButton && !wasOpen) backEntries.set(entry, backEntry(leaveByBackButton))
  }

  function hide(entry: DialogEntry): void {
    if (!entry.visible) return
    // What was given up in an inline page goes with it: the pages around look for unsaved data in every inline frame.
    if (entry.src && holdsData(entry)) host.dialogViews.delete(entry.id)
    entry.visible = false
    backEntries.get(entry)?.remove()
    backEntries.delete(entry)
    // The same dialog may open again at once, with other hooks.
    const { closed, name } = entry
    void nextTick(() => {
      window.activehost = host
      rules.afterClose?.()
      closed(name)
    })
  }

  /**
   * Closes the newest dialog, whichever the history entry was made for: one below it may have closed first. The button
   * has taken the entry already, so it comes back when the user stays.
   */
  async function leaveByBackButton(): Promise<void> {
    const entry = [...backEntries.keys()].at(-1)
    if (!entry) return
    backEntries.delete(entry)
    if (await mayDrop(entry)) hide(entry)
    else backEntries.set(entry, backEntry(leaveByBackButton))
  }

  function holdsData({ id }: DialogEntry): boolean {
    const view = host.dialogViews.get(id)
    if (view instanceof HTMLIFrameElement) return holdsUnsaved(view.contentWindow, rules.asksAlways)
    return view !== undefined && isUnsaved(view, rules.asksAlways)
  }

  async function mayDrop(entry: DialogEntry): Promise<boolean> {
    return !holdsData(entry) || confirm('数据未保存，确认关闭吗？')
  }

  return {
    dialogitems: [],
    currentDialog: undefined,
    dialogViews: markRaw(new Map<string, DialogView>()),

    showDialog(options) {
      window.activehost = host
      const { id, name } = options
      if (id === undefined || id === null) return void alertBox('弹窗id未赋值')
      if (!name) return void alertBox('弹窗form名称未赋值')
      if (!String(id).trim()) return msg('弹出窗口id不允许为空', '4')

      const wanted = filled(options, rules)
      const entry = host.dialogitems.find((item) => item.id === wanted.id)
      if (!entry) {
        const added = shallowReactive({ ...wanted, key: 1, visible: false })
        host.dialogitems.push(added)
        return open(added)
      }
      if (needsRebuild(entry, wanted, rules)) {
        host.dialogViews.delete(entry.id)
        entry.key++
      }
      const { reload } = entry
      Object.assign(entry, wanted, rules.rebuildsOnLocks && { reload })
      open(entry)
    },

    closeDialog(id = host.currentDialog?.id ?? '') {
      window.activehost = host
      const entry = host.dialogitems.find((item) => item.id === String(id))
      if (entry) hide(entry)
    },

    async leaveDialog(entry) {
      if (!(await mayDrop(entry))) return
      try {
        const answer = await entry.beforeClose(entry.name)
        if (answer !== false && answer !== 0) hide(entry)
      } catch (error) {
        console.error(error)
        msg(failureText(error), '4')
      }
    },
  }
}

type Wanted = Omit<DialogEntry, 'key' | 'visible'>

function filled(options: DialogOptions, { wholeMeansFull }: DialogRules): Wanted {
  const width = String(options.width || '50%')
  const height = String(options.height || '500px')
  const whole = wholeMeansFull && width === '100%' && height === '100%'
  const { src = '' } = options
  return {
    id: String(options.id),
    name: options.name,
    type: options.type ?? '',
    title: options.title || '新建窗口',
    width,
    height: /^[\d.]+$/.test(height) ? height + 'px' : height,
    fullscreen: Boolean(options.fullscreen) || whole || bMobile(),
    autoclose: Boolean(options.autoclose),
    reload: Boolean(options.reload),
    formpara: options.formpara ?? {},
    data: options.data ?? {},
    src: src && !/http/i.test(src) ? baseUrl() + src : src,
    beforeClose: options.beforeClose ?? (() => undefined),
    closed: options.closed ?? (() => undefined),
  }
}

function needsRebuild(entry: DialogEntry, wanted: Wanted, { rebuildsOnLocks }: DialogRules): boolean {
  const { bhead, filter = {} } = entry.formpara
  if (bhead !== wanted.formpara.bhead) return true
  if (!rebuildsOnLocks) return wanted.reload
  const locks = wanted.formpara.filter ?? {}
  return (
    entry.reload ||
    Object.keys(filter).some((key) => !(key in locks) || filter[key]?.lock !== locks[key]?.lock)
  )
}
