import type { StampedReply } from '@common/wire/stamp'
import { loading } from '@/lib/messages'
import { accepted } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { sendSeen, type SentStamp } from '../core/stamped-saves'

/** Deletes a definition as the list shows it, under a mask. False when it stays; the user has read why. */
export async function removed(
  { stamp }: { stamp?: string },
  text: string,
  send: (stamp: SentStamp) => Promise<StampedReply>,
): Promise<boolean> {
  try {
    const reply = await sendSeen(stamp, async (known) => {
      const mask = loading(text)
      return send(known).finally(mask.close)
    })
    if (reply) accepted(reply)
    return Boolean(reply)
  } catch (error) {
    tellFailure(error, 'hint')
    return false
  }
}
