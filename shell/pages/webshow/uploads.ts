import { onScopeDispose, shallowReactive } from 'vue'
import type { AppUploadRequest } from '@common/bridge'
import { device } from '@shell/device'
import type { Call } from '@shell/kit/webview'
import { isOurs } from '@shell/lib/addresses'
import { isConnected, whenConnected } from '@shell/lib/connection'
import { getLang } from '@shell/lib/language'
import { failureOf, replyIn, succeeded, type Reply } from '@shell/lib/server'
import { sessionToken, signInAgain } from '@shell/lib/sign-in'

/** A picture or a video that a control of the shown page waits for. */
export interface Upload {
  name: string
  path: string
  /** There while the user has to decide whether it is tried once more. */
  decide?: (isTriedAgain: boolean) => void
}

/** Tries before the user is asked. A connection that is back may break off again. */
const patience = 3

/** Files on their way for the pages of one view. They are kept until they have arrived or the user gives them up. */
export function useUploads() {
  const uploads = shallowReactive<Upload[]>([])

  /** All at once. The control hears of each as soon as it has ended. */
  async function uploadFor({ url, keyobj }: AppUploadRequest, paths: string[], answer: Call): Promise<void> {
    await Promise.all(
      paths.map(async (path) => {
        const upload = shallowReactive<Upload>({ path, name: device.files.nameOf(path) })
        uploads.push(upload)
        const text = await send(url, upload)
        if (!uploads.includes(upload)) return
        drop(upload)
        await answer(keyobj, 'getAppFiles', [text]).catch((error: unknown) =>
          console.warn('getAppFiles', error),
        )
      }),
    )
  }

  /** Ends with the server's answer. A refusal names the file. */
  async function send(url: string, upload: Upload): Promise<string> {
    for (let tries = 1; ; tries++) {
      const { reply, text } = await attempt(url, upload.path)
      if (succeeded(reply)) return text
      const isRefused = !(reply.data instanceof Error)
      const isAsking = !isRefused && (isConnected.value || tries % patience === 0)
      if (isRefused || (isAsking && !(await askAgain(upload))))
        return JSON.stringify({ bsuc: false, msg: `${upload.name}：${getLang(failureOf(reply))}` })
      await whenConnected()
      if (!uploads.includes(upload)) return ''
    }
  }

  function drop(...over: Upload[]): void {
    for (const upload of over) uploads.splice(uploads.indexOf(upload), 1)
    device.files.release(over.map(({ path }) => path))
  }

  /** The pages that wanted them are gone. */
  const dropUploads = () => drop(...uploads)
  onScopeDispose(dropUploads)

  return { uploads, uploadFor, dropUploads }
}

async function askAgain(upload: Upload): Promise<boolean> {
  const isTriedAgain = await new Promise<boolean>((decide) => (upload.decide = decide))
  upload.decide = undefined
  return isTriedAgain
}

async function attempt(url: string, path: string): Promise<{ reply: Reply; text: string }> {
  let text = ''
  const send = () => {
    const options = isOurs(url) ? { headers: { token: sessionToken() } } : {}
    return replyIn(device.files.upload(url, path, options).then((body) => ({ body: (text = body) })))
  }
  const reply = await send()
  if (!reply.nosession || !isOurs(url)) return { reply, text }
  await signInAgain()
  return { reply: await send(), text }
}
