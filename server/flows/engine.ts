import { isOn } from '../../common/design'
import { refuse } from '../core/operation'
import { isVote, nodeOf, type Flow, type FlowNode, type NodeSettings } from './flow'
import { stepsAfter, stepsFrom, type Step, type World } from './route'

/** What one person has to do, or is told, in a step of a flow instance. */
export interface Task {
  /** Missing until the task is stored. */
  id?: number
  /** The step's place, from 0. */
  grade: number
  node: string
  /** "auto" is what the server did by itself; it stands under the submitter's name. */
  kind: 'approval' | 'work' | 'notice' | 'auto'
  person: string
  /** Tasks with one number are decided together; a node's own people have 0. */
  panel: number
  /** How many of the panel must agree; 0: all. */
  need: number
  /** 1: the panel's people act one after another. */
  in_turn: number
  /** How people came in who are none of the node's own: handed over, or added as signers. */
  origin: '' | 'redirect' | 'checkjoin'
  /** Why they came in. */
  note: string
  ready: number
  held: number
  /** 1: agreed, -1: not needed any more. */
  passed: number
  state: string
  memo: string
  signature: string
  /** What the record said when this person agreed: see `World.content`. */
  content: string
  arrived: string
  done: string
}

/** A record on its way. The functions below change its tasks. */
export interface FlowInstance {
  flow: Flow
  tasks: Task[]
  world: World
  /** The steps ahead have been worked out from the record as it is now. */
  isPlanned?: boolean
  /** The moment of what happens, as it is stored. */
  time: string
}

export type Outcome = 'running' | 'passed' | 'rejected'

export interface Opinion {
  memo: string
  signature: string
}

export type SignerPlace = 'next' | 'pre' | 'cur'
export type SignerRule = 'all' | 'one' | 'onebyone'

/** People decide on it. */
const isAsked = ({ kind }: Task): boolean => kind !== 'notice' && kind !== 'auto'
const isOpen = (task: Task): boolean => isAsked(task) && task.passed === 0 && !task.done
/** With a yes or a no of their own. */
const hasDecided = (task: Task): boolean => isAsked(task) && (task.passed === 1 || task.state === '驳回')

export const waiting = '待审批'

function newTask(given: Pick<Task, 'grade' | 'node' | 'kind' | 'person'> & Partial<Task>): Task {
  return {
    panel: 0,
    need: 1,
    in_turn: 0,
    origin: '',
    note: '',
    ...unreached,
    ...given,
  }
}

/** Sends the record on its way; without anybody to ask it has passed at once. */
export function start(instance: FlowInstance): Outcome {
  const first = instance.flow.nodeList.find(({ meta }) => meta.prop === 'start')
  plan(instance, 0, stepsAfter(instance.flow, first?.id ?? '', instance.world))
  return enter(instance, 0)
}

export function agree(instance: FlowInstance, task: Task, opinion: Opinion): Outcome {
  instance.isPlanned = false
  pass(instance, task, opinion)
  askAgain(instance, task)
  return judge(instance, task.grade)
}

/** Lets everybody agree who is asked, up to the end, while nothing else happens to the record. */
export function agreeAll(instance: FlowInstance): Outcome {
  instance.isPlanned = false
  for (;;) {
    const waiting = instance.tasks.filter(({ ready }) => ready)
    const [first] = waiting
    if (!first) return 'running'
    for (const task of waiting) pass(instance, task, { memo: '', signature: '' })
    const outcome = judge(instance, first.grade)
    if (outcome !== 'running') return outcome
  }
}

/** Whoever has agreed together with this person to what the record said before has not agreed to what it says now. */
function askAgain(instance: FlowInstance, { grade, panel, in_turn, content }: Task): void {
  if (in_turn) return
  const outdated = stepOf(instance, grade).filter(
    (other) => other.panel === panel && other.passed === 1 && isAsked(other) && other.content !== content,
  )
  for (const other of outdated) {
    // What they said stays to be read.
    other.passed = -1
    const { node, kind, person, need, origin } = other
    const again = newTask({ grade, node, kind, person, panel, need, origin, note: changedNote })
    instance.tasks.push(again)
    arrive(instance, again)
  }
}

