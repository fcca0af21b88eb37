import { tickEndsOf } from '@/components/host/record/field-values'
import type { Choice, FormItem } from '../../item/item'

/** With it a filter sets no condition. */
export const everything: Choice = { value: '', label: '全部' }

export interface CheckMembers {
  /** What a box stands for when it is ticked and when it is not. */
  readonly ends: { on: unknown; off: unknown }
}

export type CheckItem = FormItem & CheckMembers

export function checkMembers(item: FormItem): CheckMembers {
  return {
    get ends() {
      return tickEndsOf(item.config)
    },
  }
}
