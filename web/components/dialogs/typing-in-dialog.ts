/**
 * Whether the user has begun to type in a dialog. On a slow machine that may be before it has opened for good, and a
 * dialog that then leads them to its first field would take the rest of the text from the one they are in.
 */
export function isTypingInDialog(): boolean {
  const field = document.activeElement
  return Boolean(field?.matches('input, textarea, [contenteditable=true]') && field.closest('.el-dialog'))
}
