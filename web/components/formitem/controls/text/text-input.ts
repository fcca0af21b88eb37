import { optionsOf, type FormItem } from '../../item/item'
import { inputAttributes } from '../input'

export function isMultiline({ config }: FormItem): boolean {
  return config.type === 'textarea' || Boolean(optionsOf(config).multiline)
}

/** Dots stand for what is typed; areas, which have no button to reveal it, are masked by their class. */
export function isSecret(item: FormItem): boolean {
  return Boolean(optionsOf(item.config).showpwd) && !isMultiline(item)
}

/** The attributes of the `input` or `textarea` that a text is typed into. */
export function textAttributes(item: FormItem, isRevealed = false): Record<string, unknown> {
  const { autosize, rows, showpwd } = optionsOf(item.config)
  const own = isMultiline(item)
    ? { class: { grows: autosize, masked: showpwd }, rows: Number(rows) || 2 }
    : { type: showpwd && !isRevealed ? 'password' : 'text', autocomplete: showpwd ? 'new-password' : 'off' }
  return { ...inputAttributes(item), ...own }
}
