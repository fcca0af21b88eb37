import { onScopeDispose, reactive, ref, watch } from 'vue'
import { codeAsKept } from '@common/same-code'
import { device } from '@shell/device'
import { isOpen, open, switchTab } from '@shell/kit/pages'
import { isConnected } from '@shell/lib/connection'
import { decode, encode } from '@shell/lib/encoding'
import { useEvent } from '@shell/lib/events'
import { getLang, getLangData, languages } from '@shell/lib/language'
import { isTooShort, isTooWeak, loadPasswordRule, type PasswordRule } from '@shell/lib/password-rule'
import { askCompanyTime, baseurl, failureOf, getasync, succeeded } from '@shell/lib/server'
import { settings } from '@shell/lib/settings'
import {
  beginSession,
  isAccepted,
  isRefusal,
  mustChange,
  requestSignIn,
  tellSignOut,
  type SignInReply,
} from '@shell/lib/sign-in'
import { store, stored } from '@shell/lib/storage'
import { clearTable, getDataInfo, saveDataInfo, type Table } from '@shell/lib/store'
import { showLoading, tellFailure, toast } from '@shell/lib/toast'
import { keepUserCard, type UserCard } from '@shell/lib/user-card'
import { checkVer } from './check-version'

const settingsPage = 'pages/appset'
/** Refusals before the captcha comes. */
const patience = 3
/** Milliseconds before the remembered user is signed in again for whom the server could not decide. */
const pause = 10_000

