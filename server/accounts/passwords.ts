import { codeOfTyped } from '../company/colleagues'
import { bare, operation, rawText, refuse, required } from '../core/operation'
import type { CallContext, User } from '../core/operation'
import { newPasswordFault, passwordRule, tooSimilar } from './password-rule'
import { hashPassword, passwordFault } from './password-check'
import { findPending, pendingCookie } from './pending-sign-ins'
import { sessionInRequest } from '../core/sessions'
import { visitorCookie } from '../outside/wechat-users'
import { bindVisitor, completeSignIn } from './sign-in'
import { signOutEverywhere } from './sign-out'

export const passwordOperations = [
  operation('pwdrule', { right: 'open' }, () => bare(passwordRule)),
  operation(
    'savepwd',
    { fields: { user: required, pwd: rawText, oldpwd: rawText }, right: 'open', changes: 'once' },
    ({ user: person, pwd, oldpwd }, context) => changePassword(context, { person, pwd, oldpwd }),
  ),
  operation(
    'saveUserPwdForApp',
    { fields: { usercode: required, pwd: rawText, pwd1: rawText }, right: 'open', changes: 'once' },
    async ({ usercode, pwd: oldpwd, pwd1: pwd }, context) => {
      if (!oldpwd) refuse('请填写原密码')
      await changePassword(context, { person: usercode, pwd, oldpwd })
    },
  ),
]

interface Change {
  person: string
  pwd: string
  /** May be left out where a sign-in, which has just taken it, waits for the new one alone. */
  oldpwd: string
}

/** Gives the flag of the session with which the person goes on. */
async function changePassword(
  context: CallContext<User | undefined>,
  { person: typed, pwd, oldpwd }: Change,
): Promise<string> {
  const { db, now, cookie } = context
  const person = codeOfTyped(db, typed)
  const found = findPending(db, cookie(pendingCookie), person, now)
  const pending = found?.confirmed ? found : undefined
  const isWaiting = pending && db.has('select 1 from people where code = ? and must_change = 1', person)
  const isTheirs = async () => !(await passwordFault(context, person, pwd))
  if (isWaiting && !oldpwd) {
    if (await isTheirs()) refuse(tooSimilar)
  } else {
    const fault = await passwordFault(context, person, oldpwd, '原始密码错误')
    // The answer was lost, and the browser sends the change again.
    if (fault && pending && !isWaiting && (await isTheirs()))
      return completeSignIn(context, person, pending.chosenDate)
    if (fault) refuse(fault)
  }
  const fault = newPasswordFault(pwd, oldpwd)
  if (fault) refuse(fault)

  // A sign-in page that asks for a better password has not kept its session yet: the cookie has.
  const session = sessionInRequest(context, person)
  const confirmsBySms = db.has('select 1 from people where code = ? and sms_check = 1', person)
  if (confirmsBySms && !session && !pending) refuse('请先在登录页面完成短信验证')

  const hash = await hashPassword(pwd, context.ip)
  db.transaction(() => {
    db.run('update people set password = ?, demo_password = 0, must_change = 0 where code = ?', hash, person)
    signOutEverywhere(db, person, { session, pending: pending?.flag, visitor: cookie(visitorCookie) })
    if (pending?.openid) bindVisitor(context, pending.openid, person)
  })
  return pending || !session ? completeSignIn(context, person, pending?.chosenDate) : session
}
