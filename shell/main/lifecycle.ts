import { showNotify } from 'vant'
import { watch } from 'vue'
import { device, type PushNotice, type Stop } from '@shell/device'
import { closeQuestion } from '@shell/kit/ask-user'
import { holdWork, isOpen, mayLeave, replace, restart, setBadge, switchTab, topPage } from '@shell/kit/pages'
import { isConnected } from '@shell/lib/connection'
import { events } from '@shell/lib/events'
import { getLang } from '@shell/lib/language'
import { askCompanyTime, baseurl, getUserInfo, postasync, succeeded } from '@shell/lib/server'
import {
  canAsk,
  endSession,
  isOver,
  isRefusal,
  leaveSession,
  needsSignIn,
  signInAgain,
  takePassword,
} from '@shell/lib/sign-in'
import { store, stored } from '@shell/lib/storage'
import { toast } from '@shell/lib/toast'

const home = 'pages/home'
const workTab = 'pages/mywork/index'
const messageTab = 'pages/index/message'
const workTitles = ['审批提醒', '知会提醒', '会办提醒']

const permissions = {
  'android.permission.CAMERA': {
    title: '相机权限申请说明',
    text: '应用需要访问您的相机，以便拍摄照片上传附件或扫描二维码。',
  },
  'android.permission.ACCESS_COARSE_LOCATION': {
    title: '定位权限申请说明',
    text: '应用需要获取您的大致位置信息，以便提供基于位置的服务进行打卡或签到。',
  },
  'android.permission.CALL_PHONE': {
    title: '拨打电话权限申请说明',
    text: '应用需要获取您的拨打电话权限，以便提供基于crm客户联系人手机号快速拨号。',
  },
}

/** What happens around the pages: the app comes and goes, notices arrive, the work tab shows what waits. */
export function followApp(): void {
  const { phone, push } = device
  store('ios', ['ios', 'macos'].includes(phone.system) ? 1 : 0)
  phone.explainPermissions(permissions)
  push.onTap((notice) => void openNotice(notice))
  push.onReceive((notice) => {
    toast.note('你有新的消息,请到消息中心查看')
    record(notice)
    if (!stored('usercode')) askToSignIn()
  })
  events.on('refreshremind', () => void showBadge())
  events.on('refreshdbbyvery', () => void showBadge(true))
  events.on('pwdchanged', (password) => void takePassword(String(password)))
  events.on('signinneeded', () => void leadToSignIn())
  watch(topPage, () => {
    // It was about the page before.
    closeQuestion()
    if (needsSignIn()) void leadToSignIn()
  })
  device.storage.onChange(() => void followUser())
  // Phones that come back to a network often set their clocks.
  watch(isConnected, (isBack) => isBack && baseurl() && void askCompanyTime())
  phone.onForegroundChange((isForeground) => (isForeground ? poll() : stopPolling()))
  poll()
}

/** One browser has one user: what others have open ends when somebody signs out or in. */
async function followUser(): Promise<void> {
  if (!isOver()) return
  // Who signs out in the web client isn't signed in again by what the app remembers.
  if (!device.storage.user.get()) await endSession()
  beginAnew()
  tellOnSignInPage(device.storage.user.get() ? '已有其他用户登录' : '已退出登录')
}

/** A page that holds work has the user sign in over it, which counts for the app too. Whoever leaves it does so here. */
async function leadToSignIn(): Promise<void> {
  if ((await holdWork()) || !needsSignIn()) return
  beginAnew()
  tellOnSignInPage('登录已失效，请重新登录')
}

function beginAnew(): void {
  leaveSession()
  restart(home)
}

/** The sign-in page has notices of its own, which would take the place of a toast. */
const tellOnSignInPage = (message: string) =>
  showNotify({ type: 'primary', message: getLang(message), duration: 4000 })

let stopPolling: Stop = () => undefined

function poll(): void {
  stopPolling()
  // A page that slept in the background has heard nothing.
  void followUser()
  if (baseurl()) void askCompanyTime()
  void showBadge(true)
  stopPolling = device.clock.every(60_000, () => void showBadge(true))
  device.push.setBadge(0)
}

const showCount = (tab: string, count: number | string) =>
  setBadge(tab, Number(count) === 0 ? '' : String(count))

/** What waited for whom when the server was asked last. */
let known = ''

/** Shows how much waits, and tells the lists when it is something else. Servers that don't say may mean so by the way. */
async function showBadge(mayDiffer = false): Promise<void> {
  const user = stored('usercode')
  if (!user) return setBadge(workTab, '')
  if (!canAsk()) return
  const reply = await postasync('sysrun_myremind', {
    userinfo: getUserInfo(),
  })
  // Somebody may have signed out meanwhile.
  if (stored('usercode') !== user) return
  // The password may be another by now: asking on with the old one would lock its user out, here and at their desk.
  if (isRefusal(reply)) await signInAgain()
  if (!succeeded(reply)) return
  const { notecount = 0, unread, waiting } = reply.result ?? {}
  showCount(workTab, notecount)
  // Other servers leave this to the page itself, which knows once it is open.
  if (unread !== undefined) showCount(messageTab, unread)
  const before = known
  known = waiting ? JSON.stringify([user, waiting]) : ''
  if (waiting ? before && before !== known : mayDiffer) events.emit('waitingchanged')
}

async function openNotice(notice: PushNotice): Promise<void> {
  record(notice)
  if (!stored('usercode')) askToSignIn()
  else if (await mayLeave()) switchTab(workTitles.includes(notice.title) ? workTab : messageTab)
}

function record(notice: PushNotice): void {
  void postasync('sysrun_saveappmsg', { code: stored('usercode'), msg: JSON.stringify(notice) })
}

/** A sign-in page that is open already may hold typed text. */
function askToSignIn(): void {
  if (!isOpen(home)) replace(home)
}
