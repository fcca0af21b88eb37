import { showToast } from 'vant'
import { getLang } from './language'
import { failureOf, type Reply } from './server'

const noticeWith = (type: 'success' | 'text' | 'fail') => (message: string) => {
  showToast({
    message: getLang(message),
    type,
    duration: 2000,
    wordBreak: 'break-word',
    position: 'bottom',
    className: 'notice',
  })
}

/** Short notices: a tick, no icon, or a cross. */
export const toast = { done: noticeWith('success'), note: noticeWith('text'), failure: noticeWith('fail') }

/** Stays, and keeps the page from being touched, until the returned function is called. */
export function showLoading(text: string): () => void {
  const { close } = showToast({ message: text, type: 'loading', duration: 0, forbidClick: true })
  return close
}

/** What a failed reply, or a rejected promise, tells the user. */
export function tellFailure(failure: unknown): void {
  toast.failure(failure instanceof Error ? failure.message : failureOf((failure ?? {}) as Reply))
}
