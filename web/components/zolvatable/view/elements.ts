import type { Directive } from 'vue'
import { shortened } from '@common/shortened'
import { drawMarkup } from '@/kit/markup-text'
import { textOf } from '@/lib/format/text'
import { figureLength } from '../core/figure'

/** An element with its properties set. */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
): HTMLElementTagNameMap[Tag] {
  return Object.assign(document.createElement(tag), properties)
}

const mayBeTall = /^[^]{60}|\n/
/** Nobody reads on in a cell, and the browser takes half a second to lay out a million letters. */
const longestShown = 4000

/** The element in a cell that holds its text. */
function boxOf(cell: HTMLElement, node: Text): HTMLElement {
  const { parentElement: parent } = node
  if (parent?.parentElement === cell) return parent
  const box = element('span', {})
  box.append(node)
  cell.replaceChildren(box)
  return box
}

/** Shows a text in a cell, cheaply by its text node. Markup of a design is drawn without what runs. */
export function putContent(cell: HTMLElement, node: Text, content: string, mayHoldMarkup: boolean): void {
  const text = shortened(content, longestShown)
  node.data = text
  const length = figureLength(text)
  if (length) {
    const box = boxOf(cell, node)
    box.className = text.includes(' ') ? 'unbroken pair' : 'unbroken'
    box.style.setProperty('--length', String(length))
  }
  // A cell is as high as its text. Few are long enough to need a box that keeps their row in sight.
  else if (mayBeTall.test(text)) boxOf(cell, node).className = 'long-text'
  else if (node.parentNode !== cell) cell.replaceChildren(node)
  if (mayHoldMarkup) drawMarkup(cell, content, 'script', () => node.data === text)
}

/** Shows a value as cells show a text. */
export const cellText: Directive<HTMLElement, unknown> = (cell, { value, oldValue }) => {
  if (value !== oldValue || !cell.firstChild) putText(cell, textOf(value))
}

/** The same once and for all. */
export function putText<Cell extends HTMLElement>(cell: Cell, text: string): Cell {
  putContent(cell, document.createTextNode(''), text, false)
  return cell
}
