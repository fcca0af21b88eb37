/**
 * The browser's undo takes back what was typed last on the whole page, also where nobody is or looks. For `beforeinput`
 * on its way down.
 */
export function keepUndoInField(event: InputEvent): void {
  const isUndo = event.inputType.startsWith('history')
  if (!isUndo || event.target === document.activeElement) return
  event.preventDefault()
  // Formatted texts undo by themselves.
  event.stopPropagation()
}
