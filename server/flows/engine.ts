import { isOn } from '../../common/design'
import { refuse } from '../core/operation'
import { isVote, nodeOf, type Flow, type FlowNode, type NodeSettings } from './flow'
import { wayAfter, wayBackTo, type Expected, type Way, type World } from './route'
import { become, isWaiting, unreached, type Task, type TaskState } from './task'

/** A record on its way. The functions below change its tasks. */
export interface FlowInstance {
  flow: Flow
  tasks: Task[]
  world: World
  /** All steps ahead have been worked out from the record as it is now. */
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
const isAsked = ({ kind }: Task): boolean => kind === 'approval' || kind === 'work'
const isOpen = (task: Task): boolean => isAsked(task) && (task.state === 'coming' || isWaiting(task))
/** With a word that counts. */
const hasDecided = ({ state }: Task): boolean => state === 'agreed' || state === 'refused'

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
  plan(
    instance,
    0,
    wayAfter(instance.flow, first?.id ?? '', instance.world, () => []),
  )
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
  const expected = expectedIn(instance.tasks)
  close(instance, task, 'returned', opinion)
  finish(instance)
  // People of a later step may have acted before signers were put in front of it: the return comes behind all.
  task.grade = Math.max(...instance.tasks.map((other) => other.grade))
  const next = task.grade + 1
  const signers = chosen
    .filter(({ panel }) => panel)
    .map((other) => ({ ...other, ...unreached, id: undefined, grade: next }))
  const way = wayBackTo(instance.flow, node, instance.world, expected)
  plan(instance, next + Number(signers.length > 0), way)
  instance.tasks.push(...signers)
  return enter(instance, next)
}

/** Agreements in front of a task's step to which the record can go back from there. */
export const passedBy = (tasks: Task[], { grade }: Task): Task[] =>
  wayTo(tasks, grade).filter((task) => isAsked(task) && task.state === 'agreed')

