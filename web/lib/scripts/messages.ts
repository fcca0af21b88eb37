import { confirm as ask, notice, toast, type Tone } from '../messages'
import { tracked } from '../request/tracking'

/** Stored scripts know these functions with their levels; the client's own code says `toast.warning(…)` instead. */
type Level = string | number

const toastLevels: Record<string, Tone> = {
  1: 'note',
  2: 'done',
  3: 'hint',
  4: 'warning',
  5: 'failure',
}

export function msg(text: unknown, level?: Level, duration?: number): void {
  const tone = toastLevels[String(level)] ?? 'note'
  // A success is always brief.
  toast[tone](text, (tone !== 'done' && duration) || undefined)
}

/** Has the warning look. */
export function error(text: unknown): void {
  toast.warning(text)
}

export function suc(text: unknown): void {
  toast.done(text)
}

export function info(text: unknown): void {
  toast.note(text)
}

const noticeLevels: Record<string, Tone> = {
  1: 'hint',
  2: 'done',
  3: 'warning',
  4: 'failure',
}

/** A note in the corner of the page; its levels differ from those of `msg`. */
export function notify(title: string, message: string, level?: Level): void {
  notice[noticeLevels[String(level)] ?? 'hint'](title, message)
}

/** Asks the user and calls one of the two; the promise ends with the answer. */
export function confirm(text: string, onConfirm?: () => unknown, onCancel?: () => unknown): Promise<boolean> {
  let called: unknown
  const answer = ask(text).then((isConfirmed) => {
    called = (isConfirmed ? onConfirm : onCancel)?.()
    // Nobody else hears of its failure.
    if (called instanceof Promise) void called.then()
    return isConfirmed
  })
  void tracked(answer.then(() => called))
  return answer
}
