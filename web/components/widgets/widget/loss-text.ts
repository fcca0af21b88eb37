import { computed, inject, type ComputedRef } from 'vue'
import { getLang } from '@/lib/translation'
import { awaitsRowsKey, reloadKey } from './widget'

/** What a widget says in place of data that did not come; nothing where they are here or may still come. */
export function useLossText(): ComputedRef<string> {
  const awaitsRows = inject(awaitsRowsKey, undefined)
  const reload = inject(reloadKey, undefined)
  return computed(() => (awaitsRows?.value && reload?.value ? getLang('加载失败') : ''))
}
