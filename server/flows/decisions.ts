import { isOn } from '../../common/design'
import { obstacleAdvice } from '../../common/flow/obstacles'
import { say, typed, type Words } from '../../common/sentence'
import { hasLeft } from '../company/colleagues'
import { findModel } from '../company/company'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { refuse } from '../core/operation'
import { personName } from '../core/person-name'
import { countWritten } from '../core/quota'
import { titlesIn } from '../form-words/titles'
import { checkShown, readHead } from '../records/store'
import * as engine from './engine'
import { opinionOf, type SignerPlace, type SignerRule } from './engine'
import { nodeOf, type FieldRight } from './flow'
import { missingFields } from './matching'
import { obstaclesIn, pathOf, reachableIn } from './obstacles'
import { checkUnasked } from './outside'
import { mostDeciding } from './route'
import {
  change,
  findRun,
  findTask,
  keepReadable,
  log,
  titleOf,
  type Actor,
  type Deed,
  type Result,
  type Run,
} from './runs'
import type { FlowInstance, Opinion } from './steps'
import type { Task } from './task'

/** Which of a person's tasks is meant. */
export interface TaskName {
  version: string
  node: string
  /** Its number, where it was shown. */
  task?: string
  /** How often its record had been changed on its way, where a list has shown that. */
  changes?: string | undefined
}

export interface Decision extends Opinion {
  action: 'agree' | 'reject' | 'back' | 'return'
  /** Where to return to. */
  backNode?: string
  /** Which of the node's steps, where its people were chosen. */
  backGrade?: string
  /** Of the content that the approver has seen, where it was shown. */
  stamp?: string
  /** Paths of required fields that the open form doesn't show in this record: it asks nobody for them. */
  unasked?: string[]
  /** Who shall know, with a note for them. */
  notify?: string[]
  notice?: string
}

const actionDeeds: Record<Decision['action'], Deed> = {
  agree: { name: '同意', by: (person) => say`${person}同意` },
  reject: { name: '驳回', by: (person) => say`${person}驳回` },
  back: { name: '退回给提交人', by: (person) => say`${person}退回给提交人` },
  return: { name: '退回', by: (person) => say`${person}退回` },
}

/** With what the person has written about it. */
const withMemo = ({ name, by }: Deed, memo: string): Deed =>
  memo
    ? { name: say`${name}：${opinionOf(memo)}`, by: (person) => say`${by(person)}：${opinionOf(memo)}` }
    : { name, by }

const withCopies = (deed: Deed, names: readonly string[]): Deed => {
  const told = names.map(typed)
  return told.length
    ? { name: say`${deed.name}，抄送${told}`, by: (person) => say`${deed.by(person)}，抄送${told}` }
    : deed
}

/** A note stands beside the names of others, in messages and in the record's progress: it says whose it is, also without words. */
const signed = (db: Db, note: string, { person }: Actor): string =>
  [personName(db, person), note].filter(Boolean).join('：')

/** Runs something that a person does with a task, after a look whether the task is theirs, or the approver's, now. */
function act(
  db: Db,
  name: TaskName,
  actor: Actor,
  deed: Deed,
  happen: (instance: FlowInstance, task: Task, run: Run) => Result,
  approver = actor.person,
): void {
  db.transaction(() => {
    const run = findRun(db, name.version)
    const found = findTask(db, run, name.node, approver)
    if (name.task && isOver(db, run, name.task))
      refuse(say`${titleOf(run)}已经回到你这里，请重新打开单据后再处理`)
    change(db, run, actor, deed, (instance) => happen(instance, taskIn(instance, found.id), run))
  })
}

/** The record may have come back to the same person since a page was opened. */
const isOver = (db: Db, run: Run, task: string): boolean =>
  db.has('select 1 from flow_tasks where run = ? and id = ? and ready = 0', run.id, Number(task) || 0)

const taskIn = ({ tasks }: FlowInstance, id: number | undefined): Task =>
  tasks.find((task) => task.id === id) ?? refuse('没有这项审批记录')

export function decide(db: Db, name: TaskName, decision: Decision, actor: Actor): void {
  const { action, backNode = '', backGrade, memo, stamp = '', unasked, notify = [], notice = '' } = decision
  const told = knownPeople(db, notify)
  const deed = withCopies(
    withMemo(actionDeeds[action], memo),
    told.map((person) => personName(db, person)),
  )
  act(db, name, actor, deed, (instance, task, run) => {
    const stored = readHead(db, findModel(db, run.model), run.record_key)
    const { changes = '' } = name
    const isFormer = changes && Number(changes) !== run.changes
    if (stored) checkShown(db, stored, isFormer ? changes : stamp)
    if (isOn(nodeOf(instance.flow, task.node)?.meta.data?.bsign) && !decision.signature) {
      refuse(inRecord(say`${titleOf(run)}的这一步需要签名`))
    }
    if (action !== 'agree') checkUnasked(run)
    else checkRequired(db, run, nodeOf(instance.flow, task.node)?.meta.data?.editinfo, unasked)
    engine.tell(instance, task, told, signed(db, notice, actor))
    switch (action) {
      case 'agree':
        return engine.agree(instance, task, decision)
      case 'reject':
        return engine.reject(instance, task, decision)
      case 'return':
        return engine.returnTo(
          instance,
          task,
          { node: backNode, grade: backGrade ? Number(backGrade) : undefined },
          decision,
        )
      case 'back':
        engine.giveBack(instance, task, decision)
        return 'returned'
    }
  })
}

