import { showNotify } from 'vant'
import { v4 as uuid } from 'uuid'
import { say, typed } from '@common/sentence'
import { device, type Stop, type UploadOptions } from '@shell/device'
import { createOutbox, keepSending } from '@shell/kit/outbox'
import { isOurs } from '@shell/lib/addresses'
import { companyTime } from '@shell/lib/company-time'
import { getDateTime } from '@shell/lib/dates'
import { encode } from '@shell/lib/encoding'
import { getLang } from '@shell/lib/language'
import { baseurl, failureOf, inSession, postasync, replyIn, succeeded, type Reply } from '@shell/lib/server'
import { sessionToken } from '@shell/lib/sign-in'
import { stored } from '@shell/lib/storage'

/** A picture or a video for a form. The phone has a copy until the server has it, or nobody wants it any more. */
export interface KeptFile {
  /** Made up for this file. The server stores one of a kind. */
  id: string
  name: string
  /** Where it is uploaded to. */
  url: string
  user: string
  server: string
  time: string
  /** Nobody wants it any more, but it may have arrived: the server has to hear of it. */
  isCalledOff?: boolean
}

const outbox = createOutbox<KeptFile>({
  place: 'unsentfiles',
  idOf: ({ id }) => id,
  userOf: ({ user }) => user,
  filesOf: ({ id }) => [`upload ${id}`],
})
export const dropKept = outbox.drop
export const hasKeptFiles = (): boolean => outbox.own().length > 0

export const newFile = (url: string, path: string): KeptFile => ({
  ...{ id: uuid(), name: device.files.nameOf(path), url },
  ...{ user: stored('usercode'), server: baseurl(), time: getDateTime(companyTime()) },
})

/** Keeps it for the page that sends it. When the page has ended the claim, it is sent from here. */
export async function keepFile(file: KeptFile, path: string): Promise<Stop | undefined> {
  const endClaim = await device.storage.claim(file.id)
  // Where the phone has no room for it, the page can still send it.
  await outbox.keep(file, [path]).catch(console.warn)
  return endClaim
}

/** Other servers get nothing but the file. */
export async function sendFile(
  { url, id }: KeptFile,
  path: string,
  more: Record<string, string> = {},
): Promise<{ reply: Reply; text: string }> {
  let text = ''
  const send = (options?: UploadOptions) =>
    replyIn(device.files.upload(url, path, options).then((body) => ({ body: (text = body) })))
  const fields = { uploadid: id, ...more }
  const reply = await (isOurs(url)
    ? inSession(() => send({ headers: { token: sessionToken() }, fields }))
    : send())
  return { reply, text }
}

/** Rids the server of it too, as soon as that can be reached. */
export async function callOff(file: KeptFile): Promise<void> {
  const calledOff = { ...file, isCalledOff: true }
  outbox.update(calledOff)
  if (!isOurs(file.url) || (await tellCalledOff(calledOff))) await outbox.drop(file)
}

/** Whether the server has answered. Others don't know the operation, and keep what they have. */
async function tellCalledOff({ id }: KeptFile): Promise<boolean> {
  return !(await postasync('sysrun_calloffupload', { uploadid: encode(id) })).undecided
}

/** Its page is gone. False when nobody has decided on it yet. */
async function sendKept(file: KeptFile): Promise<boolean> {
  const endClaim = await device.storage.claim(file.id)
  if (!endClaim) return true
  let paths: string[] = []
  try {
    paths = await outbox.findFiles(file)
    // Another page of the app may have sent it, or somebody else have signed in.
    if (!outbox.has(file) || !outbox.isOwn(file)) return true
    if (file.isCalledOff) {
      if (!(await tellCalledOff(file))) return false
      await outbox.drop(file)
      return true
    }
    const [path] = paths
    // The server refuses what no record waits for any more.
    const late = { late: '1', usercode: encode(file.user) }
    const reply: Reply = path
      ? (await sendFile(file, path, late)).reply
      : { bsuc: false, msg: '手机中的照片无法读取' }
    if (reply.undecided || !outbox.isOwn(file)) return false
    await outbox.drop(file)
    tell(file, succeeded(reply) ? '' : failureOf(reply))
    return true
  } catch (error) {
    console.warn('kept file', error)
    return false
  } finally {
    device.files.release(paths)
    endClaim()
  }
}

const shownFor = 5000
let news: { text: string; isRefusal: boolean; at: number }[] = []

/** Several may arrive one after the other, and a notice takes the place of the one before. */
function tell({ name }: KeptFile, refusal: string): void {
  const at = device.clock.now().getTime()
  const text = getLang(
    refusal ? say`${typed(name)} 未能上传：${getLang(refusal)}` : say`${typed(name)} 已上传`,
  )
  news = news.filter((earlier) => at - earlier.at < shownFor)
  news.push({ text, isRefusal: Boolean(refusal), at })
  showNotify({
    type: news.some(({ isRefusal }) => isRefusal) ? 'danger' : 'success',
    message: news.map((each) => each.text).join('\n'),
    duration: shownFor,
  })
}

export function followKeptFiles(): void {
  outbox.dropOld()
  keepSending(outbox.own, sendKept)
}
