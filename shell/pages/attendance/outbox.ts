import { showNotify } from 'vant'
import { device } from '@shell/device'
import { createOutbox, keepSending } from '@shell/kit/outbox'
import { getTime1 } from '@shell/lib/dates'
import { getLang } from '@shell/lib/language'
import { baseurl, Undecided } from '@shell/lib/server'
import { saveCheckIn, type CheckIn, type Sending } from './save'

/** A check-in that the phone keeps, with copies of its photos, until the server has it. */
export interface UnsentCheckIn extends Sending {
  server: string
  photoCount: number
  /** Why the server did not take it; empty while it waits. */
  refusal: string
}

const idOf = ({ checkIn }: Sending) => checkIn.fileguid
const outbox = createOutbox<UnsentCheckIn>({
  place: 'unsentcheckins',
  idOf,
  userOf: ({ checkIn }) => checkIn.copercode,
  filesOf: (entry) =>
    Array.from({ length: entry.photoCount }, (_, index) => `check-in ${idOf(entry)} ${index}`),
})
export const { own: unsentCheckIns, drop, findFiles: findPhotos } = outbox
export const hasUnsent = (): boolean => unsentCheckIns().length > 0

/** As the company's clock had it, "hh:mm". */
export const timeOfCheckIn = ({ time }: Sending): string => getTime1(time)

export const newCheckIn = (checkIn: CheckIn): UnsentCheckIn => ({
  ...{ checkIn, server: baseurl(), time: '', photoCount: 0, arrived: 0, refusal: '' },
})

const underWay = new Set<string>()

/** Sends it with the phone's copies of its photos, or with those of the page where there are none. */
async function send(entry: UnsentCheckIn, photos?: string[]): Promise<void> {
  underWay.add(idOf(entry))
  const copies = photos ? [] : await findPhotos(entry).catch(() => [])
  const sent = photos ?? copies
  try {
    if (sent.length < entry.photoCount) throw new Error('手机中的照片无法读取')
    await saveCheckIn(entry, sent, () => outbox.update(entry))
    await drop(entry)
  } finally {
    device.files.release(copies)
    underWay.delete(idOf(entry))
  }
}

/** Milliseconds that whoever checks in waits for the server: the phone has it already. */
const patience = 5000

/** Sends a check-in now, or as soon as there is a connection. Rejects when the server refuses it at once. */
export async function record(entry: UnsentCheckIn, photos: string[]): Promise<void> {
  // Where the phone has no room for it, it can still be sent now.
  entry.photoCount = photos.length
  const isKept = await outbox.keep(entry, photos).then(
    () => true,
    () => false,
  )
  const sending = send(entry, isKept ? undefined : photos)
  const isOver = sending.then(
    () => true,
    () => true,
  )
  const isLate = new Promise<boolean>((late) => device.clock.after(patience, () => late(false)))
  if (isKept && !(await Promise.race([isOver, isLate]))) return void tellOutcome(entry, sending)
  try {
    await sending
  } catch (error) {
    if (isKept && error instanceof Undecided) return
    await drop(entry)
    throw error
  }
}

/** Not in the place of the notices by which the page on top answers its user. */
function notify(type: 'success' | 'danger', text: string, entry: UnsentCheckIn): void {
  showNotify({ type, message: getLang(text).replace('{0}', timeOfCheckIn(entry)) })
}

/** False when nobody has decided on it yet. */
export async function sendAgain(kept: UnsentCheckIn): Promise<boolean> {
  if (underWay.has(idOf(kept))) return true
  const entry = { ...kept, refusal: '' }
  outbox.update(entry)
  return tellOutcome(entry, send(entry))
}

/** For whoever has gone on meanwhile. False when nobody has decided on it yet. */
async function tellOutcome(entry: UnsentCheckIn, sending: Promise<void>): Promise<boolean> {
  try {
    await sending
    notify('success', '{0} 的打卡已发送', entry)
  } catch (error) {
    // Somebody else may have signed in meanwhile.
    if (error instanceof Undecided || !outbox.isOwn(entry)) return false
    // Another page of the app was faster.
    if (!outbox.has(entry)) return true
    outbox.update({ ...entry, refusal: error instanceof Error ? error.message : String(error) })
    notify('danger', '{0} 的打卡未能保存，请查看打卡记录', entry)
  }
  return true
}

/** From the start of the app on. */
export function followCheckIns(): void {
  outbox.dropOld()
  keepSending(() => unsentCheckIns().filter(({ refusal }) => !refusal), sendAgain)
}
