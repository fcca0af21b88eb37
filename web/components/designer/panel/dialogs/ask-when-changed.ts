import { onBeforeUnmount } from 'vue'
import { askBeforeUnload } from '@/lib/unsaved'

/** From the first call until the dialog has gone, the browser asks before it closes the page. */
export function useAskWhenChanged(): () => void {
  let stop: (() => void) | undefined
  onBeforeUnmount(() => stop?.())
  return () => void (stop ??= askBeforeUnload())
}
