import { showToast } from 'vant'
import { getLang } from './language'
import { failureOf, type Reply } from './server'

/** A short notice. Kind "1" shows a tick, "2" a cross. The text is shown as it is: translate it with `getLang`. */
export function msg(text: string, kind?: string): void {
  const type = kind === '1' ? 'success' : kind === '2' ? 'fail' : 'text'
  showToast({
    message: text,
    type,
    duration: 2000,
    wordBreak: 'break-word',
    position: 'bottom',
    className: 'notice',
  })
}

/** Stays, and keeps the page from being touched, until the returned function is called. */
export function showLoading(text: string): () => void {
  const { close } = showToast({ message: text, type: 'loading', duration: 0, forbidClick: true })
  return close
}

/** What a failed reply, or a rejected promise, tells the user. */
export function tellFailure(failure: unknown): void {
  msg(getLang(failure instanceof Error ? failure.message : failureOf((failure ?? {}) as Reply)), '2')
}
