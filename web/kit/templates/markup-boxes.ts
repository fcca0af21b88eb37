import {
  ElementTypes,
  findDir,
  findProp,
  NodeTypes,
  type ElementNode,
  type ParentNode,
} from '@vue/compiler-dom'

const boxes =
  /^(?:div|p|li|t[dh]|d[dt]|h[1-6]|section|article|header|footer|main|aside|nav|figure|blockquote|pre|button)$/

/** Its styles take it out of the lines around it. */
const isPlaced = (node: ElementNode) =>
  /\bposition\W+(?:absolute|fixed)/.test(findProp(node, 'style')?.loc.source ?? '')

/**
 * Marks what holds the markup that a template shows: the box around it, where its badges and bars find their place.
 * `markup.css` does the holding.
 */
export function markBoxes({ children }: ParentNode, around?: ElementNode): void {
  for (const node of children) {
    if (node.type !== NodeTypes.ELEMENT) continue
    const box = isPlaced(node) ? node : (around ?? node)
    if (findDir(node, 'html')) hold(box)
    // What is inside a control may be drawn elsewhere in the page.
    if (node.tagType === ElementTypes.COMPONENT) markBoxes(node)
    else if (node.tagType === ElementTypes.TEMPLATE) markBoxes(node, around)
    else markBoxes(node, boxes.test(node.tag) ? node : box)
  }
}

function hold(box: ElementNode): void {
  const { props, loc } = box
  if (props.some(({ name }) => name === 'data-markup')) return
  const content = isPlaced(box) ? 'placed' : ''
  const value = { type: NodeTypes.TEXT as const, content, loc }
  props.push({ type: NodeTypes.ATTRIBUTE, name: 'data-markup', nameLoc: loc, value, loc })
}
