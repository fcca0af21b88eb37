import { asMarkup } from '@/kit/escape'
import * as kit from '@/kit/feedback'
import { backEntry } from './back-entry'
import { failureText } from './request/failure'
import { getLang } from './translation'

const toastLooks: Record<string, kit.Look | 'primary'> = {
  1: 'primary',
  2: 'success',
  3: 'info',
  4: 'warning',
  5: 'error',
}

type Level = string | number

/** Shows a toast. A text is translated, any other value is shown as its JSON text. */
export function msg(text: unknown, level?: Level, duration?: number): void {
  const shown = typeof text === 'string' ? getLang(text) : asMarkup(JSON.stringify(text) ?? '')
  const look = toastLooks[String(level)] ?? 'primary'
  void kit.toast(shown, look, look === 'success' ? 1500 : duration || 3000)
}

/** Has the warning look. */
export function error(text: unknown): void {
  msg(text, '4')
}

export function suc(text: unknown): void {
  msg(text, '2')
}

export function info(text: unknown): void {
  msg(text)
}

const noteLooks: Record<string, kit.Look> = {
  1: 'info',
  2: 'success',
  3: 'warning',
  4: 'error',
}

/** A note in the corner of the page; its levels differ from those of `msg`. */
export function notify(title: string, message: string, level?: Level): void {
  void kit.notification(title, message, noteLooks[String(level)] ?? 'info')
}

/** Asks the user and calls one of the two; the promise ends with the answer. */
export async function confirm(text: string, onConfirm?: () => void, onCancel?: () => void): Promise<boolean> {
  const confirmed = await kit.confirmBox(question(text))
  if (confirmed) onConfirm?.()
  else onCancel?.()
  return confirmed
}

/** A question that somebody else may want to see confirmed unread. */
export const confirmRisk = (text: string): Promise<boolean> =>
  kit.confirmBox({ ...question(text), isRisky: true })

function question(text: string): kit.Question {
  return { text: getLang(text), title: getLang('提示'), ok: getLang('确定'), cancel: getLang('取消') }
}

/** A box that the user has to close. */
export function alertBox(text: string): Promise<void> {
  return kit.alertBox(text, getLang('确定'))
}

/** Covers the page until the caller closes the mask. */
export function loading(text = ''): kit.Mask {
  // The phone's keyboard goes away with the focus.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  return kit.mask(text)
}

export interface Popup {
  width: string
  modal: boolean
  title: string
  html: string
  Visible: boolean
}

/** Opens the HTML window of a form host; the markup comes from designers' scripts and is shown as it is. */
export function pop(host: { pop: Popup }, options: Partial<Popup> | undefined, html: string): void {
  const { width, modal, title } = options ?? {}
  if (width) host.pop.width = width
  if (modal) host.pop.modal = modal
  if (title) host.pop.title = title
  host.pop.html = html
  host.pop.Visible = true
}

/** Shows pictures over the whole page, beginning with the one at the index. */
export async function preViewImg(index: number, addresses: string[]): Promise<void> {
  try {
    const close = await kit.imageViewer(index, addresses, () => entry.remove())
    const entry = backEntry(close)
  } catch (failure) {
    error(asMarkup(failureText(failure)))
  }
}
