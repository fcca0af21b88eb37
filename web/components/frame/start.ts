import { watch } from 'vue'
import { isRefused } from '@common/reply'
import type { MenuReply, StartFunction } from '@common/wire/frame'
import type { TabEntry } from '@/lib/frame-host'
import { setBodyClass } from '@/lib/page'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation, resultRows } from '@/lib/request/operation'
import { withoutNulls } from '@/lib/request/without-nulls'
import { askUser, storedSession, takeUser } from '@/lib/session'
import { tellFailure } from '@/lib/tell-failure'
import { store } from '@/lib/store'
import type { Frame, Start } from './frame'
import { addConfiguredScripts, addLibrary, runServerScript } from './scripts'

declare global {
  interface Window {
    /** Opens a tab for pages of the older kind. */
    AddTab?: (page: string, name: string, code: string) => void
  }
}

/** Milliseconds that a start function has for itself before the next one opens. */
const breather = 2000

const sampleUser = { loginCode: 'demo', loginName: '示例用户', corpName: '默认组织' }

export function start(frame: Frame): Start {
  const { options } = frame
  let hasLeft = false
  /** The start function shown last. Users who have gone on to another tab stay there. */
  let openedLast = ''
  /** As of the menu that is shown. */
  let menuStamp: string | undefined

  async function open(): Promise<void> {
    if (!storedSession()) return frame.toLogin()
    void frame.loadCompanies()
    const scripts = addConfiguredScripts(frame).catch((error: unknown) => tellFailure(error, 'failure'))
    const library = addLibrary(frame).catch(console.error)
    const replies = Promise.all([askUser(), askMenu()])
    // The state comes first: without a session the other answers don't matter.
    replies.catch(() => undefined)
    const state = await callOperation('sysrun_checkstate')
    if (isRefused(state)) return frame.toLogin()

    // No tab opens before the library is there; a frame whose library is lost still works.
    const [[user, menu]] = await Promise.all([replies, library])
    if (hasLeft) return
    const { result } = accepted(user)
    if (!takeUser(frame, user) || !result) throw new Error('用户信息加载失败')
    frame.loginInfo.version = result.ver ?? ''
    frame.title = options.pageTitle(result.usercorp ?? '')
    document.title = frame.title
    const entries = resultRows(menu)
    const { result1, result2, indexfun } = menu
    menuStamp = state.result?.userstamp
    frame.startTimer()

    if (options.runsServerScript && indexfun?.trim()) await runServerScript(frame, indexfun)
    frame.takeMenu(entries, result2 ?? [])
    frame.startfun = startFunctions(result1 ?? [])
    void openStartFunctions()
    await scripts
    await frame.onload?.()
  }

  async function askMenu(): Promise<MenuReply> {
    const { hidedb } = options
    return withoutNulls(await callOperation('sysrun_getmenu', { mcode: 'menu', ...(hidedb && { hidedb }) }))
  }

  function startFunctions(wanted: StartFunction[]): TabEntry[] {
    const home = options.home()
    if (!wanted.length) return home ? [home] : []
    return wanted.map(({ menucode, menuname, page, copentype }) => ({
      ccode: menucode,
      cname: menuname,
      cpage: page,
      ...(copentype && { copentype }),
    }))
  }

  /** One after the other, so that each has the connection for itself. */
  async function openStartFunctions(): Promise<void> {
    await nothingLoads(frame)
    const entry = hasLeft ? undefined : frame.startfun.shift()
    if (!entry) return
    const shown = frame.tabs.find(({ ccode }) => ccode === frame.tabname)?.ccode
    const isChosen = shown && shown !== openedLast
    frame.openTab(entry)
    if (frame.tabname === entry.ccode) openedLast = entry.ccode
    if (isChosen) frame.activate(shown)
    if (frame.isloading && frame.startfun.length) {
      await nothingLoads(frame)
      await new Promise((resolve) => setTimeout(resolve, breather))
    }
    return openStartFunctions()
  }

  return {
    startfun: [],
    startFault: '',
    title: '',

    async start() {
      if (options.design) return void Object.assign(frame.loginInfo, sampleUser)
      store.set('zolva_hidedb', options.hidedb ?? '0')
      if (!document.body.classList.contains(frame.theme)) setBodyClass(frame.theme)
      window.activehost = frame
      window.framehost = frame
      window.AddTab = frame.addTabExt
      frame.startFault = ''
      try {
        await open()
      } catch (error) {
        console.error(error)
        frame.startFault = failureText(error)
      }
    },

    async followMenu(userstamp) {
      if (userstamp === menuStamp) return
      const menu = await askMenu().catch(() => undefined)
      // The next check of the session asks again.
      if (!menu || isRefused(menu) || hasLeft) return
      menuStamp = userstamp
      frame.takeMenu(resultRows(menu), menu.result2 ?? [])
      void frame.loadCompanies()
    },

    leave() {
      hasLeft = true
      frame.clearTimer()
      if (window.framehost !== frame) return
      delete window.activehost
      delete window.framehost
      delete window.AddTab
    },
  }
}

async function nothingLoads(frame: Frame): Promise<void> {
  if (frame.isloading) await new Promise((resolve) => watch(() => frame.isloading, resolve, { once: true }))
}
