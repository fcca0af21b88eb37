const steps: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1, Home: -Infinity, End: Infinity }

/**
 * The Tab key leads to where one writes, and from there with Shift to the toolbar. It passes that in one step, as arrow keys
 * walk through its tools.
 */
export function makeOneTabStop(toolbar: HTMLElement, area: HTMLElement): void {
  const tools = [...toolbar.querySelectorAll<HTMLElement>('button, .ql-picker-label')]
  let [current] = tools
  function setOpen(isOpen: boolean): void {
    for (const tool of tools) tool.tabIndex = isOpen && tool === current ? 0 : -1
  }
  setOpen(false)
  for (const part of [toolbar, area]) {
    part.addEventListener('focusin', ({ target }) => {
      current = tools.find((tool) => tool === target) ?? current
      setOpen(true)
    })
    part.addEventListener('focusout', () => setOpen(false))
  }
  toolbar.addEventListener('keydown', (event) => {
    const place = tools.indexOf(event.target as HTMLElement)
    const step = steps[event.key]
    if (place < 0 || !step) return
    event.preventDefault()
    tools[Math.min(Math.max(place + step, 0), tools.length - 1)]?.focus()
  })
}
