/** An element with its properties set. */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
): HTMLElementTagNameMap[Tag] {
  return Object.assign(document.createElement(tag), properties)
}

const mayBeTall = /^[^]{60}|\n/

function boxed(node: Text): HTMLElement {
  const box = element('span', { className: 'long-text' })
  box.append(node)
  return box
}

/**
 * Shows a text in a cell, cheaply by its text node. Markup of a design is drawn without what runs; the cleaner for it
 * comes on first use.
 */
export function putContent(cell: HTMLElement, node: Text, text: string, mayHoldMarkup: boolean): void {
  node.data = text
  // A cell is as high as its text. Few are long enough to need a box that keeps their row in sight.
  if (mayBeTall.test(text)) cell.replaceChildren(boxed(node))
  else if (node.parentNode !== cell) cell.replaceChildren(node)
  if (!mayHoldMarkup || !/[<&]/.test(text)) return
  void import('@/kit/markup').then(
    ({ styledMarkup }) => {
      if (node.data === text) cell.innerHTML = styledMarkup(text)
    },
    () => undefined,
  )
}
