import { accepted, Refusal } from '@/lib/request/operation'
import { busyOrAlert } from '../busy-or-alert'
import type { Host } from '../host'

/**
 * Has the server submit, decide or audit the shown record. A refusal reads it again: mostly the record is further than it
 * is shown, by others or by a try whose answer was lost.
 */
export function changeState<Reply>(
  host: Host,
  text: string,
  call: () => Promise<Reply>,
): Promise<Reply | undefined> {
  return busyOrAlert(text, async () => {
    try {
      return accepted(await call())
    } catch (error) {
      if (error instanceof Refusal && !error.reply.nosession) void host.loadVoucherData?.(host.data.keyid)
      throw error
    }
  })
}

/** Tells the server which content the user has seen, so that nobody decides on another. */
export const shownContent = ({ data }: Host) => ({ zolva_timstamp: data.zolva_timstamp ?? '' })
