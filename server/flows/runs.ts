import { faultIn } from '../../common/fault'
import { type Part, say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { companyOf, findModel } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db, SqlValue } from '../core/database'
import { timeOf } from '../core/dates'
import type { Lookups } from '../core/lookups'
import { settleMessages } from '../core/messages'
import { refuse } from '../core/operation'
import { personName } from '../core/person-name'
import { dailyAllowance, megabyte } from '../core/quota'
import { insertRow } from '../core/rows'
import { piecesOf, wordsOf } from '../core/said'
import { noteAction } from '../records/log'
import { checkShown, readHead, setState, settledStates } from '../records/store'
import { checkRules } from '../rules/rules'
import { formsOf } from '../rights/stored-forms'
import { noteTasks } from '../rights/task-access'
import * as engine from './engine'
import { checkFlow } from './check'
import { runNumber } from './done-actions'
import type { Flow } from './flow'
import { sendNotifications, tellSubmitter } from './notifications'
import { checkUnasked, type Outside } from './outside'
import { mostTasks, tooManyTasks } from './route'
import { finish, type FlowInstance, type Outcome } from './steps'
import { isWaiting, newTask, readTask, storedTask, type StoredTask, type Task } from './task'
import { renewContents, worldOf } from './world'

export interface Run {
  changes: number
  id: number
  model: string
  record_key: string
  title: string
  said: string
  form: string
  submitter: string
  submitted: string
  urgent: number
  running: number
}

/** What people call the record: the name of its model and its number. */
export const titleOf = ({ title, said }: Pick<Run, 'title' | 'said'>): Words => wordsOf(title, said)

/** Titles were once stored without their pieces. */
export function splitTitles(db: Db): void {
  for (const { code, title } of companyOf(db).models.values()) {
    db.run(
      `update flow_runs set said = json_array(json_object(
         'text', '{0} {1}', 'parts', json_array(?1, json_object('typed', substr(title, length(?1) + 2)))))
       where model = ?2 and said = '' and instr(title, ?1 || ' ') = 1`,
      title,
      code,
    )
  }
}

/** What somebody does with a record on its way. */
export interface Deed {
  /** As the record's log names it. */
  name: Words
  /** As the approval's log tells it. */
  by: (person: Part) => Words
}

/** Who acts, and when. */
export interface Actor {
  person: string
  now: Date
  /** The way to other servers and to people's phones, where there is one. */
  outside?: Outside
  /** Shared by all that they do at once. */
  lookups?: Lookups
}

interface Submission {
  key: string
  form: string
  urgent: boolean
  /** Of the content that the submitter has seen, where it was shown. */
  stamp?: string
}

export function publishFlow(db: Db, model: DataModel, flow: Flow, now: Date): void {
  checkFlow(db, flow, model)
  storeFlow(db, model, flow, now)
}

/** For a flow that has been checked. */
export function storeFlow(db: Db, model: DataModel, flow: Flow, now: Date, publisher = ''): void {
  const graph = JSON.stringify(flow)
  insertRow(db, 'flows', { model: model.code, graph, published: timeOf(now), publisher })
}

const submitted: Deed = { name: '提交', by: (person) => say`${person}提交` }
const withdrawn: Deed = { name: '撤销提交', by: (person) => say`${person}撤销提交` }

export function submit(db: Db, model: DataModel, submission: Submission, actor: Actor): void {
  db.transaction(() => {
    const last = lastRun(db, model, submission.key)
    checkRules(db, model, submission.key)
    change(db, beginRun(db, model, submission, actor), actor, submitted, engine.start)
    if (last) tellSubmitter(db, last, actor, (title, by) => say`${title}已由${by}重新提交`)
  })
}

