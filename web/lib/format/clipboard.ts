/** Copies a text to the clipboard, also where the page has no secure origin; false when that failed. */
export function exeCommandCopyText(text: string): boolean {
  const focused = document.activeElement
  const area = document.createElement('textarea')
  area.value = text
  area.style.position = 'fixed'
  area.style.opacity = '0'
  // An open dialog takes the focus back from everything outside it.
  const page = focused?.closest('[role="dialog"]') ?? document.body
  page.append(area)
  try {
    area.focus({ preventScroll: true })
    area.select()
    if (!document.execCommand('copy')) throw new Error('The browser did not copy the text')
    return true
  } catch (error) {
    console.error(error)
    return false
  } finally {
    area.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}

let selected: Element | undefined

/** Selects the text of an element, unless the previous call selected the same one. */
export function selectRange(element?: Element | null): void {
  if (!element || element === selected) return
  selected = element
  getSelection()?.selectAllChildren(element)
}
