import { Delta, type Range } from 'quill'
import type Quill from 'quill'
import { pictureTypes } from './pictures'

const endOf = ({ ops }: Delta) => {
  const insert = ops.at(-1)?.insert
  return typeof insert === 'string' ? insert : ''
}

/** A cell has one line: the others would become cells of their own, and move those behind them. */
function inOneLine({ ops }: Delta): Delta {
  const line = new Delta()
  for (const [place, { insert = '', attributes }] of ops.entries()) {
    if (typeof insert !== 'string' || !insert.includes('\n')) line.insert(insert, attributes)
    // What a line looks like belongs to its end, which goes.
    else line.insert((place === ops.length - 1 ? insert.trimEnd() : insert).replace(/\n+/g, ' '))
  }
  return line
}

const isTable = ({ ops }: Delta) => ops.filter(({ attributes }) => attributes?.table).length > 1

/** Puts in what was copied, without the blank lines and the misplaced caret that Quill's own way leaves. */
export function paste(
  quill: Quill,
  { index, length }: Range,
  copied: { text?: string; html?: string },
): void {
  const formats = quill.getFormat(index)
  const converted = quill.clipboard.convert(copied, formats)
  const isCell = Boolean(formats.table) && !isTable(converted)
  const content = isCell ? inOneLine(converted) : converted
  // A whole line stays one, unless there is nothing below it.
  const isLast = index + length >= quill.getLength() - 1
  if (copied.text?.endsWith('\n') && !isLast && !isCell && !endOf(content).endsWith('\n'))
    content.insert('\n')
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

/** Takes a picture that was copied by itself. Documents put markup around it that names a file of their own machine. */
export function pastePictures(quill: Quill): void {
  const take = (event: ClipboardEvent) => {
    const { clipboardData: copied } = event
    const pictures = [...(copied?.files ?? [])].filter(({ type }) => pictureTypes.includes(type))
    const { body } = new DOMParser().parseFromString(copied?.getData('text/html') ?? '', 'text/html')
    const isAlone = body.querySelectorAll('img').length === 1 && !body.textContent?.trim()
    if (!pictures.length || !isAlone || !quill.isEnabled()) return
    event.preventDefault()
    quill.uploader.upload(quill.getSelection(true), pictures)
  }
  quill.root.addEventListener('paste', take, true)
}

/** Leaves out the pictures that only the program they come from can find, and says whether there were any. */
export function dropLostPictures(page: Document): boolean {
  const lost = [...page.querySelectorAll('img')].filter((picture) =>
    /^(?!https?:|data:)[a-z][a-z\d+.-]*:/i.test(picture.getAttribute('src') ?? ''),
  )
  for (const picture of lost) picture.remove()
  return lost.length > 0
}
