import type { Answer, OperationName } from '@common/operations'
import { callOperation, type Sent } from '@/lib/request/operation'
import { withoutNulls } from '@/lib/request/without-nulls'

/** Nobody waits longer for a sign-in; requests in general may take as long as a report does. */
const longestWait = 60_000

export async function ask<Name extends OperationName>(name: Name, values: Sent<Name>): Promise<Answer<Name>> {
  return withoutNulls(await callOperation(name, values, { timeout: longestWait }))
}
