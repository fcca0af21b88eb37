import { guardDraft } from '@/lib/unsaved-work'

/** From the first call until the dialog has gone, whatever leaves the page asks first. */
export function useAskWhenChanged(): () => void {
  let isChanged = false
  guardDraft(() => isChanged)
  return () => void (isChanged = true)
}
