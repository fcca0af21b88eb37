import { isOn } from '../../common/design'
import { isVote, nodeOf, type Flow, type FlowNode, type NodeSettings } from './flow'
import { wayAfter, type Expected, type Way, type World } from './route'
import {
  become,
  counts,
  countPeople,
  groupsBy,
  hasDecided,
  isAsked,
  isOutdated,
  isOpen,
  isWaiting,
  newTask,
  peopleOf,
  unreached,
  type Task,
  type TaskState,
} from './task'

/** A record on its way. */
export interface FlowInstance {
  flow: Flow
  tasks: Task[]
  world: World
  /** All steps ahead have been worked out from the record as it is now. */
  isPlanned?: boolean
  /** They lead to where somebody has yet to write how the way goes on. */
  isOpen?: boolean
  /** The moment of what happens, as it is stored. */
  time: string
}

export type Outcome = 'running' | 'passed' | 'rejected'

export interface Opinion {
  memo: string
  signature: string
}

export const mergedMemo = '已在前面的步骤同意'
export const changedNote = '单据已修改，请重新审批'

/** Ends the instance with what has happened so far. */
export function finish(instance: FlowInstance): void {
  dismiss(instance, instance.tasks)
}

const taskKinds: Partial<Record<FlowNode['meta']['prop'], Task['kind']>> = {
  cc: 'notice',
  work: 'work',
  auto: 'auto',
}

export function plan(instance: FlowInstance, from: number, { steps, isOpen }: Way): void {
  const before = new Map(stepsOf(instance).map((step) => [step[0]?.grade, step]))
  instance.tasks = instance.tasks.filter(({ grade, state }) => grade < from || state !== 'coming')
  steps.forEach(({ node: { id, meta }, people: named }, index) => {
    const grade = from + index
    const people = new Map(
      named.flatMap((person) =>
        holdersOf(instance.tasks, id, person).map((holder) => [holder, person] as const),
      ),
    )
    const kind = taskKinds[meta.prop] ?? 'approval'
    const need = approvalsNeeded(meta.data ?? {}, people.size)
    const planned = Array.from(people, ([person, seat]) =>
      newTask({ grade, node: id, kind, person, need, instead: seat === person ? '' : seat }),
    )
    const known = before.get(grade) ?? []
    // Most steps ahead stay as they were: nothing has to be stored for them.
    const isSame = known.length === planned.length && known.every((task, at) => isAlike(task, planned[at]))
    for (const task of isSame ? known : planned) instance.tasks.push(task)
  })
  Object.assign(instance, { isOpen, isPlanned: !isOpen })
}

/** Who decides in a person's place at a node: what was handed over stays so when the record comes back. */
function holdersOf(tasks: Task[], node: string, person: string): string[] {
  const seat = tasks.filter(
    (task) =>
      task.node === node &&
      isAsked(task) &&
      !task.panel &&
      !isOutdated(task) &&
      (task.instead || task.person) === person,
  )
  const last = Math.max(-1, ...seat.filter(({ state }) => state !== 'returned').map(({ grade }) => grade))
  const holders = seat.filter(({ grade, state }) => grade >= last && state !== 'handedOver')
  return holders.length ? [...peopleOf(holders)] : [person]
}

/** As things stand now; those who have handed over are out of it. */
export function expectedIn({ tasks }: FlowInstance): Expected {
  const visits = visitsOf(tasks.map((task) => ({ ...task })))
  const isIn = (task: Task) => counts(task) || task.state === 'returned'
  return (id) => {
    const visit = visits.filter((steps) => steps[0]?.[0]?.node === id && steps.some(hasOwn)).at(-1) ?? []
    const people = visit.map((step) => [...peopleOf(ownOf(step).filter(isIn))])
    return people.filter((step) => step.length)
  }
}

/** What a task may keep from before an agreement was taken back. */
const kept: ReadonlySet<keyof Task> = new Set(['arrived', 'urged', 'urge_memo'])

