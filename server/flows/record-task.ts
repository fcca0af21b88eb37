import { without } from '../../common/control-options'
import { isOn } from '../../common/design'
import { bodyOf } from '../../common/flow/approval'
import {
  fieldPath,
  followingFields,
  isAmong,
  writtenAnytime,
  type FieldLink,
} from '../../common/following-fields'
import { say, type Sentence, type Words } from '../../common/sentence'
import type { ApprovalTaskInfo, BodyFieldRules, FieldRules, TaskSettings } from '../../common/wire/approval'
import type { LostFields, RecordFromClient, RowFromClient } from '../../common/wire/record'
import { lostFieldsOf } from '../company/lost-fields'
import { sectionsOf, withFields, type DataModel, type ModelBody, type ModelField } from '../company/model'
import { ifWritable, type Db, type Row } from '../core/database'
import { timeOf } from '../core/dates'
import { settleMessages } from '../core/messages'
import { refuse } from '../core/operation'
import { checkStamp, readRecord, type StoredRecord } from '../records/store'
import { valueToClient, storedValue } from '../records/values'
import { isVote, nodeOf, type FieldRight, type Flow, type NodeSettings } from './flow'
import { taskTypes } from './notifications'
import { pathOf } from './obstacles'
import { endOfOpening } from './runs'
import { stepSettings } from './step-settings'
import { isWaiting, readTask, type StoredTask, type Task } from './task'

/** What a person may do with a record because of its approval, as forms take it. */
interface RecordTask {
  approveset: TaskSettings
  fieldinfo: { head: FieldRules[]; body: BodyFieldRules[] }
  task: ApprovalTaskInfo | null
  /** Why what the person has opened the record for waits for them no more. */
  ended?: Words | undefined
}

interface Found {
  task: Task
  data: NodeSettings
  /** In which the record was submitted. */
  form: string
}

/** The person's task on a record; of several, the one at the node that is asked for, then what must be decided. */
function findOwn(db: Db, model: DataModel, key: string, person: string, node = ''): Found | undefined {
  if (!model.flow || !key) return undefined
  const found = db.one<StoredTask & { graph: string; form: string }>(
    `select t.*, f.graph, r.form from flow_runs r cross join flow_tasks t on t.run = r.id join flows f on f.id = r.flow
     where r.model = ? and r.record_key = ? and t.person = ? and (t.ready = 1 or t.kind = 'notice' and t.arrived <> '')
     order by t.ready desc, t.node = ? desc, t.id desc limit 1`,
    model.code,
    key,
    person,
    node,
  )
  if (!found) return undefined
  const { graph, form, ...task } = found
  return { form, task: readTask(task), data: nodeOf(JSON.parse(graph) as Flow, task.node)?.meta.data ?? {} }
}

/** Whether a record waits for this person's approval. */
export function isApprover(db: Db, model: DataModel, key: string, person: string): boolean {
  const found = findOwn(db, model, key, person)
  return found !== undefined && isWaiting(found.task)
}

/** Whether the step at which a record waits for this person lets them change anything. */
export function mayChange(db: Db, model: DataModel, key: string, person: string): boolean {
  const found = findOwn(db, model, key, person)
  return Boolean(
    found && isWaiting(found.task) && found.data.editinfo?.some(({ Editable }) => isOn(Editable)),
  )
}

/**
 * Whoever shows records outside of their forms leaves out of the models what the steps at which records wait for this
 * person hide from them.
 */
