import type { AnyNode } from 'acorn'
import type { Cell } from './values'

/** The names that a part of a script declares, and those around it. */
export class Scope {
  private readonly cells: ReadonlyMap<string, Cell>

  constructor(
    names: readonly string[],
    private readonly outer?: Scope,
    /** What the function around it returns; a script as a whole returns to others. */
    readonly result: Cell | undefined = outer?.result,
  ) {
    this.cells = new Map(names.map((name) => [name, new Set()]))
  }

  find(name: string): Cell | undefined {
    return this.cells.get(name) ?? this.outer?.find(name)
  }
}

const isNode = (value: unknown): value is AnyNode =>
  typeof value === 'object' && value !== null && 'type' in value && 'start' in value

const parts = new WeakMap<AnyNode, readonly AnyNode[]>()

export function partsOf(node: AnyNode): readonly AnyNode[] {
  const found = parts.get(node) ?? Object.values(node).flat().filter(isNode)
  parts.set(node, found)
  return found
}

/** The names in a pattern such as `{ a, b: [c] }`. */
export function namesIn(pattern: AnyNode): string[] {
  switch (pattern.type) {
    case 'Identifier':
      return [pattern.name]
    case 'Property':
      return namesIn(pattern.value)
    case 'AssignmentPattern':
      return namesIn(pattern.left)
    case 'ObjectPattern':
    case 'ArrayPattern':
    case 'RestElement':
      return partsOf(pattern).flatMap(namesIn)
    default:
      return []
  }
}

const declared = (node: AnyNode, isVar: boolean) =>
  node.type === 'VariableDeclaration' && (node.kind === 'var') === isVar
    ? node.declarations.flatMap(({ id }) => namesIn(id))
    : []

/** What a block has for itself. */
export const blockNames = (block: AnyNode): string[] =>
  partsOf(block).flatMap((part) =>
    part.type === 'ClassDeclaration' && part.id ? [part.id.name] : declared(part, false),
  )

/** What is known in a whole function, wherever it is declared there. */
export function functionNames(part: AnyNode): string[] {
  if (part.type === 'FunctionDeclaration') return part.id ? [part.id.name] : []
  if (/Function|^Class/.test(part.type)) return []
  return [...declared(part, true), ...partsOf(part).flatMap(functionNames)]
}
