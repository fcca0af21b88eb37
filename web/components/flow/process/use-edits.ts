import { computed, ref, watch, type ComputedRef } from 'vue'
import { settingsText } from './draft'

/** Whether somebody has edited what a dialog shows: one key press must not throw that away. */
export function useEdits(shown: () => object | undefined): ComputedRef<boolean> {
  const opened = ref<string>()
  watch(shown, (settings) => (opened.value = settingsText(settings)), { immediate: true, flush: 'sync' })
  return computed(() => settingsText(shown()) !== opened.value)
}
