import { guardDraft } from '@/lib/unsaved-work'
import type { Host } from './host'
import { isShown } from './shown'

/**
 * For the setup of what people write beside a record, such as a comment. While it is unsaved, whatever leaves the page,
 * closes the form or replaces its record asks first.
 */
export function guardNote(host: Host | null, isWritten: () => boolean): void {
  guardDraft(() => isWritten() && (!host || isShown(host)), { isNote: true, parent: host?.form ?? null })
}
