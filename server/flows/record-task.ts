import { isOn } from '../../common/design'
import type { BodyFieldRules, FieldRules } from '../../common/wire/approval'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { rowKeysOf, type SentRecord, type SentRow } from '../records/store'
import type { Task } from './engine'
import { isVote, nodeOf, type FieldRight, type Flow, type NodeSettings } from './flow'
import { settleMessages, taskTypes } from './notifications'

/** What a person may do with a record because of its approval, as forms take it. */
export interface RecordTask {
  approveset: Record<string, string>
  fieldinfo: { head: FieldRules[]; body: BodyFieldRules[] }
  task: Record<string, string> | null
}

interface Found {
  task: Task
  data: NodeSettings
}

/** The person's task on a record; of several, the one at the node that is asked for, then what must be decided. */
function findOwn(db: Db, model: DataModel, key: string, person: string, node = ''): Found | undefined {
  if (!model.flow || !key) return undefined
  const task = db.one<Task & { graph: string }>(
    `select t.*, f.graph from flow_tasks t join flow_runs r on r.id = t.run join flows f on f.id = r.flow
     where r.model = ? and r.record_key = ? and t.person = ? and (t.ready = 1 or t.kind = 'notice' and t.arrived <> '')
     order by t.ready desc, t.node = ? desc, t.id desc limit 1`,
    model.code,
    key,
    person,
    node,
  )
  return task && { task, data: nodeOf(JSON.parse(task.graph) as Flow, task.node)?.meta.data ?? {} }
}

/** Whether a record waits for this person's approval. */
export function isApprover(db: Db, model: DataModel, key: string, person: string): boolean {
  return Boolean(findOwn(db, model, key, person)?.task.ready)
}

/** Whether the step at which a record waits for this person lets them change anything. */
export function mayChange(db: Db, model: DataModel, key: string, person: string): boolean {
  const found = findOwn(db, model, key, person)
  return Boolean(found?.task.ready && found.data.editinfo?.some(({ Editable }) => isOn(Editable)))
}

export function taskOnRecord(
  db: Db,
  model: DataModel,
  key: string,
  { person, node, now }: { person: string; node: string; now: Date },
): RecordTask {
  if (model.flow && key) settleMessages(db, person, key)
  const found = findOwn(db, model, key, person, node)
  if (!found) return { approveset: {}, fieldinfo: { head: [], body: [] }, task: null }
  const { task, data } = found
  // Whoever opens the record has taken notice.
  if (task.state === '未读') {
    db.run("update flow_tasks set state = '已读', done = ? where id = ?", timeOf(now), task.id ?? 0)
  }
  const votes = task.kind === 'approval' && isVote(data) ? '1' : '0'
  return {
    approveset: {
      passmemo: '同意',
      rejectmemo: '驳回',
      backmemo: '退回',
      brefuse: '1',
      bback: '1',
      sign: isOn(data.bsign) ? '1' : '0',
      battch: '1',
    },
    fieldinfo: task.ready ? fieldInfo(data.editinfo ?? []) : { head: [], body: [] },
    task: {
      verytype: taskTypes[task.kind],
      node: task.node,
      detailid: String(task.id),
      spkeyid: key,
      bcheckjoin: votes,
    },
  }
}

const isHead = ({ IsHead }: FieldRight) => IsHead === '是'

function fieldInfo(rights: FieldRight[]): RecordTask['fieldinfo'] {
  if (!rights.length) return { head: [], body: [] }
  const lines = rights.filter((right) => !isHead(right))
  return {
    head: [rulesOf(rights.filter(isHead))],
    body: [...new Set(lines.map(({ ViewName = '' }) => ViewName))].map((bodyname) => ({
      bodyname,
      ...rulesOf(lines.filter(({ ViewName = '' }) => ViewName === bodyname)),
    })),
  }
}

function rulesOf(rights: FieldRight[]): FieldRules {
  const having = (right: 'Notnull' | 'Hidden' | 'Editable') =>
    rights.filter((field) => isOn(field[right])).map(({ FieldName }) => FieldName)
  return { require: having('Notnull'), hiddenfield: having('Hidden'), editable: having('Editable') }
}

/**
 * What an approver may change of a record on its way: the model with those fields alone, and what was sent of rows
 * that the record has. Nothing for everybody else.
 */
export function approverShare(
  db: Db,
  model: DataModel,
  sent: SentRecord,
  person: string,
): { model: DataModel; sent: SentRecord } | undefined {
  const key = String(sent.head.keyid ?? '')
  const found = findOwn(db, model, key, person)
  if (!found?.task.ready) return undefined
  const { head, body } = fieldInfo(found.data.editinfo ?? [])
  const allowed = (rules?: FieldRules) => new Set(rules?.editable)
  const headFields = allowed(head[0])
  const bodies = (model.bodies ?? []).map((one) => {
    const fields = allowed(body.find(({ bodyname }) => bodyname === one.name))
    return { ...one, fields: one.fields.filter(({ name }) => fields.has(name)) }
  })
  if (!headFields.size && !bodies.some(({ fields }) => fields.length)) return undefined
  return {
    model: { ...model, fields: model.fields.filter(({ name }) => headFields.has(name)), bodies },
    sent: {
      head: sent.head,
      bodies: Object.fromEntries(
        bodies.map((one) => [one.name, ownRows(db, one.name, key, sent.bodies[one.name] ?? [])]),
      ),
      deleted: {},
    },
  }
}

function ownRows(db: Db, name: string, key: string, rows: SentRow[]): SentRow[] {
  const own = new Set(rowKeysOf(db, { name }, key))
  return rows.filter(({ linekey }) => own.has(Number(linekey)))
}
