import { uuid } from '../format/keys'

/**
 * Names something new and counts the tries to make it, so that the server knows it when an answer was lost: each request
 * takes `…tries()` along. The name ends with the dialog or editor, or when the thing is known to be made: what somebody
 * enters next is another one, and must not take its place.
 */
export function newTries(): () => { newid: string; attempt: number } {
  const newid = uuid()
  let attempt = 0
  return () => ({ newid, attempt: ++attempt })
}
