declare module 'vue' {
  interface HTMLAttributes {
    /** Marks the buttons between which arrow keys move. */
    'data-entry'?: '' | boolean
  }
}

type Steps = Partial<Record<string, number>>

const upAndDown: Steps = { ArrowDown: 1, ArrowUp: -1 }
export const allArrows: Steps = { ...upAndDown, ArrowRight: 1, ArrowLeft: -1 }

/** Moves the focus along the buttons of a list that carry `data-entry`. */
export function moveFocus(event: KeyboardEvent, list: Element, steps: Steps = upAndDown): void {
  const entries = [...list.querySelectorAll<HTMLElement>('[data-entry]')]
  const target = targetOf(event.key, entries, steps)
  if (!target) return
  event.preventDefault()
  target.focus()
}

/** The same along tabs: the one with the focus is open. */
export function walkTabs(event: KeyboardEvent): void {
  moveFocus(event, event.currentTarget as Element, allArrows)
  if (event.defaultPrevented) (document.activeElement as HTMLElement).click()
}

function targetOf(key: string, entries: HTMLElement[], steps: Steps): HTMLElement | undefined {
  if (key === 'Home') return entries[0]
  if (key === 'End') return entries.at(-1)
  const step = steps[key]
  if (!step) return undefined
  const here = entries.findIndex((entry) => entry === document.activeElement)
  return here < 0 ? entries[0] : entries[(here + step + entries.length) % entries.length]
}
