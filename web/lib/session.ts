import { signOnAddress } from '@common/addresses'
import type { Params } from '@common/operations'
import type { OpReply } from '@common/reply'
import { say } from '@common/sentence'
import type { UserReply } from '@common/wire/account'
import { setToday } from '@/kit/today'
import { decode, encode } from './encoding'
import { getDate } from './format/dates'
import { forgetUser, keepFor } from './kept-for-user'
import { dateFields, personFields, type LoginInfo } from './login-info'
import { toast } from './messages'
import { isInApp } from './phone-around'
import { send, type HttpResponse } from './request/http'
import { callOperation } from './request/operation'
import { baseUrl, getServerType } from './server'
import { doubtSession } from './session-doubt'
import { store } from './store'
import { waitOut } from './wait-out'

/** A screen that knows its user. */
export interface LoginScreen {
  loginInfo: Partial<LoginInfo>
  storetype?: string
}

interface SignOnReply extends OpReply {
  info?: string
}

type SignOnOutcome = { bsuc: true; info: string } | { bsuc: false; msg: string }

/** Signs on with a user code and a password. */
export async function signOn(user: string, password: string): Promise<SignOnOutcome> {
  const userinfo = encode(`${user}&${encode(password)}&`)
  const { data } = await send<SignOnReply>(passwordAddress(), 'post', { userinfo, check: '1' })
  if (Number(data.bsuc) !== 1) return { bsuc: false, msg: data.msg ?? '' }
  const info = data.info ?? ''
  keepSession(user, info)
  return { bsuc: true, info }
}

/** The same for scripts, which are not called back when no reply came. */
export function login(user: string, password: string, onReply: (outcome: SignOnOutcome) => void): void {
  signOn(user, password)
    .then(onReply)
    .catch((error: unknown) => console.error(`远程获取数据失败[${passwordAddress()}]：${String(error)}`))
}

function passwordAddress(): string {
  return baseUrl() + signOnAddress(getServerType() === 'framework' ? 'framework' : 'core')
}

/** Whom a token of the phone app names. */
export const userOf = (token: string): string => decode(token).split('&')[0] ?? ''

/** Signs on whom the token names. */
export async function signOnWithToken(token: string): Promise<HttpResponse<SignOnReply>> {
  const address = baseUrl() + signOnAddress(getServerType() === 'core' ? 'core' : 'framework')
  const response = await send<SignOnReply>(address, 'post', { userinfo: token, app: '1' })
  if (Number(response.data.bsuc) === 1) keepSession(userOf(token), response.data.info ?? '')
  return response
}

/** The same for scripts, whose user reads why it failed. */
export async function checkOnLine(userinfo: string): Promise<HttpResponse> {
  const response = await signOnWithToken(decodeURIComponent(userinfo))
  if (Number(response.data.bsuc) !== 1) toast.note(say`失败，原因${JSON.stringify(response.data)}`)
  return response
}

export function keepSession(username: string, info: string, date = getDate(new Date())): void {
  keepFor(username)
  store.set('username', username)
  // The main frame beside the phone app goes on with the date that was chosen there.
  if (!isInApp() || store.get('info') !== info) store.set('date', date)
  store.set('info', info)
}

/** The session as its browser remembers it, in the fields of the requests about it; none when a part is missing. */
export function storedSession(): { code: string; flag: string; date: string } | undefined {
  const session = { code: store.get('username'), flag: store.get('info'), date: store.get('date') }
  return Object.values(session).every(Boolean) ? session : undefined
}

/** Forgets the session in this browser; the server's side ends by signing out. */
export function cancelLogin(): void {
  for (const key of ['username', 'date', 'info', 'soketurl', 'loginform']) store.set(key, '')
  forgetUser()
}

/** Whether the server still knows the session. */
export async function checkLogin(): Promise<boolean> {
  return isAlive(await askUser())
}

/** Fills the screen's user record; the answer tells whether the session is alive. */
export async function getLoginInfo(screen: LoginScreen): Promise<boolean> {
  return takeUser(screen, await askUser())
}

