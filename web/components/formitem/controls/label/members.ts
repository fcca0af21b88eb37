/*
 * Works out a label's own text from its options, anew on each read, so that changed options show
 * at once.
 */
import { getLang } from '@/lib/translation'
import { isBlank, optionsOf, textOf, type FormItem } from '../../item/item'

export interface LabelMembers {
  /** What it shows when it stands for no field. */
  readonly ownText: string
}

export type LabelItem = FormItem & LabelMembers

export function labelMembers(item: FormItem): LabelMembers {
  return {
    get ownText() {
      const { blink, displaytext, defaultValue } = optionsOf(item.config)
      // A link tries displaytext first and a plain label defaultValue; the other one is used only
      // if the first is blank.
      const [first, second] = blink ? [displaytext, defaultValue] : [defaultValue, displaytext]
      return textOf(item.form.transLateValue(getLang(textOf(isBlank(first) ? second : first))))
    },
  }
}
