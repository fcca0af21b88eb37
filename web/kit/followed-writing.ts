const writing = ['Enter', 'Backspace', 'Delete', 'Process']

/**
 * Tells whether somebody writes in an editor. Only then Tab is a sign or an indent there: whoever passes by, or has pressed
 * Escape, gets to the next field.
 */
export function followWriting(editor: HTMLElement, tell: (isWriting: boolean) => void): void {
  editor.addEventListener('focusin', ({ relatedTarget }) => {
    if (!editor.contains(relatedTarget as Node | null)) tell(false)
  })
  const hear = ({ key, ctrlKey, metaKey }: KeyboardEvent) => {
    if (key === 'Escape') tell(false)
    else if (writing.includes(key) || (key.length === 1 && !ctrlKey && !metaKey)) tell(true)
  }
  editor.addEventListener('keydown', hear, true)
}
