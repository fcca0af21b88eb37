/** Vant's wheels hear taps alone, and each of their many lines is a stop for the Tab key. */
const wheel = '.van-picker-column'
const chosen = '.van-picker-column__item--selected'
const confirm = '.van-picker__confirm'

const focus = (element?: Element | null) =>
  (element as HTMLElement | undefined)?.focus({ preventScroll: true })

/** The wheels of a closed tab stand beside those in view. */
const isInView = (element: Element) => !element.closest('.van-tab__panel-wrapper--inactive')

export const focusWheel = (picker: HTMLElement | null): void => focus(picker?.querySelector(chosen))

/** Up and down turn a wheel, Tab, left and right lead to the next one, and Enter confirms. */
export function turnWithKeys(event: KeyboardEvent): void {
  const { key, shiftKey } = event
  const picker = event.currentTarget as HTMLElement
  const at = event.target as HTMLElement
  const column = at.closest(wheel)

  if (key === 'Enter' && column) picker.querySelector<HTMLElement>(confirm)?.click()
  else if (key === 'Tab' || (column && (key === 'ArrowLeft' || key === 'ArrowRight'))) {
    const stops = [
      ...picker.querySelectorAll(['.van-picker__cancel', confirm, '.van-tab', chosen].join()),
    ].filter(isInView)
    const place = stops.findIndex((stop) => stop === at || column?.contains(stop))
    const step = key === 'ArrowLeft' || (key === 'Tab' && shiftKey) ? -1 : 1
    focus(stops.at((place + step) % stops.length))
  } else if (column && (key === 'ArrowUp' || key === 'ArrowDown')) {
    const next = key === 'ArrowUp' ? at.previousElementSibling : at.nextElementSibling
    ;(next as HTMLElement | null)?.click()
    focus(next)
  } else return
  event.preventDefault()
}
