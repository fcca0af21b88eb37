import { Fault } from '../../common/fault'
import type { Words } from '../../common/sentence'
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
  /** Why nobody was accepted. */
  reason?: Words
}

/** A mail as it lies in a mailbox. */
export interface WaitingMail {
  uid: number
  received: Date
  size: number
  /** The same wherever the mail lies. */
  identity: string
  isRead: boolean
}

export interface FetchedMail extends WaitingMail {
  /** The file with its source. Missing when the mail is too large; then its head is known. */
  path?: string
  head?: { sender: string; title: string }
}

export interface Fetched {
  mails: FetchedMail[]
  /** What the server said about single mails that it didn't hand over. */
  withheld?: Words[]
  /** Why the rest is missing. */
  fault?: Words
}

/** An open mailbox, which stays as it is. Whoever asks for mails asks for a bounded number at once. */
export interface Mailbox {
  /** A new value means that the mails have new numbers. */
  validity: string
  uids: number[]
  /** Those of them that somebody has read, here or in another program. */
  read: number[]
  /** In no particular order. */
  look(uids: readonly number[]): Promise<WaitingMail[]>
  /** Puts the mails into the folder. */
  fetch(mails: readonly WaitingMail[], folder: string): Promise<Fetched>
}

/** What this server asks of mail servers. What fails is refused with a reason. */
export interface MailServer {
  /** Fails when the mail could not be handed over at all. */
  send(account: AccountRow, mail: ComposedMail, context: CallContext): Promise<Delivery>
  /** The mailbox is open until the signal comes, whose reason is that of everything still under way. */
  open(account: AccountRow, context: CallContext, closing: AbortSignal): Promise<Mailbox>
  testSending(account: AccountRow, context: CallContext): Promise<void>
}

/** The largest mail that is fetched or sent. */
export const largestMail = 60 * 1024 * 1024

/** More than people have: each is noted, also those that stay there. */
export const largestMailbox = 300_000

/** Nobody can say whether the mail went out. */
export class Unsure extends Fault {}
