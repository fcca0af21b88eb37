/*
 * Plays random acts on random flows twice, on the real engine and on the simpler `ExpectedWay`,
 * and compares the two before every further act. `begin` builds an instance over a one-letter
 * record, `deeds` pairs the engine's call for an act with what the expected way makes of it, and
 * `faultOf` drives both until they differ or the acts run out. At the end of a course the progress
 * view is checked against the tasks too. A course that fails is shortened and replayed, so that
 * the test reports a small example.
 */
import { expect, it } from 'vitest'
import { faultIn } from '../../common/fault'
import type { ApprovalFlow, FlowDetail } from '../../common/flow/approval'
import { wayOf } from '../../common/flow/way'
import { Refused } from '../core/operation'
import { describe, randomAct, randomNodes, shrink, type Act, type Course } from './course-testing'
import * as engine from './engine'
import type { Flow, FlowNode } from './flow'
import { finish, type FlowInstance } from './steps'
import { isWaiting, storedTask, type Task } from './task'
import { ExpectedWay, peopleAt, type WalkNode } from './way-testing'

/**
 * What "takes back" can pick from: agreements that a person gave on an approval or work task.
 */
const isAgreement = ({ kind, state }: Task) => state === 'agreed' && kind !== 'notice' && kind !== 'auto'

const opinion = { memo: '', signature: '' }

interface Deed {
  /** Whether it must work; undefined where both can be right. */
  may?: (way: ExpectedWay, act: Required<Act>) => boolean | undefined
  /** Gives the outcome, where the way may end. */
  happen: (instance: FlowInstance, task: Task, act: Required<Act>) => unknown
  /**
   * Runs after the engine has accepted the act, so `may` still sees the way as it was before.
   * Without it, as for "holds up", the expected way must stay the same.
   */
  follow?: (way: ExpectedWay, act: Required<Act>) => void
}

/**
 * "writes" is missing because `faultOf` changes the record itself. A deed without `may` must work.
 */
const deeds: Record<Exclude<Act['does'], 'writes'>, Deed> = {
  agrees: {
    happen: (instance, task) => engine.agree(instance, task, opinion),
    follow: (way, { who }) => way.answer(who, 'yes'),
  },
  refuses: {
    may: (way, { who }) => way.mayRefuse(who),
    happen: (instance, task) => engine.reject(instance, task, opinion),
    follow: (way, { who }) => way.answer(who, 'no'),
  },
  'returns to': {
    may: (way, { who, what }) => way.mayReturn(who, what),
    happen: (instance, task, { what }) => engine.returnTo(instance, task, { node: what }, opinion),
    follow: (way, { who, what }) => way.returnTo(who, what),
  },
  'gives back': {
    may: (way, { who }) => way.mayGiveBack(who),
    happen(instance, task) {
      engine.giveBack(instance, task, opinion)
      return 'returned'
    },
    follow: (way) => (way.outcome = 'returned'),
  },
  'takes back': {
    may: (way, { who, what }) => way.mayTakeBack(who, what),
    happen: (instance, task) => engine.takeBack(instance, task),
    follow: (way, { who, what }) => way.takeBack(who, what),
  },
  'hands over to': {
    may: (way, { what }) => way.newcomers(what).length > 0,
    // One letter is one person: "BC" hands the task over to B and C.
    happen: (instance, task, { what }) => engine.handOver(instance, task, [...what], { note: '' }),
    follow: (way, { who, what }) => way.handOver(who, what),
  },
  adds: {
    may: (way, { what, place }) => way.newcomers(what, place).length > 0,
    happen: (instance, task, { what, place, rule }) =>
      engine.addSigners(instance, task, [...what], { place, rule, note: '' }),
    follow: (way, { what, place, rule }) => way.addSigners(what, place, rule),
  },
  'holds up': { happen: engine.holdUp },
}

/** A record that says one letter, on its way. */
function begin(nodes: WalkNode[]) {
  // The functions of `world` close over this one object, so it has to be changed in place and not
  // replaced.
  const record = { says: 'a', ran: '' }
  const nodeOf = ({ id }: FlowNode) => nodes.find((node) => node.id === id) as WalkNode
  const world: FlowInstance['world'] = {
    // Holds if the value of every test contains the record's present letter; without tests it is
    // met.
    meets: ({ tests }) =>
      tests.every(({ condition }) => condition.kind === 'compare' && condition.value.includes(record.says)),
    peopleAt: (node) => peopleAt(nodeOf(node), record.says).map((people) => [...people]),
    // Leaves its id in `ran`, by which the order of automatic steps is compared, and may change
    // the letter that later conditions and `peopleAt` go by.
    act(node) {
      record.ran += node.id
      record.says = nodeOf(node).writes ?? record.says
      return true
    },
    content: () => record.says,
    nameOf: (person) => person,
  }
  const instance: FlowInstance = { flow: flowOf(nodes), tasks: [], time: '000', world }
  return { record, instance }
}

