import { asMarkup, Sentence, type Words } from '@common/sentence'
import * as kit from '@/kit/feedback'
import { backEntry } from './back-entry'
import { failureText } from './request/failure'
import { tracked } from './request/tracking'
import { getLang, isChinese } from './translation'

/** What a message tells. `note` and `hint` are both neutral: a note has the main colour, a hint is grey. */
export type Tone = 'done' | 'note' | 'hint' | 'warning' | 'failure'

const inEachTone = <Show>(make: (type: kit.MessageType) => Show): Record<Tone, Show> => ({
  done: make('success'),
  note: make('primary'),
  hint: make('info'),
  warning: make('warning'),
  failure: make('error'),
})

/** Words are translated, any other value is shown as its JSON text. */
const read = (text: unknown): string =>
  typeof text === 'string'
    ? getLang(text)
    : text instanceof Sentence
      ? getLang(asMarkup(text))
      : asMarkup(JSON.stringify(text) ?? '')

/** Heads that only say that there is something to read are for Chinese eyes, which look for them. */
const plainHead = (head: string): string => (isChinese() ? head : '')

/** Shows a short message: what went well in the corner of the page, anything else at its top. */
export const toast = {
  ...inEachTone(
    (type) =>
      (text: unknown, duration = 3000) =>
        void kit.toast(read(text), type, duration),
  ),

  /** It is brief, for people work on in what lies below it. */
  done: (text: unknown, duration = 1500) =>
    void kit.notification(plainHead('操作提示'), read(text), 'success', duration),
}

/** For a toast whose text is true no more, such as why something was not done that is done now. */
export const takeBack = (text: Words): void => kit.closeToast(read(text))

/** Shows a note with a title in the corner of the page. */
export const notice = inEachTone((type) => (title: string, message: string, duration = 4500) => {
  void kit.notification(title, asMarkup(message).replaceAll('\n', '<br>'), type, duration)
})

/*
 * Boxes count as requests, which the user answers: whoever waits for the work that asks waits for the answer, too.
 */

/** Acts that take nothing away for good: Enter agrees to them at once. */
const harmless = new Set(['确定', '提交', '撤回', '取回', '退出', '打开', '下载', '打印'])

/**
 * Asks the user whether to do it. The button names the act, as "删除"; Chinese boxes all say "确定". The question goes when
 * `over` has ended, because nobody needs the answer any more.
 */
export const confirm = (text: Words, act = '确定', over?: Promise<unknown>): Promise<boolean> =>
  tracked(kit.confirmBox({ ...question(text, act), isRisky: !harmless.has(act), ...(over && { over }) }))

/** A question that somebody else may want to see confirmed unread. */
export const confirmRisk = (text: Words, act?: string): Promise<boolean> =>
  tracked(kit.confirmBox({ ...question(text, act), isRisky: true }))

function question(text: Words, act = '确定'): kit.Question {
  const ok = getLang(isChinese() ? '确定' : act)
  return { text: getLang(text), title: plainHead('提示'), ok, cancel: getLang('取消') }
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