export function reject(instance: FlowInstance, task: Task, opinion: Opinion): Outcome {
  if (task.kind === 'work') refuse('会办事项只能同意')
  instance.isPlanned = false
  close(instance, task, '驳回', opinion)
  return judge(instance, task.grade)
}

/** Gives the record back to its submitter: this instance is over. */
export function giveBack(instance: FlowInstance, task: Task, opinion: Opinion): void {
  checkReturn(instance, task)
  close(instance, task, '退回', opinion)
  finish(instance)
}

/** Sends the record back to a node that it has passed; the way begins anew there. */
export function returnTo(instance: FlowInstance, task: Task, nodeId: string, opinion: Opinion): Outcome {
  checkReturn(instance, task)
  const node = nodeOf(instance.flow, nodeId)
  const isPassed = instance.tasks.some(
    (other) => other.node === nodeId && other.passed === 1 && other.grade < task.grade,
  )
  if (!node || !isPassed) return refuse('只能退回到已经通过的节点')
  close(instance, task, '退回', opinion)
  finish(instance)
  // People of a later step may have acted before signers were put in front of it: the return comes behind all.
  task.grade = Math.max(...instance.tasks.map((other) => other.grade))
  plan(instance, task.grade + 1, stepsFrom(instance.flow, node, instance.world))
  return enter(instance, task.grade + 1)
}

/** Takes the record back on its submitter's wish. */
export function withdraw(instance: FlowInstance): void {
  for (const task of instance.tasks.filter(({ ready }) => ready)) {
    close(instance, task, '撤销', { memo: '', signature: '' })
  }
  finish(instance)
}

/** Takes an agreement back, as long as nothing has come of it. */
export function takeBack(instance: FlowInstance, task: Task): void {
  if (task.passed !== 1 || !isAsked(task)) refuse('只能取回已经同意的审批')
  const later = instance.tasks.filter(({ grade }) => grade > task.grade)
  const isSettled = ({ kind, done, memo }: Task) => kind !== 'notice' && done && memo !== mergedMemo
  if (later.some(isSettled)) refuse('后面的步骤已经处理，不能取回')
  for (const other of later) Object.assign(other, unreached)
  // Colleagues who were not needed any more are asked again.
  const dismissed = stepOf(instance, task.grade).filter(({ passed, done }) => passed === -1 && !done)
  for (const other of [task, ...dismissed]) {
    Object.assign(other, unreached)
    arrive(instance, other)
  }
}

const mergedMemo = '已在前面的步骤同意'
const changedNote = '单据已修改，请重新审批'
const unreached = {
  ready: 0,
  held: 0,
  passed: 0,
  state: '',
  memo: '',
  signature: '',
  content: '',
  arrived: '',
  done: '',
} satisfies Partial<Task>

/** Ends the instance with what has happened so far. */
export function finish(instance: FlowInstance): void {
  dismiss(instance.tasks)
  dropUnreached(instance, 0)
}

/** Somebody else decides in this person's place. */
export function handOver(instance: FlowInstance, task: Task, people: string[], note: string): void {
  const chosen = newcomers(instance, task, people)
  close(instance, task, '转发', { memo: '', signature: '' })
  const { grade, node, kind, panel, need, in_turn } = task
  for (const person of chosen) {
    const added = newTask({ grade, node, kind, person, panel, need, in_turn, origin: 'redirect', note })
    instance.tasks.push(added)
    arrive(instance, added)
  }
}

/** Adds people who decide before this person, behind, or at the same time. */
export function addSigners(
  instance: FlowInstance,
  task: Task,
  people: string[],
  { place, rule, note }: { place: SignerPlace; rule: SignerRule; note: string },
): void {
  const chosen = newcomers(instance, task, people, place === 'next')
  const grade = { pre: task.grade, cur: task.grade, next: task.grade + 1 }[place]
  if (place !== 'cur') for (const later of instance.tasks) if (later.grade >= grade) later.grade++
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
    }),
  )
  instance.tasks.push(...signers)
  if (place === 'next') return
  if (place === 'pre') {
    // The people of this step wait until the signers have agreed.
    for (const other of stepOf(instance, task.grade).filter(isOpen)) {
      Object.assign(other, { ready: 0, held: 0, state: '', arrived: '' })
    }
  }
  for (const signer of signers.slice(0, rule === 'onebyone' ? 1 : undefined)) arrive(instance, signer)
}

