import type { mailOperations } from '@common/operations/mail'
import type { Answer } from '@common/operations'
import { callOperation, type Sent } from '@/lib/request/operation'

type MailOperation = keyof typeof mailOperations

/** Asks the server's mail handler. Accounts are kept elsewhere: `callOperation` asks for those. */
export const callMail = <Name extends MailOperation>(name: Name, params: Sent<Name>): Promise<Answer<Name>> =>
  callOperation(name, params, { prefix: 'mail/' })