/** Whether a stored task is the same as a new one. */
const isAlike = (task: Task, fresh: Task | undefined): boolean =>
  fresh !== undefined &&
  (Object.keys(fresh) as (keyof Task)[]).every((name) => kept.has(name) || task[name] === fresh[name])

function approvalsNeeded(data: NodeSettings, people: number): number {
  if (isVote(data) && data.passtype === 'all') return 0
  const asked =
    isVote(data) && data.passtype === 'rate'
      ? Math.ceil((people * Number(data.ipassrate)) / 100)
      : Number(data.ipasscount)
  return Math.max(1, asked || 1)
}

export function enter(instance: FlowInstance, grade: number): Outcome {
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
export function summon({ time }: FlowInstance, step: Task[]): void {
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
  const isOwn = (task: Task) => isWaiting(task) && !task.origin && !task.panel && task.kind === 'approval'
  const [first] = step.filter(isOwn)
  if (!first || !takesPart(first)) return
  const data = settingsOf(first)
  const wantsMore =
    isOn(data.bsign) ||
    data.editinfo?.some(({ Notnull, Editable }) => isOn(Notnull) || (instance.isOpen && isOn(Editable)))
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
  for (const task of step.filter(isOwn)) {
    if (people.has(task.person)) close(instance, task, 'agreed', { memo: mergedMemo, signature: '' })
  }
}

/** Looks whether a step is decided and, if so, goes on to the next one. */
export function judge(instance: FlowInstance, grade: number): Outcome {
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

  const visit = visitsOf(instance.tasks).find((steps) => steps.some(([task]) => task?.grade === grade)) ?? []
  const last = visit.at(-1)?.[0]?.grade ?? grade
  const left = last === grade ? signersLeft(instance, node) : []
  if (left.length) {
    makeRoom(instance, grade + 1)
    for (const [index, panel] of left.entries())
      instance.tasks.push(
        ...panel.map((task) => ({
          ...askedAnew(task, grade + 1),
          panel: index + 1,
          origin: '' as const,
        })),
      )
    return enter(instance, grade + 1)
  }
  const polls = visit
    .filter(([task]) => task && task.grade <= grade)
    .map(ownOf)
    .filter((own) => own.length && votes(own))
  const isLost = polls.some((poll) => verdict(poll) === 'failed')
  const endsFlow = polls.length > 0 && !isLost && data.passway === 'end'
  if (endsFlow && last === grade) return 'passed'
  const isUnanimous = polls.some((poll) => !poll.some(({ state }) => state === 'agreed'))
  if (isLost && (data.notpassway !== 'next' || (isUnanimous && data.allreject !== '0'))) return 'rejected'
  // The rest of the way depends on the record as it is now.
  if (!instance.isPlanned && !endsFlow && (last === grade || isLost)) {
    plan(instance, last + 1, wayAfter(instance.flow, node, instance.world, expectedIn(instance)))
  }
  const isLast = instance.isPlanned && !instance.tasks.some((task) => task.grade > last && isAsked(task))
  if (isLost && isLast) return 'rejected'
  return enter(instance, grade + 1)
}

export const askedAnew = (task: Task, grade: number): Task => ({
  ...task,
  ...unreached,
  id: undefined,
  grade,
  urged: '',
  urge_memo: '',
})

/** For another step in front of these. */
export function makeRoom({ tasks }: FlowInstance, grade: number): void {
  for (const task of tasks) if (task.grade >= grade) task.grade++
}

/**
 * Signers who have sent the record back, or whom a return has kept from having their say, in panels: the flow doesn't name
 * them when the record comes by again.
 */
function signersLeft({ tasks }: FlowInstance, node: string): Task[][] {
  const signers = tasks.filter((task) => task.node === node && task.panel && isAsked(task))
  const returns = tasks.filter(({ state }) => state === 'returned').map(({ grade }) => grade)
  const left = signers.filter((task) => {
    const cut = Math.min(...returns.filter((grade) => grade >= task.grade))
    return !signers.some((other) => other.person === task.person && other.grade > cut)
  })
  const senders = left.filter(({ state }) => state === 'returned')
  const silent = groupsBy(signers, 'grade')
    .flatMap((step) => groupsBy(step, 'panel'))
    .filter((panel) => panel.some(counts) && verdictOf(panel, undefined) === 'open')
    .map((panel) => panel.filter((task) => task.state === 'notNeeded' && left.includes(task)))
  const asked = new Set<string>()
  return [...senders.map((task) => [{ ...task, need: 0, in_turn: 0, note: '' }]), ...silent].flatMap(
    (panel) => {
      const others = panel.filter(({ person }) => !asked.has(person))
      for (const { person } of others) asked.add(person)
      return others.length ? [others] : []
    },
  )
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
    const { node, kind, person, panel, need, origin, instead, asker } = task
    instance.tasks.push(
      newTask({ grade, node, kind, person, panel, need, origin, instead, asker, note: changedNote }),
    )
  }
}

