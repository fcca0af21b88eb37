import type { InputHTMLAttributes } from 'vue'
import '@/kit/fields/fields.css'
import { getLang } from '@/lib/translation'
import { withUnit } from '@/kit/design-values'
import { isLocked } from '../item/access'
import { optionsOf, textOf, type FormItem } from '../item/item'
import { isLabelLink } from '../item/look'

export { isLocked }

/** What every input of a field tells the browser, screen readers and style sheets. */
export function inputAttributes(item: FormItem): InputHTMLAttributes {
  const { config, form, id, fault } = item
  return {
    id,
    disabled: item.disabled || undefined,
    readonly: isLocked(item) || undefined,
    // Whoever fills in a record goes from one open field to the next; in a stored one, the keyboard reads them all.
    tabindex: isLocked(item) && form.vostate !== 'browse' ? -1 : undefined,
    placeholder: item.isReadOnly && !item.filtering ? '' : getLang(textOf(optionsOf(config).placeholder)),
    'aria-invalid': fault ? true : undefined,
    'aria-describedby': fault ? `${id}-error` : undefined,
    'aria-required': item.required || undefined,
    // A label that is a link can't belong to an input.
    'aria-labelledby': isLabelLink(config) ? `${id}-label` : undefined,
    ...marks(item),
  }
}

/** What style sheets and scripts of designs find a field by. */
function marks({ config }: FormItem): Record<string, unknown> {
  const { datafield, locked } = optionsOf(config)
  return { ...(datafield ? { 'data-field': datafield } : {}), ...(locked ? { 'data-locked': locked } : {}) }
}

/** The control's own width; without one it fills its frame. */
export function ownWidth(item: FormItem): string | undefined {
  return withUnit(optionsOf(item.config).width) || undefined
}

/** For controls whose parts share the label. */
export function groupAttributes(item: FormItem): Record<string, unknown> {
  const { id, fault } = item
  return {
    role: 'group',
    'aria-labelledby': `${id}-label`,
    'aria-describedby': fault ? `${id}-error` : undefined,
    ...marks(item),
  }
}

/** Whether the field may still be written, in the record that the page shows now. */
export function openness(item: FormItem): () => boolean {
  const { record } = item.form
  return () => !isLocked(item) && item.form.record === record
}

/** The user can't change the value, for one reason or the other. */
export function isLockedOrDisabled(item: FormItem): boolean {
  return !item.isOpen
}