export function withoutHidden(db: Db, person: string): (model: DataModel, key: string) => DataModel {
  const waiting = db.all<{ record: string; flow: string; node: string }>(
    `select r.model || ' ' || r.record_key as record, r.flow || '' as flow, t.node
     from flow_tasks t join flow_runs r on r.id = t.run where t.person = ? and t.ready = 1`,
    person,
  )
  const steps = new Map(waiting.map(({ record, flow, node }) => [record, `${flow} ${node}`]))
  const hidden = new Map<string, ReadonlySet<string>>()
  const flows = waiting.map(({ flow }) => flow)
  for (const [step, rights] of stepSettings(db, 'editinfo', flows)) {
    const closed = (JSON.parse(String(rights)) as FieldRight[]).filter(({ Hidden }) => isOn(Hidden))
    if (closed.length) hidden.set(step, new Set(closed.map(pathOf)))
  }
  return (model, key) => {
    const paths = hidden.get(steps.get(`${model.code} ${key}`) ?? '')
    if (!paths) return model
    return withFields(model, ({ body, fields }) =>
      fields.filter(({ name }) => !paths.has(fieldPath(body, name))),
    )
  }
}

export function taskOnRecord(
  db: Db,
  model: DataModel,
  key: string,
  { person, node, type, now }: { person: string; node: string; type: string; now: Date },
): RecordTask {
  if (model.flow && key) ifWritable(db, () => settleMessages(db, person, key))
  const found = findOwn(db, model, key, person, node)
  const isNotice = ![taskTypes.approval, taskTypes.work].includes(type)
  const ended =
    node && !(found && isWaiting(found.task))
      ? endOfOpening(db, model, key, { person, node, isNotice })
      : undefined
  if (!found) return { approveset: {}, fieldinfo: { head: [], body: [] }, task: null, ended }
  const { task, data } = found
  // Whoever opens the record has taken notice, however often they were told.
  ifWritable(db, () =>
    db.run(
      `update flow_tasks set state = '已读', done = ? where person = ? and state = '未读' and arrived <> ''
         and run in (select id from flow_runs where model = ? and record_key = ?)`,
      ...[timeOf(now), person, model.code, key],
    ),
  )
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
    fieldinfo: isWaiting(task)
      ? fieldInfo(data.editinfo ?? [], lostFieldsOf(db, model))
      : { head: [], body: [] },
    task: {
      verytype: taskTypes[task.kind],
      node: task.node,
      detailid: String(task.id),
      spkeyid: key,
      bcheckjoin: votes,
    },
    ended,
  }
}

const isHead = (right: FieldRight) => !bodyOf(right)

function fieldInfo(rights: FieldRight[], lost: LostFields): RecordTask['fieldinfo'] {
  if (!rights.length) return { head: [], body: [] }
  const lines = rights.filter((right) => !isHead(right))
  return {
    head: [rulesOf(rights.filter(isHead), lost.head)],
    body: [...new Set(lines.map(({ ViewName = '' }) => ViewName))].map((bodyname) => ({
      bodyname,
      ...rulesOf(
        lines.filter(({ ViewName = '' }) => ViewName === bodyname),
        lost.bodies[bodyname],
      ),
    })),
  }
}

/** Fields that the model has lost can still be hidden, and nobody can fill them. */
function rulesOf(rights: FieldRight[], lost: readonly string[] = []): FieldRules {
  const having = (right: 'Notnull' | 'Hidden' | 'Editable') =>
    rights.filter((field) => isOn(field[right])).map(({ FieldName }) => FieldName)
  const known = (fields: string[]) => fields.filter((field) => !lost.includes(field))
  return {
    require: known(having('Notnull')),
    hiddenfield: having('Hidden'),
    editable: known(having('Editable')),
  }
}

/**
 * What an approver may store of a record on its way: the fields that the step opens, those that the form changes with
 * them, and in bodies with open fields whole rows that come and go. What the form's scripts write besides is left out;
 * whatever else is sent must be as it is stored. Nothing for everybody else.
 */
