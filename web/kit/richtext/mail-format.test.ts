// @vitest-environment happy-dom
import Quill from 'quill'
import { expect, test } from 'vitest'
import { createRichTextEditor } from './editor'
import { mailFormat } from './mail-format'
import { farPicture } from './mail-markup'
import { mailEditorOption } from './mail-settings'

function open(markup: string): Quill {
  const area = document.body.appendChild(document.createElement('div'))
  const given = { markup, texts: {}, format: mailFormat, onChange() {} }
  createRichTextEditor(area, mailEditorOption(), given)
  return Quill.find(area) as Quill
}

test.each([
  ['nested lists', '<ul><li>a<ol><li>b</li></ol></li><li>c</li></ul><ol><li>d.</li></ol>'],
  ['blanks', '<p>_a__ b c.</p>'],
  ['code', '<pre>a  b\n c</pre><p>.</p>'],
  ['a table', '<table><tbody><tr><td>1</td></tr></tbody></table><p>.</p>'],
])('%s: they leave the editor as other programs write them', (_, markup) => {
  const mail = mailFormat.write(open(markup.replaceAll('_', '&nbsp;')).root)
  expect(mail.replaceAll(/ style="[^"]*"/g, '').replaceAll('&nbsp;', '_')).toBe(markup)
})

test('formats travel as styles and come back', () => {
  const quill = open('<p>a</p>')
  quill.formatText(0, 1, { size: '18px', font: 'monospace' }, 'user')
  quill.formatLine(0, 1, { align: 'center', indent: '+1' }, 'user')
  const mail = mailFormat.write(quill.root)
  expect(mail).not.toContain('class')
  for (const style of ['font-size: 18px', 'font-family: monospace', 'text-align: center', '3em'])
    expect(mail).toContain(style)
  expect(open(mail).getContents().ops).toEqual(quill.getContents().ops)
})

test('pictures on other servers are not loaded while somebody writes, but sent', () => {
  const address = 'https://far.example/a.png'
  const { root } = open(
    `<p><img src="${address}"></p><table><tr><td><img src="${address}"></td></tr></table>`,
  )
  expect(Array.from(root.querySelectorAll('img'), ({ src }) => src)).toEqual([farPicture, farPicture])
  expect(mailFormat.write(root).split(`src="${address}"`)).toHaveLength(3)
})
