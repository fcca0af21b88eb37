import type { OpReply } from '@common/reply'
import { failureText } from '../request/failure'
import { accepted, Refusal } from '../request/operation'

export type Answer<Result> =
  { result: Partial<Result>; failure?: never } | { result?: never; failure: string; isRefusal: boolean }

/** Asks the platform server. A lost connection reads like a refusal: a page has to go on after both. */
export async function ask<Result>(asked: Promise<OpReply<Result>>): Promise<Answer<Result>> {
  try {
    const reply = accepted(await asked)
    return { result: reply.result ?? {} }
  } catch (error) {
    return { failure: failureText(error), isRefusal: error instanceof Refusal }
  }
}
