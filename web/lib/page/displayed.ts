/** Whether the user can get to see the element without opening anything: a dialog, a tab of the page or of the main frame. */
export function isDisplayed(element: Element): boolean {
  if (!element.checkVisibility({ visibilityProperty: true })) return false
  const frame = element.ownerDocument.defaultView?.frameElement
  return !frame || isDisplayed(frame)
}
