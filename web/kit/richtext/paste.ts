import { Delta, type Range } from 'quill'
import type Quill from 'quill'

const endOf = ({ ops }: Delta) => {
  const insert = ops.at(-1)?.insert
  return typeof insert === 'string' ? insert : ''
}

/** Puts in what was copied, without the blank lines and the misplaced caret that Quill's own way leaves. */
export function paste(
  quill: Quill,
  { index, length }: Range,
  copied: { text?: string; html?: string },
): void {
  const content = quill.clipboard.convert(copied, quill.getFormat(index))
  // A whole line stays one, unless there is nothing below it.
  const isLast = index + length >= quill.getLength() - 1
  if (copied.text?.endsWith('\n') && !isLast && !endOf(content).endsWith('\n')) content.insert('\n')
  const { attributes } = content.ops.at(-1) ?? {}
  // Headings and lists bring the end of their last line. Below a table there must be another.
  const endsLine = attributes && !attributes.table && endOf(content).endsWith('\n')
  const replaced = endsLine && quill.getText(index + length, 1) === '\n' ? length + 1 : length
  const behind = quill.getLength() - index - length
  quill.updateContents(new Delta().retain(index).delete(replaced).concat(content), 'user')
  // Tables may have got lines around them. What stood behind the caret still does.
  quill.setSelection(quill.getLength() - behind, 'silent')
  quill.scrollSelectionIntoView()
}
