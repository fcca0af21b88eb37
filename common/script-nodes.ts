import { parse, type AnyNode, type Program } from 'acorn'

/** The tree of a stored script, which is the body of a function. Throws what no browser would run. */
export const parseScript = (text: string): Program =>
  parse(text, { ecmaVersion: 'latest', allowReturnOutsideFunction: true, allowAwaitOutsideFunction: true })

const isNode = (value: unknown): value is AnyNode => value instanceof Object && 'start' in value
export const partsOf = (node: AnyNode): AnyNode[] => Object.values(node).flat().filter(isNode)

/** A node with all that stands in it, as far as parts are entered. */
export function nodesIn(node: AnyNode, isEntered: (part: AnyNode) => boolean = () => true): AnyNode[] {
  const nodes = [node]
  // What is found on the way is read too.
  for (const each of nodes) nodes.push(...partsOf(each).filter(isEntered))
  return nodes
}

/** "data" of `this.form.data`. */
export function lastName(node: AnyNode): string | undefined {
  if (node.type === 'Identifier') return node.name
  if (node.type === 'Literal') return String(node.value)
  if (node.type !== 'MemberExpression') return undefined
  return node.computed && node.property.type !== 'Literal' ? undefined : lastName(node.property)
}
