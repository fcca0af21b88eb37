/*
 * Looks for whatever keeps records at a map's nodes from being found or opened. mapFaults collects
 * the faults of all nodes and then of all links; checkMap first refuses an empty or too large map,
 * then refuses with the first fault collected. Nodes are held against the company's models, forms
 * and rights, links against the models at their two ends.
 */
import { faultIn } from '../../common/fault'
import { nodesOnCycles, sizeFault } from '../../common/flow/graph'
import type { FlowMap, MapNode } from '../../common/flow/map'
import { say, type Words } from '../../common/sentence'
import { companyOf, findModel } from '../company/company'
import { textOf } from '../core/call'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import { mapInPieces } from '../core/pace'
import { formsWithModel } from '../rights/forms'
import { rightsFault } from './access'
import { checkLink } from './links'
import { unknownField } from './related'

/** Refuses a map in which something could not be found or opened, and names the place. */
export async function checkMap(db: Db, map: FlowMap): Promise<void> {
  if (!map.nodeList.length) refuse('流程图中没有节点')
  const tooLarge = sizeFault(map)
  if (tooLarge) refuse(tooLarge)
  const [fault] = await mapFaults(db, map)
  if (fault) refuse(fault)
}

/** Why records at some nodes could not be found or opened, in the order of the nodes, then of the links. */
export async function mapFaults(db: Db, map: FlowMap): Promise<Words[]> {
  const nodes = new Map(map.nodeList.map((node) => [node.id, node]))
  const onCycles = nodesOnCycles(map)
  // A node tells one fault at most, and its own goes before a repeated link.
  const ofNodes = await mapInPieces(
    map.nodeList,
    (node) =>
      nodeFault(db, node) ??
      (onCycles.has(node.id) ? say`${say`节点[${titleOf(node)}]`}存在重复连线` : undefined),
  )
  const ofLinks = await mapInPieces(map.linkList, (link) => {
    const [start, end] = [nodes.get(link.startId), nodes.get(link.endId)]
    if (!start || !end) return '有连线没有连接节点'
    const [from, to] = [modelAt(db, start), modelAt(db, end)]
    // Without a model at both ends there is nothing to compare, so the link stays silent. A
    // missing model is told at its node.
    const fault = from && to && faultIn(() => checkLink(db, link, from, to))
    return fault && say`连线[${textOf(link.meta?.title)}]（${titleOf(start)} → ${titleOf(end)}）：${fault}`
  })
  return [...ofNodes, ...ofLinks].filter((fault) => fault !== undefined)
}

const titleOf = ({ meta }: MapNode) => textOf(meta.title ?? meta.name)

const modelAt = (db: Db, { meta }: MapNode) => companyOf(db).models.get(meta.data?.voucherno ?? '')

/**
 * Returns the first fault found, so the order counts: the model has to be found before its forms,
 * rights and fields can be looked up.
 */
function nodeFault(db: Db, node: MapNode): Words | undefined {
  const { meta } = node
  const { prop, data = {} } = meta
  const at = say`节点[${titleOf(node)}]`
  if (prop === 'start' || prop === 'end') return undefined
  const { voucherno = '', formid = '', defscript } = data
  if (!voucherno) return say`${at}没有选择数据模型`
  const fault = faultIn(() => findModel(db, voucherno))
  if (fault) return say`${at}：${fault}`
  // A node may do without a form only if it has both defscript and linkscript. A form that is
  // named gets checked even then.
  if (!formid && !(defscript && meta.linkscript)) return say`${at}没有选择窗体`
  if (formid && !formsWithModel(db, voucherno).some(({ id }) => id === formid)) {
    return say`${at}的窗体[${formid}]不存在，或不使用这个数据模型`
  }
  const model = findModel(db, voucherno)
  const right = rightsFault(db, data, model)
  if (right) return say`${at}：${right}`
  const unknown = unknownField(model, textOf(meta.viewtmp))
  return unknown && say`${at}的显示模板：${say`${model.title}没有字段[${unknown.slice(0, 100)}]`}`
}