export function approverShare(
  db: Db,
  model: DataModel,
  received: RecordFromClient,
  { person, linksOf }: { person: string; linksOf: (form: string) => readonly FieldLink[] },
): { model: DataModel; received: RecordFromClient } | undefined {
  const key = String(received.head.keyid ?? '')
  const found = findOwn(db, model, key, person)
  const rights = (found && isWaiting(found.task) && found.data.editinfo) || []
  const opened = rights.filter(({ Editable }) => isOn(Editable))
  const stored = opened.length ? readRecord(db, model, key) : undefined
  if (!found || !stored) return undefined
  // What others have changed meanwhile is not the approver's doing.
  checkStamp(db, stored.head, received.head.zolva_timstamp)

  const links = linksOf(found.form)
  const bodies = new Set(opened.map(bodyOf).filter(Boolean))
  const paths = [...opened.map(pathOf), ...Array.from(bodies, (body) => fieldPath(body, ''))]
  const reached = new Set([...paths, ...followingFields(links, paths)])
  const written = new Set([...reached, ...writtenAnytime(links)])
  const fields = fieldPaths(model)
  refuseRest(model, received, stored, {
    free: new Set(fields.filter((path) => isAmong(written, path))),
    bodies,
  })

  // What is hidden here, or names the record, follows only where a script says so by name.
  const closed = new Set([model.key, ...rights.filter(({ Editable }) => !isOn(Editable)).map(pathOf)])
  const open = new Set(
    fields.filter((path) => reached.has(path) || (!closed.has(path) && isAmong(reached, path))),
  )

  const rowsOf = ({ name: body, fields }: ModelBody) => {
    const kept = new Set(stored.bodies[body]?.map(({ linekey }) => linekey))
    const closed = fields.map(({ name }) => name).filter((name) => !open.has(fieldPath(body, name)))
    const rows = received.bodies[body] ?? []
    return rows.map((row) => (kept.has(Number(row.linekey)) ? without(row, ...closed) : row))
  }
  const rows = model.bodies?.map((body) => [body.name, rowsOf(body)] as const) ?? []
  return {
    model: { ...model, fields: model.fields.filter(({ name }) => open.has(name)) },
    received: { ...received, bodies: Object.fromEntries(rows) },
  }
}

const fieldPaths = (model: DataModel): string[] =>
  sectionsOf(model).flatMap(({ body, fields }) => fields.map(({ name }) => fieldPath(body, name)))

/** Tells all that the approver may not do, so that nobody finds it missing later. */
function refuseRest(
  model: DataModel,
  received: RecordFromClient,
  stored: StoredRecord,
  { free, bodies }: { free: ReadonlySet<string>; bodies: ReadonlySet<string> },
): void {
  const changed = (fields: ModelField[], now: RowFromClient, before: Row, body = '') =>
    fields
      .filter((field) => !free.has(fieldPath(body, field.name)) && isChanged(field, now, before))
      .map(({ title }) => title)
  const titles = changed(model.fields, received.head, stored.head).map((title) => say`“${title}”`)
  const others: Sentence[] = []
  for (const { name, title, fields } of model.bodies ?? []) {
    const rows = new Map(stored.bodies[name]?.map((row) => [row.linekey, row]))
    const rowOf = ({ linekey }: RowFromClient) => rows.get(Number(linekey))
    for (const row of received.bodies[name] ?? []) {
      const before = rowOf(row)
      if (before) titles.push(...changed(fields, row, before, name).map((field) => say`${title}的“${field}”`))
      else if (!bodies.has(name)) others.push(say`增加${title}的行`)
    }
    if (!bodies.has(name) && received.deleted[name]?.some(rowOf)) others.push(say`删除${title}的行`)
  }
  const faults = [...(titles.length ? [say`修改${eachOnce(titles)}`] : []), ...eachOnce(others)]
  if (!faults.length) return
  refuse(say`没有保存：这一步审批不能${faults.reduce((before, next) => say`${before}，也不能${next}`)}`)
}

const eachOnce = (sentences: readonly Sentence[]): Sentence[] => [
  ...new Map(sentences.map((sentence) => [String(sentence), sentence])).values(),
]

/** What was not sent is not changed, and neither is what only looks different: a number as a text, a day with "/". */
function isChanged(field: ModelField, row: RowFromClient, stored: Row): boolean {
  const received = row[field.name]
  const before = stored[field.name] ?? null
  if (received === undefined || received === valueToClient(field.type, before)) return false
  return storedValue(field, received) !== storedValue(field, before)
}
