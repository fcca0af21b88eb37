// @vitest-environment happy-dom
import Quill, { Range } from 'quill'
import { expect, test } from 'vitest'
import { createRichTextEditor } from './editor'
import { mailFormat } from './mail-format'
import { farPicture } from './mail-markup'
import { mailEditorOption } from './mail-settings'

/**
 * Gives the Quill instance itself, as these tests call `mailFormat.write` on its root instead of
 * listening to `onChange`.
 */
function open(markup: string): Quill {
  const area = document.body.appendChild(document.createElement('div'))
  const given = { markup, texts: {}, format: mailFormat, onChange() {} }
  createRichTextEditor(area, mailEditorOption(), given)
  return Quill.find(area) as Quill
}

const table = '<table><tbody><tr><td>1</td></tr></tbody></table>'
const blank = '<p><br></p>'

test.each([
  ['nested lists', '<ul><li>a<ol><li>b</li></ol></li><li>c</li></ul><ol><li>d.</li></ol>'],
  ['blanks', '<p>_a__ b c.</p>'],
  ['code', '<pre>a  b\n c</pre><p>.</p>'],
  ['lines', `<p>a</p><p>b</p>${blank}<p>c</p>`],
  ['tables', table + table],
  ['tables apart', blank + table + blank + table],
])('%s: they leave the editor as other programs write them, also when they are copied', (_, markup) => {
  const quill = open(markup.replaceAll('_', '&nbsp;').replaceAll('<p>', '<p style="margin: 0">'))
  // Drops the styles, so that only tags and text are compared, and shows no-break blanks as '_',
  // the sign that the cases use for them.
  const mail = () =>
    mailFormat
      .write(quill.root)
      .replaceAll(/ style="[^"]*"/g, '')
      .replaceAll('&nbsp;', '_')
  expect(mail()).toBe(markup)
  const all = new Range(0, quill.getLength() - 1)
  // Copies the whole text and pastes it over itself. The last line break stays out of the range,
  // as Quill keeps one at the end anyway. A second, equal result shows that the clipboard's markup
  // loses nothing either.
  quill.clipboard.onPaste(all, quill.clipboard.onCopy(all, true))
  expect(mail()).toBe(markup)
})

test.each([
  ['numbers', '<ol start="4"><li>a</li></ol>'],
  ['numbers that begin again', '<ol><li>a</li></ol><ol><li>b</li></ol>'],
  ['lines of an entry', '<ol><li>a<br>b</li></ol>'],
  ['who quoted whom', '<blockquote>a<blockquote>b</blockquote></blockquote>'],
])('what the editor has no words for is kept: %s', (_, markup) => {
  // Compared to the letter, styles included: unlike the cases above, nothing is stripped before.
  expect(mailFormat.write(open(markup).root)).toBe(markup)
})

test('mails of other programs stay as they are', () => {
  const divided =
    '<div>Hallo,<div><br></div><div>ein <b>Angebot</b></div></div><img src="data:,a"> <h1>b</h1>'
  const mail = mailFormat.write(open(divided).root).replaceAll(/ style="[^"]*"/g, '')
  // Loose text and the loose picture each get a paragraph of their own, the `<div>` around a
  // `<br>` becomes an empty line, and the blank between picture and heading is gone.
  expect(mail).toBe(
    `<p>Hallo,</p>${blank}<p>ein <strong>Angebot</strong></p><p><img src="data:,a"></p><h1>b</h1>`,
  )
})

test('formats travel as styles and come back', () => {
  const quill = open('<p>a</p>')
  quill.formatText(0, 1, { size: '18px', font: 'monospace' }, 'user')
  quill.formatLine(0, 1, { align: 'center', indent: '+1' }, 'user')
  const mail = mailFormat.write(quill.root)
  expect(mail).not.toContain('class')
  for (const style of ['font-size: 18px', 'font-family: monospace', 'text-align: center', '3em'])
    expect(mail).toContain(style)
  // The written mail is opened in a second editor. Equal contents mean that size, font, alignment
  // and indent were all read back from the styles alone, since no class was written.
  expect(open(mail).getContents().ops).toEqual(quill.getContents().ops)
})

test('pictures on other servers are not loaded while somebody writes, but sent', () => {
  const address = 'https://far.example/a.png'
  const { root } = open(
    `<p><img src="${address}"></p><table><tr><td><img src="${address}"></td></tr></table>`,
  )
  expect(Array.from(root.querySelectorAll('img'), ({ src }) => src)).toEqual([farPicture, farPicture])
  // Splitting at two occurrences gives three pieces: both the picture in the text and the one in
  // the table get their real address back.
  expect(mailFormat.write(root).split(`src="${address}"`)).toHaveLength(3)
})

/**
 * The three sources of style contradict each other on purpose: the class must win over the rule
 * for `td`, and the cell's own `border-left` over the class. The second cell has no class and ends
 * up with no style of its own.
 */
const sheet = `<html><head><style><!--td {border: none;} .xl65 {border: 1px solid black; background: yellow;}--></style></head>
  <body><table border=0><tr><td class=xl65 style="border-left: none">a</td><td>b</td></tr></table></body></html>`

// The same sheet comes in by two ways, through the clipboard and as the text that the editor opens
// with, where nothing is left to change.
test.each([
  [
    'pasted',
    () => open(''),
    (quill: Quill) => quill.clipboard.onPaste({ index: 0, length: 0 }, { html: sheet }),
  ],
  ['quoted', () => open(sheet), () => undefined],
])('%s cells keep the lines and colours that a style sheet gives them', (_, begin, change) => {
  const quill = begin()
  change(quill)
  const cells = quill.root.querySelectorAll<HTMLElement>('td')
  const styles = Array.from(cells, ({ style }) => [
    style.borderTopStyle,
    style.borderLeftStyle,
    style.background,
  ])
  expect(styles).toEqual([
    ['solid', 'none', 'yellow'],
    ['', '', ''],
  ])
})

test.each(['clean', 'code-block'])('the tool %s leaves pictures and tables', (tool) => {
  const quill = open(`<h1><b>a</b><img src="data:,b" width="30"></h1>${table}<p>c</p>`)
  quill.setSelection(0, quill.getLength())
  // Presses the real button, so the toolbar's handler runs on the whole selected text, with the
  // picture and the table in it.
  quill.container.previousElementSibling?.querySelector<HTMLElement>(`.ql-${tool}`)?.click()
  const mail = mailFormat.write(quill.root)
  expect(mail).not.toMatch(/<h1|<strong/)
  // Also checks the order, and that the picture keeps its width of 30 while heading and bold are
  // gone.
  expect(mail).toMatch(/a<img src="data:,b"[^>]* width="30">.*<table.*c/)
})
