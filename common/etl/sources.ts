import { isBlank } from '../blank'
import type { EtlGraph, EtlNode, FieldRecord } from './process'

export type NodesAndLinks = Pick<EtlGraph, 'nodeList' | 'linkList'>

/** Kinds whose field list counts for the nodes after them. */
const fieldowner = new Set(
  'link link1 sum sum1 union union1 csvin webapiin tablein sqlin prod excelin'.split(' '),
)

/** A washing node says what becomes of its fields once its settings are confirmed. */
export const ownsFields = ({ meta: { name, fields } }: EtlNode): boolean =>
  fieldowner.has(name) || (name === 'wash' && Boolean(fields?.length))

/** Those from which a link leads to the node, in the order of the links. */
export function inputsOf({ nodeList, linkList }: NodesAndLinks, { id }: EtlNode): EtlNode[] {
  return linkList
    .filter(({ endId }) => endId === id)
    .flatMap(({ startId }) => nodeList.find((node) => node.id === startId) ?? [])
}

/** The nearest node before this one that has fields of its own. */
export function getPreFieldNode(
  graph: NodesAndLinks,
  node: EtlNode,
  seen = new Set<EtlNode>(),
): EtlNode | undefined {
  if (seen.has(node)) return undefined
  seen.add(node)
  for (const input of inputsOf(graph, node)) {
    const found = ownsFields(input) ? input : getPreFieldNode(graph, input, seen)
    if (found) return found
  }
  return undefined
}

/** The fields that a node hands on. Counts and averages are numbers, whatever they were made of. */
export const deliveredFields = ({ meta: { fields = [] } }: EtlNode): FieldRecord[] =>
  fields.map((field) => (/^(count|avg)$/.test(field.sumtype ?? '') ? { ...field, dbtype: 'number' } : field))

const isQuery = ({ meta }: EtlNode) => meta.name === 'tablein' || meta.name === 'sqlin'
const endsWay = ({ meta }: EtlNode) => meta.prop === 'in' || meta.name === 'link' || meta.name === 'sum'

/** What an input of a join in the database stands for: a table or query, itself or further up. */
export function databaseInput(graph: NodesAndLinks, input: EtlNode): EtlNode | undefined {
  if (isQuery(input)) return input
  const seen = new Set([input])
  let [found] = inputsOf(graph, input)
  while (found && !seen.has(found)) {
    // Right before the input only a table or query counts.
    if (endsWay(found)) return seen.size > 1 || isQuery(found) ? found : undefined
    seen.add(found)
    ;[found] = inputsOf(graph, found)
  }
  return undefined
}

const place = ({ sortno }: FieldRecord) => (isBlank(sortno) ? Number.MAX_VALUE : Number(sortno))

/** As a node delivers them. Those without a number come last. */
export const inOrder = (fields: readonly FieldRecord[] = []): FieldRecord[] =>
  [...fields].sort((one, other) => place(one) - place(other))
