/*
 * Works out how a number item is limited, read and shown, from its config at the time of each
 * read.
 */
import { isOff } from '@common/design'
import { isBlank, optionsOf, type FormItem } from '../../item/item'
import { numberForm, type NumberRule } from './number-text'

export interface NumberMembers {
  readonly rule: NumberRule
  /** Buttons count up and down. */
  readonly hasButtons: boolean
}

export type NumberItem = FormItem & NumberMembers

export function numberMembers(
  item: FormItem,
): NumberMembers & Pick<FormItem, 'valueForm'> & ThisType<NumberItem> {
  return {
    get rule() {
      const { min, max, step, formatter } = optionsOf(item.config)
      // What is looked for may have more decimals than what the form writes.
      if (item.filtering) return { min, max, step, precision: 'any' }
      const { zeroshow } = item.config
      // A blank zeroshow keeps the zeros, in line with the designer's switch that is on by
      // default.
      const hidesZeros = !isBlank(zeroshow) && isOff(zeroshow)
      return { min, max, step, precision: item.zolva_precision, pattern: formatter, hidesZeros }
    },
    // Goes through this, typed as the whole item, so the rule in force there decides the limits
    // and decimals.
    get valueForm() {
      return numberForm(this.rule)
    },
    get hasButtons() {
      return Boolean(optionsOf(item.config).controls)
    },
  }
}
