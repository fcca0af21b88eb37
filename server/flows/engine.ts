import { ownOpinions } from '../../common/flow/opinions'
import { say, typed, type Part, type Sentence } from '../../common/sentence'
import { refuse } from '../core/operation'
import { isVote, nodeOf } from './flow'
import { wayAfter, wayBackTo } from './route'
import {
  askedAnew,
  close,
  enter,
  expectedIn,
  finish,
  hasOwn,
  judge,
  makeRoom,
  mergedMemo,
  ownOf,
  plan,
  reset,
  stepOf,
  summon,
  visitsOf,
  type FlowInstance,
  type Opinion,
  type Outcome,
} from './steps'
import { become, hasDecided, isAsked, isOpen, isWaiting, newTask, peopleOf, type Task } from './task'

export type SignerPlace = 'next' | 'pre' | 'cur'
export type SignerRule = 'all' | 'one' | 'onebyone'

/** Sends the record on its way; without anybody to ask it has passed at once. */
export function start(instance: FlowInstance): Outcome {
  const first = instance.flow.nodeList.find(({ meta }) => meta.prop === 'start')
  plan(instance, 0, wayAfter(instance.flow, first?.id ?? '', instance.world))
  return enter(instance, 0)
}

export function agree(instance: FlowInstance, task: Task, opinion: Opinion): Outcome {
  return decide(instance, task, 'agreed', opinion)
}

export function reject(instance: FlowInstance, task: Task, opinion: Opinion): Outcome {
  if (task.kind === 'work') refuse('会办事项只能同意')
  return decide(instance, task, 'refused', opinion)
}

function decide(instance: FlowInstance, task: Task, state: 'agreed' | 'refused', opinion: Opinion): Outcome {
  instance.isPlanned = false
  close(instance, task, state, opinion)
  return judge(instance, task.grade)
}

/** Lets everybody agree who is asked, up to the end, while nothing else happens to the record. */
export function agreeAll(instance: FlowInstance): Outcome {
  instance.isPlanned = false
  for (;;) {
    const asked = instance.tasks.filter(isWaiting)
    const [first] = asked
    if (!first) return 'running'
    for (const task of asked) close(instance, task, 'agreed')
    const outcome = judge(instance, first.grade)
    if (outcome !== 'running') return outcome
  }
}

/** What an approver has written may lead the record elsewhere: people read at once who comes next. */
export function lookAhead(instance: FlowInstance): void {
  const visit = visitsOf(instance.tasks).find((steps) => steps.some((step) => step.some(isWaiting)))
  const last = visit?.at(-1)?.[0]
  if (last)
    plan(instance, last.grade + 1, wayAfter(instance.flow, last.node, instance.world, expectedIn(instance)))
}

/** Gives the record back to its submitter: this instance is over. */
export function giveBack(instance: FlowInstance, task: Task, opinion: Opinion): void {
  checkReturn(instance, task)
  close(instance, task, 'returned', opinion)
  finish(instance)
}

/**
 * Sends the record back to an earlier step; the way begins anew there. Whoever has chosen the step by its grade means the
 * people in it: signers among them decide first.
 */
export function returnTo(
  instance: FlowInstance,
  task: Task,
  { node: id, grade }: { node: string; grade?: number },
  opinion: Opinion,
): Outcome {
  checkReturn(instance, task)
  const node = nodeOf(instance.flow, id)
  const passed = passedBy(instance.tasks, task).filter((other) => other.node === id)
  const chosen = passed.filter((other) => (grade === undefined ? !other.panel : other.grade === grade))
  if (!node || !chosen.length) return refuse('只能退回到前面已经通过的审批步骤')
  const expected = expectedIn(instance)
  close(instance, task, 'returned', opinion)
  finish(instance)
  // People of a later step may have acted before signers were put in front of it: the return comes behind all.
  task.grade = Math.max(...instance.tasks.map((other) => other.grade))
  const next = task.grade + 1
  const signers = chosen.filter(({ panel }) => panel)
  const way = wayBackTo(instance.flow, node, instance.world, expected)
  // Heads below the chosen one, and those who had signers behind them, have agreed already.
  const agreed = new Set(passed.filter(({ panel }) => !panel).map((other) => other.grade))
  const below = [...agreed].filter((place) => grade !== undefined && place < grade).length
  const own = way.steps.filter((step) => step.node === node).length
  const steps = way.steps.slice(Math.min(below, hasOwn(chosen) ? own - 1 : own))
  plan(instance, next + Number(signers.length > 0), { ...way, steps })
  instance.tasks.push(...signers.map((other) => askedAnew(other, next)))
  const reason = String(returnNote(instance.world.nameOf(task.person), opinion.memo))
  const asked = [...stepOf(instance, next), ...(signers.length ? stepOf(instance, next + 1) : [])]
  for (const other of asked) if (other.node === id) other.note = reason
  return enter(instance, next)
}

