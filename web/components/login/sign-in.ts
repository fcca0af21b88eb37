import { reactive } from 'vue'
import { isRefused, type OpReply } from '@common/reply'
import { codeAsKept } from '@common/same-code'
import type { SignInReply } from '@common/wire/account'
import { encode } from '@/lib/encoding'
import { alertBox, toast, type Tone } from '@/lib/messages'
import { tellFailure } from '@/lib/tell-failure'
import { callOperation } from '@/lib/request/operation'
import { keepSession } from '@/lib/session'
import { store } from '@/lib/store'
import { getLang } from '@/lib/translation'
import { countFailure, forgetFailures, hasManyFailures } from './failures'
import type { PasswordRule } from './password/rule'
import { ask } from './ask'
import type { SignInVariant } from './variant'

export { hasLiveSession } from './stored-session'
export { simpleRules, staffSignIn } from './variant'
export type { SignInVariant } from './variant'

/** One sign-in form: what it holds and what it does. `SignInForm.vue` draws it. */
export interface SignIn extends SignInState {
  readonly variant: SignInVariant
  /** Asks the server for what the form needs; when the form is on the screen. */
  open(): Promise<void>
  /** Ends the timers; when the form goes. */
  leave(): void
  /** Notes whether a required field is filled. */
  check(field: RequiredField): boolean
  submit(): Promise<void>
  /** Asks for the code of the second step. */
  sendCode(): Promise<void>
  renewCaptcha(): void
  /** Ends the sign-in with the password just changed. */
  passwordChanged(info: string, password: string): Promise<void>
}

type RequiredField = 'username' | 'password'

interface SignInState {
  username: string
  password: string
  /** Business date, "yyyy/MM/dd". */
  date: string
  /** The captcha typed, in the second step the code from the phone. */
  validatecode: string
  remember: boolean
  busy: boolean
  /** What is wrong with a field. */
  faults: Record<RequiredField, string>
  captchaRequired: boolean
  /** What the captcha shows. */
  captchaCode: string
  /** A new value draws a new captcha. */
  captchaKey: number
  step: 'password' | 'phone'
  /** The number that the second step shows, and the whole one. */
  phone: string
  phone1: string
  /** Seconds until another code may be asked for. */
  countdown: number
  rule: PasswordRule
  /** The dialog that changes the password on the way in, once it was needed. */
  change?: { open: boolean; user: string; soketurl: string } | undefined
}

/** The first paint does without them. */
const loadRules = () => import('./password/rule')

const rememberKey = 'syslogin_username_save'
const captchaLife = 60_000
const codePause = 60
/** How long a fast user's sign-in waits for the business date. */
const dateWait = 3000
/** How often an open form asks which day it is: many stay open overnight. */
const dayPause = 60_000

