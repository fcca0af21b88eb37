import { nextTick, reactive } from 'vue'
import { menuLog } from '@/lib/actions/table'
import { copyObject, textOf } from '@/lib/format/text'
import { functionAddress, type TabEntry } from '@/lib/frame-host'
import { alertBox, toast } from '@/lib/messages'
import { clientRoute } from '@/lib/page/client-route'
import { getLang } from '@/lib/translation'
import { giveUpUnsaved, holdsUnsaved, isAtWork } from '@/lib/unsaved'
import { mayGo, mayLose } from '@/lib/unsaved-work'
import type { Host } from '@/components/host'
import type { Frame, Tab, Tabs } from './frame'

type TabOperations = Tabs & Pick<Frame, 'openTab' | 'removeTab' | 'nameTab'>

const remembered = 5
/** Milliseconds after which a slow page no longer keeps other functions from opening. */
const patience = 15_000
/** Milliseconds after which the menu of a tab goes by itself. */
const menuLifetime = 3000
const question = '单据未保存，是否关闭?'

/** The tab that no close button closes. */
const lastingTab = '01'

/** Whether the frame draws the tab's body itself; all other tabs hold an inline frame. */
export function isOwnNavigation({ options }: Frame, code: string): boolean {
  return options.ownNavigation && code === 'bootmenu'
}

export function frameId(code: string): string {
  return 'frame_' + code
}

/** Where the keyboard was last in each page. Browsers forget it as soon as the keyboard leaves an inline frame. */
const places = new WeakMap<Document, HTMLElement>()

export function keepPlace(page: Document): void {
  page.addEventListener('focusout', ({ target }) => places.set(page, target as HTMLElement))
}

/** Gives the keyboard to a tab's page, where it was when its user has left it. */
export function enterPage(code: string): void {
  const frame = document.getElementById(frameId(code))
  frame?.focus()
  const page = frame instanceof HTMLIFrameElement ? frame.contentDocument : null
  if (page && page.activeElement === page.body) places.get(page)?.focus({ preventScroll: true })
}

export function tabs(frame: Frame): TabOperations {
  const { options } = frame
  const whenLoaded = new WeakMap<Tab, () => void>()
  /** Tabs that close as soon as their pages have ended what they do. */
  const closing = new Map<Tab, Promise<void>>()
  let impatience: ReturnType<typeof setTimeout> | undefined

  const find = (code: string) => frame.tabs.find(({ ccode }) => ccode === code)

  function startLoading(tab: Tab): void {
    frame.loading = tab
    frame.isloading = true
    clearTimeout(impatience)
    impatience = setTimeout(() => endLoading(tab), patience)
  }

  function endLoading(tab: Tab): void {
    if (frame.loading !== tab) return
    clearTimeout(impatience)
    frame.loading = undefined
    frame.isloading = false
  }

  function remember(code: string): void {
    if (frame.pagearray.length >= remembered) frame.pagearray.shift()
    frame.pagearray.push(code)
  }

  function drop(dropped: readonly Tab[]): void {
    frame.tabs = frame.tabs.filter((tab) => !dropped.includes(tab))
    dropped.forEach(endLoading)
  }

  /** The tab shown last that is still open, else the one that took the closed tab's place. */
  function nextTab(place: number): string | undefined {
    while (frame.pagearray.length) {
      const code = frame.pagearray.pop()
      if (code !== undefined && find(code)) return code
    }
    return (frame.tabs[place] ?? frame.tabs.at(-1))?.ccode
  }

  const isUnsaved = (code: string) => holdsUnsaved(pageOf(code), options.asksAlways)

  function removeNow(tab: Tab): void {
    const place = frame.tabs.indexOf(tab)
    if (place < 0) return
    drop([tab])
    if (frame.tabname !== tab.ccode) return
    const next = nextTab(place)
    if (next === undefined) frame.tabname = ''
    else frame.activate(next)
  }

  const isShown = (tab: Tab, entry: TabEntry) =>
    !entry.cpage || isOwnNavigation(frame, tab.ccode) || shows(tab, tabOf(entry).cpage)

  /** Scripts open several records under one code: the tab goes on to the one that is asked for, if its user lets it. */
  async function showAgain(tab: Tab, entry: TabEntry): Promise<void> {
    frame.activate(tab.ccode)
    const { cname, cpage } = tabOf(entry)
    if (isShown(tab, entry) || !(await frame.mayDrop([tab.ccode])) || !frame.tabs.includes(tab)) return
    Object.assign(tab, { cname, cpage })
    tab.key++
    startLoading(tab)
  }

  let menuTimer: ReturnType<typeof setTimeout> | undefined

  return {
    tabs: [],
    tabname: lastingTab,
    pagearray: [lastingTab],
    isloading: false,
    loading: undefined,
    contextMenuVisible: false,
    curtabcode: '',

    openTab(entry, position, onLoaded) {
      if (options.design || (!entry.cpage?.trim() && !options.opensEmptyPages)) return
      const known = find(entry.ccode)
      const closed = known && closing.get(known)
      if (closed) return void closed.then(() => frame.openTab(entry, position, onLoaded))
      // The second click of two asks for what loads already.
      const isAwaited = known && known === frame.loading && isShown(known, entry)
      if (frame.isloading && !isAwaited) return void alertBox(getLang('请等待页面加载完毕'))
      if (known) return void showAgain(known, entry)
      // The page goes first: nobody waits for the record of its use.
      if (position === 'log') void nextTick(() => menuLog(entry.ccode))

      const tab = reactive(tabOf(entry))
      if (!tab.cpage) return
      if (tab.newwin) return void window.open(tab.cpage)
      frame.tabs.splice(typeof position === 'number' ? position : frame.tabs.length, 0, tab)
      remember(tab.ccode)
      frame.tabname = tab.ccode
      if (isOwnNavigation(frame, tab.ccode)) return
      if (onLoaded) whenLoaded.set(tab, onLoaded)
      startLoading(tab)
    },

    showTabMenu(tabId) {
      frame.curtabcode = tabId
      frame.contextMenuVisible = true
      clearTimeout(menuTimer)
      menuTimer = setTimeout(frame.hideTabMenu, menuLifetime)
    },

    hideTabMenu() {
      clearTimeout(menuTimer)
      frame.contextMenuVisible = false
    },

    addTabExt(cpage, cname, ccode) {
      frame.openTab({ ccode, cname, cpage })
    },

    pageLoaded(tab) {
      if (!frame.tabs.includes(tab)) return
      endLoading(tab)
      const callback = whenLoaded.get(tab)
      whenLoaded.delete(tab)
      callback?.()
    },

    activate(code) {
      frame.tabname = code
      if (frame.pagearray.at(-1) !== code) remember(code)
    },

    removeTab(code) {
      const tab = find(code)
      if (!tab || code === lastingTab || closing.has(tab)) return
      const page = pageOf(code)
      const isHeld = () => isUnsaved(code)
      if (!page || !isHeld()) return removeNow(tab)
      if (!isAtWork(page)) return window.confirm(getLang(question)) ? removeNow(tab) : undefined
      // What is being saved needs no question in a moment.
      const closed = mayGo([page], isHeld, question).then((mayIt) => {
        closing.delete(tab)
        if (mayIt) removeNow(tab)
        else if (frame.tabs.includes(tab)) frame.activate(code)
      })
      closing.set(tab, closed)
    },

    nameTab(page, name) {
      const tab = frame.tabs.find(({ ccode }) => pageOf(ccode) === page)
      if (tab) tab.cname = name
    },

    async closeTabs(which, code) {
      const tabs = [...frame.tabs]
      const place = tabs.findIndex(({ ccode }) => ccode === code)
      // Its page may have closed it meanwhile.
      if (place < 0) return
      const dropped = {
        all: tabs,
        left: tabs.slice(0, place),
        right: tabs.slice(place + 1),
        others: tabs.filter((_, at) => at !== place),
      }[which]
      if (!(await frame.mayDrop(dropped.map(({ ccode }) => ccode)))) return
      drop(dropped)
      // While its user was asked, pages may have closed tabs and opened others.
      frame.tabname = (find(code) ?? frame.tabs.at(-1))?.ccode ?? ''
    },

    async refresh() {
      const tab = find(frame.tabname)
      if (!tab || isOwnNavigation(frame, tab.ccode)) return
      if (frame.isloading) return toast.warning('请等待当前功能打开完毕')
      if (!(await frame.mayDrop([tab.ccode])) || !frame.tabs.includes(tab)) return
      startLoading(tab)
      if (options.refreshesFirstPage || !reload(tab.ccode)) tab.key++
    },

    mayDrop(codes) {
      const pages = codes?.flatMap((code) => pageOf(code) ?? [])
      return mayLose(() => (codes ? codes.some(isUnsaved) : frame.holdsUnsaved()), question, pages)
    },

    holdsUnsaved() {
      return holdsUnsaved(window, options.asksAlways)
    },
  }
}

