import type { AnyNode, CallExpression, Function as FunctionNode } from 'acorn'
import { lastName, parseScript, partsOf } from '../../common/script-nodes'

/** One that gives texts, or lists them: `['a', 'b']`, `{ a: 1 }`. */
interface Expression {
  node: AnyNode
  script: Script
  isListed?: boolean
}

/** Where the name of a field comes from: "*" is any, since only a run can tell. Functions get theirs from callers. */
export type Source = string | Expression | { called: string; index: number }

/** With these, a list or function becomes more than what stands where it is declared. */
const changing = /^(push|unshift|splice|fill|sort|reverse|call|apply|bind)$/
const visiting = /^(forEach|map|flatMap|filter|find|findIndex|some|every)$/
/** More names are as good as any. */
const mostSources = 200

/** What stands in a script, found in one walk. Nothing of it is run. */
export class Script {
  readonly writes: { owner: string | undefined; target: AnyNode; field: Source; script: Script }[] = []
  /** What functions are given, by their names. */
  readonly calls = new Map<string, Source[][]>()
  /** The functions that others may call: `this.recalc = …`. */
  readonly functions = new Set<string>()
  /** Names of what others may get hold of, and of lists and objects that the script adds to. */
  readonly shared = new Set<string>()
  readonly changed = new Set<string>()
  /** All that a name stands for anywhere, and the blocks that declare it. */
  private readonly names = new Map<string, { source: Source; block: AnyNode | undefined }[]>()
  /** What functions are called by, or the lists that they visit. */
  private readonly callers = new Map<AnyNode, string | Expression>()
  private readonly parameters = new Set<string>()
  readonly program: AnyNode
  private readonly todo: { node: AnyNode; block: AnyNode }[] = []

  constructor(readonly text: string) {
    this.program = parseScript(text)
    this.visit(this.program, this.program)
    // What is found on the way is visited too.
    for (const { node, block } of this.todo)
      this.read(node, /^(Block|For|Switch)|Function/.test(node.type) ? node : block)
  }

  /** What a name may stand for. Only a run can tell where the script doesn't declare it. */
  find({ name, start }: { name: string; start: number }): Source[] {
    const found = this.names.get(name) ?? []
    const isKnown = found.some(({ block }) => block && block.start <= start && start < block.end)
    return isKnown ? found.map(({ source }) => source) : ['*']
  }

  private visit(block: AnyNode, ...nodes: (AnyNode | null | undefined)[]): void {
    for (const node of nodes) if (node) this.todo.push({ node, block })
  }

  /** What a name stands for stays the script's own where the script only looks into it. */
  private lookInto(block: AnyNode, node: AnyNode, method = ''): void {
    if (node.type !== 'Identifier' || changing.test(method)) this.visit(block, node)
  }

  private readonly sourceOf = (node: AnyNode): Expression => ({ node, script: this })

  private write(target: AnyNode, ...fields: Source[]): void {
    if (target.type === 'Identifier') this.changed.add(target.name)
    // Callers decide what a parameter is, whatever its name.
    const isGiven = target.type === 'Identifier' && this.parameters.has(target.name)
    const owner = isGiven ? undefined : lastName(target)
    for (const field of fields) this.writes.push({ owner, target, field, script: this })
  }

  /** Functions go by the names that they are given to. */
  private name(left: AnyNode, value: AnyNode): void {
    const name = lastName(left) ?? ''
    if (name && isFunction(value) && name === (value.id?.name ?? name)) this.callers.set(value, name)
    if (left.type === 'MemberExpression' && (isFunction(value) || left.object.type !== 'MemberExpression'))
      this.functions.add(name)
  }

