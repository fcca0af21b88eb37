import { optionsOf, type FormItem } from '../../item/item'
import type { NumberRule } from './number-text'

export interface NumberMembers {
  readonly bounds: Pick<NumberRule, 'min' | 'max'>
}

export type NumberItem = FormItem & NumberMembers

export function numberMembers(item: FormItem): NumberMembers {
  return {
    get bounds() {
      const { min, max } = optionsOf(item.config)
      return { min, max }
    },
  }
}