/** Branches stand in a row, and all of them lead to the first node behind. */
function flowOf(nodes: WalkNode[]): Flow {
  const condition = (contents?: string) => contents && `says = '${contents}'`
  const nodeList: FlowNode[] = [
    { id: 'start', meta: { prop: 'start' } },
    ...nodes.map(({ id, prop, entry, branch, ...data }) => ({
      id,
      meta: { prop, data: { ...data, incond: condition(entry), ifcond: condition(branch) } },
    })),
    { id: 'end', meta: { prop: 'end' } },
  ]
  // With start, branches c1 and c2, then n: start is linked to c1, c2 and also n itself, while c1
  // and c2 skip their neighbours and are linked to n alone. The end node is no condition, so
  // `findIndex` finds something for every node.
  const linkList = nodeList.slice(0, -1).flatMap(({ id, meta }, place) => {
    const behind = nodeList.slice(place + 1)
    const end = behind.findIndex((node) => node.meta.prop !== 'condition')
    const next = behind.slice(meta.prop === 'condition' ? end : 0, end + 1)
    // `drawnFault` recognises links to the end by the last word of this id.
    return next.map((node) => ({ id: `${id} ${node.id}`, startId: id, endId: node.id }))
  })
  return { nodeList, linkList }
}

/** Follows a course as long as there are acts, and tells the first thing that is wrong. */
function faultOf(nodes: WalkNode[], nextAct: (way: ExpectedWay) => Act | undefined): string | undefined {
  const { record, instance } = begin(nodes)
  const way = new ExpectedWay(nodes)
  let outcome: string = engine.start(instance)
  for (let time = 1; ; time++) {
    if (outcome !== 'running') finish(instance)
    // Has to come before the comparison and the next act: new tasks get their ids here, and the
    // engine goes on with them in stored order.
    store(instance)
    const [is, should] = [
      stateText(outcome, record.ran, waitingIn(instance)),
      stateText(way.outcome, way.ran.join(''), way.asked),
    ]
    if (is !== should) return `${is}, should be ${should}`
    // Both sides may agree on this and still be wrong, as nobody could ever move the record on.
    if (outcome === 'running' && !way.asked.length) return 'runs and asks nobody'
    const act = outcome === 'running' && nextAct(way)
    if (!act) return drawnFault(instance, outcome)

    // Skipped and not counted as a fault, so a course with some acts left out can still be
    // replayed. Whoever takes an agreement back need not be asked at the moment.
    if (act.does !== 'takes back' && !way.asked.includes(act.who)) continue
    if (act.does === 'writes') {
      way.says = record.says = act.what ?? ''
      // Whatever fault this gives is left aside; the next round compares where both sides stand.
      faultIn(() => engine.lookAhead(instance))
      continue
    }
    // `may` has three answers: true, the engine must accept; false, it must refuse; undefined,
    // either will do.
    const { may = () => true, happen, follow } = deeds[act.does]
    const given = { what: '', place: 'cur', rule: 'all', ...act } as const
    const mayHappen = may(way, given)
    // Tasks are copied one by one because the engine changes them in place, and a refusal may come
    // after some changes.
    const before = { tasks: instance.tasks.map((task) => ({ ...task })), record: { ...record } }
    // Three digits keep the order of times when they are compared as text: "009" comes before
    // "010".
    Object.assign(instance, { time: String(time).padStart(3, '0'), isPlanned: false })
    try {
      const result = happen(instance, taskFor(instance, act), given)
      // An engine call that gives no string has left the flow running.
      outcome = typeof result === 'string' ? result : 'running'
    } catch (error) {
      // A refusal is a fault where the act had to work; an error other than `Refused` is one in
      // any case.
      if (mayHappen || !(error instanceof Refused)) return String(error)
      instance.tasks = before.tasks
      Object.assign(record, before.record)
      continue
    }
    // Strictly false, since undefined lets the engine decide.
    if (mayHappen === false) return 'should be refused'
    follow?.(way, given)
  }
}

