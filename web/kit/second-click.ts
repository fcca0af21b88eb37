const controls = 'a, button, input, select, textarea, label, td, th, [role]'

/** What is pressed, and what the first of some quick clicks has met. */
let pressed: Element | null = null
let first: Element | null = null

/**
 * The second click of two is for what the first one has met, or for the input that it has opened and entered there, such
 * as that of a cell. Nothing else that has come or moved under the pointer gets it.
 */
export function keepSecondClicks(): void {
  for (const type of ['pointerdown', 'mousedown', 'mouseup', 'click']) addEventListener(type, keep, true)
}

function keep(event: Event): void {
  const { type, target, detail } = event as MouseEvent
  if (type === 'pointerdown')
    pressed = target instanceof Element ? (target.closest(controls) ?? target) : null
  else if (detail === 1) first = pressed
  else if (detail > 1 && pressed !== first && !isEntered(pressed)) {
    event.preventDefault()
    event.stopImmediatePropagation()
    // Whoever goes on clicking means it.
    if (type === 'click') first = pressed
  }
}

const isEntered = (element: Element | null) =>
  element === document.activeElement && element?.matches('input, textarea')
