/** A "no" that the caller reads in `msg`; the rest joins it in the envelope. */
export class Refused extends Error {
  constructor(
    message: string,
    readonly rest: Record<string, unknown> = {},
  ) {
    super(message)
  }
}

export function refuse(message: string, rest?: Record<string, unknown>): never {
  throw new Refused(message, rest)
}