/** The entry of the app: finds the server, signs the remembered user in, and otherwise whoever fills in the form. */
export function useSignIn() {
  const form = reactive({ user: '', password: '', captcha: '' })
  const captcha = reactive({ isOn: false, isTimed: false, code: '' })
  const isRemembering = ref(true)
  const isBusy = ref(false)
  const languageList = ref(listLanguages(languages()))
  let rule: PasswordRule = {}
  let failures = 0
  /** There was an address and a connection, and the remembered user had their turn. */
  let isStarted = false
  let isLoaded = false
  let isClosed = false
  onScopeDispose(() => (isClosed = true))

  async function start(): Promise<void> {
    await restore()
    if (!baseurl()) {
      if (device.net.ownServer) void getLangData()
      return open(settingsPage)
    }
    if (!(await connect()) || isStarted || isClosed || isOpen(settingsPage)) return
    isStarted = true
    if (device.phone.brand.toLowerCase() === 'xiaomi' && settings.pushChannel) {
      device.push.addChannel(settings.pushChannel, '审批提醒', 'pushsound')
    }
    await signInRemembered()
  }

  /** Again and again until somebody has decided on the password, so that its user need not type it. */
  async function signInRemembered(): Promise<void> {
    const [user, password] = [stored('usercode'), stored('password')]
    if (isClosed || stored('remember') !== '1' || !user || !password) return
    // Whoever is typing a password or another name already wants to sign in by hand.
    if (form.password || ![user, ''].includes(form.user)) return
    // Somebody else works in the web client beside the app.
    if (![user, ''].includes(device.storage.user.get())) return
    await signIn(user, decode(password), true)
  }

  /** Takes over what the last sign-in left on the phone. */
  async function restore(): Promise<void> {
    const [server, last] = [await newest('urlInfo'), await newest('userInfo')]
    if (!baseurl() && server?.url) store('hosturl', server.url)
    if (server?.remind === '1' && !stored('remember')) store('remember', '1')
    // The app was closed before it had forgotten the user.
    if (last?.name && last.name === decode(stored('signedout'))) return void (await clearTable('userInfo'))
    // The user of one server says nothing to another.
    if (!last?.name || server?.url !== baseurl()) return
    // The name would come in between what somebody is typing.
    if (!(document.activeElement instanceof HTMLInputElement)) form.user ||= String(last.name)
    if (stored('remember') !== '1' || !last.dentity) return
    store('usercode', last.name)
    store('password', last.dentity)
  }

  /** Asks the server for what the page needs of it. False without a connection. */
  async function connect(): Promise<boolean> {
    const hide = showLoading(getLang('正在连接，请稍候...'))
    ;[isLoaded] = await Promise.all([loadDate(), askCompanyTime(), tellSignOut()]).finally(hide)
    if (!isLoaded) return false
    void loadPasswordRule().then((loaded) => (rule = loaded ?? rule))
    await getLangData()
    await checkVer()
    return true
  }

  async function loadDate(): Promise<boolean> {
    const reply = await getasync('sysrun_date')
    if (!succeeded(reply)) return !reply.undecided || isConnected.value
    const { langset } = (reply.result3 ?? {}) as { langset?: Record<string, string>[] }
    if (langset?.length) languageList.value = listLanguages(langset)
    if (String(reply.result1) === '1') Object.assign(captcha, { isOn: true, isTimed: true })
    return true
  }

  async function signIn(user: string, password: string, isAutomatic = false): Promise<void> {
    if (isBusy.value) return
    if (!user) return toast.failure('请填写用户编号')
    if (!password) return toast.failure('请填写密码')
    if (!isAutomatic && captcha.isOn && form.captcha !== captcha.code) return toast.note('验证码不正确')
    if (!baseurl()) return open(settingsPage)
    isBusy.value = true
    try {
      await attempt(user, password, isAutomatic)
    } catch (error) {
      tellFailure(error)
    } finally {
      isBusy.value = false
    }
  }

  async function attempt(typed: string, password: string, isAutomatic: boolean): Promise<void> {
    const reply = await requestSignIn(typed, encode(password))
    const user = codeAsKept(typed, (reply.data as UserCard | undefined)?.userCode)
    if (Number(reply.result) === 2 && Number(reply.code) === -106) {
      toast.note('密码已过期')
      device.clock.after(500, () => changePassword(user))
    } else if (!isAccepted(reply)) {
      toast.note(failureOf(reply))
      if (isRefusal(reply) && ++failures > patience) captcha.isOn = true
      if (isAutomatic && reply.undecided) device.clock.after(pause, () => void signInRemembered())
    } else if (mustChange(reply) || isTooShort(password, rule) || isTooWeak(password, rule)) {
      changePassword(user)
    } else {
      await enter(user, password, reply)
    }
  }

  async function enter(user: string, password: string, { data, pwddays }: SignInReply): Promise<void> {
    toast.done('登录成功')
    const expiresSoon = pwddays !== undefined && pwddays !== '' && Number(pwddays) < 7
    if (expiresSoon) device.clock.after(2000, () => toast.failure('密码即将到期'))
    await saveDataInfo('userInfo', { usercode: user, password: isRemembering.value ? password : '' })
    await saveDataInfo('urlInfo', { remind: isRemembering.value ? '1' : '0' })
    store('islogin', '1')
    beginSession(user, encode(password), isRemembering.value)
    keepUserCard(data)
    switchTab('pages/index/index')
  }

  const remember = () => store('remember', isRemembering.value ? '1' : '0')

  function submit(): void {
    remember()
    // Phone keyboards add a space behind a word that they complete.
    form.user = form.user.trim()
    void signIn(form.user, form.password)
  }

  const goOn = () => (isStarted ? connect() : start())

  lockOrientation()
  void start()
  useEvent('appsetclose', () => {
    lockOrientation()
    void goOn()
  })
  useEvent('pwdok', (password) => {
    form.password = String(password)
    void signIn(form.user, form.password)
  })
  watch(isConnected, (isBack) => isBack && !isLoaded && baseurl() && void goOn())

  return { form, captcha, isRemembering, isBusy, languageList, remember, submit }
}

const lockOrientation = () =>
  device.phone.lockOrientation(stored('horiziontal') === '1' ? 'landscape' : 'portrait')

/** The page comes back with the new password in the event `pwdok`. */
const changePassword = (user: string) => open('pages/index/pwdedit', { query: { login: 1, code: user } })

async function newest(table: Table) {
  const reply = await getDataInfo(table)
  return reply.bsuc ? reply.data[0] : undefined
}

/** The first row names each language, "clangdef1" that of the column "clang1", and tells the table's version. */
function listLanguages([names = {}]: Record<string, string>[]) {
  const others = Object.entries(names)
    .filter(([key]) => key.startsWith('clangdef'))
    .map(([key, text]) => ({ value: key.replace('def', ''), text }))
  return [{ value: 'zh', text: '中文' }, ...others]
}
