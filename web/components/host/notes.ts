import { guardDraft } from '@/lib/unsaved-work'
import type { Host } from './host'
import { isShown } from './visibility'

/**
 * For the setup of what people write beside a record, such as a comment. While it is unsaved, whatever leaves the page,
 * closes the form or replaces its record asks first. What is no note stays when another record comes.
 */
export function guardNote(host: Host | null, isWritten: () => boolean, isNote = true): void {
  guardDraft(() => isWritten() && (!host || isShown(host)), { isNote, parent: host?.form ?? null })
}
