import { appCalls, appMessageKinds, type AppUploadRequest } from '@common/bridge'
import { postAppMessage } from '@/lib/bridge'
import { withBusy } from '@/lib/busy'
import { encode } from '@/lib/encoding'
import { getDate } from '@/lib/format/dates'
import { openPlatform } from '@/lib/platforms/platform'
import { send } from '@/lib/request/http'
import { store } from '@/lib/store'
import { tellFailure } from '@/lib/tell-failure'
import type { FileEntry } from './entries'
import { pageNameOf } from './register'
import type { Upload } from './upload'

type Chosen = Record<string, string>

/** Has the program around the page pick or take pictures. They reach our server by way of its own. */
export async function pickPictures(upload: Upload): Promise<void> {
  if (upload.path === 'wx') return fromWeChat(upload)
  if (upload.path === 'dd') return fromDingTalk(upload)
  upload.doAppUpload('canmera')
}

/** The phone app uploads by itself and calls `getAppFiles` for each file. */
export function askApp(upload: Upload, type: AppUploadRequest['type']): void {
  upload.appkey = upload.ownKey()
  const url = upload.address('sysrun_savefile', upload.appkey)
  const data: AppUploadRequest = { url, type, keyobj: pageNameOf(upload) }
  postAppMessage({ type: appMessageKinds.takePhoto, data, call: appCalls.none })
}

async function fromWeChat(upload: Upload): Promise<void> {
  const wechat = await openPlatform('wx')
  const names = await wechat.chooseImages(upload.settings.capture).catch(() => [])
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
  const addresses = await dingtalk.uploadImages(upload.settings.capture, today).catch(() => [])
  const chosen = async (address: string) => ({ imgurl: encodeURIComponent(address) })
  for (const entry of await savePictures(upload, addresses, chosen)) {
    await upload.afterupload?.(entry, upload.fileList, 0)
  }
}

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
