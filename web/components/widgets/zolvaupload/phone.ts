import type { AppFile, AppFileReceiver, AppUploadRequest } from '@common/bridge'
import { withBusy } from '@/lib/busy'
import { encode } from '@/lib/encoding'
import { getDate } from '@/lib/format/dates'
import { openPlatform } from '@/lib/platforms/platform'
import { send } from '@/lib/request/http'
import { store } from '@/lib/store'
import { tellFailure } from '@/lib/tell-failure'
import { appReceiver, askApp, type Asking } from './ask-app'
import type { FileEntry } from './entries'
import type { Upload } from './upload'

type Chosen = Record<string, string>

/** Has the program around the page pick or take pictures. They reach our server by way of its own. */
export async function pickPictures(upload: Upload): Promise<void> {
  if (upload.path === 'wx') return fromWeChat(upload)
  if (upload.path === 'dd') return fromDingTalk(upload)
  upload.doAppUpload('canmera')
}

/** The app uploads them by itself. */
export function fromApp(upload: Upload, type: AppUploadRequest['type']): void {
  const count = upload.settings.isClass ? undefined : 1
  const url = upload.address('sysrun_savefile', upload.ownKey())
  askApp({ url, type, count }, askingFor(upload), upload.form.scope)
}

function askingFor(upload: Upload): Asking {
  const { form, row, edits } = upload
  const key = upload.ownKey()
  return {
    pending: form.pending,
    row,
    isLeft: () => upload.edits !== edits,
    take: (file, stored) => upload.follow(file, stored, key, edits),
  }
}

/** By the file. When it arrives, another control may have taken the place of the one that it was taken for. */
const receivers = new Map<string, AppFileReceiver>()

/** Scripts have the app take files, such as videos, and name the control for the answers. */
export function followChosen(upload: Upload, files: AppFile[]): void {
  const receiver = appReceiver(askingFor(upload))
  for (const { id } of files) receivers.set(id, receiver)
  receiver.takeChosen(files)
}

export const receiverOf = (file: string): AppFileReceiver | undefined => receivers.get(file)

async function fromWeChat(upload: Upload): Promise<void> {
  const wechat = await openPlatform('wx')
  const names = fitting(upload, await wechat.chooseImages(upload.settings.capture).catch(() => []))
  const fw = store.get('wxfw') === '1' ? '1' : ''
  const added = await savePictures(upload, names, async (name) => ({
    mediaid: encode(await wechat.uploadImage(name)),
    fw,
  }))
  const last = added.at(-1)
  if (last && added.length === names.length) await upload.afterupload?.(last, upload.fileList, 1)
}

async function fromDingTalk(upload: Upload): Promise<void> {
  const dingtalk = await openPlatform('dd')
  const today = getDate(new Date()) ?? ''
  const addresses = fitting(
    upload,
    await dingtalk.uploadImages(upload.settings.capture, today).catch(() => []),
  )
  const chosen = async (address: string) => ({ imgurl: encodeURIComponent(address) })
  for (const entry of await savePictures(upload, addresses, chosen)) {
    await upload.afterupload?.(entry, upload.fileList, 0)
  }
}

/** A field takes the first, as from the browser's chooser: the others would be filed under its key, too. */
const fitting = ({ settings }: Upload, pictures: readonly string[]): readonly string[] =>
  settings.isClass ? pictures : pictures.slice(0, 1)

/** Has our server fetch each picture. One that fails is told to the user and keeps none of the others. */
async function savePictures(
  upload: Upload,
  pictures: readonly string[],
  requestFor: (picture: string) => Promise<Chosen>,
): Promise<FileEntry[]> {
  if (!pictures.length) return []
  const key = upload.ownKey()
  const address = upload.address('sysrun_savewxfile', key)
  const added: FileEntry[] = []
  await withBusy('上传中,请稍候..', async () => {
    for (const picture of pictures) {
      try {
        const { data } = await send(address, 'post', await requestFor(picture))
        const entry = upload.take(data, key)
        if (entry) added.push(entry)
      } catch (error) {
        tellFailure(error)
      }
    }
  })
  return added
}
