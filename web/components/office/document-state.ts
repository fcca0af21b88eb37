/** What an editor holds of a document. */
export type DocumentState = keyof typeof next

/** What happens to it. What has no place in a state came too late, and changes nothing. */
export type DocumentEvent =
  | 'asked'
  | 'isThere'
  | 'isMissing'
  | 'begun'
  | 'fetched'
  | 'opened'
  | 'lost'
  | 'typed'
  | 'sent'
  | 'stored'
  | 'refused'

type Ways = Partial<Record<DocumentEvent, string>>

const anywhere = { asked: 'asked', begun: 'open' } as const
/** Another one may be opened in place of what is known. */
const known = { ...anywhere, fetched: 'coming', typed: 'changed', sent: 'sending' } as const

const next = {
  /** There is none, and a new one may be begun. */
  none: { ...known, opened: 'open' },
  /** Nobody knows yet whether the record has one: a new one would take its place. */
  asked: { ...anywhere, isThere: 'coming', isMissing: 'none', lost: 'unknown' },
  /** Nor will anybody, unless it is asked for again. */
  unknown: anywhere,
  coming: { ...known, opened: 'open', isMissing: 'none', lost: 'unknown' },
  open: { ...known, refused: 'refused' },
  /** Typed into since it was opened or sent. An answer is about what was sent. */
  changed: known,
  sending: { ...known, stored: 'open', refused: 'refused' },
  /** It may have arrived all the same, and the answer still come. */
  refused: { ...known, stored: 'open' },
} as const satisfies Record<string, Ways>

export const after = (state: DocumentState, event: DocumentEvent): DocumentState =>
  (next[state] as Partial<Record<DocumentEvent, DocumentState>>)[event] ?? state

/** It is before its reader, who may have written into it. */
export const isOnShow = (state: DocumentState): boolean =>
  ['open', 'changed', 'sending', 'refused'].includes(state)

/** What was written is nowhere but here. */
export const isUnstored = (state: DocumentState): boolean => ['changed', 'sending', 'refused'].includes(state)

/** The document may still come. */
export const isAwaited = (state: DocumentState): boolean => ['asked', 'unknown', 'coming'].includes(state)
