import {
  appCalls,
  appMessageKinds,
  serialize,
  type AppMessage,
  type AppParentCall,
  type AppReferSetRequest,
  type AppWindowRequest,
} from '@common/bridge'
import { safeUrl } from '@common/safe-url'
import { encode } from './encoding'
import { mobiletype } from './environment'
import { isInApp, phoneAround } from './phone-around'
import { openPlatform } from './platforms/platform'

interface AppPost {
  data: unknown
}

declare global {
  interface Window {
    /** What a packaged phone app puts into the pages that it shows. Its browser build stands around them instead. */
    zolvaApp?: { postMessage(post: AppPost): void }
    /** What pages would have told the phone app, while they run without one. */
    zolvaAppPosts?: AppPost[]
  }
}

/** The way to the phone app around the page. Nothing comes back on it. */
export const bridge = {
  post(data: unknown): void {
    const phone = phoneAround()
    if (window.zolvaApp) window.zolvaApp.postMessage({ data })
    else if (phone) phone.post(data)
    else (window.zolvaAppPosts ??= []).push({ data })
  },
}

export function postAppMessage(message: AppMessage): void {
  bridge.post(serialize(message))
}

/** Opens a form in a new page of the phone app. */
export function openAppWin(formid: string, title: string, formpara: Record<string, unknown>): void {
  postStandard('openWindow', { formid, title, formpara } satisfies AppWindowRequest)
}

/** Calls a method of the other form pages that are open in the phone app. */
export function callAppParent(call: AppParentCall): void {
  postStandard('callParent', call)
}

export function callAppReferSet(reference: AppReferSetRequest): void {
  postStandard('setReference', reference)
}

export function closeAppWin(): void {
  postStandard('close', {})
}

/** Tasks were decided on in a page that stays open: the phone app has a list of them too. */
export function reloadAppTasks(): void {
  if (mobiletype() === 'app') {
    postAppMessage({ type: appMessageKinds.approved, call: appCalls.reloadTasks })
  }
}

/** The phone app signs on with this password from now on. */
export function tellPasswordChanged(password: string): void {
  if (!isInApp()) return
  postAppMessage({
    type: appMessageKinds.passwordChanged,
    data: encode(password),
    call: appCalls.passwordChanged,
  })
}

function postStandard(kind: keyof typeof appMessageKinds, data: unknown): void {
  postAppMessage({ type: appMessageKinds[kind], data, call: appCalls.none })
}

/** Opens a document for reading in WeChat or the phone app; elsewhere callers open its address themselves. */
export async function showFile(address: string, name: string): Promise<void> {
  const url = safeUrl(address)
  if (!url) return
  const environment = mobiletype()
  if (environment === 'wx') {
    const [wechat, size] = await Promise.all([openPlatform('wx'), getFileSize(url)])
    wechat.previewFile({ url, name, size })
  } else if (environment === 'app') {
    postAppMessage({ type: appMessageKinds.openDocument, data: url, call: appCalls.openDocument })
  }
}

/** The length that the server names for a file, when it names one. */
export async function getFileSize(address: string): Promise<string | undefined> {
  const response = await fetch(address, { method: 'HEAD' }).catch(() => undefined)
  // Scripts show the text as it comes.
  if (response?.status !== 200) return Promise.reject('获取文件大小失败')
  return response.headers.get('Content-Length') ?? undefined
}
