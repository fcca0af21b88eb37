import { watch } from 'vue'
import type { FormItem } from './item'

/** Another record or a draft is on the page: places and searches that belong to the last one begin anew, as in grids. */
export function onOtherRecord({ form }: FormItem, begin: () => void): void {
  // New records have no key yet.
  watch([() => form.data, () => (form.vostate === 'add' ? form.editkey : form.data.keyid)], begin)
}
