import { useTyping, type Typing, type TypingOptions } from '@/kit/fields/use-typing'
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
 * of it: "1.50" is on its way to "1.505". `edit` hears of each key, but not of half a Chinese word, and Escape gives it back
 * what stood there.
 */
export function useTyped(
  stored: () => string,
  edit: (text: string) => void,
  ending: Partial<Pick<TypingOptions, 'take' | 'restore'>> = {},
): Pick<Typing, 'shown' | 'listeners'> {
  const { shown, listeners } = useTyping({ text: stored, take: () => undefined, restore: edit, ...ending })
  function type(event: Event): void {
    listeners.input(event)
    if (!(event instanceof InputEvent && event.isComposing)) edit((event.target as HTMLInputElement).value)
  }
  return { shown, listeners: { ...listeners, input: type, compositionend: type } }
}
