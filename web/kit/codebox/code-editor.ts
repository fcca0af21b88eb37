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

/** Writes whole statements over the selection, apart from what stands before and behind it. */
export function insertLines(view: editor.ICodeEditor, text: string): void {
  const range = view.getSelection()
  const lineOf = (line: number) => view.getModel()?.getLineContent(line) ?? ''
  if (!range) return
  const before = lineOf(range.startLineNumber).slice(0, range.startColumn - 1)
  const behind = lineOf(range.endLineNumber).slice(range.endColumn - 1)
  insertText(view, `${before.trim() ? '\n' : ''}${text}${behind.trim() ? '\n' : ''}`)
}
