/** Mails that are on their way out at this moment, by their keys. */
const running = new Map<string, Promise<unknown>>()

export const isSending = (key: string): boolean => running.has(key)

/** Somebody who asks again while the mail is still on its way gets the outcome of the first time. */
export function onceAtATime(key: string, send: () => Promise<void>): Promise<unknown> {
  const known = running.get(key)
  if (known) return known
  const work = send().finally(() => running.delete(key))
  running.set(key, work)
  return work
}
