const controls = 'a, button, input, select, textarea, label, td, th, [role]'
const layers = '[popover], [role=dialog]'

interface Press {
  element: Element | null
  /** What lay over the page there. The element itself may be gone with the next press. */
  layer: Element | null
  /** Of a button that opens something. */
  isOpen: string | null
  x: number
  y: number
  time: number
  isFinger: boolean
}

let press: Press = { element: null, layer: null, isOpen: null, x: 0, y: 0, time: -Infinity, isFinger: false }
let before = press
/** The last one that has met something. */
let heard = press
let isStray = false

/**
 * The second click of two is for what the first one has met, or for the input that it has opened and entered there, such
 * as that of a cell. Nothing else that has come or moved under the pointer gets it, but for what says that each click
 * counts by `data-each-click`.
 */
export function keepSecondClicks(): void {
  for (const type of ['pointerdown', 'mousedown', 'mouseup', 'click', 'dblclick'])
    addEventListener(type, keep, true)
}

function keep(event: Event): void {
  const { type, target, detail, clientX: x, clientY: y, timeStamp: time, pointerType } = event as PointerEvent
  if (type === 'pointerdown') {
    // A list that keeps the keyboard where it is hears no `mousedown`.
    isStray = false
    // What a mask has taken from the button below it is no first click.
    before = press.element?.closest('.page-mask') ? { ...before, time: press.time } : press
    const element = target instanceof Element ? (target.closest(controls) ?? target) : null
    const layer = element?.closest(layers) ?? null
    const isOpen = element?.matches('button') ? element.ariaExpanded : null
    press = { element, layer, isOpen, x, y, time, isFinger: pointerType === 'touch' }
  } else if (type === 'mousedown') {
    // The first one has opened or closed something.
    const isTurned = press.element === before.element && press.isOpen !== before.isOpen
    isStray = detail > 1 && (isTurned || (press.element !== heard.element && isElsewhere(press, before)))
    if (!isStray) heard = press
  }
  // Keys and scripts click, too.
  if (!isStray || !detail || type === 'pointerdown') return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** Also of the same element: the first click may have opened or closed what belongs to it. */
export const isSecondClick = ({ detail }: MouseEvent): boolean =>
  detail > 1 && press.element === before.element

function isElsewhere({ element, layer, x, y, time, isFinger }: Press, first: Press): boolean {
  if (element?.closest('[data-each-click]')) return false
  // Fingers tap through choices that take each other's place. Buttons do something, and what opens or closes over the page
  // is another matter, too, as is what a choice leads on to.
  if (isFinger && layer === first.layer && !element?.closest('button, [data-leads-on]')) return false
  // The first one has met another frame.
  if (time - first.time > 1000) return true
  if (element === document.activeElement && element?.matches('input, textarea')) return false
  // Quick taps beside each other count as one double tap to browsers.
  return element !== first.element && Math.hypot(x - first.x, y - first.y) <= 20
}
