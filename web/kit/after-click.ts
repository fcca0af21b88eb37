/** Somebody has pressed something, and the click has yet to come. */
let isPressed = false
const waiting: (() => void)[] = []

/** A finger's click comes some time after the finger has left, and not at all when it has scrolled. */
const patience = 300

/** Keeps in mind when somebody is pressing something on the page. */
export function followPresses(): void {
  let end: number | undefined
  const endPress = () => {
    clearTimeout(end)
    isPressed = false
    for (const work of waiting.splice(0)) setTimeout(work)
  }
  const on = (
    type: 'pointerdown' | 'pointerup' | 'pointercancel' | 'contextmenu' | 'click',
    act: (event: PointerEvent) => void,
  ) => addEventListener(type, act as (event: Event) => void, true)
  on('pointerdown', () => {
    clearTimeout(end)
    isPressed = true
  })
  on('pointerup', ({ pointerType }) => {
    end = window.setTimeout(endPress, pointerType === 'touch' ? patience : 0)
  })
  on('pointercancel', endPress)
  // Some systems keep the end of the press to themselves when their menu has come.
  on('contextmenu', endPress)
  on('click', endPress)
}

/** Does some work that moves or covers what is on the page: at once, or after the click that somebody has begun on it. */
export function afterClick(work: () => void): void {
  if (isPressed) waiting.push(work)
  else work()
}
