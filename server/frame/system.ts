import { companyOf } from '../company/company'
import { timeOf } from '../core/dates'
import { operation, reply, text } from '../core/operation'

export const systemOperations = [
  operation('systime', { right: 'open' }, (_, { now }) => reply({ time: timeOf(now) })),
  operation('sysrun_publicfun', { right: 'open' }, (_, { db }) => companyOf(db).functions),
  // There is nothing to refresh: what designers and administrators store is read anew after each save.
  operation('sysrun_refreshcache', { fields: { key: text, code: text }, right: 'user' }, () => undefined),
  operation('sysrun_authset', { right: 'user' }, () => undefined),
]
