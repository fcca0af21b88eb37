// @vitest-environment happy-dom
import Quill, { Range } from 'quill'
import { expect, test, vi } from 'vitest'
import { createRichTextEditor } from './editor'
import { editorOption } from './settings'

/**
 * The area gets a parent of its own because the toolbar is put beside it, not inside: tests that
 * look for a button have to start from that parent.
 */
function open(markup: string) {
  const area = document.createElement('div')
  document.body.appendChild(document.createElement('div')).append(area)
  const onChange = vi.fn<(markup: string) => void>()
  const onPicturesLost = vi.fn<() => void>()
  const editor = createRichTextEditor(area, editorOption(), {
    markup,
    texts: { bold: '加粗' },
    onChange,
    onPicturesLost,
  })
  return { editor, onChange, onPicturesLost, area, text: () => area.querySelector('.ql-editor')?.innerHTML }
}

// Both ways in are tried, the markup given at creation and a later `show`. Neither reaches
// `onChange`: the first runs before the listener is attached, and both set their contents as
// 'silent'.
test('stored text is shown without what runs, and nobody is told of it', () => {
  const { editor, onChange, text, area } = open('<p>a<strong>b</strong><img src="x" onerror="alert(1)"></p>')
  expect(text()).toBe('<p>a<strong>b</strong><img src="x"></p>')
  editor.show('<p><a href="javascript:alert(1)">c</a></p>')
  expect(text()).not.toContain('javascript')
  expect(onChange).not.toHaveBeenCalled()
  expect(area.parentElement?.querySelector('.ql-bold')?.getAttribute('aria-label')).toBe('加粗')
})

test('what is written is told as markup, and an emptied text as none', () => {
  const { editor, onChange, area } = open('<p>a</p>')
  editor.append('b')
  expect(onChange).toHaveBeenLastCalledWith('<p>ab</p>')
  const quill = Quill.find(area) as Quill
  // Both letters of 'ab' go, which leaves the one line break that Quill keeps. A length of 1 is
  // what the editor tells as ''.
  quill.deleteText(0, 2, 'user')
  expect(onChange).toHaveBeenLastCalledWith('')
  // The empty line becomes a heading, so the root holds a tag but still no text. This is the third
  // change after `append` and `deleteText`, and it must again be told as ''.
  quill.formatLine(0, 1, 'header', 1, 'user')
  expect(onChange).toHaveBeenCalledTimes(3)
  expect(onChange).toHaveBeenLastCalledWith('')
})

test('a link leads to the site that was named', () => {
  const { area, text } = open('<p>a</p>')
  const quill = Quill.find(area) as Quill
  quill.formatText(0, 1, 'link', 'www.site.example/a', 'user')
  expect(text()).toContain('href="http://www.site.example/a"')
})

test('blanks stay as they were written', () => {
  const markup = '<p>a</p><p>\tb</p><p>  b   c <strong>d</strong> e</p><p>　　您好　您好</p>'
  // The editor turns blanks into no-break ones before the clipboard reads the markup, since it
  // would leave one of several. They are turned back here, so that only their number and place are
  // compared.
  expect(open(markup).text()?.replaceAll('&nbsp;', ' ')).toBe(markup)
})

test('a plain text keeps its lines, and a picture the width that another program gave it', () => {
  // Markup without any element counts as plain text and is split at its line breaks: 'a < b', ''
  // and 'c' give three paragraphs, and the empty one is held open by a `<br>`.
  expect(open('a &lt; b\n\nc').text()).toBe('<p>a &lt; b</p><p><br></p><p>c</p>')
  expect(open('<p><img src="x" width="40"></p>').text()).toContain('width: 40px')
})

const merged = `<table>
  <tr><th>地区</th><th colspan="2">城市</th><th>数量</th></tr>
  <tr><td rowspan="2">华东</td><td><p>上海</p>
    <p><b>浦东</b></p></td><td>a<br>b</td><td>3</td></tr>
  <tr><td>杭州</td><td></td><td>5</td></tr>
</table><p>c</p>`

