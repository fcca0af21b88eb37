import { frameAround } from '@/lib/frame-host'
import { Unknown } from '@/lib/request/earlier-answer'
import { Refusal } from '@/lib/request/operation'
import { carryOut, type Act } from '../acts'
import { busyOrAlert } from '../busy-or-alert'
import type { Host } from '../host'

/** The server has looked at what is there now: mostly that is further than the page shows. */
export const isRefusal = (error: unknown): boolean => error instanceof Refusal && !error.reply.nosession

/**
 * Has the server submit, decide on, audit or delete the shown record. A refusal reads it again, and so does an answer
 * that nobody can ask for any more.
 */
export async function changeState(host: Host, text: string, act: Act): Promise<void> {
  const { keyid } = host.data
  const failed = (error: unknown) =>
    (isRefusal(error) || (error instanceof Unknown && !error.request)) && host.readAgain?.()
  const finish = await busyOrAlert(text, () => carryOut(host, keyid, { ...act, failed, seen: host.record }))
  if (!finish) return
  // The lists of tasks around the form hear it now, and not when their time comes.
  frameAround()?.hearNews()
  await finish()
}

/** Tells the server which content the user has seen, so that nobody decides on another. */
export const shownContent = ({ data, outdated }: Host) => ({
  // Who has just saved knows the content, though the page could not load it again.
  zolva_timstamp: outdated ? '' : (data.zolva_timstamp ?? ''),
})
