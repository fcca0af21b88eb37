import { showNotify } from 'vant'
import { shallowRef, watch } from 'vue'
import { device } from '@shell/device'
import { companyTime } from '@shell/lib/company-time'
import { isConnected } from '@shell/lib/connection'
import { getTime1 } from '@shell/lib/dates'
import { getLang } from '@shell/lib/language'
import { baseurl } from '@shell/lib/server'
import { canAsk } from '@shell/lib/sign-in'
import { stored } from '@shell/lib/storage'
import { saveCheckIn, Undecided, type CheckIn, type Sending } from './save'

/** A check-in that the phone keeps, with copies of its photos, until the server has it. */
export interface UnsentCheckIn extends Sending {
  server: string
  photoCount: number
  /** Why the server did not take it; empty while it waits. */
  refusal: string
}

const place = 'unsentcheckins'
const unsent = shallowRef(read())
// Another page of the app may have sent some.
device.storage.onChange(() => (unsent.value = read()))

function read(): UnsentCheckIn[] {
  try {
    return JSON.parse(device.storage.secure.get(place) || '[]') as UnsentCheckIn[]
  } catch {
    return []
  }
}

function write(entries: UnsentCheckIn[]): void {
  device.storage.secure.set(place, JSON.stringify(entries))
  unsent.value = entries
}

const idOf = ({ checkIn }: Sending) => checkIn.fileguid
const isOwn = ({ server, checkIn }: UnsentCheckIn) =>
  server === baseurl() && checkIn.copercode === stored('usercode')
const photosOf = (entry: UnsentCheckIn) =>
  Array.from({ length: entry.photoCount }, (_, index) => `check-in ${idOf(entry)} ${index}`)

/** Those of the signed-in user, the oldest first. Follows every change. */
export const unsentCheckIns = (): UnsentCheckIn[] => unsent.value.filter(isOwn)
export const hasUnsent = (): boolean => unsentCheckIns().length > 0

/** As the company's clock had it, "hh:mm". */
export const timeOfCheckIn = ({ time }: Sending): string => getTime1(time)

export const newCheckIn = (checkIn: CheckIn): UnsentCheckIn => ({
  ...{ checkIn, server: baseurl(), time: '', photoCount: 0, arrived: 0, refusal: '' },
})

async function keep(entry: UnsentCheckIn, photos: string[]): Promise<void> {
  entry.photoCount = photos.length
  await Promise.all(photosOf(entry).map((name, index) => device.files.keep(name, photos[index] ?? '')))
  write([...read().filter((other) => idOf(other) !== idOf(entry)), entry])
}

/** Notes what has changed, unless another page of the app has sent it meanwhile. */
const update = (entry: UnsentCheckIn): void =>
  write(read().map((other) => (idOf(other) === idOf(entry) ? entry : other)))

export async function drop(entry: UnsentCheckIn): Promise<void> {
  write(read().filter((other) => idOf(other) !== idOf(entry)))
  await Promise.all(photosOf(entry).map((name) => device.files.drop(name))).catch(console.warn)
}

/** New paths of the photos. Whoever asks releases them. */
export async function findPhotos(entry: UnsentCheckIn): Promise<string[]> {
  const paths = await Promise.all(photosOf(entry).map((name) => device.files.findKept(name)))
  return paths.filter((path) => path !== undefined)
}

const underWay = new Set<string>()

async function send(entry: UnsentCheckIn, photos: string[]): Promise<void> {
  underWay.add(idOf(entry))
  try {
    await saveCheckIn(entry, photos, () => update(entry))
    await drop(entry)
  } finally {
    underWay.delete(idOf(entry))
  }
}

/** Sends a check-in now, or as soon as there is a connection. Rejects when the server refuses it. */
export async function record(entry: UnsentCheckIn, photos: string[]): Promise<void> {
  // Where the phone has no room for it, it can still be sent now.
  const isKept = await keep(entry, photos).then(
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
  update(entry)
  let photos: string[] = []
  try {
    photos = await findPhotos(entry)
    if (photos.length < entry.photoCount) throw new Error('手机中的照片无法读取')
    await send(entry, photos)
    notify('success', '{0} 的打卡已发送', entry)
  } catch (error) {
    // Somebody else may have signed in meanwhile.
    if (error instanceof Undecided || !isOwn(entry)) return false
    // Another page of the app was faster.
    if (!read().some((other) => idOf(other) === idOf(entry))) return true
    update({ ...entry, refusal: error instanceof Error ? error.message : String(error) })
    notify('danger', '{0} 的打卡未能保存，请查看打卡记录', entry)
  } finally {
    device.files.release(photos)
  }
  return true
}

const pause = 10_000
let isSending = false
let failures = 0
let nextTry = 0

async function sendWaiting(): Promise<void> {
  const now = device.clock.now().getTime()
  if (isSending || now < nextTry || !isConnected.value || !canAsk()) return
  isSending = true
  try {
    for (const entry of unsentCheckIns()) {
      if (entry.refusal || !isConnected.value) continue
      // A server that can be reached and decides nothing would get the same photos over and over.
      failures = (await sendAgain(entry)) ? 0 : failures + 1
      nextTry = now + failures * pause
    }
  } finally {
    isSending = false
  }
}

/** The server takes none that is older than a week, and its user may never come back to this phone. */
const longestKept = 30 * 24 * 3_600_000

/** From the start of the app on, sends what waits whenever the server can be reached and its user is signed in. */
export function followOutbox(): void {
  const oldest = companyTime().getTime() - longestKept
  for (const entry of read()) if (new Date(entry.time).getTime() < oldest) void drop(entry)
  watch(isConnected, () => void sendWaiting())
  device.clock.every(pause, () => void sendWaiting())
  void sendWaiting()
}
