import { operation, refuse, required, text } from '../core/operation'
import { canRevive, endSession, findSession, reviveSession, sessionCookie } from '../core/sessions'

export const sessionOperations = [
  operation(
    'sysrun_checkstate',
    { fields: { code: text, flag: text, date: text }, right: 'open' },
    ({ code, flag, date }, { db, now, claim: ownClaim, settings }) => {
      // The sign-in page asks about the session that it finds stored.
      const claim = code || flag ? { person: code, info: flag } : ownClaim
      if (!canRevive(db, claim, date)) refuse('您已退出登录，请重新登录', { type: '1' })
      if (!findSession(db, claim, now, settings.sessionHours)) {
        refuse('登录已超时，请重新连接', { type: '0' })
      }
    },
  ),
  operation(
    'sysrun_relogin',
    { fields: { code: required, flag: required, date: required }, right: 'open' },
    ({ code, flag, date }, { db, now, setCookie }) => {
      if (!canRevive(db, { person: code, info: flag }, date)) refuse('登录已失效，请重新登录')
      reviveSession(db, flag, now)
      setCookie(sessionCookie, flag)
    },
  ),
  operation('sysrun_loginout', { right: 'open' }, (_, { db, claim, setCookie }) => {
    endSession(db, claim.info)
    setCookie(sessionCookie, '')
  }),
]
