import { constantsOf, testsOf } from '../../common/condition/tests'
import { isOn } from '../../common/design'
import { faultIn } from '../../common/fault'
import { fieldPath, followingFields, isAmong } from '../../common/following-fields'
import { once } from '../../common/read-once'
import { say, typed, type Words } from '../../common/sentence'
import { hasColleague } from '../company/colleagues'
import type { DataModel } from '../company/model'
import type { Lookups } from '../core/lookups'
import { yieldToOthers } from '../core/pace'
import { speakingForms, type Caller } from '../rights/forms'
import { lastRecords } from '../rights/last-records'
import type { RecordCondition } from './conditions'
import { nodeName, type Flow, type FlowNode } from './flow'
import { holdsPlaceholder } from './matching'
import { pathOf } from './obstacles'
import { wayAfter, type Way } from './route'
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

  const links = once(() => speakingForms(db, model.code).flatMap(({ uses }) => uses.links))
  /** Whether somebody on the way may write what the conditions ask for, if only by what a form does then. */
  function mayStillLead(steps: Way['steps'], asked: readonly RecordCondition[]): boolean {
    const settings = steps.flatMap(({ node }) => node.meta.data ?? [])
    const written = settings.flatMap(({ editinfo = [] }) =>
      editinfo.filter(({ Editable }) => isOn(Editable)).map(pathOf),
    )
    const changed = new Set([...written, ...followingFields(links(), written)])
    const tests = asked.flatMap((condition) => condition.tests)
    return (
      !tests.length ||
      settings.some(({ eventtype }) => eventtype === 'calldll') ||
      tests.some(({ body, condition }) =>
        testsOf(condition).some(
          (test) => constantsOf(test).some(holdsPlaceholder) || isAmong(changed, fieldPath(body, test.field)),
        ),
      )
    )
  }

  /** The nodes to which none of the records comes, or why one of them could not be submitted. */
  async function idleIn(tried: Flow): Promise<FlowNode[] | Words> {
    const start = tried.nodeList.find(({ meta }) => meta.prop === 'start')?.id ?? ''
    const idle = new Set(tried.nodeList.filter(({ meta }) => !['start', 'end'].includes(meta.prop)))
    for (const { key, name, person } of records) {
      await yieldToOthers()
      let stuck: Way['stop']
      const fault = faultIn(() => {
        const way = wayAfter(tried, start, recordAsked(db, lookups, { model, key, person, now }))
        for (const { node } of way.steps) idle.delete(node)
        // Where it leads on, somebody has yet to write.
        if (way.isOpen) idle.clear()
        if (way.stop && !mayStillLead(way.steps, way.stop.asked)) stuck = way.stop
      })
      if (fault) return say`像“${typed(name)}”这样的单据不能提交：${fault}`
      if (stuck) return say`像“${typed(name)}”这样的单据不能审批完：${stuck.reason}`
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
