/** Vant's wheels hear taps alone, and each of their many lines is a stop for the Tab key. */
const wheel = '.van-picker-column'
const chosen = '.van-picker-column__item--selected'
const buttons = ['.van-picker__cancel', '.van-picker__confirm'] as const

const focus = (element?: Element | null) =>
  (element as HTMLElement | undefined)?.focus({ preventScroll: true })

/** The wheels of a closed tab stand beside those in view. */
const isInView = (element: Element) => !element.closest('.van-tab__panel-wrapper--inactive')

export const focusWheel = (picker: HTMLElement | null): void => focus(picker?.querySelector(chosen))

/** Up and down turn a wheel, Tab, left and right lead to the next one, Enter confirms and Escape cancels. */
export function turnWithKeys(event: KeyboardEvent): void {
  const { key, shiftKey } = event
  const picker = event.currentTarget as HTMLElement
  const at = event.target as HTMLElement
  const column = at.closest(wheel)
  const [cancel, confirm] = buttons.map((each) => picker.querySelector<HTMLElement>(each))

  if (key === 'Escape') cancel?.click()
  else if (key === 'Enter' && column) confirm?.click()
  else if (key === 'Tab' || (column && (key === 'ArrowLeft' || key === 'ArrowRight'))) {
    const stops = [...picker.querySelectorAll([...buttons, '.van-tab', chosen].join())].filter(isInView)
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
