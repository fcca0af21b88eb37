import { mostShown, type EtlGraph, type EtlMeta, type EtlNode, type LinkMeta } from '../../common/etl/process'
import { inputsOf } from '../../common/etl/sources'
import { nodesOnCycles, readGraph } from '../../common/flow/graph'
import { say, type Words } from '../../common/sentence'
import type { Connection } from '../company/company'
import { allConnections } from '../company/connections'
import type { Row } from '../core/database'
import { Refused, refuse, type CallContext } from '../core/operation'
import { connectionsOf, printedQuery, runnableQuery, waysTo, wholeQuery, type DataSet } from './data-set'
import { parametersOf, type ProcessingFlow } from './flows'
import { dataSets, isSilent, passesOn, type NodeSet } from './nodes'
import { parameterValues } from './parameters'
import { createReader, type Reader } from './reader'
import { storedMeta } from './stored'

export interface NodeResult {
  node: EtlNode
  query: Words
  rows: Row[]
  /** Why it didn't run, or what else is wrong with it. */
  fault: Words
}

/** A node that has had its turn. */
interface Run {
  result: NodeResult
  /** What nodes behind it read. */
  delivers?: DataSet | undefined
  /** The first node on the way here that didn't run. */
  broken?: EtlNode | undefined
}

/** In characters, of all rows and queries that a trial answers with. */
const mostSize = 20_000_000
/** Each of them is a query, so this is less than a process may have. */
export const mostNodes = 300

/** Runs what it can of the saved process, and gives what each node has produced or why it didn't run. */
export async function runTrial(
  flow: ProcessingFlow,
  { db, user, now }: Pick<CallContext, 'db' | 'user' | 'now'>,
  mostTime?: number,
): Promise<NodeResult[]> {
  if (!flow.graph) refuse('流程还没有保存，请先保存')
  const { graph, unreadable } = storedGraph(flow)
  const reader = createReader({ db, user }, mostTime)
  const dataSetOf = dataSets(graph, {
    reader,
    ...parameterValues(parametersOf(flow), { user, now }),
  })
  const connections = allConnections(db)
  const onCycles = nodesOnCycles(graph)
  const runs = new Map<EtlNode, Run>()
  let room = mostSize

  async function run(node: EtlNode): Promise<Run> {
    const known = runs.get(node)
    if (known) return known
    const done = await attempt(node)
    runs.set(node, done)
    return done
  }

  async function attempt(node: EtlNode): Promise<Run> {
    const result: NodeResult = { node, query: '', rows: [], fault: '' }
    try {
      const fault = unreadable.get(node)
      if (fault) refuse(fault)
      if (onCycles.has(node.id)) refuse('连线形成了循环，无法运行')
      const before: Run[] = []
      for (const input of inputsOf(graph, node)) before.push(await run(input))
      const broken = before.find((each) => each.broken)?.broken
      if (broken) return { result: { ...result, fault: say`前面的${titleOf(broken)}没有运行` }, broken }

      const inputs = before.map(
        (each) => each.delivers ?? refuse(say`前面的${titleOf(each.result.node)}没有数据`),
      )
      if (isSilent(node)) return { result, delivers: inputs.length > 1 ? undefined : inputs[0] }
      const set = await dataSetOf(node, inputs)
      Object.assign(result, await produce(set))
      return { result, delivers: passesOn(node) ? inputs[0] : set }
    } catch (error) {
      if (!(error instanceof Refused)) throw error
      return { result: { ...result, fault: error.reason }, broken: node }
    }
  }

  async function produce(set: NodeSet): Promise<Omit<NodeResult, 'node'>> {
    const query = runnableQuery(set, reader.fileOf)
    const text = `select * from (\n${query.text}\n) limit ${mostShown + 1}`
    const told: Words[] = []
    const hear = (remarks: Words[]) => void told.push(...remarks)
    const found = await reader.read({ ...query, text, hear, hasLongNumbers: true }, { mostSize: room })
    set.rows = found.slice(0, mostShown)
    const all = [...(set.warnings ?? []), ...told, ...(await checked(set, reader))]
    // A query may name a column several times.
    const warnings = [...new Map(all.map((warning) => [String(warning), warning])).values()]
    const produced = {
      query: queryText(set, found.length, connections),
      rows: set.rows,
      fault: warnings.length ? warnings.reduce((before, next) => say`${before}\n${next}`) : '',
    }
    const size = String(produced.query).length + sizeOf(produced.rows)
    if (size > room) refuse('流程的节点和数据太多，不能全部测试')
    room -= size
    return produced
  }

  for (const node of graph.nodeList) await run(node)
  const ended = [...runs.values()]
  const first = ended.find(({ broken, result }) => broken === result.node)
  if (first && ended.every(({ broken, result }) => broken ?? isSilent(result.node)))
    refuse(say`${titleOf(first.result.node)}：${first.result.fault}`)
  return graph.nodeList
    .flatMap((node) => runs.get(node)?.result ?? [])
    .filter(({ node, fault }) => fault || !isSilent(node))
}

/** In characters, without the names of the columns, which all rows share. */
export const sizeOf = (rows: Row[]): number =>
  rows.reduce((size, row) => size + Object.values(row).join(',').length, 0)

/** The graph, and the nodes whose settings can't be read, with the reason. */
function storedGraph(flow: ProcessingFlow): { graph: EtlGraph; unreadable: Map<EtlNode, Words> } {
  const graph = readGraph<EtlMeta, LinkMeta>(flow.graph)
  if (!graph.nodeList.length) refuse('流程中没有节点')
  if (Math.max(graph.nodeList.length, graph.linkList.length) > mostNodes) refuse('流程的节点太多，不能测试')
  const unreadable = new Map<EtlNode, Words>()
  for (const node of graph.nodeList) {
    node.meta = storedMeta(node.meta, (fault) => unreadable.set(node, fault))
  }
  return { graph, unreadable }
}

const titleOf = ({ meta: { desc, alias, label, name } }: EtlNode) =>
  say`节点[${String(desc || alias || label || name).slice(0, 100)}]`

/** What the designer reads on the node. */
function queryText(set: NodeSet, count: number, connections: Connection[]): Words {
  const notes: Words[] = set.note ? [set.note] : []
  if (count > mostShown) notes.push(say`数据较多，只显示前 ${mostShown} 行；后面的节点使用全部数据`)
  const codes = connectionsOf(set)
  const names = connections.filter(({ code }) => codes.has(code)).map(({ name }) => name)
  if (names.length > 1) notes.push(say`数据来自${names}，在内存中合并`)
  const changed = waysTo(set)
    .filter((each) => each.change && each !== set)
    .map(({ name }) => name)
  if (changed.length) notes.push(say`${changed}的数据在查询后又经过清洗，不全在查询语句中`)
  return notes.reduceRight<Words>((rest, note) => say`-- ${note}\n${rest}`, printedQuery(wholeQuery(set)))
}

/** What is wrong with a node's rows, though it does what it is set to. */
async function checked(set: NodeSet, reader: Reader): Promise<Words[]> {
  const told: Words[] = []
  for (const { sql, tell } of set.checks ?? []) {
    const [found] = await reader.read(runnableQuery({ ...set, sql }, reader.fileOf))
    if (found) told.push(tell(Object.values(found)))
  }
  return told
}
