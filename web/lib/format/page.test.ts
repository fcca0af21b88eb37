// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { exeCommandCopyText, selectRange } from './clipboard'
import { hexToRgb } from './colours'

beforeEach(() => void (document.body.innerHTML = ''))

test('colours get a transparency', () => {
  const surface = { fillStyle: '' }
  // Acts as a canvas that reads a named colour back as hexadecimal text, which `colorNameToHex`
  // relies on.
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({
    set fillStyle(colour: string) {
      surface.fillStyle = colour === 'red' ? '#ff0000' : colour
    },
    get fillStyle() {
      return surface.fillStyle
    },
  } as CanvasRenderingContext2D)
  // "#abc" is doubled to "aabbcc", which is 170, 187, 204. Five digits fit neither form, so each
  // part becomes 0.
  expect([hexToRgb('#abc', 0.5), hexToRgb('red', 1), hexToRgb('#12345', 1)]).toEqual([
    'rgba(170,187,204,0.5)',
    'rgba(255,0,0,1)',
    'rgba(0,0,0,1)',
  ])
})

test('copying leaves the page as it was and tells when it failed', () => {
  document.body.innerHTML = '<div role="dialog"><input></div>'
  const input = document.querySelector('input')
  input?.focus()
  const copied: unknown[] = []
  // Each call adds two entries, so the length is 2 in the first call, which reports success, and 4
  // in the second, which reports failure.
  document.execCommand = () => {
    const area = document.activeElement as HTMLTextAreaElement
    copied.push(area.value, area.parentElement?.getAttribute('role'))
    return copied.length === 2
  }
  expect(exeCommandCopyText('订单\n1')).toBe(true)
  expect(copied).toEqual(['订单\n1', 'dialog'])
  expect(document.activeElement).toBe(input)

  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  expect(exeCommandCopyText('x')).toBe(false)
  expect(log).toHaveBeenCalledOnce()
  expect(document.querySelector('textarea')).toBeNull()
})

test('an element is selected once in a row', () => {
  const [first, second] = [document.createElement('p'), document.createElement('p')]
  const select = vi.spyOn(Selection.prototype, 'selectAllChildren')
  // `undefined` neither selects nor forgets the last element, so the `first` after it is skipped;
  // `second` in between makes the final one count again.
  for (const element of [first, first, undefined, first, second, first]) selectRange(element)
  expect(select.mock.calls.flat()).toEqual([first, second, first])
})
