import { computed, nextTick, watch, type Ref } from 'vue'
import { fieldOf } from '@common/fields/field'
import { methodOf, optionsOf, textOf, type FormItem } from '../../item/item'
import { inputAttributes, isLocked } from '../input'

export function isMultiline({ config }: FormItem): boolean {
  return Boolean(fieldOf(config).input?.hasLines) || Boolean(optionsOf(config).multiline)
}

/**
 * Whether a text is typed into a `textarea`. One with line breaks always is, because an `input` drops them; it stays so
 * until the user has left it. So is one that a phone only shows: fingers can't move it within an `input`.
 */
export function useLines(
  item: FormItem,
  { box, isEntered, shown }: { box: Ref<HTMLElement | null>; isEntered: Ref<boolean>; shown: () => string },
): Ref<boolean> {
  const isRead = () => item.ismobile && isLocked(item) && !isSecret(item)
  const hasLines = computed<boolean>(
    (had) => isMultiline(item) || isRead() || shown().includes('\n') || Boolean(had && isEntered.value),
  )
  // A script may write such a text where the user is already.
  watch(hasLines, async () => {
    const hadKeyboard = box.value === document.activeElement
    await nextTick()
    if (hadKeyboard) box.value?.focus()
  })
  return hasLines
}

/** What stands before and behind what is typed. */
export function partsOf(item: FormItem, usual?: string) {
  const { key = '', prechar, predisplay = usual, endchar, enddisplay = usual } = item.config
  const press = (position: string) => () => methodOf(item, `text_${key}_click`)?.(position)
  return {
    pre: { text: textOf(prechar), display: predisplay, onPress: press('pre') },
    end: { text: textOf(endchar), display: enddisplay, onPress: press('end') },
  }
}

/** Whoever can't write there reads the name of a code, which a reference may have brought. */
export function shownText(item: FormItem): string {
  const text = textOf(item.value)
  const isClosed = isLocked(item) && !fieldOf(item.config).isOpen
  return (isClosed && item.choices.find(({ value }) => value === text)?.label) || text
}

/** Dots stand for what is typed; areas, which have no button to reveal it, are masked by their class. */
export function isSecret(item: FormItem): boolean {
  return Boolean(optionsOf(item.config).showpwd) && !isMultiline(item)
}

/** The attributes of the `input` or `textarea` that a text is typed into. */
export function textAttributes(
  item: FormItem,
  isRevealed = false,
  hasLines = isMultiline(item),
): Record<string, unknown> {
  const { autosize, rows, showpwd } = optionsOf(item.config)
  // Of the text of a single line, all lines are seen, and Enter leads on.
  const isLine = !isMultiline(item)
  const lines = isLine ? 1 : Number(rows) || 2
  const own = hasLines
    ? {
        // Whoever only reads a text sees all of it.
        class: {
          grows: autosize || isLine || isLocked(item),
          'leads-on': isLine,
          masked: showpwd && !isRevealed,
        },
        rows: lines,
        style: autosize ? undefined : { '--lines': lines },
      }
    : { type: showpwd && !isRevealed ? 'password' : 'text', autocomplete: showpwd ? 'new-password' : 'off' }
  return { ...inputAttributes(item), ...own }
}
