import { useTyping } from '@/kit/fields/use-typing'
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
export function useTyped(
  stored: () => string,
  restore: (before: string) => void,
): {
  shown(): string
  /** For `input` and `compositionend`; calls back with what is typed, but not with half a Chinese word. */
  onTyped(event: Event, take: (text: string) => void): void
  onLeft(): unknown
  /** For `keydown`: Escape gives back what stood there. */
  onKey(event: Event): void
} {
  const { shown, end, listeners } = useTyping({ text: stored, take: () => undefined, restore })
  return {
    shown,
    onTyped(event, take) {
      listeners.input(event)
      if (!(event instanceof InputEvent && event.isComposing)) take((event.target as HTMLInputElement).value)
    },
    onLeft: end,
    onKey: listeners.keydown,
  }
}
