import { ref, watch, type Ref } from 'vue'
import { isLent } from '../keyboard-hold'

export interface Drop {
  open: Ref<boolean>
  /** For the field's root element, which holds the panel too. */
  onFocusout(event: FocusEvent): void
  /** Escape closes the panel and nothing around it. The keyboard goes back to where the panel was opened. */
  onEscape(event: KeyboardEvent): void
}

/** Whether the keyboard has left the element that listens; it may only have moved inside. */
export function hasLeft({ currentTarget, relatedTarget }: FocusEvent): boolean {
  const isInside =
    currentTarget instanceof Node && relatedTarget instanceof Node && currentTarget.contains(relatedTarget)
  return !isInside
}

/** Another window or a mask has taken the keyboard from the box: its user comes back and types on. */
export const isInterrupted = ({ target }: Event) =>
  isLent() || (target === document.activeElement && !document.hasFocus())

/** Lets the phone's Back button close a panel, too. Whoever knows the history of the page sets it. */
export const panels: { useBackButton(open: Ref<boolean>): void } = { useBackButton: () => undefined }

/** The state of a panel that belongs to a field or, as a menu, to a button: it closes when the keyboard leaves both. */
export function useDrop(open = ref(false)): Drop {
  panels.useBackButton(open)
  let opener: Element | null
  watch(open, (isOpen) => isOpen && (opener = document.activeElement), { flush: 'sync' })
  return {
    open,
    onFocusout(event) {
      if (hasLeft(event)) open.value = false
    },
    onEscape(event) {
      if (!open.value) return
      event.stopPropagation()
      if (opener instanceof HTMLElement) opener.focus()
      open.value = false
    },
  }
}
