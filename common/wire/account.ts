import type { OpReply } from '../reply'

/** One that a browser has stored. */
export interface StoredSession {
  /** The user's. */
  code: string
  flag: string
  date?: string
}

/** What the server says of a living session. */
export interface UserState {
  /** The company in which its user works now. */
  corpcode?: string
  /** Another one when something may be new about its user. */
  userstamp?: string
}

export interface StateReply extends OpReply<UserState> {
  /** "1" when the server signed the user out; else the session can be revived. */
  type?: string | number
  /** "0" where that takes a password. */
  canrelogin?: string
}

/** Who is signed in, and which day it is for them. Without a session the day alone. */
export type UserReply = OpReply<Record<string, string | null>>

/** One that the user may work for. */
export interface Company {
  ccorpcode: string
  ccorpname: string
  /** "1" for the current one. */
  bck: string | number
}

export interface SignInRequest {
  code: string
  /** Encoded. */
  pwd: string
  /** Business date, "yyyy/MM/dd". */
  ddate?: string
  /** "inner", "outer" or "all". */
  usrtype?: string
  [more: string]: unknown
}

export interface SignInReply extends OpReply<string | number> {
  code?: string | number
  /** 1 has the user change the password first. */
  loginpwd?: string | number
  /** 1 has the user confirm the sign-in by phone. */
  loginmobile?: string | number
  phone?: string
  /** Until the password expires. */
  pwddays?: string | number
  info?: string
  soketurl?: string
  data?: { userCode?: string }
}