/** A way on which the record has not set out yet. */
export function beginRun(
  db: Db,
  model: DataModel,
  { key, form, urgent, stamp = '' }: Submission,
  { person, now }: Actor,
): Run {
  if (!model.flow) refuse(say`${model.title}不需要审批`)
  const stored = readHead(db, model, key) ?? refuse(say`这张${model.title}已被删除`)
  if (settledStates.includes(String(stored.cstate))) {
    refuse(say`这张${model.title}的审批状态是“${String(stored.cstate)}”，不能再提交`)
  }
  checkShown(db, stored, stamp)
  const flow =
    db.value<number>('select id from flows where model = ? order by id desc limit 1', model.code) ??
    refuse(say`${model.title}还没有发布审批流程`)
  // Several forms may share a model: a task is called like the one that it opens.
  const document = formsOf(db).get(form)?.title || model.title
  const title = say`${document} ${typed(shortened(String(stored[model.key]), 80))}`
  const id = insertRow(db, 'flow_runs', {
    id: runNumber(db, key),
    flow,
    model: model.code,
    record_key: key,
    title: String(title),
    said: piecesOf(title),
    form,
    submitter: person,
    submitted: timeOf(now),
    urgent: Number(urgent),
  })
  return findRun(db, String(id))
}

export const lastRun = (db: Db, model: Pick<DataModel, 'code'>, key: string): Run | undefined =>
  db.one<Run>(
    'select * from flow_runs where model = ? and record_key = ? order by id desc limit 1',
    model.code,
    key,
  )

/** A submission is its submitter's to take back, or the administrator's. */
const mayWithdraw = ({ submitter }: Pick<Run, 'submitter'>, person: string, isAdmin: boolean): boolean =>
  submitter === person || isAdmin

const openRun = (db: Db, model: DataModel, key: string): Run | undefined =>
  db.one<Run>('select * from flow_runs where model = ? and record_key = ? and running = 1', model.code, key)

/** Whether a record is on its way and somebody else's to take back. */
export function isHeld(db: Db, model: DataModel, key: string, person: string, isAdmin: boolean): boolean {
  const run = model.flow && key ? openRun(db, model, key) : undefined
  return run !== undefined && !mayWithdraw(run, person, isAdmin)
}

export function withdraw(db: Db, model: DataModel, key: string, actor: Actor, isAdmin = false): void {
  db.transaction(() => {
    const run = openRun(db, model, key)
    if (!run) return refuse(say`这张${model.title}不在审批中，不能撤销`)
    if (!mayWithdraw(run, actor.person, isAdmin)) refuse('只有提交人可以撤销')
    checkUnasked(run)
    change(db, run, actor, withdrawn, (instance) => {
      engine.withdraw(instance)
      return 'withdrawn'
    })
  })
}

export function findRun(db: Db, version: string): Run {
  return db.one<Run>('select * from flow_runs where id = ?', version) ?? refuse('审批流程不存在')
}

/** The flow that a record is on: the one that was published when it was submitted. */
export function flowOf(db: Db, run: Run): Flow {
  const graph = db.value(
    'select graph from flows where id = (select flow from flow_runs where id = ?)',
    run.id,
  )
  return JSON.parse(graph ?? '') as Flow
}

/** What a person can act on at a node now. */
export function findTask(db: Db, run: Run, node: string, person: string): Task {
  const task = db.one<StoredTask>(
    `select * from flow_tasks where run = ? and node = ? and person = ? and ready = 1 order by id limit 1`,
    run.id,
    node,
    person,
  )
  return task ? readTask(task) : refuse(missingText(db, run, node, person))
}

/** An approver has changed the record: whoever is asked, too, may have read it as it was, and its submitter as they wrote it. */
export function noteChange(db: Db, model: DataModel, key: string, { person, now }: Actor): void {
  const run = openRun(db, model, key)
  if (!run) return
  db.run('update flow_runs set changes = changes + 1 where id = ?', run.id)
  const { instance, before } = readInstance(db, run, { now })
  const fault = faultIn(() => {
    engine.lookAhead(instance)
    storeTasks(db, run, instance.tasks, before)
  })
  log(db, run, timeOf(now), say`${typed(personName(db, person))}修改单据`)
  // The steps ahead stay as they were, and it can't go on.
  if (fault) log(db, run, timeOf(now), fault)
  tellSubmitter(db, run, { person, now }, (title, by) => say`${by}在审批中修改了${title}`)
}

