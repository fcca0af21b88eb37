import { mostShown, type EtlGraph, type EtlMeta, type EtlNode, type LinkMeta } from '../../common/etl/process'
import { databaseInput, inputsOf } from '../../common/etl/sources'
import { liesOnCycle, readGraph } from '../../common/flow/graph'
import { companyOf, type Connection } from '../company/company'
import { tokensOf } from '../company/parameters'
import type { Row } from '../core/database'
import { Refused, refuse, type CallContext } from '../core/operation'
import { identifier, printedQuery, runnableQuery, sourcesOf, wholeQuery, type DataSet } from './data-set'
import { parametersOf, type ProcessingFlow } from './flows'
import { inputQuery, type Source } from './inputs'
import { joinQuery, ownJoinQuery } from './joins'
import { binder } from './parameters'
import { createReader } from './reader'
import type { NodeQuery } from './select'
import { filterQuery, resultQuery, sortQuery, sumQuery, unionQuery } from './shaping'
import { storedMeta } from './stored'

export interface NodeResult {
  node: EtlNode
  query: string
  rows: Row[]
}

/** In characters, of all rows and queries that a trial answers with. */
const mostSize = 20_000_000
const mostNodes = 300

const fromOneInput: Record<string, (meta: EtlMeta, input: DataSet) => NodeQuery> = {
  filter: filterQuery,
  sort: sortQuery,
  sort1: sortQuery,
  sum: sumQuery,
  sum1: sumQuery,
  dataout: resultQuery,
}
const inputKinds = new Set(['tablein', 'sqlin'])
const joinKinds = new Set(['link', 'link1'])
const unionKinds = new Set(['union', 'union1'])
/** A trial writes and sends nothing. Nodes behind these take the rows that reach them. */
const passedOver = new Set(['tableout', 'excelout', 'csvout', 'mail', 'wx', 'sms', 'notify'])

const runs = ({ meta: { name } }: EtlNode) =>
  inputKinds.has(name) || joinKinds.has(name) || unionKinds.has(name) || Object.hasOwn(fromOneInput, name)

/** Runs the saved process and gives what each node has produced. */
export async function runTrial(
  flow: ProcessingFlow,
  { db, user, settings, now }: Pick<CallContext, 'db' | 'user' | 'settings' | 'now'>,
  mostTime?: number,
): Promise<NodeResult[]> {
  if (!flow.graph) refuse('流程还没有保存，请先保存')
  const graph = await storedGraph(flow)
  checkGraph(graph)
  const reader = createReader({ db, user, settings }, mostTime)
  const dataSetOf = dataSets(graph, {
    reader,
    bind: binder(parametersOf(flow), { user, now }),
    aliases: new Set(graph.nodeList.map((node) => nameOf(node).toLowerCase())),
  })
  const results: NodeResult[] = []
  let room = mostSize
  for (const node of graph.nodeList.filter(runs)) {
    const set = await dataSetOf(node)
    const query = runnableQuery(set, reader.fileOf)
    const text = `select * from (\n${query.text}\n) limit ${mostShown + 1}`
    const rows = await namingNode(node, () => reader.read({ ...query, text }, { mostSize: room }))
    const result = {
      node,
      query: queryText(set, rows.length, companyOf(db).connections),
      rows: rows.slice(0, mostShown).map(shown),
    }
    room -= result.query.length + sizeOf(result.rows)
    if (room < 0) refuse('流程的节点和数据太多，不能测试')
    results.push(result)
  }
  return results
}

/** Without the names of the columns, which all rows share. */
const sizeOf = (rows: Row[]): number =>
  rows.reduce((size, row) => size + Object.values(row).join(',').length, 0)

/** As many digits as hold: a sum of 0.1 and 0.2 is 0.3. */
const shown = (row: Row): Row =>
  Object.fromEntries(
    Object.entries(row).map(([name, value]) => [
      name,
      typeof value === 'number' && !Number.isInteger(value) ? Number(value.toPrecision(15)) : value,
    ]),
  )

async function storedGraph(flow: ProcessingFlow): Promise<EtlGraph> {
  const graph = readGraph<EtlMeta, LinkMeta>(flow.graph)
  if (!graph.nodeList.length) refuse('流程中没有节点')
  if (Math.max(graph.nodeList.length, graph.linkList.length) > mostNodes) refuse('流程的节点太多，不能测试')
  for (const node of graph.nodeList) node.meta = await namingNode(node, () => storedMeta(node.meta))
  return graph
}

function checkGraph(graph: EtlGraph): void {
  for (const node of graph.nodeList) {
    const { name, label } = node.meta
    if (!runs(node) && !passedOver.has(name))
      refuse(`${titleOf(node)}是“${label || name}”，流程测试不能运行这种节点`)
    if (liesOnCycle(graph, node.id)) refuse(`${titleOf(node)}的连线形成了循环，无法运行`)
  }
}

