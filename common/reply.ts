/** The envelope in which the platform server answers most operations. */
export interface OpReply<Result = unknown> {
  bsuc?: boolean | number | string
  msg?: string
  /** The same as `msg`, or as texts in the result, in pieces that can be translated (`hear`). */
  said?: unknown
  /** What whoever asked has to know although all was done, such as that this server stores something and never runs it. */
  notice?: string
  result?: Result
  result1?: unknown
  result2?: unknown
  result3?: unknown
  result4?: unknown
  /** Our own server marks the refusals that come for want of a session. */
  nosession?: boolean
  /**
   * Nobody has said yes or no: our own server has failed over it, or is held up. Some may be done, so for whoever asked that
   * is no answer. The user reads `msg`.
   */
  undecided?: boolean
}

/** Only an explicit 0 or false is a refusal: list bodies carry no `bsuc` at all. */
export function isRefused(body: unknown): boolean {
  if (typeof body !== 'object' || body === null) return false
  const { bsuc } = body as OpReply
  return bsuc === false || bsuc === 0 || bsuc === '0'
}
