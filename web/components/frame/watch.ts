import { isRefused } from '@common/reply'
import { say } from '@common/sentence'
import type { StateReply } from '@common/wire/account'
import type { WebMessage } from '@common/wire/frame'
import { signOnByToken } from '@/lib/app-user'
import { encode } from '@/lib/encoding'
import { notice, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { withoutNulls } from '@/lib/request/without-nulls'
import { storedSession } from '@/lib/session'
import { endDoubts, tellSessionIsBack } from '@/lib/session-doubt'
import { store } from '@/lib/store'
import { getLang, getSaid } from '@/lib/translation'
import { waitingNews } from '@/lib/waiting'
import { withBusy } from '@/lib/busy'
import { userFollower } from '@/components/login/follow-user'
import { resumeAs, signedInUser } from '@/components/login/resume'
import type { Frame, Watch } from './frame'
import { loadListsAnew } from './tabs'

const interval = 30_000
/** While the server can't be reached it is asked more often, so that the user soon reads that it is back. */
const retryInterval = 5_000
/** An answer that takes longer is as good as none. */
const timeout = 15_000

/** Tells the server that no action of the user caused the request. */
const automatic = { sys_auto: '1' }

/** Watches over the session and brings the user's messages while the frame is shown. */
export function watch(frame: Frame): Watch {
  let retry = 0
  let checking = false
  let fetching = false
  /** Something may have changed since the question that is on its way. */
  let isAskedAgain = false
  const tellLists = waitingNews()
  /** Messages that the server may still send because it has not heard yet that they were shown. */
  const shown = new Set<WebMessage['id']>()
  let chatAsked = false
  /** The browser's user when the frame began; another window may sign somebody else in. */
  let username = ''
  const followUser = userFollower(() => frame.holdsUnsaved())

  async function checkState(): Promise<void> {
    clearTimeout(retry)
    if (checking) return
    checking = true
    const round = frame.logincheckflag
    const reply = await callOperation('sysrun_checkstate', automatic, { timeout }).catch(() => undefined)
    checking = false
    if (round !== frame.logincheckflag) return frame.checkSession()
    frame.offline = !reply
    if (!reply) {
      endDoubts(false)
      retry = window.setTimeout(checkState, retryInterval)
      return
    }
    frame.errMsg = reply.msg ?? ''
    if (isRefused(reply)) await loseSession(reply)
    else if (store.get('username') !== username) await checkUser()
    else {
      followUser(reply.result)
      void frame.followMenu(reply.result?.userstamp)
      endDoubts(true)
    }
  }

  async function loseSession({ type, canrelogin }: StateReply): Promise<void> {
    // The phone app shows the frame too.
    if (await signOnByToken().catch(() => false)) return endDoubts(true)
    frame.clearTimer()
    if (String(type) !== '1') {
      if (canrelogin === '0') frame.signInVisible = true
      else frame.reloginVisible = true
      return
    }
    try {
      const reply = await callOperation('sysrun_loginout', automatic)
      if (isRefused(reply)) {
        endDoubts(false)
        return toast.warning(reply.msg)
      }
    } catch {
      // The connection was lost in between: the next check finds the same again.
      endDoubts(false)
      return frame.startTimer()
    }
    forgetSession()
    frame.toLogin()
  }

  /** What this frame's tabs send would go out in the other user's name. */
  async function checkUser(): Promise<void> {
    const user = await signedInUser().catch(() => undefined)
    if (user === undefined) return endDoubts(false)
    if (user === frame.loginInfo.loginCode) {
      username = store.get('username')
      return endDoubts(true)
    }
    leaveToOther()
  }

  /** Somebody else has signed in in another window. Unsaved work waits for its own user. */
  function leaveToOther(): void {
    frame.clearTimer()
    if (frame.holdsUnsaved()) frame.signInVisible = true
    else location.reload()
  }

  /** The user is being asked to come back, and may have done so in another window. */
  async function returnWithOthers(): Promise<void> {
    if (!frame.reloginVisible && !frame.signInVisible) return
    if ((await signedInUser().catch(() => undefined)) !== frame.loginInfo.loginCode) return
    frame.reloginVisible = false
    goOn(frame)
  }

  function showMessages(messages: WebMessage[], count: number): void {
    const { messagesAtOnce } = frame.options
    if (messages.length > messagesAtOnce) {
      notice.done(getLang('未读提醒'), getLang(say`您有${count}条未读提醒`))
    } else {
      for (const message of messages) notice.done(getLang(message.title), getSaid(message.msg))
    }
  }

  function askChatCount(): void {
    if (chatAsked || !frame.options.asksChatCount || !store.get('soketurl')) return
    chatAsked = true
    setTimeout(() => callOperation('sysrun_unreamsgcount').catch(() => undefined), 5000)
  }

  return {
    logincheckflag: 0,
    timeflag: 0,
    msgcount: 0,
    reloginVisible: false,
    errMsg: '',
    chatVisible: !frame.options.design && store.get('soketurl') !== '',
    signInVisible: false,
    offline: false,

    checkSession() {
      if (frame.logincheckflag) void checkState()
      // The user is being asked already, unless the frame is still starting.
      else if (!username) endDoubts(false)
      else void returnWithOthers()
    },

    startTimer() {
      frame.clearTimer()
      username ||= store.get('username')
      followUser({ corpcode: frame.loginInfo.corpCode ?? '' })
      let checked = Promise.resolve()
      frame.logincheckflag = window.setInterval(() => (checked = checkState()), interval)
      void frame.getWebMsg()
      // Without a session the server would refuse the messages too, and the user would read it twice.
      const poll = () => (frame.timeflag ? frame.getWebMsg() : undefined)
      frame.timeflag = window.setInterval(() => checked.then(poll), interval)
      askChatCount()
    },

    clearTimer() {
      clearInterval(frame.logincheckflag)
      clearInterval(frame.timeflag)
      clearTimeout(retry)
      frame.logincheckflag = 0
      frame.timeflag = 0
      frame.offline = false
    },

    async getWebMsg() {
      isAskedAgain = fetching
      if (fetching) return
      fetching = true
      // A lost connection is the state check's to tell.
      const reply = await callOperation('sysrun_getwebmsg', automatic, { timeout }).catch(() => undefined)
      fetching = false
      if (isAskedAgain) frame.hearNews()
      if (!reply) return
      if (isRefused(reply)) {
        if (reply.msg) toast.note(reply.msg)
        return
      }
      const { icount, msg = [], waiting } = withoutNulls(reply.result ?? {})
      // They wait for a window that their reader can see.
      const messages = document.hidden ? [] : msg.filter(({ id }) => !shown.has(id))
      for (const { id } of messages) shown.add(id)
      tellLists(waiting)
      frame.msgcount = Number(icount ?? 0)
      if (!messages.length) return
      setTimeout(() => showMessages(messages, frame.msgcount), 500)
      frame.setMsgHidden(messages.map(({ id }) => id).join(','))
    },

    hearNews() {
      // Without a session the server would refuse.
      if (frame.timeflag) void frame.getWebMsg()
    },

    setMsgHidden(ids) {
      callOperation('sysrun_hidwebmsg', { keys: ids }).catch(() => undefined)
    },

    async reLogin() {
      frame.reloginVisible = false
      const session = storedSession()
      const reply =
        session && (await withBusy('正在重新连接...', () => callOperation('sysrun_relogin', session)))
      // After a night the user finds the tabs as they were, whether or not anything is unsaved.
      if (!session || isRefused(reply)) return void (frame.signInVisible = true)
      const user = reply && (await signedInUser().catch(() => undefined))
      if (user === undefined) frame.reloginVisible = true
      else if (user === frame.loginInfo.loginCode) goOn(frame)
      else leaveToOther()
    },

    showMsg() {
      const ccode = 'webmsg'
      const cpage = '#/show?formid=b07cc679-f3ff-46a6-97f0-fad8cab28cfe'
      if (frame.tabs.some((tab) => tab.ccode === ccode)) loadListsAnew(ccode)
      frame.openTab({ ccode, cname: '消息查看', cpage })
    },

    openChat() {
      const server = store.get('soketurl')
      if (!server) return
      const user = encodeURIComponent(encode(`system,${frame.loginInfo.loginCode ?? ''}`))
      const cpage = `${server.replace(/\/?$/, '/')}chat/go.htm#/chat?info=${user}`
      frame.openTab({ ccode: 'chat', cname: '即时通讯', cpage })
    },
  }
}

function forgetSession(): void {
  for (const key of ['username', 'date', 'info']) store.set(key, '')
}

/** The session lives again, and the user works on where they were. */
function goOn(frame: Frame): void {
  frame.signInVisible = false
  frame.startTimer()
  tellSessionIsBack()
  endDoubts(true)
  toast.done('连接成功')
}

export const resume = (frame: Frame): Promise<void> => resumeAs(frame.loginInfo.loginCode, () => goOn(frame))
