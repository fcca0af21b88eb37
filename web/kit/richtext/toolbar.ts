const steps: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1, Home: -Infinity, End: Infinity }

/** The Tab key passes a toolbar in one step, as arrow keys walk through its tools. */
export function makeOneTabStop(toolbar: HTMLElement): void {
  const tools = [...toolbar.querySelectorAll<HTMLElement>('button, .ql-picker-label')]
  const enter = (entered: HTMLElement | undefined) => {
    for (const tool of tools) tool.tabIndex = tool === entered ? 0 : -1
  }
  enter(tools[0])
  toolbar.addEventListener('focusin', ({ target }) => {
    if (tools.includes(target as HTMLElement)) enter(target as HTMLElement)
  })
  toolbar.addEventListener('keydown', (event) => {
    const place = tools.indexOf(event.target as HTMLElement)
    const step = steps[event.key]
    if (place < 0 || !step) return
    event.preventDefault()
    tools[Math.min(Math.max(place + step, 0), tools.length - 1)]?.focus()
  })
}
