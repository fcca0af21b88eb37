import { faultIn } from '../../common/fault'
import type { RuleFlow, RuleNode } from '../../common/flow/rules'
import { say, type Sentence, type Words } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import type { Caller } from '../rights/forms'
import { lastRecords } from '../rights/last-records'
import { checkQueryCompares } from '../form-words/compared-names'
import { yieldToOthers } from '../core/pace'
import { oneAfterAnother } from '../core/said'
import { withAnswers, withQueries } from './queries'
import { nodeReader } from './read-node'

/** By model. */
type Nodes = ReadonlyMap<string, RuleNode[]>
const known = new WeakMap<Db, { writes: number; nodes: Nodes }>()

function storedNodes(db: Db): Nodes {
  const writes = db.writesTo(['flow_maps'])
  const found = known.get(db)
  if (found?.writes === writes) return found.nodes
  const flows = db.all<{ model: string; graph: string }>(
    "select model, graph from flow_maps where kind = 'rules' and graph <> '' order by code",
  )
  const nodes = new Map<string, RuleNode[]>()
  for (const { model, graph } of flows)
    nodes.set(model, [...(nodes.get(model) ?? []), ...(JSON.parse(graph) as RuleFlow).nodeList])
  known.set(db, { writes, nodes })
  return nodes
}

/**
 * What a record, as it is stored by now, breaks at each node. A node that can't be run says nothing: its designer reads that
 * at saving it, and nobody else could help it.
 */
function brokenBy(db: Db, model: DataModel, nodes: readonly RuleNode[], key: string): Map<RuleNode, Words[]> {
  const read = nodeReader(db, model)
  const broken = new Map<RuleNode, Words[]>()
  const check = (node: RuleNode) => {
    const told = read(node)(key)
    if (told.length) broken.set(node, told)
  }
  withAnswers(() => nodes.forEach((node) => faultIn(() => check(node))))
  return broken
}

/** Refuses a record that breaks a rule of its model. */
export function checkRules(db: Db, { code }: Pick<DataModel, 'code'>, key: string): void {
  const nodes = storedNodes(db).get(code)
  const model = companyOf(db).models.get(code)
  if (!nodes || !model) return
  const broken = brokenBy(db, model, nodes, key)
  if (broken.size) refuse(oneAfterAnother([...broken.values()].flat()))
}

/** As its designer knows it. */
export const nodeName = ({ meta: { title, name = '' } }: RuleNode): Sentence => say`节点[${title ?? name}]`

/** What the designer of rules should know of them, node by node. */
export interface RuleFaults {
  /** Why nodes can't be run. */
  idle: Sentence[]
  /** What is run, and hardly as it was meant. */
  doubts: Sentence[]
}

export async function faultsOf(
  caller: Caller,
  { nodeList }: RuleFlow,
  model: DataModel,
): Promise<RuleFaults> {
  const found: RuleFaults = { idle: [], doubts: [] }
  for (const node of nodeList) {
    await yieldToOthers()
    const at = nodeName(node)
    const doubts = new Map<string, Words>()
    const read = nodeReader(caller.db, model, (doubt) => void doubts.set(String(doubt), doubt))
    // No record has this key.
    const fault =
      (await withQueries(caller, () => withAnswers(() => faultIn(() => read(node)(''))))) ??
      faultIn(() => node.meta.data?.rules?.forEach(({ sql = '' }) => checkQueryCompares(caller, { sql })))
    if (fault) found.idle.push(say`${at}：${fault}`)
    else for (const doubt of doubts.values()) found.doubts.push(say`${at}：${doubt}`)
  }
  return found
}

/** In milliseconds. Whoever opens rules whose queries take long waits for this, too. */
const longestTrial = 3000

/** Nodes that refuse such records as there are: whoever saves or submits the next ones would be stopped. */
export async function strictNodes(
  caller: Caller,
  { nodeList }: RuleFlow,
  model: DataModel,
): Promise<Sentence[]> {
  const end = performance.now() + longestTrial
  const refused = new Map<RuleNode, number>()
  let tried = 0
  for (const { key } of lastRecords(caller, model)) {
    if (performance.now() > end) break
    tried++
    await yieldToOthers()
    const broken = await withQueries(caller, () => brokenBy(caller.db, model, nodeList, key))
    for (const node of broken.keys()) refused.set(node, (refused.get(node) ?? 0) + 1)
  }
  return Array.from(
    refused,
    ([node, count]) => say`最近的 ${tried} 张单据中有 ${count} 张不符合${nodeName(node)}`,
  )
}
