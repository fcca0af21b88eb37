// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp, h, withDirectives } from 'vue'
import { fingerRest, grip } from './grip'

test.each([
  ['mouse', [], 0, true],
  ['touch', [], fingerRest - 1, false],
  ['touch', [], fingerRest, true],
  ['touch', ['pointermove'], fingerRest, false],
  ['touch', ['pointerup'], fingerRest, false],
  ['touch', ['pointercancel'], fingerRest, false],
])('a %s that meets %j begins a drag after %i ms: %s', (pointerType, met, time, isBegun) => {
  // The fake clock has to be in place before the press, which starts the timer of a resting
  // finger.
  vi.useFakeTimers()
  const begin = vi.fn()
  const page = document.createElement('div')
  // The element must hang in the document, because the listeners that end a finger's wait sit on
  // the window and get only what bubbles up to it.
  document.body.replaceChildren(page)
  createApp(() => withDirectives(h('p'), [[grip, begin]])).mount(page)
  const part = page.querySelector('p')
  const tell = (type: string, clientX = 0) =>
    part?.dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, pointerType, clientX }))
  tell('pointerdown')
  // A move lands 20 pixels from the press, which is enough to count as a drag and stop the timer.
  for (const type of met) tell(type, 20)
  vi.advanceTimersByTime(time)
  expect(begin).toHaveBeenCalledTimes(Number(isBegun))
  // A held part keeps the page from scrolling.
  const scroll = new Event('touchmove', { bubbles: true, cancelable: true })
  part?.dispatchEvent(scroll)
  // A mouse press begins a drag without marking the part as held, so its touchmove isn't
  // prevented.
  expect(scroll.defaultPrevented).toBe(isBegun && pointerType === 'touch')
})
