import { faultIn } from '../../common/fault'
import type { RuleFlow, RuleNode } from '../../common/flow/rules'
import { say, type Sentence, type Words } from '../../common/sentence'
import { companyOf } from '../company/company'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import type { Caller } from '../rights/forms'
import { checkQueryCompares } from '../form-words/compared-names'
import { yieldToOthers } from '../core/pace'
import { oneAfterAnother } from '../core/said'
import { checkAnswers, withAnswers, withQueries } from './queries'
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
  withAnswers(() => nodes.forEach((node) => faultIn(() => broken.push(...read(node)(key)))))
  if (broken.length) refuse(oneAfterAnother(broken))
}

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
    const at = say`节点[${node.meta.title ?? node.meta.name ?? ''}]`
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

const mostTried = 20

/** Nodes that refuse such records as there are: whoever saves or submits the next ones would be stopped. */
export async function strictNodes(
  caller: Caller,
  { nodeList }: RuleFlow,
  model: DataModel,
): Promise<Sentence[]> {
  const { db } = caller
  const keys = db
    .all<{ key: string }>(`select keyid as key from ${tableOf(model)} order by rowid desc limit ${mostTried}`)
    .map(({ key }) => key)
  const strict: Sentence[] = []
  for (const node of nodeList) {
    await yieldToOthers()
    let refused = 0
    const count = () => {
      const check = nodeReader(db, model)(node)
      refused = keys.filter((key) => check(key).length).length
      checkAnswers()
    }
    // What can't be run refuses nobody.
    const fault = await withQueries(caller, () => faultIn(count), new Map())
    if (!fault && refused)
      strict.push(
        say`最近的 ${keys.length} 张单据中有 ${refused} 张不符合节点[${node.meta.title ?? node.meta.name ?? ''}]`,
      )
  }
  return strict
}