const titleOf = ({ meta: { desc, alias, label, name } }: EtlNode) =>
  `节点[${String(desc || alias || label || name).slice(0, 100)}]`

async function namingNode<Result>(node: EtlNode, work: () => Result | Promise<Result>): Promise<Result> {
  try {
    return await work()
  } catch (error) {
    if (!(error instanceof Refused)) throw error
    return refuse(`${titleOf(node)}：${error.message}`)
  }
}

/** Makes the data set of a node from those before it, each once. */
function dataSets(graph: EtlGraph, source: Source): (node: EtlNode) => Promise<DataSet> {
  const known = new Map<EtlNode, Promise<DataSet>>()
  const newName = queryNames(graph, source.aliases)

  function dataSetOf(node: EtlNode): Promise<DataSet> {
    const found = known.get(node) ?? make(node)
    known.set(node, found)
    return found
  }

  async function make(node: EtlNode): Promise<DataSet> {
    const inputs: DataSet[] = []
    for (const input of inputsOf(graph, node)) inputs.push(await dataSetOf(input))
    return namingNode(node, async () => {
      const { meta } = node
      if (passedOver.has(meta.name)) return onlyOne(inputs)
      const base = { node, name: identifier(newName(node)), inputs }
      if (inputKinds.has(meta.name)) return { ...base, ...(await inputQuery(meta, source)), inputs: [] }
      const connection = inputs.every((input) => input.connection === inputs[0]?.connection)
        ? inputs[0]?.connection
        : undefined
      const from = connection === undefined ? {} : { connection }
      return { ...base, ...from, ...(await queryOf(node, inputs, connection)) }
    })
  }

  async function queryOf(node: EtlNode, inputs: DataSet[], connection?: string): Promise<NodeQuery> {
    const { meta } = node
    if (unionKinds.has(meta.name)) return unionQuery(meta, inputs)
    if (!joinKinds.has(meta.name)) return (fromOneInput[meta.name] ?? refuse(''))(meta, onlyOne(inputs))
    const isInDatabase = meta.name === 'link'
    if (isInDatabase && connection === undefined) refuse('不同数据库之间无法关联或合并')
    const named = new Map<string, DataSet>()
    for (const [at, input] of inputsOf(graph, node).entries()) {
      const { alias = '', desc } = ((isInDatabase && databaseInput(graph, input)) || input).meta
      if (!alias.trim()) refuse(`节点[${desc}]未设定别名`)
      if (named.has(alias)) refuse(`有两个输入节点的别名都是[${alias}]`)
      const set = inputs[at]
      if (set) named.set(alias, set)
    }
    if (!isInDatabase || meta.linktype !== 'userdef') return joinQuery(meta, named)
    return ownJoinQuery(meta, named, connection ?? '', source, (sql) =>
      wholeQuery({ node, name: '', columns: [], inputs, sql }),
    )
  }

  return dataSetOf
}

const onlyOne = (inputs: DataSet[]): DataSet => {
  const [input] = inputs
  if (!input) return refuse('没有前置节点，请连线')
  return inputs.length > 1 ? refuse('只能有一个前置节点') : input
}

const nameOf = ({ meta: { alias, desc, name } }: EtlNode) => alias?.trim() || desc || name

/** Names for the nodes' queries that no query of a designer means anything else by. */
function queryNames({ nodeList }: EtlGraph, aliases: ReadonlySet<string>): (node: EtlNode) => string {
  const words = nodeList.flatMap(({ meta: { where = '', sql = '' } }) => [
    ...tokensOf(where),
    ...tokensOf(sql),
  ])
  const tables = nodeList.flatMap(({ meta: { tablename = '' } }) => tablename.trim().toLowerCase())
  const taken = new Set([
    ...words.map((word) => word.replace(/^["`[](.*).$/s, '$1').toLowerCase()),
    ...tables.filter((table) => !aliases.has(table)),
  ])
  return (node) => {
    const base = nameOf(node).replaceAll('\0', '')
    let found = base
    for (let count = 2; taken.has(found.toLowerCase()); count++) found = `${base}_${count}`
    taken.add(found.toLowerCase())
    return found
  }
}

/** What the designer reads on the node. */
function queryText(set: DataSet, count: number, connections: Connection[]): string {
  const notes: string[] = []
  if (count > mostShown) notes.push(`-- 数据较多，只显示前 ${mostShown} 行；后面的节点使用全部数据`)
  if (set.connection === undefined) {
    const codes = new Set(sourcesOf(set).map(({ connection }) => connection))
    const names = connections.filter(({ code }) => codes.has(code)).map(({ name }) => name)
    notes.push(`-- 数据来自${names.join('、')}，在内存中合并`)
  }
  return [...notes, printedQuery(wholeQuery(set))].join('\n')
}