export function createSignIn(variant: SignInVariant): SignIn {
  const { text = getLang, barred } = variant
  const remember = variant.remembers && store.get(rememberKey) === '1'
  const remembered = barred || (variant.remembers && !remember) ? '' : store.get('username')
  const missingTexts = () => ({ username: text('请输入用户名'), password: text('请输入密码') })
  // They keep the language that the form opened in.
  let missing = missingTexts()

  const state = reactive<SignInState>({
    username: variant.username ?? remembered,
    password: '',
    date: '',
    validatecode: '',
    remember,
    busy: false,
    faults: { username: '', password: '' },
    captchaRequired: hasManyFailures() || (variant.obeysPage && Number(window.globalinfo.validatecode) === 1),
    captchaCode: '',
    captchaKey: 0,
    step: 'password',
    phone: '',
    phone1: '',
    countdown: 0,
    rule: {},
  })

  /** As the server says. */
  let today = ''
  /** Where the form shows another date, its user has chosen that. */
  let offered = ''
  let opening: Promise<unknown> | undefined
  let dayTimer: ReturnType<typeof setInterval> | undefined
  let captchaTimer: ReturnType<typeof setInterval> | undefined
  /** A code is on its way. */
  let isAsking = false
  let countdownTimer: ReturnType<typeof setInterval> | undefined

  async function open(): Promise<void> {
    if (barred) return toast.failure(barred)
    await (opening ??= Promise.all([askDate(), askRule()]))
  }

  async function askDate(): Promise<void> {
    if (!variant.hasDate) return
    try {
      const reply = await callOperation('sysrun_date')
      if (isRefused(reply)) return void alertBox(reply.msg || '操作失败')
      takeDay(reply.result)
      // The form may have gone while the answer was on its way.
      if (opening) dayTimer = setInterval(askDay, dayPause)
      if (variant.onTable) {
        variant.onTable(reply.result3)
        // On a first visit the translations come only now.
        missing = missingTexts()
      }
      if (variant.obeysPage && String(reply.result1) === '1') startCaptcha()
    } catch (failure) {
      tellFailure(failure)
    }
  }

  async function askDay(): Promise<void> {
    // Without a session it tells nothing but the day.
    const reply = await callOperation('sysrun_logininfo', { sys_auto: '1' }).catch(() => undefined)
    if (reply?.result?.sysdate) takeDay(reply.result.sysdate)
  }

  function takeDay(day = ''): void {
    const shown = day.replaceAll('-', '/')
    const { loginDate, year, month, day: workDay } = variant.work ?? {}
    // What was chosen for the work in the page holds for that day alone.
    const isOfToday = [year, month, workDay].join('/') === shown
    const isChosen = state.date !== offered
    today = shown
    offered = (isOfToday && loginDate) || shown
    if (!isChosen) state.date = offered
  }

  async function askRule(): Promise<void> {
    const rules = await loadRules().catch(() => undefined)
    if (rules) state.rule = await rules.loadRule()
  }

  function startCaptcha(): void {
    state.captchaRequired = true
    if (opening) captchaTimer = setInterval(renewCaptcha, captchaLife)
  }

  function renewCaptcha(): void {
    state.captchaKey++
  }

  function leave(): void {
    opening = undefined
    clearInterval(captchaTimer)
    clearInterval(countdownTimer)
    clearInterval(dayTimer)
  }

  function check(field: RequiredField): boolean {
    state.faults[field] = state[field] ? '' : missing[field]
    return !state.faults[field]
  }

  async function submit(): Promise<void> {
    if (barred) return toast.failure(barred)
    if (state.busy || !mayTry()) return
    const passedCaptcha = state.step === 'password' && state.captchaRequired
    await whileBusy(async () => {
      await Promise.race([opening, new Promise((later) => setTimeout(later, dateWait))])
      const reply = await ask('sysrun_login', request())
      if (isRefused(reply)) return tell(reply, 'warning')
      clearInterval(captchaTimer)
      const result = String(reply.result)
      if (result === '0' || result === '2') takeRefusal(reply, passedCaptcha)
      else await takeAccepted(reply)
    })
  }

  /** Ends in every outcome; the user reads what failed, and what was typed stays. */
  async function whileBusy(work: () => Promise<void>): Promise<void> {
    state.busy = true
    try {
      await work()
    } catch (failure) {
      tellFailure(failure)
    } finally {
      state.busy = false
    }
  }

  function mayTry(): boolean {
    if (state.step === 'password' && state.captchaRequired) {
      const typed = state.validatecode.toUpperCase()
      if (typed !== state.captchaCode.toUpperCase() || !typed) {
        toast.failure(typed ? '验证码错误' : '请输入验证码')
        // Its code could not be loaded.
        if (!state.captchaCode) renewCaptcha()
        return false
      }
    }
    if (variant.obeysPage && window.userCheck && !window.userCheck(state.username, state.password))
      return false
    if (variant.remembers) store.set(rememberKey, state.remember ? '1' : '0')
    // Both are checked, so that both say what they lack.
    return [check('username'), check('password')].every(Boolean)
  }

  function request() {
    const isSecond = state.step === 'phone'
    return {
      cip: '',
      addr: '',
      isdebug: '0',
      code: state.username,
      pwd: encode(state.password),
      // Without one the session's date is today, and goes on with the days.
      ddate: state.date === today ? '' : state.date,
      bclassic: '0',
      validate: '',
      lang: 'ch',
      dovalidate: isSecond ? '1' : '0',
      ...variant.who,
      ...(isSecond && { bmobile: 1, validatecode: state.validatecode }),
    }
  }

  /** Warnings count as failures too. */
  function takeRefusal(reply: SignInReply, passedCaptcha: boolean): void {
    const isWarning = String(reply.result) === '2'
    const isOver = hasManyFailures()
    if (isOver) {
      state.captchaRequired = true
      state.validatecode = ''
      renewCaptcha()
    } else countFailure()
    tell(reply, isWarning && !isOver ? 'hint' : 'warning')
    const hasExpired = isWarning && String(reply.code) === '-106'
    if (variant.checksPassword && hasExpired && (!isOver || passedCaptcha)) changePassword(reply)
  }

  async function takeAccepted(reply: SignInReply): Promise<void> {
    state.username = codeAsKept(state.username, reply.data?.userCode)
    if (String(reply.loginpwd) === '1') return changePassword(reply)
    forgetFailures()
    if (String(reply.loginmobile) === '1') return askForCode(reply.phone)
    const fault = variant.checksPassword
      ? (await loadRules()).usedPasswordFault(state.password, state.rule)
      : ''
    if (!fault) return enter(reply.info, reply.soketurl, false)
    toast.note(fault)
    changePassword(reply)
  }

  function askForCode(number: string | undefined): void {
    if (!number) return toast.hint('当前登录用户未注册手机号')
    state.phone1 = number
    state.phone = `${number.slice(0, 3)}****${number.slice(7, 11)}`
    state.validatecode = ''
    state.step = 'phone'
  }

  function changePassword({ data, soketurl = '' }: SignInReply): void {
    const user = variant.changesFor === 'recorded' ? data?.userCode : undefined
    state.change = { open: true, user: user || state.username, soketurl }
  }

  function passwordChanged(info: string, password: string): Promise<void> {
    const { soketurl = '' } = state.change ?? {}
    if (state.change && !variant.changeStays) state.change.open = false
    // Should the next page fail to open, the button signs in with it.
    state.password = password
    return whileBusy(() => enter(info, soketurl.replace(/[^/]$/, '$&/'), true))
  }

  async function enter(info = '', soketurl = '', changed: boolean): Promise<void> {
    // A main frame takes a session without a date for none.
    keepSession(state.username, info, state.date || undefined)
    store.set('soketurl', soketurl)
    await variant.signedIn({ usercode: state.username, pwd: state.password, changed })
  }

  async function sendCode(): Promise<void> {
    if (state.countdown > 0 || isAsking) return
    if (!state.phone1) return toast.warning('手机号不能为空')
    isAsking = true
    try {
      const values = { usercode: state.username, mobile: state.phone1 }
      const reply = await ask('sysrun_phonevalidate', values)
      if (!variant.guidesCode) return
      if (isRefused(reply)) return tell(reply, 'warning')
      startCountdown()
      toast.done('发送成功')
    } catch (failure) {
      tellFailure(failure)
    } finally {
      isAsking = false
    }
  }

  function startCountdown(): void {
    state.countdown = codePause
    countdownTimer = setInterval(() => {
      if (--state.countdown <= 0) clearInterval(countdownTimer)
    }, 1000)
  }

  return Object.assign(state, {
    variant,
    open,
    leave,
    check,
    submit,
    sendCode,
    renewCaptcha,
    passwordChanged,
  })
}

function tell({ msg: text }: OpReply, tone: Tone): void {
  toast[tone](text || '操作失败')
}