  /** Gives a value to fields, and to names, which a block may declare with it. */
  private give(left: AnyNode, source: Source, block: AnyNode, isNew = false): void {
    if (left.type === 'Identifier') {
      const others = this.names.get(left.name) ?? []
      this.names.set(left.name, others)
      others.push({ source, block: isNew ? block : undefined })
      if (typeof source === 'object' && 'called' in source) this.parameters.add(left.name)
    } else if (left.type === 'MemberExpression') {
      this.write(left.object, left.computed ? this.sourceOf(left.property) : (lastName(left) ?? '*'))
      this.read(left, block)
    } else if (left.type === 'AssignmentPattern') {
      for (const each of [source, this.sourceOf(left.right)]) this.give(left.left, each, block, isNew)
      this.visit(block, left.right)
    } else if (left.type === 'Property') {
      this.visit(block, left.key)
      this.give(left.value, '*', block, isNew)
    } else {
      // [name, value] of Object.entries(…)
      const [first] = left.type === 'ArrayPattern' ? left.elements : []
      for (const part of partsOf(left)) this.give(part, part === first ? source : '*', block, isNew)
    }
  }

  private read(node: AnyNode, block: AnyNode): void {
    switch (node.type) {
      case 'Identifier':
        return void this.shared.add(node.name)
      case 'MemberExpression':
        this.lookInto(block, node.object, lastName(node))
        return this.visit(block, node.property)
      case 'Property':
        if (isFunction(node.value)) this.functions.add(lastName(node.key) ?? '*')
        return this.visit(block, node.computed ? node.key : undefined, node.value)
      case 'CallExpression':
        return this.readCall(node, block)
      case 'ObjectExpression': {
        // { ...row, iamount: 1 } takes the place of the row.
        const [copied, ...fields] = node.properties.slice(node.properties.findIndex(isSpread))
        if (copied?.type === 'SpreadElement') this.write(copied.argument, ...fields.map(this.sourceOf))
        return this.visit(block, ...node.properties)
      }
      case 'FunctionDeclaration':
      case 'FunctionExpression':
      case 'ArrowFunctionExpression':
        if (node.type === 'FunctionDeclaration' && node.id) this.name(node.id, node)
        for (const [index, parameter] of node.params.entries()) {
          const caller = this.callers.get(node)
          const source = typeof caller === 'string' ? { called: caller, index } : !index && caller
          this.give(parameter, source || '*', node, true)
        }
        return this.visit(block, node.body)
      case 'ForInStatement':
      case 'ForOfStatement': {
        const [declared] = node.left.type === 'VariableDeclaration' ? node.left.declarations : []
        const each = { ...this.sourceOf(node.right), isListed: true }
        this.give(declared?.id ?? node.left, each, block, Boolean(declared))
        this.lookInto(block, node.right)
        return this.visit(block, node.body)
      }
      case 'VariableDeclarator':
        if (node.init) this.name(node.id, node.init)
        this.give(node.id, node.init ? this.sourceOf(node.init) : '', block, true)
        return this.visit(block, node.init)
      case 'AssignmentExpression': {
        const { operator, left, right } = node
        this.name(left, right)
        if (left.type !== 'MemberExpression' || !isFunction(right))
          this.give(left, operator === '=' ? this.sourceOf(right) : '*', block)
        return this.visit(block, right)
      }
      case 'UpdateExpression':
      case 'UnaryExpression':
        if (/delete|\+\+|--/.test(node.operator)) return this.give(node.argument, '', block)
    }
    this.visit(block, ...partsOf(node))
  }

  private readCall({ callee, arguments: given }: CallExpression, block: AnyNode): void {
    const name = lastName(callee) ?? '*'
    const [first, second, third] = given
    const calls = this.calls.get(name) ?? []
    this.calls.set(name, calls)
    calls.push(given.some(isSpread) ? [] : given.map(this.sourceOf))

    const owner = callee.type === 'MemberExpression' ? callee.object : callee
    this.lookInto(block, owner, name)
    if (first && visiting.test(name)) this.callers.set(first, { ...this.sourceOf(owner), isListed: true })
    if (/^(assign|extend|merge)$/.test(name)) {
      const [target, ...others] = given.slice(given.findIndex(({ type }) => type !== 'ObjectExpression'))
      if (target) this.write(target, ...others.map(this.sourceOf))
    } else if (first && second && third && /^(\$?set|defineProperty)$/.test(name))
      this.write(first, this.sourceOf(second))
    if (first && lastName(owner) === 'Object' && /^(keys|values|entries)$/.test(name))
      this.lookInto(block, first)
    else this.visit(block, ...given)
  }
}

