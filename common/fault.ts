import type { Words } from './sentence'

/** Why something can't be done, as people read it. */
export class Fault extends Error {
  constructor(
    /** Whoever quotes the reason in a sentence of their own takes this: `message` can't be translated any more. */
    readonly reason: Words,
  ) {
    super(String(reason))
  }
}

/** Why something can't be done; nothing when it was. */
export function faultIn(work: () => unknown): Words | undefined {
  try {
    work()
    return undefined
  } catch (error) {
    if (error instanceof Fault) return error.reason
    throw error
  }
}

/** What the work gives; nothing where it can't be done. */
export function unlessFault<Result>(work: () => Result): Result | undefined {
  let result: Result | undefined
  faultIn(() => (result = work()))
  return result
}