/** Whoever has submitted a record may be about to correct it, and hears that somebody else has deleted it. */
export function tellDeletion(db: Db, model: DataModel, key: string, actor: Actor): void {
  const runs = db.all<Run>(
    'select *, max(id) from flow_runs where model = ? and record_key = ? group by submitter',
    model.code,
    key,
  )
  for (const run of runs) tellSubmitter(db, run, actor, (title, by) => say`${title}已由${by}删除`)
}

/** Why the task that a record's page was opened with waits no more; nothing while it does. */
export function endOfTask(db: Db, key: string, task: string, person: string): Words | undefined {
  const over = db.one<{ run: number; node: string }>(
    `select run, node from flow_tasks where id = ? and ready = 0
       and run in (select id from flow_runs where record_key = ?)`,
    Number(task) || 0,
    key,
  )
  return over && missingText(db, findRun(db, String(over.run)), over.node, person)
}

/** Why nothing waits for somebody who opens a record for a task, or for a notice. What they have done themselves they know. */
export function endOfOpening(
  db: Db,
  model: DataModel,
  key: string,
  { person, node, isNotice }: { person: string; node: string; isNotice: boolean },
): Words | undefined {
  const run = lastRun(db, model, key)
  if (!run) return undefined
  const isKnown =
    isNotice ||
    db.has(
      "select 1 from flow_tasks where run = ? and node = ? and person = ? and kind <> 'notice' and done <> ''",
      ...[run.id, node, person],
    )
  const isWithdrawn = db.has("select 1 from flow_tasks where run = ? and state = '撤销'", run.id)
  return isWithdrawn || !isKnown ? missingText(db, run, node, person) : undefined
}

/** Two people look at one task, or one person in two windows: the later one reads what they did, or who was first. */
function missingText(db: Db, run: Run, node: string, person: string): Words {
  const isComing = db.has(
    `select 1 from flow_tasks where run = ? and node = ? and person = ? and kind <> 'notice'
       and state = '' and passed = 0`,
    run.id,
    node,
    person,
  )
  if (isComing) {
    const asked = db.list(
      'select distinct name from flow_tasks join people on code = person where run = ? and ready = 1',
      run.id,
    )
    return say`${titleOf(run)}现在由${asked.map(typed)}审批，还没有轮到你`
  }
  const isAsked = db.has('select 1 from flow_tasks where run = ? and person = ?', run.id, person)
  const last = db.one<{ name: string; state: string }>(
    `select name, state from flow_tasks join people on code = person
     where run = ? and (node = ? or state = '撤销') and done <> ''
     order by state = '撤销' desc, person = ? desc, done desc, id desc limit 1`,
    run.id,
    node,
    person,
  )
  if (last?.state === '撤销') {
    const { model, record_key: key, id } = run
    // Pages show the new submission once they have told this, and the next press decides on that.
    const isBack = db.has(
      'select 1 from flow_runs where model = ? and record_key = ? and id > ? and running = 1',
      model,
      key,
      id,
    )
    return isBack
      ? say`${titleOf(run)}已被撤销并重新提交，内容可能已修改。请核对后再操作`
      : say`${typed(personName(db, run.submitter))}提交的${titleOf(run)}已被撤销`
  }
  if (isAsked && last) return say`${titleOf(run)}的这一步已由${typed(last.name)}处理：${last.state}`
  return say`${titleOf(run)}没有等待你处理的任务`
}

export type Result = Outcome | 'returned' | 'withdrawn'

const endStates: Record<Exclude<Result, 'running'>, string> = {
  passed: '通过',
  rejected: '驳回',
  returned: '退回',
  withdrawn: '',
}