/** The step's required fields hold also where nobody opens the form, but for those that it shows to nobody. */
function checkRequired(db: Db, run: Run, rights: FieldRight[] = [], unasked: string[] = []): void {
  const model = findModel(db, run.model)
  const required = rights.filter((right) => isOn(right.Notnull) && !unasked.includes(pathOf(right)))
  const findObstacle = obstaclesIn(db, model, run.form)
  const isReachable = reachableIn(db, model, run.form)
  const isAsked = (right: FieldRight) => findObstacle(right, rights) !== undefined || isReachable(right)
  const missing = missingFields(db, model, run.record_key, required).find(isAsked)
  if (!missing) return
  const title = titlesIn(db, model, run.form).get(pathOf(missing)) ?? missing.FieldName
  const field = say`${titleOf(run)}的[${title}]`
  const obstacle = findObstacle(missing, rights)
  refuse(obstacle ? obstacleAdvice(field, obstacle) : inRecord(say`${field}没有填写`))
}

/** With the way on for what the inbox can't take. */
const inRecord = (fault: Words): Words => say`${fault}，请打开单据审批`

/** Gives a task to others: the actor's own, or that of an approver who has left. */
export function handOver(
  db: Db,
  name: TaskName,
  people: string[],
  note: string,
  actor: Actor,
  approver = actor.person,
): void {
  const chosen = chosenPeople(db, people)
  const isOwn = approver === actor.person
  const from = personName(db, approver)
  const to = chosen.map((person) => typed(personName(db, person)))
  const deed: Deed = isOwn
    ? { name: say`转审给${to}`, by: (person) => say`${person}转审给${to}` }
    : {
        name: say`把${typed(from)}的审批转审给${to}`,
        by: (person) => say`${person}把${typed(from)}的审批转审给${to}`,
      }
  const memo = isOwn ? '' : String(engine.leaverMemo(from, personName(db, actor.person)))
  const happen = (instance: FlowInstance, task: Task, run: Run): Result => {
    checkUnasked(run)
    // Whoever takes over is asked what the one before them was.
    const handed = [`${personName(db, actor.person)}转审`, note].filter(Boolean).join('：')
    const words = task.note.includes('：') ? `${task.note}；${handed}` : signed(db, note, actor)
    engine.handOver(instance, task, chosen, { note: words, memo })
    return 'running'
  }
  act(db, name, actor, withMemo(deed, note), happen, approver)
}

export function addSigners(
  db: Db,
  name: TaskName,
  people: string[],
  how: { place: SignerPlace; rule: SignerRule; note: string },
  actor: Actor,
): void {
  const chosen = chosenPeople(db, people)
  const signers = chosen.map((person) => typed(personName(db, person)))
  const deed: Deed = { name: say`加签${signers}`, by: (person) => say`${person}加签${signers}` }
  act(db, name, actor, withMemo(deed, how.note), (instance, task, run) => {
    checkUnasked(run)
    engine.addSigners(instance, task, chosen, { ...how, note: signed(db, how.note, actor) })
    return 'running'
  })
}

const tookBack: Deed = { name: '取回审批', by: (person) => say`${person}取回审批` }
const heldUp: Deed = { name: '挂起', by: (person) => say`${person}挂起` }

/** Takes back what somebody has agreed to, as long as nothing has come of it. */
export function takeBack(db: Db, id: string, actor: Actor): void {
  db.transaction(() => {
    const found =
      db.one<{ id: number; run: number }>(
        'select id, run from flow_tasks where id = ? and person = ?',
        Number(id) || 0,
        actor.person,
      ) ?? refuse('没有这项审批记录')
    const run = findRun(db, String(found.run))
    if (!run.running) refuse(say`${titleOf(run)}的审批已经结束，不能取回`)
    checkUnasked(run)
    change(db, run, actor, tookBack, (instance) => {
      engine.takeBack(instance, taskIn(instance, found.id))
      return 'running'
    })
  })
}

export function holdUp(db: Db, name: TaskName, actor: Actor): void {
  act(db, name, actor, heldUp, (instance, task) => {
    engine.holdUp(instance, task)
    return 'running'
  })
}

/** Keeps how somebody asked an approver to hurry. */
export function urge(
  db: Db,
  run: Run,
  { node, approver, level, memo }: { node: string; approver: string; level: string; memo: string },
  { person, now }: Actor,
): Task {
  const task = findTask(db, run, node, approver)
  if (hasLeft(db, approver)) refuse(say`${typed(personName(db, approver))}已离职，不能催办，请转审给其他人`)
  countWritten(person, now, Buffer.byteLength(memo))
  keepReadable(db, run, () => {
    const words = signed(db, memo, { person, now })
    db.run('update flow_tasks set urged = ?, urge_memo = ? where id = ?', level, words, task.id ?? 0)
  })
  log(
    db,
    run,
    timeOf(now),
    say`${typed(personName(db, person))}向${typed(personName(db, approver))}催办：${typed(memo)}`,
  )
  return task
}

/**
 * In the order in which they were chosen: signers may be asked one after another. Somebody may have left since, and whoever
 * chose them hears so before anything happens without them.
 */
export function knownPeople(db: Db, codes: string[]): string[] {
  const people = db.all<{ code: string; name: string; kind: string }>(
    'select code, name, kind from json_each(?) join people on code = value group by code order by min(key)',
    JSON.stringify(codes),
  )
  const left = people.filter(({ kind }) => kind === 'gone').map(({ name }) => typed(name))
  if (left.length) refuse(say`${left}已离职，请从所选人员中去掉`)
  return people.map(({ code }) => code)
}

function chosenPeople(db: Db, codes: string[]): string[] {
  const people = knownPeople(db, codes)
  if (people.length > mostDeciding) refuse(say`最多选择 ${mostDeciding} 人`)
  return people.length ? people : refuse('请选择人员')
}
