import { ElMessage } from 'element-plus/es/components/message/index'
import 'element-plus/theme-chalk/base.css'
import 'element-plus/theme-chalk/el-message.css'
import { asMarkup } from './escape'
import './feedback.css'
import { asked } from './mask'

export { mask, type Mask } from './mask'

export type MessageType = 'primary' | 'success' | 'info' | 'warning' | 'error'

/** The class of a message that may have more lines than are shown at once. */
const lookOf = (text: string) => (text.length > 400 || text.split(/<br|\n/).length > 8 ? 'long-message' : '')

/** Clicks go through most messages, so nobody can hold them. Without a duration they stay. */
const timeToRead = (text: string, duration: number) =>
  duration && Math.max(duration, Math.min(text.length * 80, 8000))

const closers = new Map<string, () => void>()

/** A short message at the top of the page. Line breaks and plain formatting in it are drawn. */
export async function toast(markup: string, type: MessageType, duration: number): Promise<void> {
  const message = isPlain(markup) ? markup : await cleaned(markup)
  const { close } = ElMessage({
    ...asDrawn(message),
    type,
    duration: timeToRead(markup, duration),
    // One lost connection fails many requests: what stands there already is not said again.
    grouping: true,
    customClass: lookOf(markup),
    onClose: () => void closers.delete(markup),
  })
  closers.set(markup, close)
}

/** Takes a message away whose time is not over. */
export const closeToast = (markup: string): void => closers.get(markup)?.()

const isPlain = (markup: string) => !/<(?!br\s*\/?>)/i.test(markup)

// eslint-disable-next-line no-restricted-syntax -- cleaned by those who call it
const asDrawn = (message: string) => ({ message, dangerouslyUseHTMLString: true })

/** Few texts hold other markup, so its cleaner loads on first use; without a connection they are shown as text. */
async function cleaned(markup: string): Promise<string> {
  const cleaner = await import('./markup').catch(() => undefined)
  return cleaner ? cleaner.safeMarkup(markup) : withBreaks(markup.replace(/<br\s*\/?>/gi, '\n'))
}

function withBreaks(text: string): string {
  return asMarkup(text).replaceAll('\n', '<br>')
}

// Boxes and notes load on first use. When they can't be had, the browser's own boxes and toasts take over.
const loadBoxes = () => import('./boxes').catch(() => undefined)

export interface Question {
  text: string
  title: string
  ok: string
  cancel: string
  /** No button has the keyboard at first, so a key that is held down answers nothing. */
  isRisky?: boolean
  /** The question is taken back when this has ended. */
  over?: Promise<unknown>
}

let leave = () => {}
/** Ends when the page on show gives way to another one. */
let left: Promise<void>

/** For whoever shows another page: what was asked or laid over the one before goes with it. */
export function endPage(): void {
  leave()
  left = new Promise((resolve) => (leave = resolve))
}
endPage()

/** Asks the user; true when confirmed. */
export function confirmBox(question: Question): Promise<boolean> {
  const over = Promise.race([left, question.over ?? left])
  return asked(async () => {
    const boxes = await loadBoxes()
    return boxes ? boxes.ask(question, over) : window.confirm(question.text)
  })
}

let lastAlert: Promise<unknown> = Promise.resolve()

/** A modal box with a text and one button; it ends when the user has closed it. Boxes come one after another. */
export function alertBox(text: string, ok: string): Promise<void> {
  const show = async () => {
    const boxes = await loadBoxes()
    if (boxes) await boxes.tell(text, ok)
    else window.alert(text)
  }
  const next = () => asked(show)
  const shown = lastAlert.then(next, next)
  lastAlert = shown
  return shown
}

/** A note in the corner of the page, with or without a title. */
export async function notification(
  title: string,
  markup: string,
  type: MessageType,
  duration: number,
): Promise<void> {
  const boxes = await loadBoxes()
  if (!boxes) return toast(title ? `${asMarkup(title)}<br>${markup}` : markup, type, duration)
  const look = { type, duration: timeToRead(markup, duration), customClass: lookOf(markup) }
  boxes.note({ title, ...asDrawn(isPlain(markup) ? markup : await cleaned(markup)), ...look })
}

/** Shows pictures over the whole page, beginning with one of them, and gives what closes them. */
export async function imageViewer(
  start: number,
  addresses: readonly string[],
  onClose: () => void,
): Promise<() => void> {
  const { showImages } = await import('./image-viewer')
  const close = showImages(start, addresses, onClose)
  void left.then(close)
  return close
}
