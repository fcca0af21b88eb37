import { Fault } from '../../common/fault'
import { nodesOnCycles, sizeFault } from '../../common/flow/graph'
import type { RuleFlow } from '../../common/flow/rules'
import { say } from '../../common/sentence'
import { companyOf } from '../company/company'
import { tableOf, type DataModel } from '../company/model'
import { refuse } from '../core/operation'
import { oneAfterAnother } from '../core/said'
import { checkDesignerSql } from '../rights/designer-sql'
import type { Caller } from '../rights/forms'
import { openTo, recordsAlone } from '../rights/readable'
import { amongOthers, checkedQuery } from '../rules/queries'
import { faultsOf, nodeName } from '../rules/rules'

/**
 * Refuses queries over records that are closed to whoever writes them: what a rule refuses would give these away. Everybody
 * waits while a record is checked, so no flow is endless. Any other fault is told beside the save.
 */
export async function checkBeforeSave(caller: Caller, flow: RuleFlow, model: DataModel): Promise<void> {
  const tooLarge = sizeFault(flow)
  if (tooLarge) refuse(tooLarge)
  const readable = openTo(caller.user)
  for (const { sql = '', voucherno = '' } of flow.nodeList.flatMap(({ meta }) => meta.data?.rules ?? [])) {
    const other = companyOf(caller.db).models.get(voucherno)
    if (other) readable(recordsAlone)(caller.db, tableOf(other))
    const asked = amongOthers(model, sql)
    const isSound = sql && !((await checkedQuery(caller, asked)) instanceof Fault)
    if (isSound) await checkDesignerSql(caller, { sql: asked }, {}, readable)
  }
}

/** Refuses rules that can't be run, or hardly as they were meant, and names the nodes. */
export async function checkRuleFlow(caller: Caller, flow: RuleFlow, model: DataModel): Promise<void> {
  if (!flow.nodeList.length) refuse('规则流程中没有节点')
  const onCycles = nodesOnCycles(flow)
  const cyclic = flow.nodeList.find(({ id }) => onCycles.has(id))
  if (cyclic) refuse(say`${nodeName(cyclic)}存在重复连线`)
  const { idle, doubts } = await faultsOf(caller, flow, model)
  const faults = [...idle, ...doubts]
  if (faults.length) refuse(oneAfterAnother(faults))
}
