import { addTo } from '../../common/add-to'

/** What a person has to do, or is told, in a step of a flow instance. */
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
  /** 1: the panel's people act one after another, in the order of their tasks. */
  in_turn: number
  /** How people came in who are none of the node's own: handed over, or added as signers. */
  origin: '' | 'redirect' | 'checkjoin'
  /** Why they came in. */
  note: string
  /** Whom the node has asked, where they took over. */
  instead: string
  /** Who has asked this signer. */
  asker: string
  state: TaskState
  memo: string
  signature: string
  /** What the record said when this person decided: see `World.content`. */
  content: string
  arrived: string
  done: string
  /** How urgently somebody has asked for a decision, "l", "m" or "h", and with which words. */
  urged: string
  urge_memo: string
  /** What this person was when they decided, if they have another post today. */
  post: string | null
}

/** How lists and clients know a state. */
interface StoredState {
  /** 1: the record waits for this person. */
  ready: number
  held: number
  /** 1: agreed, -1: it counts no more, or was not needed. */
  passed: number
  state: string
}

const stored = (state: string, flags: Partial<StoredState> = {}): StoredState => ({
  ready: 0,
  held: 0,
  passed: 0,
  ...flags,
  state,
})

const states = {
  /** The record has not come so far, or others have their say first. */
  coming: stored(''),
  waiting: stored('待审批', { ready: 1 }),
  held: stored('挂起', { ready: 1, held: 1 }),
  agreed: stored('通过', { passed: 1 }),
  refused: stored('驳回'),
  returned: stored('退回'),
  handedOver: stored('转发'),
  withdrawn: stored('撤销'),
  /** The record was another one then: this person is asked again. What they said stays to be read. */
  agreedBefore: stored('通过', { passed: -1 }),
  refusedBefore: stored('驳回', { passed: -1 }),
  /** Others have decided, or the way has ended. */
  notNeeded: stored('', { passed: -1 }),
  /** By the server itself. */
  acted: stored('已执行', { passed: 1 }),
  unread: stored('未读'),
  read: stored('已读'),
}

export type TaskState = keyof typeof states

const fromWaiting: TaskState[] = [
  'coming',
  'held',
  'agreed',
  'refused',
  'returned',
  'handedOver',
  'withdrawn',
  'notNeeded',
]

/** What may become of a task; nothing else ever does. An agreement that is taken back is to come again. */
const successors: Partial<Record<TaskState, readonly TaskState[]>> = {
  coming: ['waiting', 'unread', 'acted', 'notNeeded'],
  waiting: fromWaiting,
  held: fromWaiting,
  agreed: ['agreedBefore', 'coming'],
  refused: ['refusedBefore'],
  notNeeded: ['coming'],
  unread: ['read', 'coming'],
  read: ['coming'],
}

export const unreached = {
  state: 'coming',
  memo: '',
  signature: '',
  content: '',
  arrived: '',
  done: '',
  post: null,
} satisfies Partial<Task>

export function become(task: Task, state: TaskState, time: string): void {
  if (!successors[task.state]?.includes(state)) throw new Error(`${task.state} tasks can't be ${state}`)
  // Whoever was asked already may go on looking at the record.
  if (state === 'coming') Object.assign(task, unreached, task.kind !== 'notice' && { arrived: task.arrived })
  else if (state === 'waiting' || state === 'unread') task.arrived = time
  else if (state === 'acted') task.arrived = task.done = time
  else if (!undone.has(state)) task.done = time
  task.state = state
}

/** Other than a decision, and not when the task comes to its person. */
const undone: ReadonlySet<TaskState> = new Set(['held', 'agreedBefore', 'refusedBefore', 'notNeeded'])

export const isWaiting = ({ state }: Task): boolean => state === 'waiting' || state === 'held'

/** People decide on it. */
export const isAsked = ({ kind }: Task): boolean => kind === 'approval' || kind === 'work'
export const isOpen = (task: Task): boolean => isAsked(task) && (task.state === 'coming' || isWaiting(task))
/** With a word that counts. */
export const hasDecided = ({ state }: Task): boolean => state === 'agreed' || state === 'refused'

export const isOutdated = ({ state }: Task): boolean => state === 'agreedBefore' || state === 'refusedBefore'

/** Not outdated, and not handed over. */
export const counts = (task: Task): boolean => isOpen(task) || hasDecided(task) || task.state === 'notNeeded'

export function newTask(given: Pick<Task, 'grade' | 'node' | 'kind' | 'person'> & Partial<Task>): Task {
  return {
    panel: 0,
    need: 1,
    in_turn: 0,
    origin: '',
    note: '',
    instead: '',
    asker: '',
    urged: '',
    urge_memo: '',
    ...unreached,
    ...given,
  }
}

/** Nobody counts twice, whatever brought them a second task. */
export const countPeople = (tasks: Task[]): number => peopleOf(tasks).size
export const peopleOf = (tasks: Task[]) => new Set(tasks.map(({ person }) => person))

/** In the order of their numbers. */
export function groupsBy(tasks: Task[], number: 'grade' | 'panel'): Task[][] {
  const groups = new Map<number, Task[]>()
  for (const task of tasks) addTo(groups, task[number], task)
  return [...groups].sort(([one], [other]) => one - other).map(([, group]) => group)
}

export type StoredTask = Omit<Task, 'state'> & StoredState

export const storedTask = ({ state, ...task }: Task): StoredTask => ({ ...task, ...states[state] })

const names = new Map(
  Object.entries(states).map(([name, { ready, held, passed, state }]) => [
    [ready, held, passed, state].join(),
    name as TaskState,
  ]),
)

export function readTask({ ready, held, passed, state, ...task }: StoredTask): Task {
  const name = names.get([ready, held, passed, state].join())
  if (!name) throw new Error(`a task can't be "${state}" with ${ready}, ${held} and ${passed}`)
  return { ...task, state: name }
}
