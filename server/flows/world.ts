import { createHash } from 'node:crypto'
import { isBlank } from '../../common/blank'
import { without } from '../../common/control-options'
import { once } from '../../common/read-once'
import { findModel } from '../company/company'
import { ownNames } from '../company/tables'
import type { Db } from '../core/database'
import { rememberedLookups, type Lookups } from '../core/lookups'
import { personName } from '../core/person-name'
import { readRecord, type StoredRecord } from '../records/store'
import { approversOf, valuesOf, type Submission } from './approvers'
import { act } from './automatic'
import { matcherOf } from './matching'
import type { Asked, World } from './route'
import type { Actor, Run } from './runs'
import type { FlowInstance } from './steps'

/** What a flow asks about a record that somebody submits, as it is stored now. */
export function recordAsked(db: Db, lookups: Lookups, submission: Submission): Asked {
  const { model, key, person } = submission
  const values = valuesOf(db, submission)
  const meets = matcherOf({ db, lookups, model, key, values })
  return {
    meets,
    peopleAt: ({ meta: { prop, data = {} } }) =>
      prop === 'auto' ? [[person]] : approversOf(data, { db: lookups, person, values, meets }),
  }
}

/** What a flow asks about the record of a run. Each answer is looked up once, until something may have changed it. */
export function worldOf(
  db: Db,
  run: Run,
  { now, outside, lookups = rememberedLookups(db) }: Omit<Actor, 'person'>,
): World & { renew: () => void } {
  const model = findModel(db, run.model)
  const { record_key: key, submitter: person } = run

  const read = () => {
    const asked = once(() => recordAsked(db, lookups, { model, key, person, now }))
    return { asked, content: once(() => ({ text: contentOf(readRecord(db, model, key)) })) }
  }
  const first = read()
  let record = first

  return {
    meets: (condition) => record.asked().meets(condition),
    peopleAt: (node) => record.asked().peopleAt(node),
    act(node) {
      const contents = { stored: first.content().text, latest: () => record.content().text }
      const isChanged = act(db, node, run, { outside, now, ...contents })
      if (isChanged) record = read()
      return isChanged
    },
    content: () => record.content().text,
    nameOf: (code) => personName(db, code),
    /** The record has changed, and nothing else. */
    renew: () => (record = read()),
  }
}

const digest = (values: unknown): string =>
  createHash('sha256').update(JSON.stringify(values)).digest('base64')

const mark = 'filled '

/** Approvals write their state into the head, which is no content. A model may get fields and lose them. */
function contentOf(stored: StoredRecord | undefined): string {
  const { head = {}, bodies = {} } = stored ?? {}
  const lines = Object.entries(bodies).filter(([, rows]) => rows.length)
  const values = [filled(without(head, ...ownNames)), lines.map(([name, rows]) => [name, rows.map(filled)])]
  return mark + digest(values)
}

const filled = (row: Record<string, unknown>) =>
  Object.entries(row)
    .filter(([, value]) => !isBlank(value))
    .sort(([one], [other]) => (one < other ? -1 : 1))

/** Tasks that an earlier version has stored know the record by all fields of its model, in their order. */
export function renewContents(
  db: Db,
  run: Run,
  { tasks, world }: Pick<FlowInstance, 'tasks' | 'world'>,
): void {
  const earlier = tasks.filter(({ content }) => content && !content.startsWith(mark))
  if (!earlier.length) return
  const { fields } = findModel(db, run.model)
  const { head = {}, bodies = {} } = readRecord(db, findModel(db, run.model), run.record_key) ?? {}
  const content = digest([fields.map(({ name }) => head[name]), bodies])
  for (const task of earlier) if (task.content === content) task.content = world.content()
}
