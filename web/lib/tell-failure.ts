import { asMarkup } from '@/kit/escape'
import { toast, type Tone } from './messages'
import { failureText } from './request/failure'

/** Shows what went wrong as plain text: as a warning, unless the caller says otherwise. */
export function tellFailure(error: unknown, tone: Tone = 'warning'): void {
  toast[tone](asMarkup(failureText(error)))
}
