import { holdsUnsaved } from '@/lib/unsaved'
import { mayLose } from '@/lib/unsaved-work'

/** Asks before what is written in the page would be lost. A mail on its way out keeps its page until it is sent. */
export async function mayLeave(): Promise<boolean> {
  const { isSending } = (window.activehost ?? {}) as { isSending?: boolean }
  if (isSending) return false
  return mayLose(() => holdsUnsaved(window))
}
