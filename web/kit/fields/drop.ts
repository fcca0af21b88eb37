import { ref, type Ref } from 'vue'

export interface Drop {
  open: Ref<boolean>
  /** For the field's root element, which holds the panel too. */
  onFocusout(event: FocusEvent): void
  /** Escape closes the panel and nothing around it. */
  onEscape(event: KeyboardEvent): void
}

/** Whether the keyboard has left the element that listens; it may only have moved inside. */
export function hasLeft({ currentTarget, relatedTarget }: FocusEvent): boolean {
  const isInside =
    currentTarget instanceof Node && relatedTarget instanceof Node && currentTarget.contains(relatedTarget)
  return !isInside
}

/** The state of a panel that belongs to a field: it closes when the keyboard leaves both. */
export function useDrop(): Drop {
  const open = ref(false)
  return {
    open,
    onFocusout(event) {
      if (hasLeft(event)) open.value = false
    },
    onEscape(event) {
      if (!open.value) return
      event.stopPropagation()
      open.value = false
    },
  }
}
