/** A received mail, as the inbox and the trash list it. */
export interface ReceivedRow {
  id: string
  /** "1" = read. */
  bread: string
  cfrom: string
  ctitle: string
  ddate: string
  /** The account that received it. */
  cemail: string
  /** In the trash only: whom the mail was written to. */
  mailto?: string
}

/** A written mail, as the drafts and the sent mails list it. */
export interface WrittenRow {
  id: string
  ddate: string
  mailto: string
  title: string
}

export interface ReceivedMail {
  id: string
  cfrom: string
  /** Joined by ",", as `ccc`. */
  cto: string
  ccc: string
  ctitle: string
  ccontent: string
  ddate: string
  /** Where the mail asks answers to go, joined by ","; empty = to its sender. */
  creplyto: string
}

export interface MailAttachment {
  id: string
  cfilename: string
}

/** A mail that somebody writes, or has sent. */
export interface MailMessage {
  mailfrom: string
  /** Joined by ",", as `mailcc`: an address, or "[code]name" in internal mail. */
  mailto: string
  mailcc: string
  title: string
  content: string
  id: string
  /** "1" = to users of the platform, "0" = to outside addresses. */
  innermail: string
}

/** Of one recipient, in characters: an address has at most 254, and a name may stand beside it. */
export const longestEntry = 500

export interface StoredMail extends MailMessage {
  ddate: string
  /** The account that the mail belongs to. */
  email: string
  /** Where an answer goes, joined by ","; empty = to `mailfrom`. */
  replyto?: string
  /** Tells this version of a draft from those that are saved after it. */
  editkey?: string
}

type Flag = 'true' | 'false'

export interface MailAccount {
  /** Empty = not stored yet. */
  id: string
  opercode: string
  email: string
  defaccount: Flag
  emailpwd: string
  pop3: string
  popssl: Flag
  popport: number
  smtp: string
  smtpssl: Flag
  smtpport: number
  autodel: Flag
}

/** A colleague. */
export interface Colleague {
  code: string
  name: string
  /** Tells people of one name apart. */
  department?: string
}

/** Somebody in the address book. */
export interface Contact {
  email: string
  name: string
}

/** Stands in lists for a stored password. Sent back, it means that the password stays. */
export const keptPassword = '••••••••'

export interface MailSignature {
  ctemplate: string
  bactive: string
  copercode: string
}

/**
 * The result of a refusal: the mail under this key went out, or was written on in another window. What the page holds
 * can become a mail of its own.
 */
export const wentOn = 'wentOn'

/** The result of a refusal: the mail has other attachments than the page shows. */
export const filesChanged = 'filesChanged'

/** What `sendmail` and `savemail` take. */
export interface MailRequest {
  /** A `MailMessage` as JSON text. */
  data: string
  /** "1" = the mail's `id` names the original of a copy, else "". */
  savetype: '' | '1'
  /** Made up by the page for each mail that it writes: a copy that is sent or saved again after a lost answer stays one mail. */
  editkey: string
  /** The `editkey` that the mail had when the page opened it. */
  basekey: string
  /** What a copy is of its original: an answer and a forwarded mail stay in its thread. */
  copytype: '' | 'sent' | 'redirect' | 'remail'
  /** The names of the attachments that the page shows, by their ids, as JSON text; empty while it does not know them. */
  files: string
}
