import { Delta, type Range } from 'quill'
import type Quill from 'quill'

/** Puts in what was copied, without the blank lines and the misplaced caret that Quill's own way leaves. */
export function paste(
  quill: Quill,
  { index, length }: Range,
  copied: { text?: string; html?: string },
): void {
  const content = quill.clipboard.convert(copied, quill.getFormat(index))
  const { insert, attributes } = content.ops.at(-1) ?? {}
  // Headings and lists bring the end of their last line. Below a table there must be another.
  const endsLine = attributes && !attributes.table && typeof insert === 'string' && insert.endsWith('\n')
  const replaced = endsLine && quill.getText(index + length, 1) === '\n' ? length + 1 : length
  const behind = quill.getLength() - index - length
  quill.updateContents(new Delta().retain(index).delete(replaced).concat(content), 'user')
  // Tables may have got lines around them. What stood behind the caret still does.
  quill.setSelection(quill.getLength() - behind, 'silent')
  quill.scrollSelectionIntoView()
}
