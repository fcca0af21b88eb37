import { isBlank, optionsOf, type FormItem } from '../../item/item'

export interface CheckMembers {
  /** What a box stands for when it is ticked and when it is not. */
  readonly ends: { on: unknown; off: unknown }
}

export type CheckItem = FormItem & CheckMembers

export function checkMembers(item: FormItem): CheckMembers {
  return {
    get ends() {
      const { trueval, falseval } = optionsOf(item.config)
      return { on: isBlank(trueval) ? true : trueval, off: isBlank(falseval) ? false : falseval }
    },
  }
}