function tabOf(entry: TabEntry): Tab {
  const { cpage = '', copentype } = entry
  return {
    ...copyObject(entry),
    cpage: functionAddress(cpage),
    closeable: true,
    newwin: copentype === 'newwin',
    key: 0,
  }
}

/** Whether a tab shows what is asked for. Its user may have gone on from the record of its address to another one. */
function shows({ ccode, cpage }: Tab, address: string): boolean {
  const asked = routeOf(address)
  const { key, ...others } = Object.fromEntries(new URLSearchParams(asked?.split('?')[1]))
  const { data, formpara = {}, opened, isAsOpened } = hostIn(ccode) ?? {}
  // Loaded again, the page of a new record shows that as it was stored.
  if (others.isnew && formpara.isnew === '') return false
  // Who comes back to a function finds it as it was left, unless that is there to enter something.
  if (asked === routeOf(cpage)) return !(key || opened?.isEntry) || (isAsOpened?.() ?? true)
  const isSoOpened = () => Object.entries(others).every(([name, value]) => textOf(formpara[name]) === value)
  return Boolean(key) && textOf(data?.keyid) === key && isSoOpened()
}

/** What a page of the client is opened with. The addresses of others may differ each time, as by a sign-on. */
const routeOf = (address: string) => clientRoute(address)?.replace(/(?<=[?&])t=\d+&?/, '')

function inlineFrame(code: string): HTMLIFrameElement | null {
  return document.getElementById(frameId(code)) as HTMLIFrameElement | null
}

function pageOf(code: string): Window | null | undefined {
  return inlineFrame(code)?.contentWindow
}

/** What a page of this origin says of itself. */
function hostIn(code: string): Partial<Host> | undefined {
  try {
    let host = pageOf(code)?.activehost as Host | undefined
    // A dialog may lie over the page.
    while (host?.parent) host = host.parent
    return host
  } catch {
    return undefined
  }
}

/** Its lists stay where their reader is. A page of another origin loads them itself. */
export function loadListsAnew(code: string): void {
  const host = hostIn(code)
  for (const { name = '' } of host?.gridControls ?? []) host?.refreshList?.(name)
}

/** Loads the page again that the tab shows now; a page of another origin can't be asked to. */
function reload(code: string): boolean {
  const page = pageOf(code)
  try {
    giveUpUnsaved(page)
    page?.location.reload()
    return true
  } catch {
    return false
  }
}
