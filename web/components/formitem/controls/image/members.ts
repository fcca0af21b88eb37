import { isOn, optionsOf, type FormItem } from '../../item/item'

export interface ImageMembers {
  /** It shows a picture for each row of a data set. */
  readonly listsRows: boolean
  /** Whether a click runs the script of the design. */
  readonly runsScript: boolean
}

export type ImageItem = FormItem & ImageMembers

export function imageMembers(item: FormItem): ImageMembers {
  return {
    get listsRows() {
      return Boolean(optionsOf(item.config).bremote)
    },
    /** On larger screens the preview is all that a click does. */
    get runsScript() {
      return !isOn(optionsOf(item.config).preview) || item.ismobile
    },
  }
}
