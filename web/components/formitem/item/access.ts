/*
 * Answers for an item whether the user sees it, may change it and has to fill it. The getters
 * store nothing: they work from the item's config, its form and its control at each reading, so a
 * changed option or approval state counts at once. Filters go by their own options, rows of cards
 * by their own requirement check, and other fields by the form's rules and errors. Visibility
 * joins the formula's answer with the options, and hidden controls are gathered from it.
 */
import { copyObject } from '@/lib/format/text'
import { showsBy } from './events'
import { isBlank, isOn, methodOf, optionsOf, type FormItem, type ItemAccess } from './item'
import { isRequiredInRow } from './model'

/** The user may read the value but not change it. Filters have settings of their own. */
export function isLocked(item: FormItem): boolean {
  const { breadonly, locked } = optionsOf(item.config)
  return item.filtering ? Boolean(breadonly || locked) : item.isReadOnly
}

/** Whether the user sees the item, may change it and has to fill it. */
export const access: ItemAccess & ThisType<FormItem> = {
  get isReadOnly() {
    const { config, form } = this
    const options = optionsOf(config)
    if (config.isfilter) return Boolean(options.breadonly)
    if (isOn(options.allowedit)) return true
    if (form.isapproving && isOn(config.approveeditable)) return false
    if (options.breadonly || options.locked) return true
    // Reached only when no option has decided. A locked form thus still leaves a record without a
    // voucher number open: with voucherno '' the answer is false whatever formlock says.
    return form.voucherinfo.voucherno !== '' && Boolean(form.formlock)
  },
  get disabled() {
    return Boolean(optionsOf(this.config).disabled)
  },
  get isOpen() {
    return !isLocked(this) && !this.disabled
  },
  get required() {
    const { config, form } = this
    if (config.isfilter) return Boolean(optionsOf(config).required)
    return this.parentrow ? isRequiredInRow(this) : Boolean(form.rules?.[config.field ?? '']?.[0]?.required)
  },
  get fault() {
    return this.parentrow || this.config.isfilter
      ? ''
      : (this.form.fieldErrors?.[this.config.field ?? ''] ?? '')
  },
  isScreen: false,
  get ismobile() {
    return this.form.ismobile
  },
  get mobilehidden() {
    return this.ismobile && isOn(this.config.mobilehidden)
  },

  visible_formula() {
    if (this.mobilehidden) return false
    const { visible } = this.config
    const usual = isBlank(visible) || visible
    const formula = methodOf(this, 'visible_formula1')
    if (!formula) return usual
    try {
      return showsBy(formula())
    } catch {
      return usual
    }
  },

  get isFrameShown() {
    return Boolean(optionsOf(this.config).visible ?? true)
  },
  get isWithheld() {
    return Boolean(optionsOf(this.config).withheld) && !this.isFrameShown
  },
  get isShown() {
    // A framed control goes as soon as its visible option is off. One without a frame must also be
    // marked withheld, otherwise it still counts as shown here.
    const isHidden = this.control.framed ? !this.isFrameShown : this.isWithheld
    return Boolean(this.visible_formula()) && !isHidden
  },
  get hiddenControls() {
    return this.isShown ? (this.control.hides?.(this) ?? []) : [this.config]
  },

  cardDataBind(child, card = '', row) {
    const { bindcards } = this.form
    const bound = bindcards[card] ?? bindcards[this.parentrow ?? '']
    const script = bound && methodOf(this.form, `cardDataBind_${bound.key ?? ''}`)
    if (!script) return child
    // The script changes the copy, since the same child descriptor serves the other rows too. If
    // it throws, the half-changed copy is dropped and the child is used as designed.
    const copy = copyObject(child)
    try {
      const rowdata = row ?? this.formdata
      script(rowdata, copy, rowdata)
    } catch {
      return child
    }
    return copy
  },
}
