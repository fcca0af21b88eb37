import { computed, ref, type ComputedRef } from 'vue'
import type { Panel } from '../panel'
import type { Editor, PanelRow, Target } from '../rows'

/** What each editor gets. It tells `edit` with the value to store, and writes nothing itself. */
export interface EditorProps<Kind extends Editor['kind']> {
  /** Of the element that takes the keyboard; the row's label names it. */
  id: string
  editor: Extract<Editor, { kind: Kind }>
  value: unknown
  row: PanelRow
  target: Target
  panel: Panel
}

/**
 * The text of an input as its user sees it. It stays as typed until the input is left, whatever the stored value makes
 * of it: "1.50" is on its way to "1.505".
 */
export function useTyped(stored: () => string): {
  shown: ComputedRef<string>
  /** For `input` and `compositionend`; calls back with what is typed, but not with half a Chinese word. */
  onTyped(event: Event, take: (text: string) => void): void
  onLeft(): void
} {
  const typed = ref<string>()
  return {
    shown: computed(() => typed.value ?? stored()),
    onTyped(event, take) {
      typed.value = (event.target as HTMLInputElement).value
      if (!(event instanceof InputEvent && event.isComposing)) take(typed.value)
    },
    onLeft: () => void (typed.value = undefined),
  }
}
