import type { Params } from '@common/operations'
import { callOperation } from '@/lib/request/operation'

/** Nobody waits longer for a sign-in; requests in general may take as long as a report does. */
const longestWait = 60_000

export function ask<Reply extends object>(name: string, values: Params): Promise<Reply> {
  return callOperation<Reply>(name, values, { timeout: longestWait })
}
