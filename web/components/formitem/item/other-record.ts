import { watch } from 'vue'
import { recordId } from '@/components/host/record-id'
import type { FormItem } from './item'

/** Another record or a draft is on the page: places and searches that belong to the last one begin anew, as in grids. */
export function onOtherRecord({ form }: FormItem, begin: () => void): void {
  watch(() => recordId(form), begin)
}