/** An opinion as sentences quote it. */
export const opinionOf = (memo: string): Part => (ownOpinions.includes(memo) ? memo : typed(memo))

/** Tells the people of an earlier step why they are asked again. */
export const returnNote = (person: string, memo: string): Sentence =>
  memo ? say`${typed(person)}退回：${opinionOf(memo)}` : say`${typed(person)}退回`

/** Stands for the word of somebody who has left the company. */
export const leaverMemo = (approver: string, person: string): Sentence =>
  say`${typed(approver)}已离职，由${typed(person)}转审`

/** Agreements in front of a task's step to which the record can go back from there. */
export const passedBy = (tasks: Task[], { grade }: Task): Task[] =>
  wayTo(tasks, grade).filter((task) => isAsked(task) && task.state === 'agreed')

/** What happened before a step. What came before a return to it, or to an earlier one, is no part of the way any more. */
function wayTo(tasks: Task[], grade: number): Task[] {
  const way: Task[][] = []
  let isBack = false
  for (const visit of visitsOf(tasks)) {
    if (isBack) {
      const same = way.filter(([other]) => other?.node === visit[0]?.[0]?.node)
      const anew = visit.find(hasOwn)
      const target = anew
        ? (same.find((other) => isShared(other, anew)) ?? same[0])
        : same.find((other) => !hasOwn(other))
      if (target) way.length = way.indexOf(target)
    }
    const passed = visit.filter((step) => step.every((task) => task.grade < grade))
    way.push(...passed)
    if (passed.length < visit.length) break
    isBack = visit.flat().some(({ state }) => state === 'returned')
  }
  return way.flat()
}

/** Of several heads it may have come back to a later one. */
const isShared = (one: Task[], other: Task[]): boolean => {
  const people = peopleOf(ownOf(other))
  return ownOf(one).some(({ person }) => people.has(person))
}

/** Takes the record back on its submitter's wish. */
export function withdraw(instance: FlowInstance): void {
  for (const task of instance.tasks.filter(isWaiting)) close(instance, task, 'withdrawn')
  finish(instance)
}

/** Takes an agreement back, as long as nobody has acted on it. */
export function takeBack(instance: FlowInstance, task: Task): void {
  if (!isAsked(task) || task.state !== 'agreed') refuse('只能取回已经同意的审批')
  if (instance.tasks.some((other) => hasFollowed(other, task, instance.tasks))) {
    refuse('后面的步骤已经处理，不能取回')
  }
  const step = stepOf(instance, task.grade)
  // Signers may have been put in front of the step meanwhile.
  const isReached = !instance.tasks.some((other) => isWaiting(other) && other.grade < task.grade)
  // What counts no more behind it was said by nobody there: it was taken from an earlier step.
  instance.tasks = instance.tasks.filter(
    ({ grade, state }) => grade <= task.grade || state !== 'agreedBefore',
  )
  const behind = instance.tasks.filter(({ grade }) => grade > task.grade)
  const colleagues = step.filter(
    (other) =>
      other.state === 'notNeeded' || (task.in_turn && other.panel === task.panel && isWaiting(other)),
  )
  for (const other of [...behind, ...colleagues, task]) reset(instance, other)
  if (!isReached) return
  become(task, 'waiting', instance.time)
  summon(instance, step)
}

/** Whether somebody has acted because of this person's agreement. */
function hasFollowed(other: Task, task: Task, tasks: Task[]): boolean {
  if (other.grade < task.grade) return false
  if (other.state === 'returned') return true
  if (other.grade === task.grade) {
    const isBehind = task.in_turn && other.panel === task.panel && tasks.indexOf(other) > tasks.indexOf(task)
    return Boolean(isBehind) && !isOpen(other)
  }
  if (other.state === 'acted') return true
  if (!isAsked(other)) return false
  const isSigner = other.origin === 'checkjoin' && other.node !== task.node
  return isSigner || !(isOpen(other) || other.state === 'notNeeded' || other.memo === mergedMemo)
}

