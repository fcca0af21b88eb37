import { faultIn } from '../../common/fault'
import type { RuleFlow, RuleNode } from '../../common/flow/rules'
import { say, type Sentence, type Words } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import type { Caller } from '../rights/forms'
import { checkQueryCompares } from '../form-words/compared-names'
import { yieldToOthers } from '../core/pace'
import { oneAfterAnother } from '../core/said'
import { withQueries } from './queries'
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
 * Refuses a record, as it is stored by now, that breaks a rule of its model. A node that can't be run says nothing: its
 * designer reads that at saving it, and nobody else could help it.
 */
export function checkRules(db: Db, { code }: Pick<DataModel, 'code'>, key: string): void {
  const nodes = storedNodes(db).get(code)
  const model = companyOf(db).models.get(code)
  if (!nodes || !model) return
  const read = nodeReader(db, model)
  const broken: Words[] = []
  for (const node of nodes) faultIn(() => broken.push(...read(node)(key)))
  if (broken.length) refuse(oneAfterAnother(broken))
}

/** The nodes that can't be run, each with the reason. */
export async function idleNodes(
  caller: Caller,
  { nodeList }: RuleFlow,
  model: DataModel,
): Promise<Sentence[]> {
  const read = nodeReader(caller.db, model)
  const idle: Sentence[] = []
  for (const node of nodeList) {
    await yieldToOthers()
    // No record has this key.
    const fault =
      (await withQueries(caller, () => faultIn(() => read(node)('')))) ??
      faultIn(() => node.meta.data?.rules?.forEach(({ sql = '' }) => checkQueryCompares(caller, { sql })))
    if (fault) idle.push(say`${say`节点[${node.meta.title ?? node.meta.name ?? ''}]`}：${fault}`)
  }
  return idle
}
