import type { InputHTMLAttributes } from 'vue'
import '@/kit/fields/fields.css'
import { getLang } from '@/lib/translation'
import type { EnteredValue } from '@/components/host'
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

/** What somebody enters into a field, which takes it as long as the page shows the same record. */
export function enteredInto(item: FormItem, value: unknown): EnteredValue {
  const { form, target, config } = item
  const { record } = form
  const isOpen = () => !isLocked(item) && form.record === record
  return { target, field: config.field ?? '', value, isOpen }
}

/** The user can't change the value, for one reason or the other. */
export function isLockedOrDisabled(item: FormItem): boolean {
  return !item.isOpen
}