/** The task goes on to wait, apart from the others. */
export const holdUp = ({ time }: FlowInstance, task: Task): void => become(task, 'held', time)

/** Somebody else decides in this person's place. */
export function handOver(
  instance: FlowInstance,
  task: Task,
  people: string[],
  { note, memo = '' }: { note: string; memo?: string },
): void {
  const chosen = newcomers(instance, task, people)
  close(instance, task, 'handedOver', { memo, signature: '' })
  const { grade, node, kind, panel, need, in_turn, asker, urged, urge_memo } = task
  const added = chosen.map((person) =>
    newTask({
      grade,
      node,
      kind,
      person,
      panel,
      need,
      in_turn,
      origin: 'redirect',
      note,
      instead: task.instead || task.person,
      asker,
      urged,
      urge_memo,
    }),
  )
  // The order of tasks is the order in which people act: those behind this person get new ones.
  const behind = stepOf(instance, grade).filter(
    (other) => in_turn && other.panel === panel && other.state === 'coming',
  )
  instance.tasks = instance.tasks.filter((other) => !behind.includes(other))
  instance.tasks.push(...added, ...behind.map((other) => ({ ...other, id: undefined })))
  summon(instance, stepOf(instance, grade))
}

/** Adds people who decide before this person, behind, or at the same time. */
export function addSigners(
  instance: FlowInstance,
  task: Task,
  people: string[],
  { place, rule, note }: { place: SignerPlace; rule: SignerRule; note: string },
): void {
  const chosen = newcomers(instance, task, people, place === 'next')
  const step = stepOf(instance, task.grade)
  const grade = { pre: task.grade, cur: task.grade, next: task.grade + 1 }[place]
  if (place !== 'cur') makeRoom(instance, grade)
  const panel = 1 + Math.max(...stepOf(instance, grade).map((other) => other.panel), 0)
  const signers = chosen.map((person) =>
    newTask({
      grade,
      node: task.node,
      kind: 'approval',
      person,
      panel,
      need: rule === 'one' ? 1 : 0,
      in_turn: Number(rule === 'onebyone'),
      origin: 'checkjoin',
      note,
      asker: task.person,
      // Whoever was urged waits for them now.
      ...(place === 'pre' && { urged: task.urged, urge_memo: task.urge_memo }),
    }),
  )
  instance.tasks.push(...signers)
  if (place === 'next') return
  // The people of this step wait until those in front of them have agreed.
  if (place === 'pre') for (const other of step.filter(isWaiting)) reset(instance, other)
  summon(instance, signers)
}

/** People who are told and need not answer. */
export function tell(instance: FlowInstance, { grade, node }: Task, people: string[], note: string): void {
  const notices = people.map((person) => newTask({ grade, node, kind: 'notice', person, note }))
  instance.tasks.push(...notices)
  summon(instance, notices)
}

/** Who of the chosen people is not asked already, in this step or among the signers behind it. */
function newcomers(
  instance: FlowInstance,
  { grade, node }: Task,
  people: string[],
  looksBehind = false,
): string[] {
  if (!looksBehind) {
    const judges = peopleOf(stepOf(instance, grade).filter(hasDecided))
    const again = people.filter((person) => judges.has(person))
    if (again.length)
      refuse(
        say`${again.map((person) => typed(instance.world.nameOf(person)))}已在这一步表达过意见，不能再次审批`,
      )
  }
  const asked = peopleOf(
    instance.tasks.filter(
      (other) =>
        isOpen(other) &&
        (other.grade === grade || (looksBehind && other.node === node && other.grade > grade)),
    ),
  )
  const chosen = [...new Set(people)].filter((person) => !asked.has(person))
  return chosen.length ? chosen : refuse('所选人员已经在审批这一步')
}

function checkReturn({ flow }: FlowInstance, task: Task): void {
  if (task.kind === 'work') refuse('会办事项只能同意')
  if (isVote(nodeOf(flow, task.node)?.meta.data ?? {})) refuse('会签节点不能退回')
}
