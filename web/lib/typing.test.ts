// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { toast } from './messages'
import { tellCut, tellMistyped } from './typing'

// Vitest hoists this above the imports, so `tellCut` and `tellMistyped` call the same mocked
// `toast` that the tests look at.
vi.mock('./messages')

// The field holds 'abc'. With room for 5 and the caret at its end, 'de' gives 3 - 0 + 2 = 5 and
// fits, while 'def' gives 6 and is told.
test.each<[string, number | undefined, number, string, boolean, string?, boolean?]>([
  ['what fits', 5, 3, 'de', false],
  ['what is cut', 5, 3, 'def', true],
  ['what fits in place of the selection', 5, 0, 'defgh', false],
  ['anything without a limit', undefined, 3, 'defgh', false],
  ['a letter too many', 3, 3, 'f', false],
  ['a composed word that fits', 3, 3, 'bc', false, 'compositionend'],
  ['a composed word that is cut', 3, 3, 'bcd', true, 'compositionend'],
  ['a word that is still composed', 3, 3, 'de', false, 'beforeinput', true],
])('adding %s', (_, most, from, text, isTold, type = 'beforeinput', isComposing = false) => {
  vi.mocked(toast.warning).mockClear()
  // Without a limit, `Object.assign` skips the undefined source and `maxLength` stays negative,
  // which `tellCut` takes as unlimited.
  const target = Object.assign(document.createElement('input'), { value: 'abc' }, most && { maxLength: most })
  target.setSelectionRange(from, 3)
  tellCut({ type, target, data: text, isComposing } as unknown as InputEvent)
  expect(vi.mocked(toast.warning).mock.calls.length > 0).toBe(isTold)
})

test('whoever types a date that can be read in two ways hears what to do', () => {
  // Only the first can be two dates, 3 May or 5 March; no month 31 exists, so the second gets the
  // plain hint.
  for (const typed of ['3/5/2024', '31/2/2024']) tellMistyped(typed, 'date')
  expect(
    vi
      .mocked(toast.warning)
      .mock.calls.slice(-2)
      .map(([text]) => String(text)),
  ).toEqual([expect.stringContaining('按年、月、日的顺序'), expect.stringContaining('不是有效的日期')])
})
