import type { ObjectDirective } from 'vue'
import { isDragged } from '../follow-drag'

/** So long a finger rests, in ms, before it drags. One that moves earlier scrolls. */
export const fingerRest = 300

type Begin = (press: PointerEvent) => void
const begins = new WeakMap<HTMLElement, Begin>()

function watchPresses(element: HTMLElement): void {
  let isHeld = false

  function press(event: PointerEvent): void {
    isHeld = false
    const begin = () => begins.get(element)?.(event)
    if (event.pointerType === 'mouse') return begin()
    if (!event.isPrimary) return
    const following = new AbortController()
    const { signal } = following
    const timer = setTimeout(() => {
      following.abort()
      isHeld = true
      begin()
    }, fingerRest)
    signal.addEventListener('abort', () => clearTimeout(timer))
    const end = () => following.abort()
    addEventListener('pointermove', (now) => isDragged(event, now) && end(), { signal })
    for (const type of ['pointerdown', 'pointerup', 'pointercancel'])
      addEventListener(type, end, { signal, capture: true })
  }

  element.addEventListener('pointerdown', press)
  // Browsers ask at the first touch who may keep them from scrolling.
  element.addEventListener('touchmove', (event) => isHeld && event.preventDefault(), { passive: false })
}

/**
 * For what can be dragged, or holds such parts, where the page scrolls: tells of a press that may begin a drag. That of a
 * mouse does at once, that of a finger once it has rested.
 */
export const grip: ObjectDirective<HTMLElement, Begin> = {
  mounted(element, { value }) {
    begins.set(element, value)
    watchPresses(element)
  },
  updated: (element, { value }) => void begins.set(element, value),
}
