import { version } from '../../package.json'
import { operation, text } from '../core/operation'
import { checkSelf } from '../core/self'
import { endSession, sessionCookie } from '../core/sessions'

export const deviceOperations = [
  // There is no package to install, so nobody has an older one.
  operation('sysrun_appver', { right: 'open' }, () => version),
  operation(
    'sysrun_clearlogin',
    { fields: { usercode: text }, right: 'user', changes: 'again' },
    ({ usercode }, { db, user, claim, setCookie }) => {
      checkSelf(user, usercode)
      endSession(db, claim.info)
      setCookie(sessionCookie, '')
    },
  ),
]
