import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { getPhrase } from '@/lib/translation'

export function tellCallbackError(what: string, error: unknown): void {
  console.error(what, error)
  toast.hint(asMarkup(getPhrase(what, failureText(error))))
}

/** Runs a caller's function. What it throws, at once or later, is told and stops nothing. */
export function runCallback(what: string, run: () => unknown): void {
  try {
    const answer = run()
    if (answer instanceof Promise) answer.catch((error: unknown) => tellCallbackError(what, error))
  } catch (error) {
    tellCallbackError(what, error)
  }
}
