import type { ControlDescriptor } from '../../../../common/design'
import { withUnit } from '../../../kit/words'
import { screenSize } from '../../../lib/environment'
import { store } from '../../../lib/store'
import { boxStyle } from './box-style'
import { isBlank, optionsOf, textOf, type FormItem, type ItemLook } from './item'

/** Types that a phone's form style underlines. */
const underlined = ['date', 'text', 'datetime', 'textarea', 'number', 'refer', 'select']
/** What designs hold when nobody chose a colour. */
const unchosenColours = ['', '#606266', '#1d1f1f']

/** "9pt" becomes "11pt" for users who chose large texts. */
function enlarged(size: string): string {
  const number = Number.parseFloat(size)
  return Number.isNaN(number) ? size : `${number + 2}${size.includes('px') ? 'px' : 'pt'}`
}

export const look: ItemLook & ThisType<FormItem> = {
  get labelfontsize() {
    const { label, label_mobile } = window.globalinfo
    const size = (this.ismobile && label_mobile ? label_mobile : label).font.size
    if (!size) return textOf(this.form.controls.form.lablefontsize)
    return !this.ismobile && store.get('zolva_fontsize') === 'zolva_large' ? enlarged(size) : size
  },
  get labelfontweight() {
    const { label, label_mobile } = window.globalinfo
    return (this.ismobile ? label_mobile : label).font.bold
  },
  get labelcolor() {
    const { label, label_mobile } = window.globalinfo
    const { form } = this.form.controls
    const { color } = this.ismobile ? label_mobile : label
    const own = textOf(optionsOf(this.config).labelcolor)
    const pick = (setting: unknown, usual: string, last: string) =>
      unchosenColours.includes(own) ? textOf(setting) || usual || last : own
    if (this.isReadOnly) return pick(form.labelcolor_readonly, color.readonly, '#757575')
    return optionsOf(this.config).required
      ? pick(form.labelcolor_notnull, color.notnull, '#1d1f1f')
      : pick(form.labelcolor, color.normal, '#1d1f1f')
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
    const style = headstyle || window.globalinfo.formstyle.headstyle
    return [
      style === 'underline' && 'formitem_input',
      this.ismobile && ['xs', 'sm'].includes(screenSize()) && 'formitemclass',
      this.ismobile &&
        mobilestyle === 'mobile' &&
        underlined.includes(this.config.type ?? '') &&
        'zolva_input_underline',
    ]
      .filter(Boolean)
      .join(' ')
  },
  get userClass() {
    const { usercssname, usercssname1 } = this.config
    return this.ismobile ? `mobile_span ${textOf(usercssname1)}` : textOf(usercssname)
  },
  get spanStyle() {
    return boxStyle(this.config, this.ismobile)
  },
}

/** The colours and sizes that stand for "nobody chose": the themes' own hold there. */
const standardLook = ['#222', '#4c4c4c', '#757575', '#1d1f1f', '#939292', '9pt', '11pt', '13pt', '']

/** The look of a label as far as somebody chose one. */
export function labelStyle(item: FormItem): Record<string, string> | undefined {
  const chosen = Object.entries({
    color: item.labelcolor,
    fontSize: item.labelfontsize,
    fontWeight: item.ismobile && item.labelfontweight === '360' ? '' : item.labelfontweight,
  }).filter(([, value]) => !standardLook.includes(value))
  return chosen.length ? Object.fromEntries(chosen) : undefined
}

/** The label can be pressed. */
export function isLabelLink({ labelclickevent, options }: ControlDescriptor): boolean {
  return !isBlank(labelclickevent) || Boolean(options?.linkinto)
}

/** Width of the label column; absent where the form's own holds. */
export function labelWidth(item: FormItem): string | undefined {
  const { labelPosition, labelwidth, title } = item.config
  if (labelPosition === 'top') return 'auto'
  if (!title) return '0px'
  return withUnit(labelwidth) || withUnit(item.form.controls.form.labelWidth) || undefined
}
