/** For a question, which lies over all else. */
export const pressEscape = (): boolean =>
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', code: 'Escape' }))

/**
 * Each Escape closes one thing alone. Whatever has used one prevents its default, and what is open as a `dialog` lies over
 * all else and closes by the browser. The kit's dialogs below would close with every Escape that gets to the document.
 */
export function keepEscapes(): void {
  // The kit begins to listen here with its first dialog.
  document.addEventListener('keydown', (event) => {
    const { key, target, defaultPrevented } = event
    if (key !== 'Escape') return
    if (defaultPrevented || document.querySelector('dialog[open]')) event.stopImmediatePropagation()
    // Browsers would empty it.
    else if (target instanceof HTMLInputElement && target.type === 'search') event.preventDefault()
  })
}
