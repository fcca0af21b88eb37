import { phoneViewName, type PageCall } from '@common/bridge'
import { settings } from './settings'

/** The phone app's browser build, which shows this page or one around it in a frame. */
interface PhoneAround {
  post(data: unknown): void
}

export function phoneAround(): PhoneAround | undefined {
  const view = viewAround()
  if (!view) return undefined
  return { post: (data) => origins(view).forEach((origin) => view.parent.postMessage(data, origin)) }
}

/** Whether a phone app that may hear of this page shows it, or one around it. */
export function isInApp(): boolean {
  const view = viewAround()
  return Boolean(window.zolvaApp) || (view !== undefined && origins(view).length > 0)
}

/**
 * The app's browser build asks its page at each Back and has the history for pages of its own. Installed ones may go back
 * in the page's history.
 */
export const isAskedAtBack = (): boolean => !window.zolvaApp && isInApp()

/** Whether the phone app shows this very page. */
export const isPhoneView = (): boolean =>
  window.zolvaApp ? window.parent === window : viewAround() === window

function viewAround(page: Window = window): Window | undefined {
  try {
    if (page.parent === page) return undefined
    return page.name === phoneViewName ? page : viewAround(page.parent)
  } catch {
    // A page of another origin stands in between.
    return undefined
  }
}

/** Where the app around the view may come from. Whoever else frames this page hears nothing, and is no app. */
function origins(view: Window): string[] {
  try {
    return [view.parent.origin]
  } catch {
    // Some browsers don't say who frames a page.
    const [around] = view.location.ancestorOrigins ?? []
    const known = settings().phoneAppOrigins ?? []
    return around === undefined ? known : known.filter((origin) => origin === around)
  }
}

/** A phone app of the page's own origin calls its objects directly; one of another origin asks for it here. */
export function answerPhone(): void {
  addEventListener('message', ({ source, origin, data, ports: [port] }: MessageEvent<Partial<PageCall>>) => {
    if (source !== window.parent || !settings().phoneAppOrigins?.includes(origin)) return
    const { object = '', member = '', args = [] } = data
    const owner: unknown = Reflect.get(window, object)
    const operation: unknown = owner && Reflect.get(Object(owner), member)
    const result: unknown = typeof operation === 'function' && Reflect.apply(operation, owner, args)
    port?.postMessage(result === 'saving' ? result : result === true)
  })
}