export function takeUser(screen: LoginScreen, reply: UserReply): boolean {
  const user = reply.result
  if (!user) return false
  const info = screen.loginInfo
  takeDates(info, reply)
  shown.add(new WeakRef(info))
  if (!isAlive(reply)) return false
  takePerson(info, reply)
  screen.storetype = user.storetype ?? ''
  return true
}

function takePerson(info: Partial<LoginInfo>, { result }: UserReply): void {
  for (const [name, source] of Object.entries(personFields)) {
    info[name as keyof typeof personFields] = result?.[source] ?? ''
  }
}

function takeDates(info: Partial<LoginInfo>, reply: UserReply): void {
  const user = reply.result ?? {}
  info.curDate = slashed(user.sysdate)
  setToday(info.curDate)
  if (!isAlive(reply)) return
  for (const [name, source] of Object.entries(dateFields)) {
    info[name as keyof typeof dateFields] = user[source] ?? ''
  }
  info.loginDate = slashed(user.logindate)
}

export async function askUser(params: Params = {}): Promise<UserReply> {
  const reply = await callOperation('sysrun_logininfo', params)
  if (isAlive(reply) && reply.result?.lang && !store.get('zolva_lang'))
    store.set('zolva_lang', reply.result.lang)
  const secondsLeft = Number(reply.result?.dayleft)
  // Some servers don't tell it.
  if (secondsLeft > 0) renewUserAfter(secondsLeft)
  return reply
}

/** Whom open pages show: they stay who the server says, and go on with the company's day. */
const shown = new Set<WeakRef<Partial<LoginInfo>>>()

let endWait = () => {}

function renewUserAfter(seconds: number): void {
  endWait()
  endWait = waitOut(seconds, () => void renewUser())
}

/** Seconds after which a server that can't be reached is asked again. */
const retryPeriod = 30

const stampKey = 'zolva_userstamp'

// The user may sign in with another business date in another window, or over the main frame around this page.
window.addEventListener('storage', ({ key, newValue }) => {
  if ((key === 'date' || key === stampKey) && newValue) void renewUser()
})

/**
 * Whoever looks after the session hears with it whether something may be new about its user: then all pages of this browser
 * ask who that is. Some servers don't tell it.
 */
export function followUserStamp(stamp = ''): void {
  if (!stamp || stamp === store.get(stampKey)) return
  store.set(stampKey, stamp)
  void renewUser()
}

/** For the day's end, for a sign-in while the page is open, and when people have moved or got another name. */
export async function renewUser(): Promise<void> {
  if (!shown.size) return
  try {
    // Nobody is at work because a day begins.
    const reply = await askPageUser({ sys_auto: '1' })
    if (!reply.result) throw new Error(reply.msg)
    for (const one of shown) {
      const info = one.deref()
      if (!info) shown.delete(one)
      else if (!isOfOther(info, reply)) {
        takeDates(info, reply)
        // Forms for strangers have no user.
        if (isAlive(reply) && info.loginCode) takePerson(info, reply)
      }
    }
  } catch (error) {
    console.warn(error)
    renewUserAfter(retryPeriod)
  }
}

/** Whether somebody else is signed in by now than the one for whom the page was loaded. */
const isOfOther = ({ loginCode }: Partial<LoginInfo>, reply: UserReply): boolean =>
  isAlive(reply) && Boolean(loginCode) && loginCode !== reply.result?.opercode

/** For a page that is opened: when the session is over, it goes on as soon as its user has one again. */
export async function askPageUser(params?: Params): Promise<UserReply> {
  const reply = await askUser(params)
  return isAlive(reply) || !(await doubtSession()) ? reply : askUser(params)
}

function isAlive(reply: UserReply): boolean {
  return Boolean(reply.result) && Number(reply.bsuc) === 1
}

/** The business date has "/" in place of its first two "-"; a time behind it stays as it came. */
function slashed(date: string | null | undefined): string {
  return (date ?? '').replace('-', '/').replace('-', '/')
}
