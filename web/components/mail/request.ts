import type { mailOperations } from '@common/operations/mail'
import type { Answer } from '@common/operations'
import { callOperation, type Sent } from '@/lib/request/operation'

/** Accounts are kept elsewhere: `callOperation` asks for those. */
type MailOperation = Exclude<keyof typeof mailOperations, `sysrun_${string}`>

/** Asks the server's mail handler. */
export const callMail = <Name extends MailOperation>(name: Name, params: Sent<Name>): Promise<Answer<Name>> =>
  callOperation(name, params, { prefix: 'mail/' })
