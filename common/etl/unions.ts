/*
 * Decides whether the inputs of a union fit together and returns the first fault found, or
 * undefined. It checks the number and kind of inputs, finds the node whose fields each one
 * delivers, and then compares every such field list with the first.
 */
import { say } from '../sentence'
import type { LinkFault } from './links'
import type { EtlNode } from './process'
import {
  deliveredFields,
  getPreFieldNode,
  inOrder,
  inputsOf,
  ownsFields,
  type NodesAndLinks,
} from './sources'

/**
 * Applies to `union` only; `union1` takes other kinds too.
 */
const databaseInputs = new Set(['tablein', 'sqlin', 'link'])

/** Why the rows of a union's inputs can't stand below each other. */
export function unionInputFault(graph: NodesAndLinks, union: EtlNode): LinkFault | undefined {
  const inputs = inputsOf(graph, union)
  if (inputs.length < 2) return { text: say`请选择至少2个输入节点`, tone: 'failure' }
  const owners: EtlNode[] = []
  for (const input of inputs) {
    const { name, desc, alias = '' } = input.meta
    if (union.meta.name === 'union') {
      if (!databaseInputs.has(name))
        return { text: say`输入节点必须是 数据库表输入 SQL输入 关联 之一`, tone: 'note' }
      if (!alias.trim()) return { text: say`节点${desc}别名不能为空`, tone: 'note' }
    }
    // A filter or sort has no list that counts, so the nearest owner before it stands in.
    const owner = ownsFields(input) ? input : getPreFieldNode(graph, input)
    if (!owner) return { text: say`前置节点未发现数据集类型节点`, tone: 'warning' }
    owners.push(owner)
  }
  const [first, ...others] = owners
  for (const other of first ? others : []) {
    const fault = first && difference(first, other)
    if (fault) return fault
  }
  return undefined
}

function difference(first: EtlNode, other: EtlNode): LinkFault | undefined {
  // Equal lengths come first, because the search below pairs fields by place and would miss
  // surplus ones in `other`.
  if ((first.meta.fields?.length ?? 0) !== (other.meta.fields?.length ?? 0)) {
    return { text: say`节点${other.meta.desc}与节点${first.meta.desc}列数量不一致`, tone: 'failure' }
  }
  // Names don't matter, only order by `sortno`: text, number against number, text fails at the
  // first field.
  const fields = inOrder(deliveredFields(first))
  const others = inOrder(deliveredFields(other))
  const odd = fields.find(({ dbtype }, place) => dbtype !== others[place]?.dbtype)
  return odd && { text: say`字段${odd.fieldname}类型与[${other.meta.label}]中不一致`, tone: 'warning' }
}
