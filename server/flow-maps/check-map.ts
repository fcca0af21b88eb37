import { faultIn } from '../../common/fault'
import { nodesOnCycles, sizeFault } from '../../common/flow/graph'
import type { FlowMap, MapNode } from '../../common/flow/map'
import { say, type Words } from '../../common/sentence'
import { companyOf, findModel } from '../company/company'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import { eachInPieces } from '../core/pace'
import { formsWithModel } from '../rights/forms'
import { rightsFault } from './access'
import { tiedRecords, type LinkEnd } from './links'

/** Refuses a map in which something could not be found or opened, and names the place. */
export async function checkMap(db: Db, map: FlowMap): Promise<void> {
  if (!map.nodeList.length) refuse('流程图中没有节点')
  const tooLarge = sizeFault(map)
  if (tooLarge) refuse(tooLarge)
  const nodes = new Map(map.nodeList.map((node) => [node.id, node]))
  const onCycles = nodesOnCycles(map)
  await eachInPieces(map.nodeList, (node) => {
    const fault = nodeFault(db, node)
    if (fault) refuse(fault)
    if (onCycles.has(node.id)) refuse(say`${say`节点[${titleOf(node)}]`}存在重复连线`)
  })
  await eachInPieces(map.linkList, (link) => {
    const [start, end] = [nodes.get(link.startId), nodes.get(link.endId)]
    if (!start || !end) return refuse('有连线没有连接节点')
    const [from, to] = [endOf(db, start), endOf(db, end)]
    const fault = from && to && faultIn(() => tiedRecords(link, from, to, 'end'))
    if (fault) refuse(say`连线[${link.meta?.title ?? ''}]（${titleOf(start)} → ${titleOf(end)}）：${fault}`)
  })
}

const titleOf = ({ meta }: MapNode) => meta.title ?? meta.name ?? ''

function endOf(db: Db, { meta }: MapNode): LinkEnd | undefined {
  const model = companyOf(db).models.get(meta.data?.voucherno ?? '')
  return model && { model, keys: { text: "''", values: [] } }
}

function nodeFault(db: Db, node: MapNode): Words | undefined {
  const { meta } = node
  const { prop, data = {} } = meta
  const at = say`节点[${titleOf(node)}]`
  if (prop === 'start' || prop === 'end') return undefined
  const { voucherno = '', formid = '', defscript } = data
  if (!voucherno) return say`${at}没有选择数据模型`
  const fault = faultIn(() => findModel(db, voucherno))
  if (fault) return say`${at}：${fault}`
  if (!formid && !(defscript && meta.linkscript)) return say`${at}没有选择窗体`
  if (formid && !formsWithModel(db, voucherno).some(({ id }) => id === formid)) {
    return say`${at}的窗体[${formid}]不存在，或不使用这个数据模型`
  }
  const right = rightsFault(db, data, findModel(db, voucherno))
  return right && say`${at}：${right}`
}
