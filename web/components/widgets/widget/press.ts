import { callMember, type Widget } from './widget'

/**
 * For elements that are clicked but hold markup or other controls, as no button may: attributes and listeners that make
 * one by mouse and by keyboard. Nothing, where a click would do nothing.
 */
export function pressable(act: (() => void) | false): object {
  if (!act) return {}
  return {
    role: 'button',
    tabindex: 0,
    onClick: act,
    onKeydown(event: KeyboardEvent) {
      // A link inside has its own keys.
      if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return
      event.preventDefault()
      act()
    },
  }
}

/** The same for an element whose click runs a script of its widget, where there is one. */
export function pressToRun(widget: Widget, script: string, ...given: unknown[]): object {
  return pressable(Boolean(widget[script]) && (() => void callMember(widget, script, ...given)))
}
