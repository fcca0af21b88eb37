import type { CallContext } from '../core/operation'
import type { AccountRow } from './accounts'

/** A mail that has been put together, as a file in the form in which mails travel. */
export interface ComposedMail {
  path: string
  from: string
  to: string[]
}

export interface Delivery {
  rejected: string[]
}

export interface FetchedMail {
  /** As the server numbers its mails. A new `validity` means new numbers. */
  validity: string
  uid: number
  received: Date
  size: number
  /** Missing when the mail is too large; then its head is known. */
  source?: Buffer
  head?: { sender: string; title: string }
}

export interface Mailbox {
  isKnown(validity: string, uid: number): boolean
  /** How many mails there is room for. */
  room: number
}

/** What this server asks of mail servers. What fails is refused with a reason. */
export interface MailServer {
  /** Fails when nobody got the mail. */
  send(account: AccountRow, mail: ComposedMail, context: CallContext): Promise<Delivery>
  /** Gives what is new, and leaves the mailbox as it is. */
  fetch(account: AccountRow, mailbox: Mailbox, context: CallContext): AsyncIterable<FetchedMail>
  testSending(account: AccountRow, context: CallContext): Promise<void>
  testFetching(account: AccountRow, context: CallContext): Promise<void>
}

/** The largest mail that is fetched or sent. */
export const largestMail = 60 * 1024 * 1024

/** Nobody can say whether the mail went out. */
export class Unsure extends Error {}
