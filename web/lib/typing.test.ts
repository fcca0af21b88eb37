// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { toast } from './messages'
import { tellCutPaste } from './typing'

vi.mock('./messages')

test.each([
  ['what fits', 5, 3, 'de', false],
  ['what is cut', 5, 3, 'def', true],
  ['what fits in place of the selection', 5, 0, 'defgh', false],
  ['anything without a limit', undefined, 3, 'defgh', false],
])('pasting %s', (_, most, from, text, isTold) => {
  vi.mocked(toast.warning).mockClear()
  const target = Object.assign(document.createElement('input'), { value: 'abc' }, most && { maxLength: most })
  target.setSelectionRange(from, 3)
  tellCutPaste({ target, clipboardData: { getData: () => text } } as unknown as ClipboardEvent)
  expect(vi.mocked(toast.warning).mock.calls.length > 0).toBe(isTold)
})
