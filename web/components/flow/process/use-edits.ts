import { watch } from 'vue'
import { settingsText } from './draft'

/** Tells a dialog whether somebody has edited the `settings` in it since they `began` to stand there. */
export function useEdits(began: () => unknown, settings: () => object | undefined): () => boolean {
  let before: string | undefined
  watch(began, () => (before = settingsText(settings())), { immediate: true, flush: 'sync' })
  return () => settingsText(settings()) !== before
}
