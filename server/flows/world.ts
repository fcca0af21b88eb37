import { createHash } from 'node:crypto'
import { findModel } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import { personName } from '../core/person-name'
import { readRecord } from '../records/store'
import { approversOf, valuesOf } from './approvers'
import { act } from './automatic'
import { nodeName } from './flow'
import { rememberedLookups } from './lookups'
import { matcherOf } from './matching'
import { once } from './once'
import type { World } from './route'
import type { Actor, Run } from './runs'

/** What a flow asks about the record of a run. Each answer is looked up once, until something may have changed it. */
export function worldOf(
  db: Db,
  run: Run,
  { now, outside, lookups = rememberedLookups(db) }: Omit<Actor, 'person'>,
): World & { renew: () => void } {
  const model = findModel(db, run.model)
  const { record_key: key, submitter: person } = run

  const read = () => {
    const asked = once(() => {
      const values = valuesOf(db, { model, key, person, now })
      return { db: lookups, person, values, meets: matcherOf({ db, lookups, model, key, values }) }
    })
    return { asked, content: once(() => ({ text: contentOf(db, model, key) })) }
  }
  const first = read()
  let known = first
  const content = () => known.content().text
  /** The record has changed, and nothing else. */
  const renew = () => void (known = read())

  return {
    meets: (condition) => known.asked().meets(condition),
    peopleAt(node) {
      const { prop, data = {} } = node.meta
      if (prop === 'auto') return [[person]]
      const lists = approversOf(data, known.asked())
      // Whoever answers to nobody needs no superior's approval, and copies may find nobody.
      if (!lists.length || lists.some((people) => people.length) || prop === 'cc') return lists
      return refuse(`流程节点“${nodeName(node)}”没有审批人，请联系流程设计人员`)
    },
    act: (node) => act(db, node, run, { outside, now, stored: first.content().text, content, renew }),
    content,
    nameOf: (code) => personName(db, code),
    renew,
  }
}

/** Approvals write their state into the head, which is no content. */
function contentOf(db: Db, model: DataModel, key: string): string {
  const { head = {}, bodies = {} } = readRecord(db, model, key) ?? {}
  const values = [model.fields.map(({ name }) => head[name]), bodies]
  return createHash('sha256').update(JSON.stringify(values)).digest('base64')
}
