import type { Params } from '@common/operations'
import { callOperation } from '@/lib/request/operation'
import { withoutNulls } from '@/lib/request/without-nulls'

/** Nobody waits longer for a sign-in; requests in general may take as long as a report does. */
const longestWait = 60_000

export async function ask<Reply extends object>(name: string, values: Params): Promise<Reply> {
  return withoutNulls(await callOperation<Reply>(name, values, { timeout: longestWait }))
}