/** The progress view shows where the record is, and whether it has come to its end. */
function drawnFault({ flow, tasks }: FlowInstance, outcome: string): string | undefined {
  // Rows as the client knows them, with flags as text. A task that is yet to come again keeps its
  // `arrived`, so the date is left out as long as it has neither a state nor a passed flag.
  const rows = tasks.map((task) => {
    const { ready, passed, state, arrived } = storedTask(task)
    return {
      cnodeid: task.node,
      copername: task.person,
      igrade: task.grade,
      bready: String(ready),
      bpass: passed ? String(passed) : '',
      cstate: state,
      ddate: state || passed ? arrived : '',
    }
  })
  const { steps, links } = wayOf(flow as ApprovalFlow, rows as FlowDetail[], outcome === 'passed')
  const drawn = [...steps.values()].filter(({ state }) => state === 'current').map(({ node }) => node)
  const waiting = new Set(tasks.filter(isWaiting).map(({ node }) => node))
  const isAtEnd = [...links].some(([id, state]) => state === 'passed' && id.endsWith(' end'))
  // The nodes must agree in their order as well. Without any tasks, whether the end is reached is
  // not compared.
  const isRight = drawn.join() === [...waiting].join() && (!rows.length || isAtEnd === (outcome === 'passed'))
  return isRight ? undefined : `${outcome} is drawn at ${drawn.join()}${isAtEnd ? ' and the end' : ''}`
}

/** Between two acts tasks are stored, and they are read in this order. */
function store({ tasks }: FlowInstance): void {
  // Numbers go on from the highest one: after ids 1 and 2, a new task gets 3. Tasks that have an
  // id keep it.
  let last = Math.max(0, ...tasks.map(({ id = 0 }) => id))
  for (const task of tasks) task.id ??= ++last
  tasks.sort((one, other) => one.grade - other.grade || Number(one.id) - Number(other.id))
}

const waitingIn = ({ tasks }: FlowInstance) => tasks.filter(isWaiting).map(({ person }) => person)

/**
 * Reads like "running after c asking AB", and empty parts drop out. People are sorted, so the
 * order in which they are asked makes no difference.
 */
const stateText = (outcome: string, ran: string, asked: string[]) =>
  [outcome, ran && `after ${ran}`, asked.length && `asking ${asked.sort().join('')}`]
    .filter(Boolean)
    .join(' ')

/** What waits for this person, or one of their agreements. */
function taskFor({ tasks }: FlowInstance, { who, does, what }: Act): Task {
  const own = tasks.filter(({ person }) => person === who)
  const agreements = own.filter(isAgreement).sort((one, other) => other.done.localeCompare(one.done))
  // An empty `what` takes back the latest agreement, any other the one before it.
  const task = does === 'takes back' ? agreements[what ? 1 : 0] : own.find(isWaiting)
  // Thrown as a refusal, so that it counts as a fault just where the expected way says that the
  // act must work.
  if (!task) throw new Refused('There is no such task')
  return task
}

function replay({ nodes, acts }: Course): string | undefined {
  // A copy, because `shift` empties the list and the same course is replayed many times. When it
  // is empty, the course ends.
  const left = [...acts]
  return faultOf(nodes, () => left.shift())
}

it('never leads elsewhere than people have decided', () => {
  /** One for each kind, whoever the people are. */
  const faults = new Map<string, string>()
  // Stops early once five different faults are known.
  for (let count = 0; count < 40_000 && faults.size < 5; count++) {
    const course: Course = { nodes: randomNodes(), acts: [] }
    const isWrong = faultOf(course.nodes, (way) => {
      if (course.acts.length === 25) return undefined
      const act = randomAct(course.nodes, way)
      // Noted before it is carried out, so the act that brings out the fault is part of the
      // course.
      course.acts.push(act)
      return act
    })
    if (!isWrong) continue
    // Any fault keeps a shorter course, even if it is another one than at first; hence the replay
    // below for the text.
    const shortest = shrink(course, (other) => Boolean(replay(other)))
    const text = `${describe(shortest)}: ${replay(shortest)}`
    // The key leaves out the people's letters: the same course with A or with B is one fault,
    // shown by its latest example.
    faults.set(text.replaceAll(/[A-F]+/g, ''), text)
  }
  // Compared with an empty list, so that a failure prints the courses themselves.
  expect([...faults.values()]).toEqual([])
})
