import { onScopeDispose, watch } from 'vue'
import { askBeforeUnload, standInside, type RecordHost } from '@/lib/unsaved'
import type { Host } from './host'
import { isShown } from './shown'

/**
 * For the setup of what people write beside a record, such as a comment. While it is unsaved, whatever leaves the page,
 * closes the form or replaces its record asks first.
 */
export function guardNote(host: Host | null, isWritten: () => boolean): void {
  const note: RecordHost = { vostate: 'edit', isNote: true, parent: host?.form ?? null }
  const isUnsaved = () => isWritten() && (!host || isShown(host))
  onScopeDispose(standInside(() => (isUnsaved() ? note : undefined)))
  watch(isUnsaved, (unsaved, _before, onEnd) => unsaved && onEnd(askBeforeUnload()), { immediate: true })
}
