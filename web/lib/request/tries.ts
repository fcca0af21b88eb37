import { uuid } from '../format/keys'

/**
 * Names something new and counts the tries to make it, so that the server knows it when an answer was lost: each request
 * takes `…tries()` along. Whoever makes the next thing begins anew.
 */
export function newTries(): () => { newid: string; attempt: number } {
  const newid = uuid()
  let attempt = 0
  return () => ({ newid, attempt: ++attempt })
}
