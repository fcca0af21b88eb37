/** Whether the user is typing outside of an element. One that comes late must not take the keyboard from them. */
export function isTypingOutside(element: Element): boolean {
  const { activeElement: field } = document
  return Boolean(field?.matches('input, textarea, [contenteditable=true]') && !element.contains(field))
}