test('the figures of a pasted table stay under their titles', () => {
  const { area } = open('')
  const quill = Quill.find(area) as Quill
  quill.clipboard.onPaste({ index: 0, length: 0 }, { html: merged, text: '' })
  const cells = Array.from(area.querySelectorAll('td'), (cell) => cell.textContent)
  // Three rows of four cells. The places that `colspan` and `rowspan` covered come as empty cells,
  // so 3 and 5 both stay in the fourth column under 数量. Paragraphs and breaks within a cell become
  // one blank, as in '上海 浦东'.
  expect(cells.join()).toBe('地区,城市,,数量,华东,上海 浦东,a b,3,,杭州,,5')
})

const inner = '<table><tr><td>1</td><td>2</td></tr><tr><td>3</td><td>4</td></tr></table>'
test.each([
  ['the cells of a table in another one', `<table><tr><td>a</td><td>${inner}</td></tr></table>`, 'a|1,2,3,4'],
  [
    'an icon beside its word',
    '<table><tr><td><table><tr><td>x</td><td>y</td></tr></table></td><td>b</td></tr></table>',
    'x y,b',
  ],
  [
    'the lines of an article',
    '<table><tr><td><p>a</p><p>b</p></td></tr><tr><td>c</td></tr></table>',
    'a|b|c',
  ],
])('%s are not mixed with those around them', (_, html, wanted) => {
  const { area } = open('')
  const quill = Quill.find(area) as Quill
  quill.clipboard.onPaste({ index: 0, length: 0 }, { html, text: '' })
  // Writes the result as one string: the cells of a table are joined by commas, the parts of the
  // text by '|'. Empty lines are left out. So 'a|1,2,3,4' is a line followed by a table of four
  // cells, and 'a|b|c' has no table left.
  const parts = Array.from(quill.root.children, (part) =>
    Array.from(
      part.matches('table') ? part.querySelectorAll('td') : [part],
      (cell) => cell.textContent,
    ).join(),
  )
  expect(parts.filter(Boolean).join('|')).toBe(wanted)
})

test('pictures come where they were put, and leave the keyboard where it is by then', async () => {
  const { area } = open('<p>ab</p>')
  const quill = Quill.find(area) as Quill
  const put = (index: number, ...names: string[]) =>
    quill.uploader.upload(
      new Range(index, 0),
      names.map((name) => new File([name], name, { type: 'image/png' })),
    )
  // The files are read later, so the two insertions below come first. 'before ' moves the place
  // from 1 to 8, and ' behind ' is written at just that place: the pictures must stay in front of
  // it.
  put(1, '1', '2')
  quill.insertText(0, 'before ', 'user')
  quill.insertText(8, ' behind ', 'user')
  const other = document.body.appendChild(document.createElement('input'))
  other.focus()
  await vi.waitFor(() => expect(area.querySelectorAll('img')).toHaveLength(2))
  const shown = quill
    .getContents()
    .ops.map(({ insert }) => (typeof insert === 'string' ? insert : insert?.image))
  expect(shown).toEqual([
    'before a',
    `data:image/png;base64,${btoa('1')}`,
    `data:image/png;base64,${btoa('2')}`,
    ' behind b\n',
  ])
  expect(document.activeElement).toBe(other)
  quill.focus()
  // The pictures stand at 8 and 9, so the kept cursor is behind them at 10. With the keyboard in
  // the editor, the next picture moves it on to 11.
  expect(quill.getSelection()?.index).toBe(10)
  put(10, '3')
  await vi.waitFor(() => expect(quill.getSelection()?.index).toBe(11))
})

test('a picture waits for the end of a word that is being composed', async () => {
  const { area, text } = open('<p>ab</p>')
  const quill = Quill.find(area) as Quill
  quill.uploader.upload(new Range(1, 0), [new File(['x'], 'a.png', { type: 'image/png' })])
  quill.root.dispatchEvent(new Event('compositionstart'))
  // Gives the file time to be read. Without the wait the picture would be missing anyway, and the
  // check would not show that the composition holds it back.
  await new Promise((later) => setTimeout(later, 100))
  expect(quill.root.querySelector('img')).toBeNull()
  quill.root.dispatchEvent(new Event('compositionend'))
  await vi.waitFor(() => expect(text()).toMatch(/^<p>a<img [^>]*>b<\/p>$/))
})

