import { isOn } from '../../common/design'
import { say } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { refuse } from '../core/operation'
import { isDone, noteDone, type Action } from './done-actions'
import { nodeName, type FlowNode, type NodeSettings } from './flow'
import { nowhere, type Outside } from './outside'
import { log, titleOf, type Run } from './runs'

/** The server's own part in a flow, by the names that the designer gave. Nothing is loaded by them. */
export const componentOf = (db: Db, { assmname = '', classname = '' }: NodeSettings) =>
  companyOf(db).flowComponents.get(`${assmname.trim()}/${classname.trim()}`)

interface Moment {
  outside: Outside | undefined
  now: Date
  /** What the record says for others until this work is stored, and what it says at its end: see `World.content`. */
  stored: string
  latest: () => string
}

/**
 * Does what an automatic node is there for, and tells whether the record may be another one now. What is refused here
 * undoes the decision that led to it. Components run each time that a record comes by, other servers are told once.
 */
export function act(db: Db, node: FlowNode, run: Run, { outside, now, stored, latest }: Moment): boolean {
  const { data = {} } = node.meta
  if (outside === nowhere) return false
  if (data.eventtype === 'calldll') {
    const component = componentOf(db, data) ?? refuse(say`流程节点“${nodeName(node)}”的构件不存在`)
    component({ db, key: run.record_key, model: run.model, now })
    return true
  }
  const address = data.weburl?.trim() ?? ''
  const actionFor = (content: string): Action => ({
    record_key: run.record_key,
    node: node.id,
    run: run.id,
    told: `${address} ${content}`,
  })
  if (isDone(db, actionFor(stored))) return false
  const call = {
    record: titleOf(run),
    node: nodeName(node),
    address,
    fields: { nodeid: node.id, voucherno: run.model, keyid: run.record_key, version: String(run.id) },
  }
  if (!outside) refuse(say`流程节点“${nodeName(node)}”现在不能调用外部服务`)
  if (isOn(data.webapiwait)) outside.ask({ call, action: actionFor(stored) })
  else {
    outside.send(call, {
      done: () => noteDone(db, actionFor(latest())),
      failed: (reason) => log(db, run, timeOf(now), reason),
    })
  }
  return false
}