/** What happened before a step. What came before a return to its node, or to an earlier one, is no part of the way any more. */
function wayTo(tasks: Task[], grade: number): Task[] {
  const way: Task[][] = []
  let isBack = false
  for (const step of groupsBy(tasks, 'grade')) {
    const [first] = step
    const place = way.findIndex(([other]) => other?.node === first?.node)
    if (isBack && place >= 0) way.length = place
    if (!first || first.grade >= grade) break
    way.push(step)
    isBack = step.some(({ state }) => state === 'returned')
  }
  return way.flat()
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

const mergedMemo = '已在前面的步骤同意'
const changedNote = '单据已修改，请重新审批'

/** Ends the instance with what has happened so far. */
export function finish(instance: FlowInstance): void {
  dismiss(instance, instance.tasks)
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
  const { grade, node, kind, panel, need, in_turn } = task
  const added = chosen.map((person) =>
    newTask({ grade, node, kind, person, panel, need, in_turn, origin: 'redirect', note }),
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

const taskKinds: Partial<Record<FlowNode['meta']['prop'], Task['kind']>> = {
  cc: 'notice',
  work: 'work',
  auto: 'auto',
}

function plan(instance: FlowInstance, from: number, { steps, isOpen }: Way): void {
  const before = new Map(stepsOf(instance).map((step) => [step[0]?.grade, step]))
  instance.tasks = instance.tasks.filter(({ grade, state }) => grade < from || state !== 'coming')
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
  instance.isPlanned = !isOpen
}

/** The node's own people, as they were last asked or planned. */
const expectedIn =
  (tasks: Task[]): Expected =>
  (id) => {
    const own = tasks.filter((task) => task.node === id && isAsked(task) && !task.panel && !task.origin)
    const last = Math.max(...own.map(({ grade }) => grade))
    return [...peopleOf(own.filter(({ grade }) => grade === last))]
  }

/** Whether a stored task is the same as a new one. It may have been reached once, before an agreement was taken back. */
const isAlike = (task: Task, fresh: Task | undefined): boolean =>
  fresh !== undefined &&
  (Object.keys(fresh) as (keyof Task)[]).every((name) => name === 'arrived' || task[name] === fresh[name])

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
  for (const task of step.filter(({ kind, state }) => kind === 'auto' && state === 'coming')) {
    const node = nodeOf(instance.flow, task.node)
    if (node && instance.world.act(node)) instance.isPlanned = false
    become(task, 'acted', instance.time)
  }
  summon(instance, step)
  mergeApprovals(instance, step)
  return judge(instance, grade)
}

/** Calls all of a step whose turn it is. */
function summon({ time }: FlowInstance, step: Task[]): void {
  const busy = new Set(step.filter((task) => task.in_turn && isWaiting(task)).map(({ panel }) => panel))
  for (const task of step.filter(({ state }) => state === 'coming')) {
    if (task.in_turn && busy.has(task.panel)) continue
    if (task.in_turn) busy.add(task.panel)
    become(task, task.kind === 'notice' ? 'unread' : 'waiting', time)
  }
}

/**
 * Nobody is asked again for what they agreed to in an earlier step, unless the record came back or was changed since, or
 * the step wants more of them than their word.
 */
function mergeApprovals(instance: FlowInstance, step: Task[]): void {
  const settingsOf = ({ node }: Task) => nodeOf(instance.flow, node)?.meta.data ?? {}
  const takesPart = (task: Task) => !isOn(settingsOf(task).notcombine)
  const [first] = step.filter((task) => isWaiting(task) && !task.origin && task.kind === 'approval')
  if (!first || !takesPart(first)) return
  const data = settingsOf(first)
  const wantsMore = isOn(data.bsign) || data.editinfo?.some(({ Notnull }) => isOn(Notnull))
  if (wantsMore || isVote(data)) return
  const returned = Math.max(
    -1,
    ...instance.tasks.filter(({ state }) => state === 'returned').map(({ grade }) => grade),
  )
  const now = instance.world.content()
  const agrees = (task: Task) =>
    task.state === 'agreed' && task.kind === 'approval' && task.content === now && takesPart(task)
  const people = new Set<string>()
  for (const task of stepsOf(instance).flat()) {
    if (task.grade <= returned || task.grade >= first.grade) continue
    if (agrees(task)) people.add(task.person)
    // The last word counts: a vote may have gone against it.
    if (task.state === 'refused') people.delete(task.person)
  }
  for (const task of step) {
    const isOwn = isWaiting(task) && !task.origin && task.kind === 'approval'
    if (isOwn && people.has(task.person)) close(instance, task, 'agreed', { memo: mergedMemo, signature: '' })
  }
}

/** Looks whether a step is decided and, if so, goes on to the next one. */
function judge(instance: FlowInstance, grade: number): Outcome {
  const node = stepOf(instance, grade)[0]?.node ?? ''
  const data = nodeOf(instance.flow, node)?.meta.data ?? {}
  const votes = (panel: Task[]) => isVote(data) && panel[0]?.panel === 0
  const verdict = (panel: Task[]) => verdictOf(panel, votes(panel) ? data : undefined)
  const isRefused = panelsAt(instance, grade).some(
    (panel) => !votes(panel) && panel.some(({ state }) => state === 'refused'),
  )
  if (isRefused) return 'rejected'
  askAgain(instance, grade)
  summon(instance, stepOf(instance, grade))
  if (panelsAt(instance, grade).some((panel) => verdict(panel) === 'open')) return 'running'
  dismiss(instance, stepOf(instance, grade))

  // Signers behind the node belong to it, and so do the heads above the first one.
  let last = grade
  while (stepOf(instance, last + 1)[0]?.node === node) last++
  const polls = ownSteps(instance, grade).filter(votes)
  const isLost = polls.some((poll) => verdict(poll) === 'failed')
  const endsFlow = polls.length > 0 && !isLost && data.passway === 'end'
  if (endsFlow && last === grade) return 'passed'
  // The rest of the way depends on the record as it is now.
  if (!instance.isPlanned && !endsFlow && (last === grade || isLost)) {
    plan(instance, last + 1, wayAfter(instance.flow, node, instance.world, expectedIn(instance.tasks)))
  }
  if (isLost) {
    const isUnanimous = polls.some((poll) => !poll.some(({ state }) => state === 'agreed'))
    const isLast = instance.isPlanned && !instance.tasks.some((task) => task.grade > last && isAsked(task))
    if ((isUnanimous && data.allreject !== '0') || data.notpassway !== 'next' || isLast) return 'rejected'
  }
  return enter(instance, grade + 1)
}

/** Whoever has decided together with others on what the record said before has not decided on what it says now. */
function askAgain(instance: FlowInstance, grade: number): void {
  const decided = stepOf(instance, grade).filter(
    (task) => isAsked(task) && hasDecided(task) && task.content && !task.in_turn,
  )
  if (!decided.length) return
  const now = instance.world.content()
  for (const task of decided.filter(({ content }) => content !== now)) {
    become(task, task.state === 'agreed' ? 'agreedBefore' : 'refusedBefore', instance.time)
    const { node, kind, person, panel, need, origin } = task
    instance.tasks.push(newTask({ grade, node, kind, person, panel, need, origin, note: changedNote }))
  }
}

/** The node's own people who have been asked so far, step by step, since the record last came to it. */
function ownSteps(instance: FlowInstance, grade: number): Task[][] {
  const [last] = stepOf(instance, grade)
  const found: Task[][] = []
  for (let place = grade; place >= 0; place--) {
    const step = stepOf(instance, place)
    const isOther =
      step[0]?.node !== last?.node || (place < grade && step.some(({ state }) => state === 'returned'))
    if (isOther) break
    const own = step.filter((task) => isAsked(task) && task.panel === 0)
    if (own.length) found.push(own)
  }
  return found
}

type Verdict = 'open' | 'passed' | 'failed'

/**
 * Words that were outdated or handed over count neither as voices nor as heads. A share is one of those who vote, though
 * somebody may have handed over to several.
 */
function verdictOf(panel: Task[], vote: NodeSettings | undefined): Verdict {
  const voters = panel.filter((task) => isOpen(task) || hasDecided(task) || task.state === 'notNeeded')
  const asked = countPeople(voters)
  const need = Math.min((vote ? approvalsNeeded(vote, asked) : panel[0]?.need) || asked, asked)
  const hasAgreed = countPeople(voters.filter(({ state }) => state === 'agreed')) >= need
  if (vote && voters.some(isOpen)) return 'open'
  return hasAgreed ? 'passed' : vote ? 'failed' : 'open'
}

/** Nobody counts twice, whatever brought them a second task. */
const countPeople = (tasks: Task[]): number => peopleOf(tasks).size
const peopleOf = (tasks: Task[]) => new Set(tasks.map(({ person }) => person))

function close(
  { time, world }: FlowInstance,
  task: Task,
  state: TaskState,
  { memo, signature }: Opinion = { memo: '', signature: '' },
): void {
  become(task, state, time)
  Object.assign(task, { memo, signature })
  if (hasDecided(task)) task.content = world.content()
}

const reset = ({ time }: FlowInstance, task: Task): void => {
  if (task.state !== 'coming') become(task, 'coming', time)
}

/** Whoever has not decided is not asked any more. */
function dismiss(instance: FlowInstance, tasks: Task[]): void {
  for (const task of tasks.filter(isWaiting)) become(task, 'notNeeded', instance.time)
  const unseen = new Set(tasks.filter(({ state }) => state === 'coming'))
  if (unseen.size) instance.tasks = instance.tasks.filter((task) => !unseen.has(task))
}

const stepOf = ({ tasks }: FlowInstance, grade: number): Task[] =>
  tasks.filter((task) => task.grade === grade)

const stepsOf = ({ tasks }: FlowInstance): Task[][] => groupsBy(tasks, 'grade')

/** Those who decide together, in a step. */
const panelsAt = (instance: FlowInstance, grade: number): Task[][] =>
  groupsBy(stepOf(instance, grade).filter(isAsked), 'panel')

function groupsBy(tasks: Task[], number: 'grade' | 'panel'): Task[][] {
  const groups = new Map<number, Task[]>()
  for (const task of tasks) {
    const group = groups.get(task[number])
    if (group) group.push(task)
    else groups.set(task[number], [task])
  }
  return [...groups].sort(([one], [other]) => one - other).map(([, group]) => group)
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
