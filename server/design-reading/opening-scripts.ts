import type { AnyNode } from 'acorn'
import { onceFor } from '../../common/read-once'
import { lastName, partsOf } from '../../common/script-nodes'
import { isFunction, Script, type Source } from './script-writes'

/** What a script may open a form with: a dialog, or an address that it puts together. */
const opening = /\b(?:showDialog|openDrawer)\b|formid=['"`$]/
const formAddress = /^(?!https?:).*\b(?:p|sc)?show\?(?:[^'"`\s#]*&)?formid=$/i

interface ReadScript {
  script: Script
  nodes: AnyNode[]
}

function nodesIn(node: AnyNode): AnyNode[] {
  const nodes = [node]
  // What is found on the way is read too.
  for (const each of nodes) nodes.push(...partsOf(each))
  return nodes
}

function read(text: string): ReadScript[] {
  try {
    const script = new Script(text)
    return [{ script, nodes: nodesIn(script.program) }]
  } catch {
    // Whoever saved it was told.
    return []
  }
}

/**
 * The forms that scripts open: those that they name, "showDialog({ name: 'order' })", and those among which they choose, by
 * way of variables and functions too, "name: row.isbig ? 'project' : 'order'". What only a run can tell is left out.
 */
export function formsOpenedBy(texts: readonly string[]): string[] {
  const readOnce = onceFor(read)
  const scriptsWith = (name: string) =>
    texts.filter((text) => text.includes(name)).flatMap((text) => readOnce(text))
  const found = new Map<unknown, Source>()
  const keep = (source: Source) => {
    const key = typeof source === 'object' && 'node' in source ? source.node : source
    if (!found.has(key)) found.set(key, source)
  }

  function sourcesOf(source: Exclude<Source, string>): Source[] {
    if ('called' in source) {
      const { called, index } = source
      const calls = scriptsWith(called).flatMap(({ script }) => script.calls.get(called) ?? [])
      return calls.flatMap((given) => given[index] ?? [])
    }
    const { node, script } = source
    if (node.type === 'Identifier') return script.find(node)
    if (node.type !== 'CallExpression') return alternatives(node).map((part) => ({ node: part, script }))
    const name = lastName(node.callee) ?? ''
    return scriptsWith(name).flatMap((other) =>
      other.nodes
        .flatMap((each) => functionNamed(each, name))
        .flatMap(resultsOf)
        .map((result) => ({ node: result, script: other.script })),
    )
  }

  for (const { script, nodes } of texts
    .filter((text) => opening.test(text))
    .flatMap((text) => readOnce(text)))
    for (const node of nodes.flatMap(namesOpened)) keep({ node, script })
  // What is found on the way is followed too.
  for (const source of found.values()) if (typeof source === 'object') sourcesOf(source).forEach(keep)
  return [...found.keys()].flatMap((node) => {
    const { type, value } = Object(node) as Partial<Record<string, unknown>>
    return type === 'Literal' && typeof value === 'string' && value ? value : []
  })
}

/** The nodes that name a form where this one opens it. */
function namesOpened(node: AnyNode): AnyNode[] {
  if (node.type === 'BinaryExpression') return formAddress.test(endOf(node.left)) ? [node.right] : []
  if (node.type === 'TemplateLiteral')
    return node.expressions.filter((_, place) => formAddress.test(node.quasis[place]?.value.cooked ?? ''))
  if (node.type !== 'CallExpression' || !/^(?:showDialog|openDrawer)$/.test(lastName(node.callee) ?? ''))
    return []
  const [options] = node.arguments
  const settings = options?.type === 'ObjectExpression' ? options.properties : []
  const named = (wanted: string) =>
    settings.flatMap((each) =>
      each.type === 'Property' && lastName(each.key) === wanted ? [each.value] : [],
    )
  // With an address, which other settings may bring, the name is no form.
  const isForm = settings.every(({ type }) => type === 'Property') && !named('src').length
  return isForm ? named('name').slice(0, 1) : []
}

/** The last text of several that are joined. */
const endOf = (node: AnyNode): string =>
  node.type === 'BinaryExpression' ? endOf(node.right) : node.type === 'Literal' ? String(node.value) : ''

/** What an expression chooses among: "big ? a : b", "{ a: 'order' }[row.kind]". */
function alternatives(node: AnyNode): AnyNode[] {
  switch (node.type) {
    case 'ConditionalExpression':
      return [node.consequent, node.alternate]
    case 'LogicalExpression':
      return [node.left, node.right]
    case 'MemberExpression':
      return node.computed ? [node.object] : []
    case 'ObjectExpression':
      return node.properties.flatMap((each) => (each.type === 'Property' ? each.value : []))
    case 'ArrayExpression':
      return node.elements.filter((each) => each !== null)
    default:
      return []
  }
}

/** The function that a node declares under a name: "function open() …", "const open = () => …", "this.open = …". */
function functionNamed(node: AnyNode, name: string): AnyNode[] {
  if (node.type === 'FunctionDeclaration') return node.id?.name === name ? [node] : []
  if (!/^(?:VariableDeclarator|AssignmentExpression|Property)$/.test(node.type)) return []
  const [left, right] = partsOf(node)
  return left && right && isFunction(right) && lastName(left) === name ? [right] : []
}

function resultsOf(node: AnyNode): AnyNode[] {
  if (node.type === 'ArrowFunctionExpression' && node.expression) return [node.body]
  return nodesIn(node).flatMap((each) => (each.type === 'ReturnStatement' && each.argument) || [])
}
