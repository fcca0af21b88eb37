import type { ObjectDirective } from 'vue'

/** So long a finger rests before it takes hold, in ms. */
const rest = 500

/** Whether anything around an element scrolls up and down. */
function canScroll(element: Element | null): boolean {
  if (!element) return false
  const isScrolling =
    element === document.scrollingElement || /auto|scroll/.test(getComputedStyle(element).overflowY)
  return (isScrolling && element.scrollHeight > element.clientHeight + 1) || canScroll(element.parentElement)
}

function watchTouches(element: HTMLElement): void {
  let timer = 0
  let finger: Touch | undefined
  let isHeld = false

  function hold(): void {
    clearTimeout(timer)
    if (!finger) return
    isHeld = true
    const touches = [finger]
    const given = {
      bubbles: true,
      cancelable: true,
      touches,
      targetTouches: touches,
      changedTouches: touches,
    }
    finger.target.dispatchEvent(new TouchEvent('touchstart', given))
  }

  function start(event: TouchEvent): void {
    if (!event.isTrusted) return
    clearTimeout(timer)
    isHeld = event.touches.length > 1 || !canScroll(element.parentElement)
    finger = event.touches[0]
    if (isHeld) return
    event.stopPropagation()
    timer = window.setTimeout(hold, rest)
  }

  function move(event: TouchEvent): void {
    const [now] = event.touches
    if (!isHeld && finger && now) {
      if (Math.abs(now.clientX - finger.clientX) > Math.abs(now.clientY - finger.clientY)) hold()
      else end()
    }
    if (isHeld) event.preventDefault()
  }

  function end(): void {
    clearTimeout(timer)
    finger = undefined
  }

  const options = { capture: true, passive: false }
  element.addEventListener('touchstart', start, options)
  element.addEventListener('touchmove', move, options)
  element.addEventListener('touchend', end, options)
  element.addEventListener('touchcancel', end, options)
  element.addEventListener('contextmenu', (event) => finger && event.preventDefault())
}

/**
 * For a drawing that can be moved and may fill a phone's page: a finger that swipes up or down scrolls the page. The
 * drawing gets the touch once the finger has rested on it or moves sideways, when there are two, or where nothing scrolls.
 */
export const movableByTouch: ObjectDirective<HTMLElement> = { mounted: watchTouches }
