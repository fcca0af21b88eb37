import type { editor } from 'monaco-editor/editor/editor.api'
import { words } from '../words'

/** Loads the code editor. It takes its texts while it starts, so these have to be there before. */
export async function loadCodeEditor(): Promise<typeof import('./editor')> {
  if (words.isChinese()) await import('monaco-editor/nls/lang/zh-cn')
  return import('./editor')
}

/** Writes over the selection as one step of the undo history. */
export function insertText(view: editor.ICodeEditor, text: string): void {
  const range = view.getSelection()
  if (!range) return
  view.pushUndoStop()
  view.executeEdits('insert', [{ range, text, forceMoveMarkers: true }])
  view.pushUndoStop()
  view.focus()
}
