import { withBusy } from '@/lib/busy'
import { alertBox } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted } from '@/lib/request/operation'

const unread = new Set<string>()

/** Requests that were out together fail together. */
async function alertOnce(text: string): Promise<void> {
  if (unread.has(text)) return
  unread.add(text)
  await alertBox(text)
  unread.delete(text)
}

/** Gives the reply; a refusal or a lost answer stands in a box that the user has to close. */
export async function orAlert<Reply>(answer: Promise<Reply>): Promise<Reply | undefined> {
  try {
    return accepted(await answer)
  } catch (error) {
    void alertOnce(failureText(error))
    return undefined
  }
}

/** The same under a mask. */
export function busyOrAlert<Reply>(text: string, call: () => Promise<Reply>): Promise<Reply | undefined> {
  return withBusy(text, () => orAlert(call()))
}
