import type { LoginInfo } from '@/lib/login-info'
import type { CharacterKinds } from './password/rule'

/** Where the sign-in forms differ. Everything else is the same code. */
export interface SignInVariant extends SignInRules {
  /** Sent with the request: which people are let in, or the ticket of a messaging platform's visitor. */
  who: { usrtype?: string } | { openid: string }
  /** Why nobody can sign in here. */
  barred?: string
  /** Who alone may sign in, because the page holds their work, and its business date with the day that had it. */
  username?: string
  work?: Partial<Pick<LoginInfo, 'loginDate' | 'year' | 'month' | 'day'>>
  /** Whether the user decides if the browser remembers the user code. */
  remembers: boolean
  /** Whether the form has a business date, which the server proposes. */
  hasDate: boolean
  /** Translates texts where that isn't done once: a page on which the user chooses the language draws them again. */
  text?(source: string): string
  /** Told what came with the business date: the translation table. */
  onTable?(table: unknown): void
  /**
   * What follows when the session stands; its keys are stored already. The form stays busy until a promise given
   * back has ended.
   */
  signedIn(outcome: SignInOutcome): unknown
}

export interface SignInOutcome {
  usercode: string
  pwd: string
  /** The password was changed on the way in. */
  changed: boolean
}

export interface SignInRules {
  /** Page settings and server may ask for a captcha from the start, and the page-wide `userCheck` is asked. */
  obeysPage: boolean
  /** Passwords that have expired or break the rule are changed on the way in, not only when the server insists. */
  checksPassword: boolean
  /** The second step shows the number read-only, counts down to the next code and tells how sending went. */
  guidesCode: boolean
  /** Whose password changes on the way in: the user code in the server's records, or the one typed. */
  changesFor: 'recorded' | 'typed'
  change: {
    kinds: CharacterKinds
    showsOld: boolean
    closable: boolean
  }
  /** Whether the dialog stays open when the password has been changed. */
  changeStays: boolean
}

/** The sign-in page, and the form over a main frame that has lost its session. */
const fullRules: SignInRules = {
  obeysPage: true,
  checksPassword: true,
  guidesCode: true,
  changesFor: 'recorded',
  change: { kinds: 'rule', showsOld: true, closable: false },
  changeStays: false,
}

/** Forms that stand in designs and in messaging platforms. */
export const simpleRules: SignInRules = {
  obeysPage: false,
  checksPassword: false,
  guidesCode: false,
  changesFor: 'typed',
  change: { kinds: 'fixed', showsOld: false, closable: true },
  changeStays: false,
}

/** The sign-in of the platform's own people; give it what follows. */
export const staffSignIn = {
  ...fullRules,
  who: { usrtype: 'inner' },
  remembers: false,
  hasDate: true,
} satisfies Omit<SignInVariant, 'signedIn'>
