import { asMarkup } from '@/kit/escape'
import { msg } from './messages'
import { failureText } from './request/failure'

/** Shows what went wrong as plain text, at a level of `msg`: a warning, unless the caller says otherwise. */
export function tellFailure(error: unknown, level = 4): void {
  msg(asMarkup(failureText(error)), level)
}