test('a picture stays out of the record that is shown before it has come', async () => {
  const { editor, area, text } = open('<p>a</p>')
  const quill = Quill.find(area) as Quill
  const picture = new File(['x'], 'a.png', { type: 'image/png' })
  quill.uploader.upload(new Range(0, 0), [picture])
  await vi.waitFor(() => expect(text()).toContain('<img'))
  // The first upload proves that pictures do arrive in this setting. The second is still under way
  // when `show` raises the count that its handler remembered, so it must no longer be inserted.
  quill.uploader.upload(new Range(0, 0), [picture])
  editor.show('<p>b</p>')
  // An absence can't be awaited with `waitFor`, which would be content at once, before a late
  // picture had its chance.
  await new Promise((later) => setTimeout(later, 50))
  expect(text()).toBe('<p>b</p>')
})

test.each([
  { text: 'x\ny\n' },
  { text: 'x\ny', html: '<ul><li>x</li><li>y</li></ul>' },
  { text: 'x y\n', html: '<table><tr><td>x y</td></tr></table>' },
])('what is pasted into a cell stays in it: %j', (copied) => {
  const { area } = open('')
  const quill = Quill.find(area) as Quill
  quill.clipboard.onPaste({ index: 0, length: 0 }, { html: '<table><tr><td>a</td><td>b</td></tr></table>' })
  // Index 1 is the end of the first cell, right behind 'a'. Line breaks, list entries and a table
  // in the copied content must all shrink to 'x y', with no third cell added.
  quill.clipboard.onPaste({ index: 1, length: 0 }, copied)
  expect(Array.from(area.querySelectorAll('td'), (cell) => cell.textContent)).toEqual(['ax y', 'b'])
})

const ofDocument = '<span><img src="file:///C:/Temp/clip_image001.png"></span>'

test('a picture that was copied from a document comes itself', async () => {
  const { area, text, onPicturesLost } = open('<p>ab</p>')
  const quill = Quill.find(area) as Quill
  quill.setSelection(1)
  // Stands in for the clipboard of a browser: `getData` answers with the same markup whatever type
  // is asked for, and the picture itself is among the files. The markup's own address leads to a
  // local file, so only the file can give the 'data:' address expected below.
  const copied = { files: [new File(['x'], 'a.png', { type: 'image/png' })], getData: () => ofDocument }
  const event = Object.assign(new Event('paste', { cancelable: true }), { clipboardData: copied })
  quill.root.dispatchEvent(event)
  await vi.waitFor(() => expect(text()).toMatch(/^<p>a<img src="data:image\/png[^>]*>b<\/p>$/))
  expect(onPicturesLost).not.toHaveBeenCalled()
})

test('a text from a document comes without the pictures that nobody else can load, and says so', () => {
  const { area, text, onPicturesLost } = open('')
  const quill = Quill.find(area) as Quill
  // The range covers all but the last line break, so each paste replaces the one before, and the
  // second check can't meet the picture of the first.
  const paste = (html: string) =>
    quill.clipboard.onPaste({ index: 0, length: quill.getLength() - 1 }, { html })
  paste('<p>a<img src="https://site.example/a.png"></p>')
  expect([text(), onPicturesLost.mock.calls.length]).toEqual([expect.stringContaining('<img'), 0])
  paste(`<p>a</p><p>${ofDocument}</p><p>b</p>`)
  expect([text(), onPicturesLost.mock.calls.length]).toEqual([expect.not.stringContaining('<img'), 1])
})

test('Tab passes a list by, and indents it for who writes', () => {
  const { area, text } = open('<p>a</p>')
  const quill = Quill.find(area) as Quill
  quill.formatLine(0, 1, 'list', 'bullet')
  // Tells whether the editor used the key: a prevented default means that it did, while false
  // leaves Tab to the browser, which moves on to the next field.
  const press = (key: string) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    quill.root.dispatchEvent(event)
    return event.defaultPrevented
  }
  quill.setSelection(0)
  expect([press('Tab'), text()]).toEqual([false, expect.not.stringContaining('ql-indent-1')])
  // Typing a letter is what makes Tab indent from here on, and Escape below ends that again.
  press('x')
  expect([press('Tab'), text()]).toEqual([true, expect.stringContaining('ql-indent-1')])
  press('Escape')
  expect(press('Tab')).toBe(false)
})
