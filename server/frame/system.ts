import { readdirSync } from 'node:fs'
import type { PublicFunction } from '../../common/wire/frame'
import { timeOf } from '../core/dates'
import { operation, reply, text } from '../core/operation'
import { readDemoFile } from '../demo/files'

export const systemOperations = [
  operation('systime', { right: 'open' }, (_, { now }) => reply({ time: timeOf(now) })),
  operation('sysrun_publicfun', { right: 'open' }, () =>
    readdirSync(new URL('../demo/functions', import.meta.url))
      .filter((name) => name.endsWith('.json'))
      .map((name) => readDemoFile<PublicFunction>(`functions/${name}`)),
  ),
  // This server reads definitions and rights anew for every request, so there is nothing to refresh.
  operation('sysrun_refreshcache', { fields: { key: text, code: text }, right: 'user' }, () => undefined),
  operation('sysrun_authset', { right: 'user' }, () => undefined),
]
