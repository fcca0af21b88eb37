import { unescape } from 'node:querystring'
import type { NamedUser } from '../core/answer'
import { codeOfTyped } from '../company/colleagues'
import { refuse, type CallContext, type Right } from '../core/operation'
import { isSignedOut } from '../core/sessions'
import { faultRefusal, passwordFault } from './password-check'

type Context = Pick<CallContext, 'db' | 'cipher' | 'settings' | 'now' | 'ip' | 'cookie'>

interface UserInfo {
  code: string
  /** `rest` joins a refusal. */
  checkPassword(rest?: Record<string, unknown>): Promise<void>
}

/**
 * Reads the token by which the phone app and the pages in it name their user: the code, the encoded password, the time,
 * which keeps an old token from being used again, and the app's session, with which the token ends.
 */
export function readUserInfo(userinfo: string, context: Context, mayLackTime = false): UserInfo {
  const { db, cipher, settings, now } = context
  const [typed = '', password = '', time, session = ''] = cipher
    .decode(userinfo.replaceAll(' ', '+'))
    .split('&', 4)
  if (!typed || !password || time === undefined) refuse('登录信息无效')
  const code = codeOfTyped(db, typed)
  return {
    code,
    async checkPassword(rest) {
      const timeFault = time || !mayLackTime ? faultOfTime(time, now, settings.signOnHours) : ''
      if (timeFault) refuse(timeFault, rest)
      if (isSignedOut(db, session)) refuse('您已退出登录，请重新登录', rest)
      const fault = await passwordFault(context, code, cipher.decode(password))
      if (fault) throw faultRefusal(fault, rest)
    },
  }
}

/** The user of a request that the app sends without a session. */
export function namedUser(userinfo: string, context: Context): NamedUser {
  // The app writes it for an address, and then sends it as a field.
  const { code, checkPassword } = readUserInfo(unescape(userinfo), context)
  return {
    code,
    async verify() {
      // The app signs in anew then, and so finds out what its user has to do.
      const rest = { nosession: true }
      await checkPassword(rest)
      const found = context.db.one<{ name: string; rights: string; company: string; unfinished: number }>(
        `select p.name, rights, company, sms_check or must_change as unfinished
         from people p join departments d on d.code = department where p.code = ?`,
        code,
      )
      if (!found || found.unfinished) return refuse('请先登录并完成短信验证或修改密码', rest)
      const { name, rights, company } = found
      return { code, name, rights: rights.split(',') as Right[], company }
    },
  }
}

function faultOfTime(time: string | undefined, now: Date, hours: number): string {
  const parts = /^(\d{4})\/(\d\d?)\/(\d\d?) (\d\d?):(\d\d?):(\d\d?)$/.exec(time ?? '')
  if (!parts) return '登录信息无效'
  const [year = 0, month = 0, ...rest] = parts.slice(1).map(Number)
  const distance = Math.abs(new Date(year, month - 1, ...rest).getTime() - now.getTime())
  return distance > hours * 3_600_000 ? '登录信息已过期，请重新登录' : ''
}
