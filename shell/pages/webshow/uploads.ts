import { onScopeDispose, shallowReactive } from 'vue'
import type { AppFileFailure, AppFileReceiver, AppUploadRequest } from '@common/bridge'
import { say, typed } from '@common/sentence'
import { device, type Stop } from '@shell/device'
import type { Call } from '@shell/kit/webview'
import { isConnected, whenConnected } from '@shell/lib/connection'
import { getLang } from '@shell/lib/language'
import { failureOf, succeeded } from '@shell/lib/server'
import { needsSignIn, whenSignedIn } from '@shell/lib/sign-in'
import { callOff, dropKept, keepFile, newFile, sendFile, type KeptFile } from './kept-files'

/** A picture or a video that a control of the shown page waits for. */
export interface Upload {
  file: KeptFile
  path: string
  /** There while the user has to decide whether it is tried once more. */
  decide?: (isTriedAgain: boolean) => void
  /** The server has decided on it, or the user goes on without it. */
  end?: 'decided' | 'givenUp'
  endClaim?: Stop
}

/** Tries before the user is asked. A connection that is back may break off again, and most faults of servers pass. */
const patience = 3
const pause = 3000

/**
 * Files on their way for the pages of one view. Those that wait when the page ends are sent without it. `askToSignIn` has
 * the user do so over the page.
 */
export function useUploads(askToSignIn: () => void) {
  const uploads = shallowReactive<Upload[]>([])

  /** All at once. The page hears of them now, and of each again as soon as it has ended. */
  async function uploadFor({ url, keyobj }: AppUploadRequest, paths: string[], answer: Call): Promise<void> {
    const tell = (member: keyof AppFileReceiver, ...args: unknown[]) =>
      answer(keyobj, member, args).catch((error: unknown) => console.warn(member, error))
    const chosen = paths.map((path) => shallowReactive<Upload>({ path, file: newFile(url, path) }))
    uploads.push(...chosen)
    void tell(
      'takeChosen',
      chosen.map(({ file: { id, name } }) => ({ id, name })),
    )
    await Promise.all(
      chosen.map(async (upload) => {
        upload.endClaim = await keepFile(upload.file, upload.path)
        if (!uploads.includes(upload)) return leave(upload)
        const text = await send(upload)
        if (!uploads.includes(upload)) return
        upload.end ??= 'decided'
        remove(upload)
        await tell('getAppFiles', text, upload.file.id)
      }),
    )
  }

  /** Ends with the server's answer. A refusal names the file. */
  async function send(upload: Upload): Promise<string> {
    for (let tries = 1; ; tries++) {
      const { reply, text } = await sendFile(upload.file, upload.path)
      if (succeeded(reply)) {
        // Whoever was about to leave may have stayed.
        upload.end = 'decided'
        return text
      }
      if (reply.undecided && needsSignIn()) {
        askToSignIn()
        await whenSignedIn()
        if (!uploads.includes(upload)) return ''
        continue
      }
      const isAsking = reply.undecided && tries % patience === 0
      const isGivenUp = isAsking && !(await askAgain(upload))
      if (isGivenUp) upload.end = 'givenUp'
      if (!reply.undecided || upload.end) {
        const msg = getLang(say`${typed(upload.file.name)}：${getLang(failureOf(reply))}`)
        const failure: AppFileFailure = { bsuc: false, msg, ...(isGivenUp && { givenup: true }) }
        return JSON.stringify(failure)
      }
      if (!isConnected.value) await whenConnected()
      else if (!isAsking) await new Promise<void>((later) => device.clock.after(pause, later))
      if (!uploads.includes(upload)) return ''
    }
  }

  function remove(...over: Upload[]): void {
    for (const upload of over) {
      uploads.splice(uploads.indexOf(upload), 1)
      void leave(upload)
    }
    device.files.release(over.map(({ path }) => path))
  }

  const giveUp = () => uploads.forEach((upload) => (upload.end = 'givenUp'))
  /** The pages that wanted them are gone. */
  const leaveUploads = () => remove(...uploads)
  onScopeDispose(leaveUploads)

  return { uploads, uploadFor, giveUp, leaveUploads }
}

/** What nobody wants any more goes; the rest may be sent by others now. */
async function leave({ file, end, endClaim }: Upload): Promise<void> {
  if (end === 'givenUp') await callOff(file)
  else if (end) await dropKept(file)
  endClaim?.()
}

async function askAgain(upload: Upload): Promise<boolean> {
  const isTriedAgain = await new Promise<boolean>((decide) => (upload.decide = decide))
  upload.decide = undefined
  return isTriedAgain
}
