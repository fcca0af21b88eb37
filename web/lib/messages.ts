import { Sentence, type Words } from '@common/sentence'
import { asMarkup } from '@/kit/escape'
import * as kit from '@/kit/feedback'
import { backEntry } from './back-entry'
import { failureText } from './request/failure'
import { tracked } from './request/tracking'
import { getLang } from './translation'

/** What a message tells. `note` and `hint` are both neutral: a note has the main colour, a hint is grey. */
export type Tone = 'done' | 'note' | 'hint' | 'warning' | 'failure'

const inEachTone = <Show>(make: (type: kit.MessageType) => Show): Record<Tone, Show> => ({
  done: make('success'),
  note: make('primary'),
  hint: make('info'),
  warning: make('warning'),
  failure: make('error'),
})

/** Shows a toast. Words are translated, any other value is shown as its JSON text. */
export const toast = inEachTone((type) => (text: unknown, duration = type === 'success' ? 1500 : 3000) => {
  const isWords = typeof text === 'string' || text instanceof Sentence
  const shown = isWords ? getLang(text) : asMarkup(JSON.stringify(text) ?? '')
  void kit.toast(shown, type, duration)
})

/** For a toast whose text is true no more. */
export const takeBack = (text: Words): void => kit.closeToast(getLang(text))

/** Shows a note in the corner of the page. */
export const notice = inEachTone((type) => (title: string, message: string, duration = 4500) => {
  void kit.notification(title, message, type, duration)
})

/*
 * Boxes count as requests, which the user answers: whoever waits for the work that asks waits for the answer, too.
 */

/** Asks the user and calls one of the two; the promise ends with the answer. */
export function confirm(text: Words, onConfirm?: () => unknown, onCancel?: () => unknown): Promise<boolean> {
  const answer = kit.confirmBox(question(text))
  let called: unknown
  const told = answer.then((isConfirmed) => {
    called = (isConfirmed ? onConfirm : onCancel)?.()
    // Nobody else hears of its failure.
    if (called instanceof Promise) void called.then()
    return isConfirmed
  })
  void tracked(answer.then(() => called))
  return told
}

/** A question that somebody else may want to see confirmed unread. */
export const confirmRisk = (text: Words): Promise<boolean> =>
  tracked(kit.confirmBox({ ...question(text), isRisky: true }))

function question(text: Words): kit.Question {
  return { text: getLang(text), title: getLang('提示'), ok: getLang('确定'), cancel: getLang('取消') }
}

/** A box that the user has to close. */
export function alertBox(text: Words): Promise<void> {
  return tracked(kit.alertBox(getLang(text), getLang('确定')))
}

/** Covers the page until the caller closes the mask. */
export function loading(text = '', place?: number): kit.Mask {
  return kit.mask(text, place)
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
    toast.warning(asMarkup(failureText(failure)))
  }
}
