import type { AnyNode } from 'acorn'
import { onceFor } from '../../common/read-once'
import { lastName, nodesIn, partsOf } from '../../common/script-nodes'
import { isFunction, Script, type Source } from './script-writes'

/** A form that something opens. */
export interface OpenedForm {
  id: string
  /** The script or the settings of the design that name it. */
  namedIn: unknown
  /** "#/show?formid=order", where an address opens it. */
  address?: string
  /** What kind of page a dialog or drawer takes it for: "portal", or none. "*" where only a run can tell. */
  type?: string
  /** The names of what the form is given, `formpara`, as far as that is written out. */
  given?: string[] | undefined
}

/** What a script may open a form with: a dialog, or an address that it puts together. */
const opening = /\b(?:showDialog|openDrawer|showPortalDialog)\b|formid=['"`$]/
const dialogs = /^(?:showDialog|openDrawer|showPortalDialog)$/
const formAddress = /^(?!https?:).*\b((?:p|sc)?show\?(?:[^'"`\s#]*&)?formid=)$/i

interface ReadScript {
  script: Script
  nodes: AnyNode[]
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
 * way of variables and functions too, "name: row.isbig ? 'project' : 'order'". What only a run can tell is left out. With
 * each comes the script that names it.
 */
export function formsOpenedBy(texts: readonly string[]): OpenedForm[] {
  const readOnce = onceFor(read)
  const scriptsWith = onceFor((name: string) =>
    texts.filter((text) => text.includes(name)).flatMap((text) => readOnce(text)),
  )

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

  function namesFrom(start: Source): Pick<OpenedForm, 'id' | 'namedIn'>[] {
    const found = new Map<unknown, Source>()
    const keep = (source: Source) => {
      const key = typeof source === 'object' && 'node' in source ? source.node : source
      if (!found.has(key)) found.set(key, source)
    }
    keep(start)
    // What is found on the way is followed too.
    for (const source of found.values()) if (typeof source === 'object') sourcesOf(source).forEach(keep)
    return [...found.values()].flatMap((source) => {
      if (typeof source !== 'object' || !('node' in source) || source.node.type !== 'Literal') return []
      const { value } = source.node
      return typeof value === 'string' && value ? { id: value, namedIn: source.script.text } : []
    })
  }

  return texts
    .filter((text) => opening.test(text))
    .flatMap((text) => readOnce(text))
    .flatMap(({ script, nodes }) =>
      nodes.flatMap(openingsIn).flatMap(({ name, page, ...how }) =>
        namesFrom({ node: name, script }).map((named) => ({
          ...named,
          ...how,
          ...(page && { address: `#/${page}${named.id}` }),
        })),
      ),
    )
}

/** How this node opens a form, and the node that names it. */
interface Opening extends Pick<OpenedForm, 'type' | 'given'> {
  name: AnyNode
  /** "show?formid=" */
  page?: string | undefined
}

function openingsIn(node: AnyNode): Opening[] {
  const byAddress = (text: string, name?: AnyNode) => {
    const [, page] = formAddress.exec(text) ?? []
    return page && name ? [{ name, page }] : []
  }
  if (node.type === 'BinaryExpression') return byAddress(endOf(node.left), node.right)
  if (node.type === 'TemplateLiteral')
    return node.quasis.flatMap(({ value }, place) => byAddress(value.cooked ?? '', node.expressions[place]))
  if (node.type !== 'CallExpression') return []
  const call = lastName(node.callee) ?? ''
  const settings = settingsIn(node.arguments[0])
  // With an address, which other settings may bring, the name is no form.
  if (!dialogs.test(call) || !settings?.has('name') || settings.has('src')) return []
  const type = settings.get('type')
  return [
    {
      name: settings.get('name') as AnyNode,
      type:
        call === 'showPortalDialog' ? 'portal' : type?.type === 'Literal' ? String(type.value) : type && '*',
      given: settings.has('formpara') ? namesIn(settings.get('formpara')) : [],
    },
  ]
}

/** What stands in `{ name: 'order' }`, unless other things bring more. */
function settingsIn(node: AnyNode | undefined): Map<string | undefined, AnyNode> | undefined {
  if (node?.type !== 'ObjectExpression') return undefined
  const settings = node.properties.flatMap((each) => (each.type === 'Property' ? [each] : []))
  if (settings.length < node.properties.length) return undefined
  return new Map(settings.map(({ key, value }) => [lastName(key), value]))
}

const namesIn = (node: AnyNode | undefined): string[] | undefined => {
  const settings = settingsIn(node)
  return settings && Array.from(settings.keys(), String)
}

/** The names in an expression that gives them, such as `{ key: row.keyid }`. */
export const namesGiven = (expression: string): string[] | undefined =>
  // A program, its statement, and that.
  expression.trim() ? namesIn(read(`(${expression})`)[0]?.nodes[2]) : []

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
