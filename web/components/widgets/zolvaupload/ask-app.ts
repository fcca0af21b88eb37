import { onScopeDispose, type EffectScope } from 'vue'
import {
  appCalls,
  appMessageKinds,
  type AppFile,
  type AppFileFailure,
  type AppFileReceiver,
  type AppUploadRequest,
} from '@common/bridge'
import { recordIn } from '@common/record-text'
import { postAppMessage } from '@/lib/bridge'
import type { StoredFile } from '@/lib/files'
import { storedFile } from '@/lib/files/reply'
import { uuid } from '@/lib/format/keys'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host'
import type { Pending } from '@/components/host/pending'

/** What wants pictures, and goes on wanting them when its control has left the page. */
export interface Asking {
  pending: Pending
  row?: Row | undefined
  /** Another record has taken the place of the one that they are for. */
  isLeft(): boolean
  /**
   * Follows one picture from when it was chosen. `stored` rejects when the server refuses it, and gives nothing when nobody
   * wants it any more: its user has given it up in the app, or something else has taken its place and called `drop`.
   */
  take(file: AppFile, stored: Promise<StoredFile | undefined>, drop: () => void): Promise<void>
}

function storedByApp(text: string): StoredFile | undefined {
  const reply = recordIn<Partial<AppFileFailure>>(text)
  return reply?.givenup ? undefined : storedFile(reply)
}

/** Hears of what the phone app uploads by itself. */
export function appReceiver({ pending, row, isLeft, take }: Asking): AppFileReceiver {
  const answers = new Map<string, (text?: string) => void>()

  function follow(file: AppFile): void {
    const answer = new Promise<string | undefined>((resolve) => answers.set(file.id, resolve))
    const stored = answer.then((text) => (text === undefined ? text : storedByApp(text)))
    const drop = () => answers.get(file.id)?.()
    const whileAwaited = () =>
      take(
        file,
        pending.uploading(file.name, () => stored, row),
        drop,
      )
    // What comes for a record that was left holds up no other one.
    void (isLeft() ? take(file, stored, drop) : pending.during(whileAwaited, row))
  }

  return {
    takeChosen: (files) => files.forEach(follow),
    getAppFiles(text, id = uuid()) {
      if (!answers.has(id)) follow({ id, name: getLang('照片') })
      answers.get(id)?.(text)
    },
  }
}

/** Has the phone app take or pick pictures. Its answers come to this request alone, as long as the form is there. */
export function askApp(
  request: Omit<AppUploadRequest, 'keyobj'>,
  asking: Asking,
  scope: EffectScope | undefined,
): AppFileReceiver {
  const receiver = appReceiver(asking)
  const keyobj = `upload_${uuid()}`
  Reflect.set(window, keyobj, receiver)
  scope?.run(() => onScopeDispose(() => void Reflect.deleteProperty(window, keyobj)))
  postAppMessage({ type: appMessageKinds.takePhoto, data: { ...request, keyobj }, call: appCalls.none })
  return receiver
}
