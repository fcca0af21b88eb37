import type { AppUploadRequest } from '@common/bridge'
import { device } from '@shell/device'
import type { Call } from '@shell/kit/webview'
import { isOurs } from '@shell/lib/addresses'
import { getLang } from '@shell/lib/language'
import { sessionToken } from '@shell/lib/sign-in'
import { showLoading } from '@shell/lib/toast'

/** Uploads all files at once. The control that asked for them hears of each as soon as it has ended. */
export async function uploadFor(
  { url, keyobj }: AppUploadRequest,
  paths: string[],
  answer: Call,
): Promise<void> {
  if (!paths.length) return
  const stop = showLoading(getLang('上传中,请稍候..'))
  const tell = async (path: string) => answer(keyobj, 'getAppFiles', [await upload(url, path)])
  const outcomes = await Promise.allSettled(paths.map(tell))
  stop()
  for (const outcome of outcomes)
    if (outcome.status === 'rejected') console.warn('getAppFiles', outcome.reason)
}

async function upload(url: string, path: string): Promise<string> {
  try {
    return await device.files.upload(url, path, isOurs(url) ? { headers: { token: sessionToken() } } : {})
  } catch (error) {
    console.warn('上传失败', error instanceof Error ? error.message : '')
    return JSON.stringify({ bsuc: false, msg: getLang('网络连接失败') })
  }
}
