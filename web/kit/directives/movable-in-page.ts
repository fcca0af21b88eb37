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

function watchWheel(element: HTMLElement): void {
  let isMeant = false
  element.addEventListener('pointerenter', () => (isMeant = false))
  element.addEventListener('pointermove', () => (isMeant = true))
  const turn = (event: WheelEvent) => {
    if (!isMeant && !event.ctrlKey && canScroll(element.parentElement)) event.stopPropagation()
  }
  element.addEventListener('wheel', turn, { capture: true, passive: true })
}

/**
 * For a drawing that can be moved and may fill a page that scrolls. A finger that swipes up or down scrolls the page: the
 * drawing gets the touch once the finger has rested on it or moves sideways, when there are two, or where nothing scrolls.
 * So does a wheel that has brought the drawing below the pointer: it zooms once the pointer has moved there.
 */
export const movableInPage: ObjectDirective<HTMLElement> = {
  mounted(element) {
    watchTouches(element)
    watchWheel(element)
  },
}
