/** Notes where an element stands. Called later, it stands there again. */
export function placeOf(element: Element): () => void {
  const { parentElement: list, nextElementSibling: next } = element
  return () => {
    const isMoved = element.parentElement !== list || element.nextElementSibling !== next
    if (isMoved) list?.insertBefore(element, next?.parentElement === list ? next : null)
  }
}
