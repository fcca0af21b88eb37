import { withUnit } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'
import { store } from '@/lib/store'

/** The settings of a form's design. */
type FormSettings = Record<string, unknown>

const defaultLook = (isPhone: boolean) =>
  (isPhone && window.globalinfo.label_mobile) || window.globalinfo.label

/** "9pt" becomes "11pt" for users who chose large texts. */
function enlarged(size: string): string {
  const number = Number.parseFloat(size)
  return Number.isNaN(number) ? size : `${number + 2}${size.includes('px') ? 'px' : 'pt'}`
}

export function labelSize(form: FormSettings, isPhone: boolean): string {
  const size = withUnit(form.lablefontsize) || defaultLook(isPhone).font.size
  return !isPhone && store.get('zolva_fontsize') === 'zolva_large' ? enlarged(size) : size
}

export const labelWeight = (isPhone: boolean): string => defaultLook(isPhone).font.bold

export function labelColour(
  form: FormSettings,
  isPhone: boolean,
  kind: 'normal' | 'notnull' | 'readonly',
): string {
  const chosen = textOf(form[kind === 'normal' ? 'labelcolor' : `labelcolor_${kind}`])
  return chosen || defaultLook(isPhone).color[kind] || (kind === 'readonly' ? '#757575' : '#1d1f1f')
}

/** The colours and sizes that stand for "nobody chose": the themes' own hold there. */
const standardLook = ['#222', '#4c4c4c', '#757575', '#1d1f1f', '#939292', '9pt', '11pt', '13pt', '']

/** The look of a label as far as somebody chose one. */
export function chosenLook(
  look: { color: string; fontSize: string; fontWeight: string },
  isPhone: boolean,
): Record<string, string> | undefined {
  const fontWeight = isPhone && look.fontWeight === '360' ? '' : look.fontWeight
  const chosen = Object.entries({ ...look, fontWeight }).filter(([, value]) => !standardLook.includes(value))
  return chosen.length ? Object.fromEntries(chosen) : undefined
}
