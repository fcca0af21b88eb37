import { faultIn } from '../../common/fault'
import { say, typed, type Words } from '../../common/sentence'
import { colleagues } from '../company/colleagues'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import type { Lookups } from '../core/lookups'
import { refuse } from '../core/operation'
import { quoteName } from '../core/quote-name'
import { nodeName, type Flow, type FlowNode } from './flow'
import { wayAfter } from './route'
import { recordAsked } from './world'

interface Publication {
  db: Db
  lookups: Lookups
  now: Date
  /** The flow that is replaced. */
  before: Flow | undefined
}

const mostTried = 20

/**
 * Conditions easily leave out some records: their writers could not submit them, or somebody is asked no more. The last
 * ones are tried.
 */
export function doubtsByRecords(
  flow: Flow,
  model: DataModel,
  { db, lookups, now, before }: Publication,
): Words[] {
  const records = db.all<{ key: string; name: string; person: string }>(
    `select * from
       (select keyid as key, ${quoteName(model.key)} as name, zolva_maker as person from ${tableOf(model)}
        order by rowid desc limit ${mostTried})
     where person in (select code from ${colleagues})`,
  )

  /** The nodes to which none of the records comes. */
  function idleIn(tried: Flow): FlowNode[] {
    const start = tried.nodeList.find(({ meta }) => meta.prop === 'start')?.id ?? ''
    const idle = new Set(tried.nodeList.filter(({ meta }) => !['start', 'end'].includes(meta.prop)))
    for (const { key, name, person } of records) {
      const fault = faultIn(() => {
        const way = wayAfter(tried, start, recordAsked(db, lookups, { model, key, person, now }))
        for (const { node } of way.steps) idle.delete(node)
        // Where it leads on, somebody has yet to write.
        if (way.isOpen) idle.clear()
      })
      if (fault) refuse(say`像“${typed(name)}”这样的单据不能提交：${fault}`)
    }
    return records.length ? [...idle] : []
  }

  const wereIdle = new Set<string>()
  if (before) faultIn(() => idleIn(before).forEach(({ id }) => wereIdle.add(id)))
  let idle: FlowNode[] = []
  const fault = faultIn(() => (idle = idleIn(flow).filter(({ id }) => !wereIdle.has(id))))
  if (fault) return [fault]
  const names = idle.map((node) => say`“${nodeName(node)}”`)
  return idle.length ? [say`最近的 ${records.length} 张单据都不会经过节点${names}，请核对条件`] : []
}