/** What people submit and decide stays for good. Comments have an allowance of their own, so that they stop no approval. */
export const actedDaily = { most: 50_000, megabytes: 100 }
const countActed = dailyAllowance({ ...actedDaily, refusal: '您今天提交和审批得太多，请明天再继续' })

/** Of the opinions, notes and reminders on a record's way: whoever opens the record reads them all. */
export const mostWrittenMegabytes = 3

const writtenOn = (db: Db, { id }: Run): number =>
  db.value<number>(
    `select total(octet_length(memo) + octet_length(note) + octet_length(urge_memo)) as size
     from flow_tasks where run = ?`,
    id,
  ) ?? 0

/** Refuses what would add too much. A note to many people counts for each of them. */
export function keepReadable(db: Db, run: Run, write: () => void): void {
  db.transaction(() => {
    const before = writtenOn(db, run)
    write()
    if (writtenOn(db, run) > Math.max(before, mostWrittenMegabytes * megabyte))
      refuse(say`${titleOf(run)}的审批意见和说明合计不能超过 ${mostWrittenMegabytes} MB，长文请作为附件上传`)
  })
}

/** Lets something happen on a record's way and stores what comes of it: tasks, log, state and messages. */
export function change(
  db: Db,
  run: Run,
  { person, now, outside, lookups }: Actor,
  deed: Deed,
  happen: (instance: FlowInstance) => Result,
): Result {
  const { instance, before } = readInstance(db, run, { now, outside, lookups })
  renewContents(db, run, instance)
  const known = new Set(instance.tasks.filter(isWaiting).map(({ id }) => id))

  const result = happen(instance)
  if (result !== 'running') finish(instance)
  else if (!instance.tasks.some(isWaiting)) throw new Error(`run ${run.id} would wait for nobody`)
  if (instance.tasks.length > Math.max(mostTasks, before.size)) refuse(tooManyTasks)
  countActed(person, now, Buffer.byteLength(String(deed.name)))
  keepReadable(db, run, () => {
    storeTasks(db, run, instance.tasks, before)
  })
  log(db, run, instance.time, deed.by(typed(personName(db, person))))
  noteAction(db, { model: run.model, key: run.record_key, kind: 'flow', text: deed.name, person, now })
  if (result === 'passed') log(db, run, instance.time, '审批通过')
  noteState(db, run, result, instance.tasks)
  if (result !== 'running') db.run('update flow_runs set running = 0 where id = ?', run.id)

  // Nobody is reminded of what does not wait for them any more.
  for (const task of instance.tasks) {
    if (task.id && known.has(task.id) && !isWaiting(task))
      settleMessages(db, task.person, run.record_key, task.id)
  }
  const newTasks = instance.tasks.filter((task) => {
    const isSeen = Boolean(before.get(task.id)?.arrived)
    if (task.kind === 'notice') return task.arrived && !isSeen
    // Nobody needs to be told of what they have just taken back.
    return isWaiting(task) && !known.has(task.id) && !(task.person === person && isSeen)
  })
  const decided = instance.tasks.find((task) => known.has(task.id) && task.person === person && task.done)
  const { flow } = instance
  // A vote may be lost though the last one has agreed.
  const refused = result === 'rejected' && instance.tasks.filter(({ state }) => state === 'refused').at(-1)
  const returns = instance.tasks.filter(({ state }) => state === 'returned')
  const said = refused || decided
  const askers = result === 'rejected' || result === 'returned' ? askersOf(instance.tasks, said) : []
  sendNotifications(db, { run, flow, result, newTasks, now, person, said, askers, returns, outside })
  return result
}

/** Who has asked a signer, and who had asked them. */
function askersOf(tasks: Task[], signer: Task | undefined): string[] {
  const askers = new Set<string>()
  for (let task = signer; task?.asker && !askers.has(task.asker);) {
    const { asker, node } = task
    askers.add(asker)
    task = tasks.find((other) => other.person === asker && other.node === node && other.asker)
  }
  return [...askers]
}

