import { createHash } from 'node:crypto'
import { findModel } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { personName } from '../core/person-name'
import { readRecord } from '../records/store'
import { approversOf, known, valuesOf } from './approvers'
import { act } from './automatic'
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
  let record = first
  const content = () => record.content().text
  /** The record has changed, and nothing else. */
  const renew = () => void (record = read())

  return {
    meets: (condition) => record.asked().meets(condition),
    peopleAt(node) {
      const { prop, data = {} } = node.meta
      return prop === 'auto' ? [[person]] : approversOf(data, record.asked())
    },
    stillHere: (people) => known(lookups, 'code', people),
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
