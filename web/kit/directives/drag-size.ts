import type { Directive } from 'vue'
import { followDrag } from '../follow-drag'

export interface DragSizeOptions {
  /** Told "move" while the guide moves and "end" at the release, with the guide's position such as "230px". */
  fn: (phase: 'move' | 'end' | 'givenup', position: string) => void
}

interface Drag {
  /** The mouse, measured from the left edge of the bar's parent. */
  x: number
  /** From the left edge of the bar to that of the element behind it. */
  gap: number
  width: number
  sibling: string
}

const widest = 400
const narrowest = 160
const usual = 230

/** Where the guide stands for a mouse position: a menu pushed too narrow springs back to its usual width. */
export function guidePosition({ x, gap, width, sibling }: Drag): number {
  if (sibling === 'container-right') x = Math.min(Math.max(x, 0.2 * width - gap), 0.8 * width - gap)
  if (sibling === 'container-text') x = Math.max(Math.min(x, width - 14 - gap), 0.96 * width - gap)
  if (x > widest) return widest
  return x < narrowest ? usual : x
}

/** On the bar between the menu column and the main area: the user drags the column's width. */
export const dragSize: Directive<HTMLElement, DragSizeOptions> = {
  mounted(element, { value }) {
    element.addEventListener('mousedown', (press) => {
      const { target } = press
      if (target instanceof HTMLElement && target.className.includes('bar')) drag(press, target, value.fn)
    })
  },
}

function drag(press: MouseEvent, bar: HTMLElement, tell: DragSizeOptions['fn']): void {
  const parent = bar.parentElement
  if (!parent) return
  const next = bar.nextElementSibling instanceof HTMLElement ? bar.nextElementSibling : undefined
  // Measured once: the page hides parts of the main area while the guide moves.
  const { left, width } = parent.getBoundingClientRect()
  const gap = next ? next.getBoundingClientRect().left - bar.getBoundingClientRect().left : 0
  let x = 0

  const guide = document.createElement('div')
  guide.style.cssText =
    'position:absolute;height:100%;width:2px;border-left:2px solid #ccc;cursor:col-resize;z-index:100000;' +
    `left:${bar.offsetLeft}px;top:${bar.offsetTop}px`
  parent.append(guide)
  const page = document.body.style
  page.userSelect = 'none'

  const end = () => {
    page.userSelect = ''
    page.cursor = ''
    guide.remove()
  }

  followDrag(press, {
    move(event) {
      tell('move', guide.style.left)
      page.cursor = 'col-resize'
      x = guidePosition({ x: event.clientX - left, gap, width, sibling: next?.className ?? '' })
      guide.style.left = `${x}px`
    },
    drop() {
      if (x && next && gap) next.style.width = `${width - x - gap}px`
      if (x) tell('end', guide.style.left)
      end()
    },
    giveUp() {
      tell('givenup', guide.style.left)
      end()
    },
  })
}
