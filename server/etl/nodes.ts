/*
 * Chooses the query that makes the rows of each node in a graph, and gives it a name for later
 * nodes to read it by. dataSets is called once per graph; the function it returns takes one node
 * with the finished data sets of those before it, so nodes must come in the order of their links.
 * The names given so far are shared between these calls.
 */
import type { EtlGraph, EtlNode } from '../../common/etl/process'
import { settingFaults } from '../../common/etl/field-checks'
import { joinInputFault, joinInputs } from '../../common/etl/joins'
import { say } from '../../common/sentence'
import { tokensOf } from '../company/parameters'
import { refuse } from '../core/refusal'
import { identifier, nameIn } from './columns'
import { connectionsOf, fileHolding, wholeQuery, type DataSet } from './data-set'
import { inputQuery, targetFault, type Source } from './inputs'
import { joinQuery, ownJoinQuery } from './joins'
import type { NodeQuery } from './select'
import { fromOneInput, unionQuery } from './shaping'

/** A trial sends nothing, so these have no rows of their own. */
export const isSilent = ({ meta: { name } }: EtlNode): boolean => /^(mail|wx|sms|notify)$/.test(name)

/** Nodes behind these take the rows that reach them. */
export const passesOn = (node: EtlNode): boolean =>
  isSilent(node) || /^(table|excel|csv)out$/.test(node.meta.name)

export type NodeSet = DataSet & Pick<NodeQuery, 'note' | 'warnings' | 'checks'>

/** Makes the data set of a node from those before it. */
export function dataSets(graph: EtlGraph, source: Source) {
  // Asking twice for the same node gives two names, as the first one is taken by then.
  const newName = queryNames(graph)

  return async (node: EtlNode, inputs: DataSet[]): Promise<NodeSet> => {
    const { meta } = node
    const base = { node, name: identifier(newName(node)), inputs }
    if (/^(table|sql)in$/.test(meta.name)) return { ...base, ...(await inputQuery(node, source)) }
    return { ...base, ...(await queryOf(node, inputs)), connection: fileHolding(...inputs) }
  }

  async function queryOf(node: EtlNode, inputs: DataSet[]): Promise<NodeQuery> {
    const { meta } = node
    if (/^union1?$/.test(meta.name)) return unionQuery(meta, inputs)
    if (!/^link1?$/.test(meta.name)) {
      // Without the check for an own key, a node named "constructor" would find an inherited
      // function.
      const make = Object.hasOwn(fromOneInput, meta.name) ? fromOneInput[meta.name] : undefined
      if (!make) return refuse(say`流程测试不能运行“${meta.label || meta.name}”`)
      const query = make(meta, onlyOne(inputs), source)
      return meta.name === 'tableout' ? { ...query, warnings: await targetFault(meta, query, source) } : query
    }
    const isInDatabase = meta.name === 'link'
    // Only "link" joins inside one database; "link1" may bring several together.
    const connections = new Set(inputs.flatMap((input) => [...connectionsOf(input)]))
    if (isInDatabase && connections.size > 1) refuse('不同数据库之间无法关联或合并')
    const entries = joinInputs(graph, node)
    const fault = joinInputFault(meta, entries) ?? settingFaults(meta)[0]?.text
    if (fault) refuse(fault)
    // Entries and inputs are paired by position, so both must have the same order.
    const named = new Map(inputs.map((input, at) => [entries[at]?.entry.tablename ?? '', input]))
    if (!isInDatabase || meta.linktype !== 'userdef') return joinQuery(meta, named)
    const connection =
      fileHolding(...inputs) ?? refuse('输入节点经过清洗，不能使用自定义语句，请选择“向导式”')
    // The node passed here only carries the inputs for the given statement, hence its empty name
    // and columns.
    return ownJoinQuery(meta, named, connection, source, (sql) =>
      wholeQuery({ node, name: '', columns: [], inputs, sql }),
    )
  }
}

const onlyOne = (inputs: DataSet[]): DataSet => {
  const [input] = inputs
  if (!input) return refuse('没有前置节点，请连线')
  return inputs.length > 1 ? refuse('只能有一个前置节点') : input
}

/**
 * A blank alias counts as none, and so does an empty description.
 */
const nameOf = ({ meta: { alias, desc, name } }: EtlNode): string => alias?.trim() || desc || name

/** Names for the nodes' queries that no query of a designer means anything else by. */
function queryNames({ nodeList }: EtlGraph): (node: EtlNode) => string {
  // A table name counts only beside a condition, since otherwise no text of a designer goes with
  // it.
  const written = nodeList.flatMap(({ meta: { tablename = '', where = '', sql = '' } }) => [
    where && tablename,
    ...tokensOf(`${where}\n${sql}`),
  ])
  const taken = new Set(written.map((word) => nameIn(word).toLowerCase()))
  return (node) => {
    const base = nameOf(node).replaceAll('\0', '')
    let found = base
    // SQL ignores case in names: with "sales" taken, "Sales" becomes "Sales_2", and the next one
    // "Sales_3".
    for (let count = 2; taken.has(found.toLowerCase()); count++) found = `${base}_${count}`
    taken.add(found.toLowerCase())
    return found
  }
}
