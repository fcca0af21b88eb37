import { faultIn } from '../../common/fault'
import { say, typed, type Words } from '../../common/sentence'
import { hasColleague } from '../company/colleagues'
import type { DataModel } from '../company/model'
import type { Lookups } from '../core/lookups'
import { yieldToOthers } from '../core/pace'
import type { Caller } from '../rights/forms'
import { lastRecords } from '../rights/last-records'
import { nodeName, type Flow, type FlowNode } from './flow'
import { wayAfter } from './route'
import { recordAsked } from './world'

interface Publication extends Caller {
  lookups: Lookups
  now: Date
  /** The flow that is replaced. */
  before: Flow | undefined
}

/** Of less than these, none need come to a node that is there for few. */
const fewestTried = 10

/** Conditions easily leave out some records: their writers could not submit them, or somebody is asked no more. */
export async function doubtsByRecords(
  flow: Flow,
  model: DataModel,
  { lookups, now, before, ...caller }: Publication,
): Promise<Words[]> {
  const { db } = caller
  const records = lastRecords(caller, model).filter(({ person }) => hasColleague(db, person))

  /** The nodes to which none of the records comes, or why one of them could not be submitted. */
  async function idleIn(tried: Flow): Promise<FlowNode[] | Words> {
    const start = tried.nodeList.find(({ meta }) => meta.prop === 'start')?.id ?? ''
    const idle = new Set(tried.nodeList.filter(({ meta }) => !['start', 'end'].includes(meta.prop)))
    for (const { key, name, person } of records) {
      await yieldToOthers()
      const fault = faultIn(() => {
        const way = wayAfter(tried, start, recordAsked(db, lookups, { model, key, person, now }))
        for (const { node } of way.steps) idle.delete(node)
        // Where it leads on, somebody has yet to write.
        if (way.isOpen) idle.clear()
      })
      if (fault) return say`像“${typed(name)}”这样的单据不能提交：${fault}`
    }
    return records.length < fewestTried ? [] : [...idle]
  }

  const idle = await idleIn(flow)
  if (!Array.isArray(idle)) return [idle]
  const idleBefore = before && (await idleIn(before))
  const known = Array.isArray(idleBefore) ? idleBefore.map(({ id }) => id) : []
  const names = idle.filter(({ id }) => !known.includes(id)).map((node) => say`“${nodeName(node)}”`)
  return names.length ? [say`最近的 ${records.length} 张单据都不会经过节点${names}，请核对条件`] : []
}
