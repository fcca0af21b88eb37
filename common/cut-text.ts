import { shortened } from './shortened'

/** Ends what lists carry of a long text. Two invisible signs tell it from an "…" that somebody wrote. */
export const cutMark = '…\u2063\u2060'

/** The beginning of a text that is longer than `most`. */
export const cutText = (text: string, most: number): string =>
  text.length > most ? shortened(text, most).slice(0, -1) + cutMark : text

/** Whether only the beginning of a text came, which may be shown but not stored. */
export const isCut = (value: unknown): value is string => typeof value === 'string' && value.endsWith(cutMark)
