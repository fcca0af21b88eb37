import { computed, ref, watch, type WritableComputedRef } from 'vue'
import type { FormItem } from '../item/item'

/**
 * The setting that names the open tab or panels. Scripts open a part by writing it, and the user's choice is written
 * there too, so that a script can open the same part again.
 */
export function useOpenParts(item: FormItem, key: 'value' | 'defaultValue'): WritableComputedRef<unknown> {
  // The rows of a card share one descriptor, but each opens its own parts.
  const ofRow = ref<unknown>()
  watch(
    () => JSON.stringify(item.config[key]),
    () => (ofRow.value = undefined),
  )
  return computed({
    get: () => ofRow.value ?? item.config[key],
    set(names) {
      if (item.parentrow) ofRow.value = names
      else item.config[key] = names
    },
  })
}