/**
 * What a script writes, with the functions in a library that it calls, and the texts of all these. Owners are what they
 * call a record or row, if they say so: "data", "row".
 */
export function readScript(script: Script, library: ReadonlyMap<string, readonly Script[]>) {
  const reached = new Set([script])
  for (const { calls, shared } of reached)
    for (const name of [...calls.keys(), ...shared]) library.get(name)?.forEach((each) => reached.add(each))
  const scripts = [...reached]
  const isShared = (name: string) => scripts.some(({ shared }) => shared.has(name))
  const isOpen = (name: string) => isShared(name) || scripts.some(({ changed }) => changed.has(name))

  function sourcesOf(source: Exclude<Source, string>): Source[] {
    if ('node' in source) return textsIn(source, isOpen)
    const { called, index } = source
    const calls = scripts.flatMap((each) => [called, '*'].flatMap((name) => each.calls.get(name) ?? []))
    const isKnown = !isShared(called) && (calls.length > 0 || library.has(called))
    return isKnown ? calls.map((given) => asText(given[index])) : ['*']
  }

  function textsOf(field: Source): string[] {
    const sources = new Set([field])
    for (const source of sources) {
      if (source === '*' || sources.size > mostSources) return ['*']
      if (typeof source !== 'string') sourcesOf(source).forEach((each) => sources.add(each))
    }
    return [...sources].filter((source) => typeof source === 'string').filter(Boolean)
  }

  /** Lists and objects that others don't get hold of have no fields. */
  const isOwn = (target: AnyNode, script: Script) =>
    target.type === 'Identifier' &&
    !isShared(target.name) &&
    script.find(target).every((source) => /^(Array|Object)/.test(nodeTypeOf(source)))

  const writes = new Map<string, { owner: string | undefined; field: string }>()
  for (const { owner, target, field, script } of scripts.flatMap((each) => each.writes)) {
    if (writes.has(`${owner}.*`) || (typeof field !== 'string' && isOwn(target, script))) continue
    for (const text of textsOf(field)) writes.set(`${owner}.${text}`, { owner, field: text })
  }
  return { writes: [...writes.values()], texts: scripts.map(({ text }) => text) }
}

/** The text itself, the elements of a list or the keys of an object. */
function textsIn({ node, script }: Expression, isOpen: (name: string) => boolean): Source[] {
  const at = (part: AnyNode | null): Source => (part ? { node: part, script } : '')
  switch (node.type) {
    case 'Identifier':
      return isOpen(node.name) ? script.find(node).map(asText) : script.find(node)
    case 'Literal':
      return [typeof node.value === 'string' ? node.value : '']
    case 'TemplateLiteral':
      return [(!node.expressions.length && node.quasis[0]?.value.cooked) || '*']
    case 'ArrayExpression':
      return node.elements.map(at).map(asText)
    case 'ObjectExpression':
      return node.properties.map(at)
    case 'Property':
      return [node.computed ? at(node.key) : (lastName(node.key) ?? '*')]
    case 'CallExpression':
      return /^Object\.(keys|entries)\(/.test(script.text.slice(node.start, node.end))
        ? node.arguments.map(at)
        : ['*']
    default:
      return ['*']
  }
}

const nodeTypeOf = (source: Source) =>
  typeof source === 'object' && 'node' in source && !source.isListed ? source.node.type : ''
/** Others may have changed the list that it is. */
const asText = (source: Source = '*'): Source => (/Expression/.test(nodeTypeOf(source)) ? '*' : source)
const isSpread = ({ type }: AnyNode) => type === 'SpreadElement'
export const isFunction = (node: AnyNode): node is AnyNode & FunctionNode => /Function/.test(node.type)
