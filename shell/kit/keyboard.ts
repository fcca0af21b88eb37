import { isWordKey } from '@common/word-keys'

/** To the input method, whoever else listens. */
export function leaveWordKeys(): void {
  addEventListener('keydown', (event) => isWordKey(event) && event.stopImmediatePropagation(), true)
}

/** Vant's switches, radio buttons and rows take the focus but hear taps alone. */
export function tapWithKeys(): void {
  addEventListener('keydown', (event) => {
    const { key, target } = event
    if (event.defaultPrevented || (key !== ' ' && key !== 'Enter') || !(target instanceof HTMLElement)) return
    if (!target.matches('[role][tabindex]:not(button, a, input, textarea, select)')) return
    event.preventDefault()
    target.click()
  })
}