/** People who are told and need not answer. */
export function tell(instance: FlowInstance, { grade, node }: Task, people: string[], note: string): void {
  for (const person of people) {
    const notice = newTask({ grade, node, kind: 'notice', person, note })
    instance.tasks.push(notice)
    arrive(instance, notice)
  }
}

const taskKinds: Partial<Record<FlowNode['meta']['prop'], Task['kind']>> = {
  cc: 'notice',
  work: 'work',
  auto: 'auto',
}

function plan(instance: FlowInstance, from: number, steps: Step[]): void {
  const before = new Map<number, Task[]>()
  for (const task of instance.tasks) {
    const step = before.get(task.grade)
    if (step) step.push(task)
    else before.set(task.grade, [task])
  }
  dropUnreached(instance, from)
  steps.forEach(({ node: { id, meta }, people }, index) => {
    const grade = from + index
    const kind = taskKinds[meta.prop] ?? 'approval'
    const need = approvalsNeeded(meta.data ?? {}, people.length)
    const planned = people.map((person) => newTask({ grade, node: id, kind, person, need }))
    const known = before.get(grade) ?? []
    // Most steps ahead stay as they were: nothing has to be stored for them.
    const isSame = known.length === planned.length && known.every((task, at) => isAlike(task, planned[at]))
    for (const task of isSame ? known : planned) instance.tasks.push(task)
  })
  instance.isPlanned = true
}

/** Whether a stored task is the same as a new one. */
const isAlike = (task: Task, fresh: Task | undefined): boolean =>
  fresh !== undefined && (Object.keys(fresh) as (keyof Task)[]).every((name) => task[name] === fresh[name])

function approvalsNeeded(data: NodeSettings, people: number): number {
  if (isVote(data) && data.passtype === 'all') return 0
  const asked =
    isVote(data) && data.passtype === 'rate'
      ? Math.ceil((people * Number(data.ipassrate)) / 100)
      : Number(data.ipasscount)
  return Math.max(1, asked || 1)
}

function enter(instance: FlowInstance, grade: number): Outcome {
  const step = stepOf(instance, grade)
  if (!step.length) return 'passed'
  for (const task of step.filter(({ kind, passed }) => kind === 'auto' && !passed)) {
    const node = nodeOf(instance.flow, task.node)
    if (node && instance.world.act(node)) instance.isPlanned = false
    Object.assign(task, { passed: 1, state: '已执行', arrived: instance.time, done: instance.time })
  }
  const open = step.filter((task) => (task.kind === 'notice' ? !task.arrived : isOpen(task)))
  const firsts = new Set(open.filter((task) => task.in_turn).map((task) => task.panel))
  for (const task of open) {
    // Of people who act one after another, the first begins.
    if (!task.in_turn || firsts.delete(task.panel)) arrive(instance, task)
  }
  mergeApprovals(instance, step)
  return judge(instance, grade)
}

function arrive({ time }: FlowInstance, task: Task): void {
  const isNotice = task.kind === 'notice'
  Object.assign(task, {
    ready: Number(!isNotice),
    state: isNotice ? '未读' : waiting,
    arrived: time,
  })
}

/**
 * Nobody is asked again for what they agreed to in an earlier step, unless the record came back or was changed since, or
 * the step wants more of them than their word.
 */
function mergeApprovals(instance: FlowInstance, step: Task[]): void {
  const data = nodeOf(instance.flow, step[0]?.node ?? '')?.meta.data ?? {}
  const wantsMore = isOn(data.bsign) || data.editinfo?.some(({ Notnull }) => isOn(Notnull))
  if (isOn(data.notcombine) || wantsMore || isVote(data)) return
  const returned = Math.max(
    -1,
    ...instance.tasks.filter(({ state }) => state === '退回').map(({ grade }) => grade),
  )
  const mergeable = step.filter(({ ready, origin, kind }) => ready && !origin && kind === 'approval')
  const [first] = mergeable
  if (!first) return
  const now = instance.world.content()
  const agreed = instance.tasks.filter(
    ({ passed, kind, grade, content }) =>
      passed === 1 && kind === 'approval' && grade > returned && grade < first.grade && content === now,
  )
  const people = peopleOf(agreed)
  for (const task of mergeable) {
    if (people.has(task.person)) pass(instance, task, { memo: mergedMemo, signature: '' })
  }
}

