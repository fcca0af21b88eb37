import type { Words } from '../../common/sentence'

/** A "no" that the caller reads in `msg`; the rest joins it in the envelope. */
export class Refused extends Error {
  constructor(
    /** Whoever quotes the reason in a sentence of their own takes this: `message` can't be translated any more. */
    readonly reason: Words,
    readonly rest: Record<string, unknown> = {},
  ) {
    super(String(reason))
  }
}

export function refuse(reason: Words, rest?: Record<string, unknown>): never {
  throw new Refused(reason, rest)
}
