/** With it a platform lets a page call what it offers. */
export interface Signature {
  agentId: string
  corpId: string
  timeStamp: string
  nonceStr: string
  signature: string
}

/** The company's accounts at the messaging platforms. */
export interface Corporation {
  wxcorpid: string
  ddcorpid: string
  appid: string
}

/** What a sign-on by a platform's code has come to. */
export interface PlatformSignOn extends Signature {
  /** "1" has the platform's user sign in first, which binds them. */
  tologin?: string | number
  openid?: string
  opercode?: string
  info?: string
}
