import type { Params } from '@common/operations'
import type { OpReply } from '@common/reply'
import { callOperation } from '@/lib/request/operation'

/** Asks the server's mail handler. Accounts are kept elsewhere: `callOperation` asks for those. */
export function callMail<Result = unknown>(name: string, params?: Params): Promise<OpReply<Result>> {
  return callOperation<OpReply<Result>>(name, params, { prefix: 'mail/' })
}
