import { operation, refuse, required, text } from '../core/operation'
import {
  canRevive,
  endSession,
  findSession,
  mayReconnect,
  renewCookie,
  reviveSession,
  sessionCookie,
} from '../core/sessions'

/** The session as a client has stored it. Its date may be that of another day, and proves nothing. */
const stored = { code: text, flag: text, date: text }

/** Each start reads the company's files anew, which say who people are and what they may open. */
const started = Date.now().toString(36)

export const sessionOperations = [
  operation('sysrun_checkstate', { fields: stored, right: 'open' }, ({ code, flag }, context) => {
    const { db, now, settings } = context
    // The sign-in page asks about the session that it finds stored.
    const claim = code || flag ? { person: code, info: flag } : context.claim
    if (!canRevive(db, claim)) refuse('您已退出登录，请重新登录', { type: '1' })
    const session =
      findSession(db, claim, now, settings.sessionHours) ??
      refuse('登录已超时，请重新连接', {
        type: '0',
        canrelogin: mayReconnect(db, claim, now, settings.sessionHours) ? '1' : '0',
      })
    renewCookie(context, claim.info)
    const { company } = session.user
    // By these open windows notice that their user has chosen another company in one of them, and that something else may be
    // new about them.
    return { corpcode: company, userstamp: `${started} ${company}` }
  }),
  operation(
    'sysrun_relogin',
    { fields: { ...stored, code: required, flag: required }, right: 'open' },
    ({ code, flag }, { db, now, settings, setCookie }) => {
      const claim = { person: code, info: flag }
      if (!mayReconnect(db, claim, now, settings.sessionHours)) refuse('登录已失效，请重新登录')
      reviveSession(db, flag, now)
      setCookie(sessionCookie, flag)
    },
  ),
  operation('sysrun_loginout', { right: 'open', changesUnnamed: true }, (_, { db, claim, setCookie }) => {
    endSession(db, claim.info)
    setCookie(sessionCookie, '')
  }),
]
