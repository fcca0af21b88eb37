import {
  appMessageKinds as kinds,
  phonePageObject,
  type AppUploadRequest,
  type AppWindowRequest,
  type PhonePage,
} from '@common/bridge'
import { device } from '@shell/device'
import { open } from '@shell/kit/pages'
import type { Call } from '@shell/kit/webview'
import { encode } from '@shell/lib/encoding'
import { decode64gb2312, encode64gb2312 } from '@shell/lib/gb2312'
import { callParent } from '@shell/lib/open-forms'
import { pageHelpers } from '@shell/lib/page-helpers'
import { getUserInfo } from '@shell/lib/server'
import { canAsk, isOver, signInAgain } from '@shell/lib/sign-in'
import { coder } from '@shell/lib/coder'
import { tellFailure, toast } from '@shell/lib/toast'
import { createAppKit } from './app-kit'
import { runCallText } from './call-text'
import { readInvoice } from './invoice'

interface Message {
  type?: unknown
  data?: unknown
  call?: unknown
}

/** The page around the view, as messages see it. */
export interface AroundView {
  formid: string
  setTitle(title: string): void
  close(): void
  /** Prints a label; call texts use it by this name. */
  doPrintData(label: unknown): Promise<void>
  uploadFor(request: AppUploadRequest, paths: string[], answer: Call): Promise<void>
  /** Takes files that are let go of with the page. */
  holdFiles(...paths: string[]): void
}

/** Does what the pages in a view ask for. */
export function messageReader(around: AroundView) {
  /** A message without data works with that of the one before. */
  let data: unknown
  const app = createAppKit(() => around.close(), around.holdFiles)
  const { doPrintData } = around
  const helpers = { ...pageHelpers, coder, encode64gb2312, decode64gb2312, doPrintData }

  const work: Record<string, (message: Message, answer: Call) => unknown> = {
    [kinds.scan]: (_, answer) => scan(answer),
    [kinds.openWindow]: () => openWindow(data as AppWindowRequest),
    [kinds.readInvoice]: () => readInvoice().catch(tellFailure),
    [kinds.playSound]: () => device.phone.system === 'android' && device.signals.playSound(),
    [kinds.vibrate]: () => device.signals.vibrate(500),
    [kinds.takePhoto]: (_, answer) => takePictures(data as AppUploadRequest, answer),
    [kinds.pickVideo]: (_, answer) => takeVideo('any', data as AppUploadRequest, answer),
    [kinds.recordVideo]: (_, answer) => takeVideo('camera', data as AppUploadRequest, answer),
    [kinds.callParent]: (message) => callParent(around.formid, message),
    [kinds.close]: () => around.close(),
    [kinds.askToken]: (_, answer) => giveToken(answer),
  }

  async function takePictures(request: AppUploadRequest, answer: Call): Promise<void> {
    const take = async () =>
      request.type === 'canmera'
        ? [await device.media.takePhoto()]
        : device.media.pickPictures({ count: request.count })
    const pictures = (await take().catch(tellFailure)) ?? []
    await around.uploadFor(
      request,
      pictures.filter((path) => path !== undefined),
      answer,
    )
  }

  async function takeVideo(from: 'camera' | 'any', request: AppUploadRequest, answer: Call): Promise<void> {
    const video = await device.media.pickVideo(from).catch(tellFailure)
    if (video) await around.uploadFor(request, [video], answer)
  }

  return async (posted: unknown, answer: Call): Promise<void> => {
    const message = read(posted)
    if (!message) return nameAfter(posted, around)
    const kind = String(message.type)
    data = message.data ?? data
    try {
      if (Object.hasOwn(work, kind)) {
        await work[kind]?.(message, answer)
      } else if (typeof message.call === 'string' && message.call) {
        const callBack = (result: unknown) => answerWith(answer, kind, result)
        await runCallText(message.call, { ...helpers, callBack }, app, data)
      }
    } catch (error) {
      // Pages expect no answer.
      console.error(kind, error)
    }
  }
}

/** Messages are JSON text. */
function read(posted: unknown): Message | undefined {
  try {
    const message: unknown = typeof posted === 'string' ? JSON.parse(posted) : undefined
    return typeof message === 'object' && message ? message : undefined
  } catch {
    return undefined
  }
}

/** A form says how it is called by a plain record. */
function nameAfter(posted: unknown, around: AroundView): void {
  const { type, title } = (posted ?? {}) as { type?: unknown; title?: unknown }
  if (type === 'showtitle' && title && typeof title === 'string') around.setTitle(title)
}

/** The page hears of it by its app-message script, when it has one. */
export const answerWith = (call: Call, type: string, data: unknown) =>
  call('activehost', 'appCallBack', [{ type, data }]).catch((error: unknown) => console.warn(type, error))

async function scan(answer: Call): Promise<void> {
  const type = kinds.scan
  try {
    const result = await device.scanner.scan()
    if (result === undefined) toast.note('扫码失败')
    else await answerWith(answer, type, { type, result })
  } catch (error) {
    tellFailure(error)
  }
}

/** For a page whose session has ended. The user's password, and the app's own session, may be new since it was opened. */
async function giveToken(answer: Call): Promise<void> {
  await signInAgain()
  const userinfo = canAsk() && !isOver() ? getUserInfo() : ''
  await answer(phonePageObject, 'takeToken' satisfies keyof PhonePage, [userinfo])
}

function openWindow({ formid, title, formpara }: AppWindowRequest): void {
  const path = `zolva/go.htm#/show?formid=${encodeURIComponent(formid)}`
  open('pages/index/webshow', {
    query: { title, formid, path, sys_para: encode(JSON.stringify(formpara)) },
  })
}
