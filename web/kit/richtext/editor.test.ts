// @vitest-environment happy-dom
import Quill from 'quill'
import { expect, test, vi } from 'vitest'
import { createRichTextEditor } from './editor'
import { editorOption } from './settings'

function open(markup: string) {
  const area = document.createElement('div')
  document.body.appendChild(document.createElement('div')).append(area)
  const onChange = vi.fn<(markup: string) => void>()
  const editor = createRichTextEditor(area, editorOption(), { markup, texts: { bold: '加粗' }, onChange })
  return { editor, onChange, area, text: () => area.querySelector('.ql-editor')?.innerHTML }
}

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
  const quill = Quill.find(area)
  if (quill instanceof Quill) quill.deleteText(0, 2, 'user')
  expect(onChange).toHaveBeenLastCalledWith('')
})

test('blanks stay as they were written', () => {
  const markup = '<p>a</p><p>  b   c <strong>d</strong> e</p><p>　　您好　您好</p>'
  expect(open(markup).text()?.replaceAll('&nbsp;', ' ')).toBe(markup)
})

test('Tab passes a list by, and indents it for who writes', () => {
  const { area, text } = open('<p>a</p>')
  const quill = Quill.find(area) as Quill
  quill.formatLine(0, 1, 'list', 'bullet')
  const press = (key: string) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    quill.root.dispatchEvent(event)
    return event.defaultPrevented
  }
  quill.setSelection(0)
  expect([press('Tab'), text()]).toEqual([false, expect.not.stringContaining('ql-indent-1')])
  press('x')
  expect([press('Tab'), text()]).toEqual([true, expect.stringContaining('ql-indent-1')])
  press('Escape')
  expect(press('Tab')).toBe(false)
})
