/*
 * Turns a typed password into a session, in one request or several. Where a code or a new password
 * is still missing, sysrun_login stores a pending sign-in and puts its flag in a cookie; the next
 * request has to bring that cookie, and a request confirming a code brings the password again too.
 * Once nothing is missing, completeSignIn opens the session, also for the password change. The app
 * entry has no steps in between and refuses whoever would need one.
 */
import { codeOfTyped, colleagues } from '../company/colleagues'
import { dayOf, readDay } from '../core/dates'
import { flag, longText, operation, refuse, reply, required, requiredLongText, text } from '../core/operation'
import type { CallContext, ChosenDate, User } from '../core/operation'
import { countFailure, faultRefusal, trustPlace, passwordFault } from './password-check'
import { codeFault, findPending, makeCode } from './pending-sign-ins'
import { pendingCookie, startPending, type PendingSignIn } from './pending-sign-ins'
import { findSession, notePushId, sessionInRequest } from '../core/sessions'
import { writeOutbox } from '../outside/outbox'
import { bindWeChatUser, visitorCookie } from '../outside/wechat-users'
import { findUserCard } from './user'
import { readUserInfo } from './user-info'

type Context = CallContext<User | undefined>

interface Person {
  code: string
  kind: string
  mobile: string
  sms_check: number
  must_change: number
}

const expired = '登录已过期，请刷新页面重新登录'

export const signInOperations = [
  operation(
    'sysrun_login',
    {
      fields: {
        code: required,
        pwd: longText,
        ddate: text,
        usrtype: text,
        openid: text,
        dovalidate: flag,
        validatecode: text,
        fromportal: flag,
        cid: text,
      },
      right: 'open',
      plain: true,
      changesUnnamed: true,
    },
    async (
      { code: typed, pwd, ddate, usrtype, openid, dovalidate, validatecode, fromportal, cid },
      context,
    ) => {
      const { db, cipher, now } = context
      const code = codeOfTyped(db, typed)
      // The portal gets a refusal, while other clients get an answered attempt that they can
      // count.
      const notAccepted = fromportal ? refuse : failedAttempt
      const date = ddate && (readDay(ddate) ?? refuse('业务日期无效'))
      const chosenDate = { date, chosenOn: dayOf(now) }
      // Form decoding turns a bare plus sign into a space, which would spoil the encoded password,
      // so spaces are turned back first.
      const fault = await passwordFault(context, code, cipher.decode(pwd.replaceAll(' ', '+')))
      if (fault && fromportal) throw faultRefusal(fault)
      if (fault) return failedAttempt(fault)
      const person = findPerson(context, code)
      if (['inner', 'outer'].includes(usrtype) && usrtype !== person.kind) {
        return notAccepted(
          person.kind === 'outer' ? '外部用户请在登录页 #/loginform 登录' : '该用户不能从这里登录',
        )
      }

      // The portal has no step for the code, so this comes before any pending sign-in is stored.
      if (fromportal && person.sms_check) return notAccepted('该用户需要短信验证，请在电脑上登录')

      const start = { chosenDate, openid }
      if (person.sms_check && !dovalidate) {
        const info = waitForMore(context, code, { ...start, confirmed: false })
        return accepted(context, code, info, { loginmobile: '1', phone: person.mobile })
      }
      // Gives 0 where no code is needed and '' where it was right; both let the sign-in go on. A
      // right code spends the pending sign-in, so a change still due starts a new one below,
      // marked as confirmed.
      const codeProblem = person.sms_check && checkCode(context, code, validatecode)
      if (codeProblem) return notAccepted(codeProblem)
      if (person.must_change) {
        const info = waitForMore(context, code, { ...start, confirmed: true })
        return accepted(context, code, info, { loginpwd: '1' })
      }
      // Binding comes first: if it is refused, no session has been opened.
      if (openid) bindVisitor(context, openid, code)
      const info = completeSignIn(context, code, fromportal ? undefined : chosenDate)
      if (cid) notePushId(db, info, cid)
      return accepted(context, code, info)
    },
  ),
  operation(
    'sysrun_phonevalidate',
    { fields: { usercode: required, mobile: text }, right: 'open' },
    ({ usercode: typed, mobile }, context) => {
      const { db, now, settings, cookie } = context
      const usercode = codeOfTyped(db, typed)
      const pending = findPending(db, cookie(pendingCookie), usercode, now)
      if (!pending) return refuse(expired)
      const registered = findPerson(context, usercode).mobile
      // The number may be left out. One that is given must match, and the code goes to the
      // registered number either way.
      if (!registered || (mobile && mobile !== registered)) refuse('手机号与登记的不一致')
      const code = makeCode(db, pending.flag, usercode, now) ?? refuse('验证码已发送，请稍后再试')
      writeOutbox(settings, 'sms', { to: registered, text: `您的登录验证码是 ${code}，5 分钟内有效。` }, now)
    },
  ),
  operation(
    'sysrun_applogin',
    { fields: { userinfo: requiredLongText, check: text, app: text }, right: 'open', plain: true },
    async ({ userinfo, check }, context) => {
      const { code, checkPassword } = readUserInfo(userinfo, context, check === '1')
      // The account's flags are looked at only once the password has passed, so a wrong one learns
      // nothing about them.
      await checkPassword()
      const { sms_check, must_change } = findPerson(context, code)
      // A session that the browser has already was confirmed by the code.
      const isConfirmed = !sms_check || sessionInRequest(context, code)
      // A session makes up for the code but not for a password change that is due.
      if (must_change || !isConfirmed) refuse('请先登录并完成短信验证或修改密码')
      return reply({ info: completeSignIn(context, code) })
    },
  ),
]

