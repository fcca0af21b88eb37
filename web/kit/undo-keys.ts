import { onScopeDispose } from 'vue'
import { isWriting } from './fields/hands'
import { shortcutKey } from './shortcut-key'

/** What somebody types into. */
export const textBox =
  'input:not([type=checkbox], [type=radio], [type=range]), textarea, [contenteditable=true]'

/**
 * For a page on which people draw: Ctrl+Z takes a step back, Ctrl+Y or Ctrl+Shift+Z takes it again. Whoever is in a dialog
 * means nothing that lies below it; a drawer lies beside it.
 */
export function followUndoKeys(go: (isUndo: boolean) => unknown): void {
  function onKey(event: KeyboardEvent): void {
    const { ctrlKey, metaKey, altKey, shiftKey, target, defaultPrevented } = event
    const key = shortcutKey(event)
    if (defaultPrevented || !(ctrlKey || metaKey) || altKey || !/^[yz]$/.test(key)) return
    if (!(target instanceof Element) || target.closest('[role=dialog]:not(aside)')) return
    // Whoever is typing there takes back letters.
    if (target.closest('textarea, [contenteditable=true]') || (target.closest(textBox) && isWriting())) return
    event.preventDefault()
    go(key === 'z' && !shiftKey)
  }
  addEventListener('keydown', onKey)
  onScopeDispose(() => removeEventListener('keydown', onKey))
}
