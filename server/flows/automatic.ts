import { isOn } from '../../common/design'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { refuse } from '../core/operation'
import { carryOver, forget, isDone, noteDone } from './done-actions'
import { nodeName, type FlowNode, type NodeSettings } from './flow'
import { nowhere, type Outside } from './outside'
import { log, type Run } from './runs'

/** The server's own part in a flow, by the names that the designer gave. Nothing is loaded by them. */
export const componentOf = (db: Db, { assmname = '', classname = '' }: NodeSettings) =>
  companyOf(db).flowComponents.get(`${assmname.trim()}/${classname.trim()}`)

/** The record as the flow knows it. */
interface Known {
  /** What it said before this work changed anything, as other servers can read it. */
  stored: string
  content: () => string
  renew: () => void
}

/**
 * Does what an automatic node is there for, and tells whether the record may be another one now. What is refused here
 * undoes the decision that led to it. Components run each time that a record comes by; other servers are told once.
 */
export function act(
  db: Db,
  node: FlowNode,
  run: Run,
  { outside, now, stored, content, renew }: Known & { outside: Outside | undefined; now: Date },
): boolean {
  const { data = {} } = node.meta
  if (outside === nowhere) return false
  if (data.eventtype === 'calldll') {
    const component = componentOf(db, data) ?? refuse(`流程节点“${nodeName(node)}”的构件不存在`)
    const before = content()
    component({ db, key: run.record_key, model: run.model, now })
    renew()
    carryOver(db, run.record_key, before, content())
    return true
  }
  const action = { record_key: run.record_key, node: node.id, run: run.id, content: content() }
  if (isDone(db, action)) return false
  const call = {
    node: nodeName(node),
    address: data.weburl?.trim() ?? '',
    fields: { nodeid: node.id, voucherno: run.model, keyid: run.record_key, version: String(run.id) },
  }
  if (!outside) refuse(`流程节点“${nodeName(node)}”现在不能调用外部服务`)
  if (isOn(data.webapiwait)) {
    outside.ask(call, { ...action, content: stored })
  } else {
    noteDone(db, action)
    outside.send(call, (reason) => {
      forget(db, action)
      log(db, run, timeOf(now), reason)
    })
  }
  return false
}
