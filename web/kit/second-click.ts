const controls = 'a, button, input, select, textarea, label, td, th, [role]'

interface Press {
  element: Element | null
  x: number
  y: number
}

/** The press under way, and the first of some quick ones. */
let press: Press = { element: null, x: 0, y: 0 }
let first = press

/**
 * The second click of two is for what the first one has met, or for the input that it has opened and entered there, such
 * as that of a cell. Nothing else that has come or moved under the pointer gets it.
 */
export function keepSecondClicks(): void {
  for (const type of ['pointerdown', 'mousedown', 'mouseup', 'click']) addEventListener(type, keep, true)
}

function keep(event: Event): void {
  const { type, target, detail, clientX: x, clientY: y } = event as MouseEvent
  if (type === 'pointerdown')
    press = { element: target instanceof Element ? (target.closest(controls) ?? target) : null, x, y }
  // Quick taps beside each other count as one double tap to browsers.
  else if (detail === 1 || Math.hypot(press.x - first.x, press.y - first.y) > 20) first = press
  else if (detail > 1 && press.element !== first.element && !isEntered(press.element)) {
    event.preventDefault()
    event.stopImmediatePropagation()
    // Whoever goes on clicking means it.
    if (type === 'click') first = press
  }
}

const isEntered = (element: Element | null) =>
  element === document.activeElement && element?.matches('input, textarea')
