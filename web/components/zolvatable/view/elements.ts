/** An element with its properties set. */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
): HTMLElementTagNameMap[Tag] {
  return Object.assign(document.createElement(tag), properties)
}

/**
 * Shows a text in a cell, cheaply by its text node. Markup of a design is drawn without what runs; the cleaner for it
 * comes on first use.
 */
export function putContent(cell: HTMLElement, node: Text, text: string, mayHoldMarkup: boolean): void {
  if (node.parentNode !== cell) cell.replaceChildren(node)
  node.data = text
  if (!mayHoldMarkup || !/[<&]/.test(text)) return
  void import('../../../kit/markup').then(
    ({ styledMarkup }) => {
      if (node.data === text) cell.innerHTML = styledMarkup(text)
    },
    () => undefined,
  )
}