function readInstance(db: Db, run: Run, world: Omit<Actor, 'person'>) {
  const stored = storedTasks(db, run)
  const instance: FlowInstance = {
    flow: flowOf(db, run),
    tasks: stored.map(readTask),
    time: timeOf(world.now),
    world: worldOf(db, run, world),
  }
  return { instance, before: new Map(stored.map((task) => [task.id, task])) }
}

/** All that is stored of a task beside its key. */
const columns = Object.keys(storedTask(newTask({ grade: 0, node: '', kind: 'auto', person: '' }))) as Exclude<
  keyof StoredTask,
  'id'
>[]

/** Writes into the record how far it is. */
export function noteState(db: Db, run: Run, result: Result, tasks: Task[]): void {
  const isBegun = tasks.some(({ kind, done }) => kind !== 'notice' && done)
  setState(db, findModel(db, run.model), run.record_key, {
    cversion: String(run.id),
    cstate: result === 'running' ? (isBegun ? '审批中' : '提交') : endStates[result],
  })
}

export const tasksOf = (db: Db, run: Run): StoredTask[] => readTasks(db, run)

/** Pictures are large, and no decision depends on them: their beginning tells that there is one. */
const storedTasks = (db: Db, run: Run): StoredTask[] =>
  readTasks(db, run, { signature: 'substr(signature, 1, 9)' })

/** As one text: a run may have thousands of tasks, and the driver takes ten times as long for as many rows. */
function readTasks(db: Db, run: Run, sources: Partial<Record<string, string>> = {}): StoredTask[] {
  const values = ['id', ...columns.map((name) => sources[name] ?? name)]
  const tasks = db.value(
    `select json_group_array(json_array(${values.join(', ')}))
     from (select * from flow_tasks where run = ? order by grade, id)`,
    run.id,
  )
  const rows = JSON.parse(tasks ?? '[]') as [number, ...SqlValue[]][]
  return rows.map(([id, ...row]) => {
    const task: Record<string, SqlValue> = { id }
    columns.forEach((name, at) => (task[name] = row[at] ?? null))
    return task as unknown as StoredTask
  })
}

const insertion = `insert into flow_tasks (run, ${columns.join(', ')}) values (?, ${columns.map(() => '?').join(', ')})`

/** Writes what differs from before. Tasks keep their keys, because attachments hang on them. */
function storeTasks(db: Db, run: Run, tasks: Task[], before: ReadonlyMap<Task['id'], StoredTask>): void {
  const gone = new Set(before.keys())
  for (const task of tasks) gone.delete(task.id)
  if (gone.size)
    db.run('delete from flow_tasks where id in (select value from json_each(?))', JSON.stringify([...gone]))
  /** Tasks to which the same happens, such as those that nobody needs any more. */
  const changes = new Map<string, { names: string[]; values: SqlValue[]; ids: number[] }>()
  for (const task of tasks) {
    const stored = before.get(task.id)
    const now = storedTask(task)
    if (!task.id || !stored) {
      task.id = db.run(insertion, run.id, ...columns.map((name) => now[name])).id
      continue
    }
    const names = columns.filter((name) => now[name] !== stored[name])
    if (!names.length) continue
    const values = names.map((name) => now[name])
    const change = JSON.stringify([names, values])
    const same = changes.get(change) ?? { names, values, ids: [] }
    same.ids.push(task.id)
    changes.set(change, same)
  }
  for (const { names, values, ids } of changes.values()) {
    const sets = names.map((name) => `${name} = ?`).join(', ')
    const which = 'id in (select value from json_each(?))'
    db.run(`update flow_tasks set ${sets} where ${which}`, ...values, JSON.stringify(ids))
  }
  noteTasks(db, run.id)
}

export function log(db: Db, { id }: Run, time: string, text: Words): void {
  insertRow(db, 'flow_log', { run: id, time, text: String(text), said: piecesOf(text) })
}