/** Ends a sign-in whose steps are all done. Who is asked for no date keeps the one chosen today in this browser. */
export function completeSignIn(context: Context, person: string, chosenDate?: ChosenDate): string {
  const { cookie, setCookie, signIn } = context
  // What it stands for runs out by itself: the answer may get lost, and the browser ask again.
  if (cookie(pendingCookie)) setCookie(pendingCookie, '')
  const info = signIn(person, chosenDate)
  trustPlace(context, person)
  return info
}

/** Has the WeChat user who opened the sign-in page signed in as this person from now on. */
export function bindVisitor({ db, now, cookie }: Context, openid: string, person: string): void {
  // The ticket goes along with this browser's own cookie, so a ticket passed on to somebody else
  // binds nothing there.
  const shown = { ticket: openid, visitor: cookie(visitorCookie) }
  if (!bindWeChatUser(db, person, shown, now)) refuse('微信登录信息已失效，请重新打开页面')
}

/** Gives the browser a flag that stands for the steps done so far, and for nothing else. */
function waitForMore(context: Context, person: string, start: Omit<PendingSignIn, 'flag'>): string {
  const flag = startPending(context.db, person, start, context.now)
  context.setCookie(pendingCookie, flag)
  return flag
}

/**
 * Gives '' when the code is right. Every other outcome, a missing or expired sign-in included,
 * counts as a failure like a wrong password, so codes can't be tried without end.
 */
function checkCode(context: Context, person: string, typed: string): string {
  const { db, now, cookie } = context
  const pending = findPending(db, cookie(pendingCookie), person, now)
  const fault = pending ? codeFault(db, pending.flag, typed, now) : expired
  if (fault) countFailure(context, person)
  return fault
}

function findPerson({ db }: Context, code: string): Person {
  const found = db.one<Person>(
    `select code, kind, mobile, sms_check, must_change from ${colleagues} where code = ?`,
    code,
  )
  // The same words as for a wrong password, so the answer doesn't tell which of the two was wrong.
  return found ?? refuse('用户名或密码错误')
}

function accepted(
  { db, settings, now }: Context,
  userCode: string,
  info: string,
  asked: Record<string, string> = {},
) {
  // Defaults for a finished sign-in. `asked` is spread after them and overrides what it names:
  // loginpwd '1', say, leaves loginmobile at '0'.
  const nothing = { code: '', loginpwd: '0', loginmobile: '0', phone: '' }
  // There is no session yet when something more is asked for.
  const session = findSession(db, { info }, now, settings.sessionHours)
  // The flag of a pending sign-in finds no session, so the client gets the bare code instead of
  // the user's card.
  const data = session ? findUserCard(db, session.user) : { userCode }
  return reply({ result: '1', ...nothing, ...asked, info, soketurl: settings.chatUrl, data })
}

/** An answered attempt that failed: the web client counts these, which it doesn't do with refusals. */
function failedAttempt(msg: string) {
  return reply({ msg, result: '0' })
}
