import { nodesOnCycles, sizeFault } from '../../common/flow/graph'
import type { RuleFlow } from '../../common/flow/rules'
import { say } from '../../common/sentence'
import type { DataModel } from '../company/model'
import { refuse } from '../core/operation'
import { oneAfterAnother } from '../core/said'
import { checkDesignerSql } from '../rights/designer-sql'
import type { Caller } from '../rights/forms'
import { openTo } from '../rights/readable'
import { idleNodes } from '../rules/rules'

/**
 * Refuses queries over records that are closed to whoever writes them: what a rule refuses would give these away. Any other
 * fault is told beside the save.
 */
export async function checkOpen(caller: Caller, { nodeList }: RuleFlow): Promise<void> {
  for (const { sql } of nodeList.flatMap(({ meta }) => meta.data?.rules ?? [])) {
    const isSound = sql && (await checkDesignerSql(caller, { sql }).catch(() => undefined))
    if (isSound) await checkDesignerSql(caller, { sql }, {}, openTo(caller.user))
  }
}

/** Refuses rules that can't be run, and names the nodes. */
export async function checkRuleFlow(caller: Caller, flow: RuleFlow, model: DataModel): Promise<void> {
  if (!flow.nodeList.length) refuse('规则流程中没有节点')
  const tooLarge = sizeFault(flow)
  if (tooLarge) refuse(tooLarge)
  const onCycles = nodesOnCycles(flow)
  const cyclic = flow.nodeList.find(({ id }) => onCycles.has(id))
  if (cyclic) refuse(say`${say`节点[${cyclic.meta.title ?? cyclic.meta.name ?? ''}]`}存在重复连线`)
  const idle = await idleNodes(caller, flow, model)
  if (idle.length) refuse(oneAfterAnother(idle))
}