/**
 * The steps between a record's coming to a node and its leaving: heads above one another, and signers in front of them and
 * behind. Whoever sends it back ends the visit, also where it comes to the same node again.
 */
export function visitsOf(tasks: Task[]): Task[][][] {
  const visits: Task[][][] = []
  for (const step of groupsBy(tasks, 'grade')) {
    const visit = visits.at(-1)
    const last = visit?.at(-1) ?? []
    const goesOn = last[0]?.node === step[0]?.node && !last.some(({ state }) => state === 'returned')
    if (visit && goesOn) visit.push(step)
    else visits.push([step])
  }
  return visits
}

/** The node's own people, without signers. */
export const ownOf = (step: Task[]): Task[] => step.filter((task) => isAsked(task) && !task.panel)
export const hasOwn = (step: Task[]): boolean => ownOf(step).length > 0

type Verdict = 'open' | 'passed' | 'failed'

/**
 * Words that were outdated or handed over count neither as voices nor as heads. A share is one of those who vote, though
 * somebody may have handed over to several.
 */
function verdictOf(panel: Task[], vote: NodeSettings | undefined): Verdict {
  const voters = panel.filter(counts)
  const asked = countPeople(voters)
  const need = Math.min((vote ? approvalsNeeded(vote, asked) : panel[0]?.need) || asked, asked)
  const hasAgreed = countPeople(voters.filter(({ state }) => state === 'agreed')) >= need
  if (vote && voters.some(isOpen)) return 'open'
  return hasAgreed ? 'passed' : vote ? 'failed' : 'open'
}

export function close(
  { time, world }: FlowInstance,
  task: Task,
  state: TaskState,
  { memo, signature }: Opinion = { memo: '', signature: '' },
): void {
  become(task, state, time)
  Object.assign(task, { memo, signature })
  if (hasDecided(task)) task.content = world.content()
}

export const reset = ({ time }: FlowInstance, task: Task): void => {
  if (task.state !== 'coming') become(task, 'coming', time)
}

/** Whoever has not decided is not asked any more. */
function dismiss(instance: FlowInstance, tasks: Task[]): void {
  const isKept = (task: Task) => isAsked(task) && task.state === 'coming' && (task.arrived || task.panel)
  for (const task of tasks) if (isWaiting(task) || isKept(task)) become(task, 'notNeeded', instance.time)
  const unseen = new Set(tasks.filter(({ state }) => state === 'coming'))
  if (unseen.size) instance.tasks = instance.tasks.filter((task) => !unseen.has(task))
}

export const stepOf = ({ tasks }: FlowInstance, grade: number): Task[] =>
  tasks.filter((task) => task.grade === grade)

const stepsOf = ({ tasks }: FlowInstance): Task[][] => groupsBy(tasks, 'grade')

/** Those who decide together, in a step. */
const panelsAt = (instance: FlowInstance, grade: number): Task[][] =>
  groupsBy(stepOf(instance, grade).filter(isAsked), 'panel')
