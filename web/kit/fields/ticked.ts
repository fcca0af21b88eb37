import type { ObjectDirective } from 'vue'

/** What each box or radio button was last drawn as. */
const drawn = new WeakMap<Element, boolean>()

function draw(mark: HTMLInputElement, isTicked: boolean): void {
  drawn.set(mark, isTicked)
  if (mark.checked !== isTicked) mark.checked = isTicked
}

/** A click on one radio button changes another of its name too. */
function drawAgain(mark: HTMLInputElement): void {
  const page = mark.getRootNode() as ParentNode
  const marks = mark.type === 'radio' ? page.querySelectorAll<HTMLInputElement>('input[type=radio]') : [mark]
  for (const one of marks) {
    const isTicked = one.name === mark.name ? drawn.get(one) : undefined
    if (isTicked !== undefined) draw(one, isTicked)
  }
}

/**
 * Ticks a box or a radio button, in place of `:checked`. The browser changes them with the click, before anybody has
 * agreed. Where the value then stays, or a script takes it back at once, `:checked` has nothing to draw.
 */
export const ticked: ObjectDirective<HTMLInputElement, boolean> = {
  beforeMount(mark, { value }) {
    draw(mark, value)
    // Not before all listeners have read the element and the page was drawn.
    mark.addEventListener('change', () => setTimeout(drawAgain, 0, mark))
  },
  updated: (mark, { value }) => draw(mark, value),
}
