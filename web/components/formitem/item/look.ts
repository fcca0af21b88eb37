/*
 * Works out how a form item looks: label, memo, time format, classes and boxes. The getters read
 * the item through `this`, so an answer follows its present config, form controls and `ismobile`.
 * A setting of the design or form comes first, and a default fills in where it is blank.
 * `labelStyle` then reads the three label getters back from the item and hands them to
 * `chosenLook` together.
 */
import type { ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { screenSize } from '@/lib/environment'
import { chosenLook, labelColour, labelSize, labelWeight } from '@/components/host/label-look'
import { boxStyle } from './box-style'
import { isBlank, optionsOf, textOf, type FormItem, type ItemLook } from './item'

/** What designs hold when nobody chose a colour. */
const unchosenColours = ['', '#606266', '#1d1f1f']

export const look: ItemLook & ThisType<FormItem> = {
  get labelfontsize() {
    return labelSize(this.form.controls.form, this.ismobile)
  },
  get labelfontweight() {
    return labelWeight(this.ismobile)
  },
  get labelcolor() {
    const { labelcolor, required } = optionsOf(this.config)
    // A colour in `unchosenColours` counts as no choice: '#606266' on a required, editable item
    // falls through to the form's 'notnull' colour, while '#ff0000' is returned as it stands.
    if (!unchosenColours.includes(textOf(labelcolor))) return textOf(labelcolor)
    // Read-only is asked first, so a required item that cannot be edited takes the 'readonly'
    // colour.
    const kind = this.isReadOnly ? 'readonly' : required ? 'notnull' : 'normal'
    return labelColour(this.form.controls.form, this.ismobile, kind)
  },
  get memostyle() {
    return textOf(this.form.controls.form.memostyle) || 'dark'
  },
  get memocolor() {
    return textOf(this.form.controls.form.memocolor) || '#939292'
  },
  get timeFormat() {
    return textOf(optionsOf(this.config).timeformat) || 'HH:mm:ss'
  },
  get formitemclass() {
    const { headstyle, mobilestyle } = this.form.controls.form
    // The form's own style wins; an empty one falls back to the style set for the whole page.
    const style = headstyle || window.globalinfo.formstyle.headstyle
    return [
      style === 'underline' && 'formitem_input',
      this.ismobile && ['xs', 'sm'].includes(screenSize()) && 'formitemclass',
      this.ismobile && mobilestyle === 'mobile' && this.control.underlined && 'zolva_input_underline',
    ]
      .filter(Boolean)
      .join(' ')
  },
  get userClass() {
    const { usercssname, usercssname1 } = this.config
    return this.ismobile ? `mobile_span ${textOf(usercssname1)}` : textOf(usercssname)
  },
  get spanStyle() {
    return boxStyle(this.control, this.config, this.ismobile)
  },
  get frameStyle() {
    // Blank padding becomes `undefined`, which leaves the property out of the style.
    return { padding: withUnit(this.config.padding) || undefined }
  },
}

export function labelStyle(item: FormItem): Record<string, string> | undefined {
  const { labelcolor: color, labelfontsize: fontSize, labelfontweight: fontWeight } = item
  return chosenLook({ color, fontSize, fontWeight }, item.ismobile)
}

/** The label can be pressed. */
export function isLabelLink({ labelclickevent, options }: ControlDescriptor): boolean {
  return !isBlank(labelclickevent) || Boolean(options?.linkinto)
}
