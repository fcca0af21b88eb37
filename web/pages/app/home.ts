import { reactive } from 'vue'
import type { RouteLocation, Router } from 'vue-router'
import { safeUrl } from '@common/safe-url'
import type { Tile } from '@common/wire/frame'
import { createDialogs, type Dialogs } from '@/components/dialogs/dialogs'
import type { Company } from '@common/wire/account'
import { noMenuAddress } from '@/lib/brand'
import { withBusy } from '@/lib/busy'
import { bMobile, mobiletype } from '@/lib/environment'
import { loading, toast } from '@/lib/messages'
import { setPageTitle } from '@/lib/page/title'
import { bindingAddress, ddconfig, getWxInfo } from '@/lib/platforms'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { withoutNulls } from '@/lib/request/without-nulls'
import { server } from '@/lib/server'
import { getLoginInfo, type LoginScreen } from '@/lib/session'
import { store } from '@/lib/store'
import { getLang } from '@/lib/translation'
import { functionDialog, routeOf, tileAddress } from './tiles'

const title = '功能导航'
const keepAliveEvery = 30_000

export interface Home extends Dialogs, LoginScreen {
  companies: Company[]
  /** Absent until it has come. */
  menu: Tile[] | undefined
  /** Why there is no menu. */
  failure: string
  /** Nobody is signed in, and no program around the page says who its user is. */
  isSignedOut: boolean
  /** The tile whose children are shown. */
  submenu: Tile | undefined
  start(): Promise<void>
  leave(): void
  open(tile: Tile): void
  switchCompany(code: string): Promise<void>
  /** The phone app asks every page whether it is still there, and reads no answer. */
  appCheckOnline(): void
}

/** The function menu on a phone. It hosts the dialogs in which the phone app shows functions. */
export function createHome(router: Router): Home {
  const { query, fullPath } = router.currentRoute.value
  const parameter = (name: string) => String(query[name] ?? '')
  let keepAlive: ReturnType<typeof setInterval> | undefined
  let left = false

  /** Signs the user on as the program around the page wants it; false when the page can't go on. */
  async function signOn(): Promise<boolean> {
    const signedIn = await getLoginInfo(home)
    if (query.appid) {
      store.set('mobiletype', 'fs')
      await getWxInfo('fs', parameter('code'), parameter('appid'))
    } else if (signedIn) {
      return true
    } else {
      const outcome = await ddconfig(parameter('agentid'))
      if (outcome === 2) return false
      if (outcome === 3) {
        await router.push(bindingAddress(fullPath))
        return false
      }
    }
    home.isSignedOut = !(await getLoginInfo(home)) && !mobiletype()
    return !home.isSignedOut
  }

  async function loadCompanies(): Promise<void> {
    const reply = await callOperation('sysrun_getmycorp')
    if (Number(reply.bsuc) === 1) home.companies = reply.result ?? []
  }

  async function loadMenu(): Promise<Tile[]> {
    const reply = await callOperation('getappmenulist1', {
      userid: home.loginInfo.loginCode ?? '',
      mcode: parameter('mcode'),
    })
    return withoutNulls(reply.result || accepted(reply).result || [])
  }

  async function start(): Promise<void> {
    home.failure = ''
    home.isSignedOut = false
    let mask: ReturnType<typeof loading> | undefined
    try {
      if (!(await signOn()) || left) return
      setTimeout(showTitle, 500)
      keepAlive ??= setInterval(() => {
        callOperation('logindate', { sys_auto: '1' }).catch(console.warn)
      }, keepAliveEvery)
      mask = loading(getLang('页面加载中...'))
      loadCompanies().catch(console.error)
      // The answer describes a banner, for which the page has no place yet.
      callOperation('appimg').catch(console.warn)
      const kept = storedMenu()
      home.menu = kept ?? (await loadMenu())
      // Who always leaves from a function would never see a new one.
      if (kept) loadMenu().then((menu) => (home.menu = menu), console.warn)
    } catch (error) {
      home.failure = failureText(error)
    } finally {
      mask?.close()
    }
  }

  function showTitle(): void {
    if (!left) document.title = getLang(title)
  }

  function leave(): void {
    left = true
    clearInterval(keepAlive)
  }

  function open(tile: Tile): void {
    if (tile.children?.length) {
      home.submenu = tile
      return
    }
    if (!store.get('mobilemenu')) store.set('mobilemenu', home.menu)
    if (tile.url) store.set('menuid', tile.id)
    else if (server().edition === 'core') return toast.warning(noMenuAddress)

    const address = safeUrl(tileAddress(tile, parameter('agentid'), server()))
    if (!address) return
    const path = routeOf(address, server())
    const route = path === undefined ? undefined : router.resolve(path)
    if (tile.url && mobiletype() === 'app') home.showDialog(functionDialog(tile.text, address, route))
    else if (route) openRoute(route)
    else location.assign(address)
  }

  function openRoute({ path, query }: RouteLocation): void {
    // On a phone the open sub-menu has a history entry of its own, which Back would only stop at.
    const replace = Boolean(home.submenu) && bMobile()
    void router.push({ path, query: { ...query, t: Date.now() }, replace })
  }

  async function switchCompany(corpcode: string): Promise<void> {
    await withBusy('页面加载中...', async () => {
      accepted(await callOperation('sysrun_savemycorp', { corpcode }))
      location.reload()
    })
  }

  const home = reactive({}) as Home
  const dialogs = createDialogs(home, {
    asksAlways: true,
    wholeMeansFull: true,
    afterClose: () => void setPageTitle(getLang(title)),
  })
  return Object.assign(home, dialogs, {
    loginInfo: {},
    companies: [],
    menu: undefined,
    failure: '',
    isSignedOut: false,
    submenu: undefined,
    start,
    leave,
    open,
    switchCompany,
    appCheckOnline() {},
  })
}

/** Who comes back from a function finds the menu as it was, once. */
function storedMenu(): Tile[] | undefined {
  const menu = store.get('menuid') && store.get('mobilemenu')
  store.set('mobilemenu', '')
  try {
    return menu ? (JSON.parse(menu) as Tile[]) : undefined
  } catch {
    return undefined
  }
}