type Verdict = 'open' | 'passed' | 'failed'

/** Looks whether a step is decided and, if so, goes on to the next one. */
function judge(instance: FlowInstance, grade: number): Outcome {
  const step = stepOf(instance, grade)
  const node = step[0]?.node ?? ''
  const data = nodeOf(instance.flow, node)?.meta.data ?? {}
  const asked = step.filter(({ kind }) => kind !== 'notice')
  const verdicts = [...new Set(asked.map(({ panel }) => panel))].map((panel) => {
    const tasks = asked.filter((task) => task.panel === panel)
    const votes = panel === 0 && isVote(data)
    return { tasks, votes, verdict: verdictOf(tasks, votes) }
  })
  if (verdicts.some(({ verdict, votes }) => verdict === 'failed' && !votes)) return 'rejected'
  if (verdicts.some(({ verdict }) => verdict === 'open')) {
    for (const { tasks } of verdicts) callNext(instance, tasks)
    return 'running'
  }

  const vote = verdicts.find(({ votes }) => votes)
  const isRefused = vote?.tasks.every((task) => task.passed !== 1) && data.allreject !== '0'
  if (vote?.verdict === 'failed' && (isRefused || data.notpassway !== 'next')) return 'rejected'
  if (vote?.verdict === 'passed' && data.passway === 'end') return 'passed'

  dismiss(step)
  // Signers who were added behind this node come first; the rest of the way depends on the record as it is now.
  if (!instance.isPlanned && stepOf(instance, grade + 1)[0]?.node !== node) {
    plan(instance, grade + 1, stepsAfter(instance.flow, node, instance.world))
  }
  const isLast = !instance.tasks.some((task) => task.grade > grade && isAsked(task))
  if (vote?.verdict === 'failed' && isLast) return 'rejected'
  return enter(instance, grade + 1)
}

function verdictOf(panel: Task[], votes: boolean): Verdict {
  const voters = panel.filter(({ state }) => state !== '转发')
  const asked = countPeople(voters)
  const need = Math.min(panel[0]?.need || asked, asked)
  const hasAgreed = countPeople(voters.filter(({ passed }) => passed === 1)) >= need
  if (votes) return voters.some(isOpen) ? 'open' : hasAgreed ? 'passed' : 'failed'
  if (voters.some(({ state }) => state === '驳回')) return 'failed'
  return hasAgreed ? 'passed' : 'open'
}

/** Nobody counts twice, whatever brought them a second task. */
const countPeople = (tasks: Task[]): number => peopleOf(tasks).size
const peopleOf = (tasks: Task[]) => new Set(tasks.map(({ person }) => person))

function callNext(instance: FlowInstance, panel: Task[]): void {
  const open = panel.filter(isOpen)
  if (open[0]?.in_turn && !open.some(({ ready }) => ready)) arrive(instance, open[0])
}

function pass(instance: FlowInstance, task: Task, opinion: Opinion): void {
  close(instance, task, '通过', opinion)
  Object.assign(task, { passed: 1, content: instance.world.content() })
}

function close({ time }: FlowInstance, task: Task, state: string, { memo, signature }: Opinion): void {
  Object.assign(task, { state, memo, signature, ready: 0, held: 0, done: time })
}

/** Whoever has not decided is not asked any more. */
function dismiss(tasks: Task[]): void {
  for (const task of tasks.filter(isOpen)) {
    if (task.arrived) Object.assign(task, { ready: 0, held: 0, passed: -1, state: '' })
  }
}

function dropUnreached(instance: FlowInstance, from: number): void {
  instance.tasks = instance.tasks.filter(({ grade, arrived }) => grade < from || arrived)
}

const stepOf = ({ tasks }: FlowInstance, grade: number): Task[] =>
  tasks.filter((task) => task.grade === grade)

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
      refuse(`${again.map(instance.world.nameOf).join('、')}已在这一步表达过意见，不能再次审批`)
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
