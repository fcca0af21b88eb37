import { showNotify } from 'vant'
import { device } from '@shell/device'
import { createOutbox, keepSending } from '@shell/kit/outbox'
import { getTime1 } from '@shell/lib/dates'
import { getLang } from '@shell/lib/language'
import { baseurl } from '@shell/lib/server'
import { saveCheckIn, Undecided, type CheckIn, type Sending } from './save'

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

async function send(entry: UnsentCheckIn, photos: string[]): Promise<void> {
  underWay.add(idOf(entry))
  try {
    await saveCheckIn(entry, photos, () => outbox.update(entry))
    await drop(entry)
  } finally {
    underWay.delete(idOf(entry))
  }
}

/** Sends a check-in now, or as soon as there is a connection. Rejects when the server refuses it. */
export async function record(entry: UnsentCheckIn, photos: string[]): Promise<void> {
  // Where the phone has no room for it, it can still be sent now.
  entry.photoCount = photos.length
  const isKept = await outbox.keep(entry, photos).then(
    () => true,
    () => false,
  )
  try {
    await send(entry, photos)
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

/** Tells how it went. False when nobody has decided on it yet. */
export async function sendAgain(kept: UnsentCheckIn): Promise<boolean> {
  if (underWay.has(idOf(kept))) return true
  const entry = { ...kept, refusal: '' }
  outbox.update(entry)
  let photos: string[] = []
  try {
    photos = await findPhotos(entry)
    if (photos.length < entry.photoCount) throw new Error('手机中的照片无法读取')
    await send(entry, photos)
    notify('success', '{0} 的打卡已发送', entry)
  } catch (error) {
    // Somebody else may have signed in meanwhile.
    if (error instanceof Undecided || !outbox.isOwn(entry)) return false
    // Another page of the app was faster.
    if (!outbox.has(entry)) return true
    outbox.update({ ...entry, refusal: error instanceof Error ? error.message : String(error) })
    notify('danger', '{0} 的打卡未能保存，请查看打卡记录', entry)
  } finally {
    device.files.release(photos)
  }
  return true
}

/** From the start of the app on. */
export function followCheckIns(): void {
  outbox.dropOld()
  keepSending(() => unsentCheckIns().filter(({ refusal }) => !refusal), sendAgain)
}
