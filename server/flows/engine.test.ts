/*
 * Plays approval flows through the engine in memory and compares who is waiting, and often how the
 * flow ended. Flows are straight lines built by begin, in a world where every condition holds and
 * people are single letters. The flow under test and the record's content are module variables, so
 * the helpers act on whatever begin built last. The tables write moves as short strings, which go
 * turns into calls of the engine; the tests below them call it directly, some on the flow that
 * beforeEach sets up.
 */
import { beforeEach, expect, it } from 'vitest'
import { addSigners, agree, giveBack, handOver, reject, returnTo, start, takeBack, tell } from './engine'
import type { Flow, FlowNode, NodeSettings } from './flow'
import type { FlowInstance } from './steps'
import { isWaiting } from './task'

const opinion = { memo: '', signature: '' }
/**
 * Replaced by each call of begin; tasks fetched before such a call belong to the old flow.
 */
let instance: FlowInstance
/** What the record says. */
let content = ''

/**
 * The people stand among the node's settings, where peopleAt finds them again. Without a prop it
 * is an approval node.
 */
interface Node extends NodeSettings {
  prop?: FlowNode['meta']['prop']
  people: string
}

/** A flow of nodes one after another, "n1", "n2" …, with people by their initials: "AB", and "A B" one after the other. */
function begin(...nodes: Node[]): string {
  // The start node takes index 0, so the first node given is "n1"; with two nodes the end is "n3".
  const metas = [
    { prop: 'start' as const },
    ...nodes.map(({ prop = 'approval', ...data }) => ({ prop, data })),
    { prop: 'end' as const },
  ]
  const flow: Flow = {
    nodeList: metas.map((meta, index) => ({ id: `n${index}`, meta })),
    linkList: metas.slice(1).map((_, index) => ({ startId: `n${index}`, endId: `n${index + 1}` })),
  }
  // "AB" becomes one head with two people, "A B" two heads with one each, and an empty string no
  // head at all. The content is read when the engine asks for it, so a later change of the
  // variable counts at once.
  const world = {
    meets: () => true,
    peopleAt: ({ meta }: FlowNode) => {
      const people = (meta.data as Node | undefined)?.people
      return people ? people.split(' ').map((list) => [...list]) : []
    },
    act: () => false,
    content: () => content,
    nameOf: (person: string) => person,
  }
  instance = { flow, tasks: [], world, time: 'now' }
  // The outcome matters for flows without anybody to ask, which have passed already here.
  return start(instance)
}

/**
 * Throws if the person isn't being asked, so a move out of turn fails the test instead of doing
 * nothing.
 */
function taskOf(person: string) {
  const task = instance.tasks.find((one) => one.person === person && isWaiting(one))
  if (!task) throw new Error(`${person} has nothing to do`)
  return task
}

const says = (person: string, yes = true) => (yes ? agree : reject)(instance, taskOf(person), opinion)
/**
 * The letters come in the order of the tasks, so "BX" and "XB" are different results.
 */
const waiting = () => instance.tasks.flatMap((task) => (isWaiting(task) ? task.person : [])).join('')

// Settings that differ little decide differently: when A and C agree and B refuses, a count of 2
// is reached, but a share of 67 is not, as two of three are 66.7 percent.
it.each<[string, Node[], moves: string, outcome: string, waiting: string]>([
  ['one agreement is enough', [{ people: 'AB' }, { people: 'C' }], 'A', 'running', 'C'],
  ['several must agree', [{ people: 'ABC', ipasscount: 2 }, { people: 'D' }], 'A', 'running', 'BC'],
  ['more are asked for than there are', [{ people: 'A', ipasscount: 3 }], 'A', 'passed', ''],
  ['one refuses', [{ people: 'AB', ipasscount: 2 }, { people: 'C' }], 'A b', 'rejected', ''],
  ['who agreed is not asked again', [{ people: 'A' }, { people: 'A' }, { people: 'B' }], 'A', 'running', 'B'],
  ['unless the node says so', [{ people: 'A' }, { people: 'A', notcombine: '1' }], 'A', 'running', 'A'],
  ['or wants a signature', [{ people: 'A' }, { people: 'A', bsign: true }], 'A', 'running', 'A'],
  ['people are told on the way', [{ people: 'A' }, { people: 'B', prop: 'cc' }], 'A', 'passed', ''],
  ['nobody to ask', [{ people: '' }], '', 'passed', ''],
  [
    'a vote waits for everybody',
    [{ people: 'ABC', checkjoin: '1', passtype: 'count' }],
    'A b',
    'running',
    'C',
  ],
  [
    'a vote by count',
    [{ people: 'ABC', checkjoin: '1', passtype: 'count', ipasscount: 2 }],
    'A b C',
    'passed',
    '',
  ],
  [
    'a vote by share',
    [{ people: 'ABC', checkjoin: '1', passtype: 'rate', ipassrate: 67 }],
    'A b C',
    'rejected',
    '',
  ],
  [
    'a lost vote that goes on',
    [{ people: 'AB', checkjoin: '1', passtype: 'all', notpassway: 'next' }, { people: 'C' }],
    'A b',
    'running',
    'C',
  ],
  [
    'but not when all refuse',
    [{ people: 'AB', checkjoin: '1', passtype: 'all', notpassway: 'next' }, { people: 'C' }],
    'a b',
    'rejected',
    '',
  ],
  [
    'nor at the last node',
    [{ people: 'AB', checkjoin: '1', passtype: 'all', notpassway: 'next' }],
    'A b',
    'rejected',
    '',
  ],
  [
    'a vote that ends the flow',
    [{ people: 'A', checkjoin: '1', passtype: 'all', passway: 'end' }, { people: 'C' }],
    'A',
    'passed',
    '',
  ],
])('%s', (_, nodes, moves, outcome, open) => {
  // Without moves, the outcome of the start is what gets compared.
  let last = begin(...nodes)
  // A capital letter agrees, a small one refuses.
  for (const move of moves.split(' ').filter(Boolean)) {
    last = says(move.toUpperCase(), move === move.toUpperCase())
  }
  expect(last).toBe(outcome)
  // The last column counts for flows that are still running; for the others it stays empty.
  if (outcome === 'running') expect(waiting()).toBe(open)
})

/**
 * "A" agrees, "a" refuses, "A<n1" returns to a node, "A<n1@0" to one of its steps, "A-" takes back, "A>X" hands over, "A^X", "A|X" and "A/X" put X in front,
 * beside and behind, and "=4" writes that into the record.
 */
function go(move: string): string {
  // Splits a move into person, sign and rest: "A<n1@0" gives "A", "<" and "n1@0", and a plain "a"
  // leaves sign and rest empty. "=4" has no person, as the first group may match nothing.
  const [person = '', act = '', other = ''] = /^(\w?)(\W?)(.*)$/.exec(move)?.slice(1) ?? []
  const signed = { '^': 'pre', '|': 'cur', '/': 'next' } as const
  // Changes the variable and no task: the engine notices it at the next decision that compares
  // contents.
  if (act === '=') content = other
  else if (act === '<') return returnTo(instance, taskOf(person), stepOf(other), opinion)
  else if (act === '>') handOver(instance, taskOf(person), [other], { note: '' })
  else if (act === '-') takeBack(instance, agreementOf(person))
  else if (act === '^' || act === '|' || act === '/')
    addSigners(instance, taskOf(person), [...other], { place: signed[act], rule: 'all', note: '' })
  else return says(person.toUpperCase(), person === person.toUpperCase())
  // These moves give no outcome of their own; the tables compare who is waiting instead.
  return 'running'
}

/**
 * The grade is tested as text, so "n1@0" gives grade 0, while "n1" leaves it undefined and thereby
 * means the node as a whole.
 */
function stepOf(text: string) {
  const [node = '', grade] = text.split('@')
  return { node, grade: grade ? Number(grade) : undefined }
}

/**
 * Somebody may have agreed several times after returns; the latest agreement is meant.
 */
function agreementOf(person: string) {
  const task = instance.tasks.filter((one) => one.person === person && one.state === 'agreed').at(-1)
  if (!task) throw new Error(`${person} has not agreed`)
  return task
}

const vote = { checkjoin: '1', passtype: 'all' } as const

// In the first case A agrees to content 3 and B to content 4, so A is asked again and hands over
// to X. Once X agrees, the step is complete and D waits, although A's old agreement was for
// something else.
it.each<[string, Node[], moves: string, waiting: string]>([
  [
    'who agreed to another content has no voice, even behind a colleague who took over',
    [{ people: 'AB', ...vote }, { people: 'D' }],
    '=3 A =4 B A>X X',
    'D',
  ],
  ['nor does a signer who did', [{ people: 'A' }, { people: 'D' }], '=3 A^XY X =4 Y X>Z Z', 'A'],
  [
    'parallel signers are asked again for another content',
    [{ people: 'AB', ipasscount: 2 }, { people: 'D' }],
    '=3 B A|X X =30 A',
    'BX',
  ],
  ['and so is a vote against it', [{ people: 'AB', ...vote }], '=3 a =30 B', 'A'],
  ['signers in front may change it, too', [{ people: 'AB', ipasscount: 2 }], '=3 B A^X =30 X A', 'B'],
  [
    'signers come before the end that a vote brings',
    [{ people: 'AB', ...vote, passway: 'end' }, { people: 'D' }],
    'B/X A B',
    'X',
  ],
  [
    'an agreement that takes no part in merging closes no later step',
    [{ people: 'A', notcombine: '1' }, { people: 'B' }, { people: 'A' }],
    'A B',
    'A',
  ],
  ['whoever takes back waits for signers in front', [{ people: 'AB', ipasscount: 2 }], 'A B^X A-', 'X'],
  ['and is asked behind them', [{ people: 'AB', ipasscount: 2 }], 'A B^X A- X', 'AB'],
  [
    'who was to be asked again as a step ended is asked when that is taken back',
    [{ people: 'B' }, { people: 'E' }, { people: 'FEB' }, { people: 'A' }],
    '=3 B E B- =4 F F-',
    'FBE',
  ],
  [
    'the last word counts for later steps, not one that a vote has overruled',
    [{ people: 'A' }, { people: 'AB', checkjoin: '1', notpassway: 'next' }, { people: 'A' }],
    'A a B',
    'A',
  ],
  [
    'a signer who is sent the record back is asked, and then the people of the step',
    [{ people: 'A' }, { people: 'B' }],
    'A^X X A<n1@0 X A B<n1@2',
    'X',
  ],
  [
    'a signer behind a step who sends the record back there gets it again',
    [{ people: 'A' }, { people: 'B' }],
    'A/X A X<n1 A',
    'X',
  ],
  [
    'and so do signers who had no say before it went back',
    [{ people: 'A' }, { people: 'B' }],
    'A/Y A/X A X<n1 A X',
    'Y',
  ],
  ['whoever took over is sent the record back', [{ people: 'A' }, { people: 'B' }], 'A>X X B<n1', 'X'],
  [
    'for each of those who must agree',
    [{ people: 'AB', ipasscount: 2 }, { people: 'C' }],
    'A>X X B>A A C<n1',
    'XA',
  ],
  [
    'and decides again when it comes by',
    [{ people: 'A' }, { people: 'B' }, { people: 'C' }],
    'A B>X X<n1 A',
    'X',
  ],
  ['a return to the second head asks that one', [{ people: 'A B' }, { people: 'C' }], 'A B C<n1@1', 'B'],
  ['as often as it happens', [{ people: 'A B' }, { people: 'C' }], 'A B C<n1@1 B C<n1@3', 'B'],
  [
    'after a return to a signer behind a step its own people have still agreed',
    [{ people: 'A' }, { people: 'B' }],
    'A/X A X B<n1@1 X',
    'B',
  ],
  [
    'a return may lead on to earlier steps',
    [{ people: 'A' }, { people: 'B' }, { people: 'C' }],
    'A B C<n2 B<n1',
    'A',
  ],
])('%s', (_, nodes, moves, open) => {
  // The variable outlives a case, so what the previous one wrote has to go before the flow begins.
  content = ''
  begin(...nodes)
  // Moves by people who aren't asked throw, so each string also proves that the steps on the way
  // were reached.
  for (const move of moves.split(' ')) go(move)
  expect(waiting()).toBe(open)
})

// The moves lead up to the refused one. In the first case D has returned the record to n1; n3 was
// passed before that, but is no longer part of the way, so A can't choose it.
it.each<[string, Node[], moves: string, refused: string, message: string]>([
  [
    'to a later step',
    [{ people: 'A' }, { people: 'B' }, { people: 'C' }, { people: 'D' }],
    'A B C D<n1',
    'A<n3',
    '已经通过',
  ],
  [
    'to what no people decide',
    [{ people: 'A' }, { people: 'S', prop: 'auto' }, { people: 'B' }],
    'A',
    'B<n2',
    '已经通过',
  ],
  [
    'an agreement on which a colleague has acted',
    [{ people: 'A' }, { people: 'BC', ipasscount: 2 }],
    'A B C<n1',
    'B-',
    '不能取回',
  ],
])('nobody gives or takes back %s', (_, nodes, moves, refused, message) => {
  begin(...nodes)
  for (const move of moves.split(' ')) go(move)
  // The message needs to contain the given text, not to equal it.
  expect(() => go(refused)).toThrow(message)
})

it('a return asks the people of the node where an earlier version has not noted who took over', () => {
  begin({ people: 'A' }, { people: 'B' })
  go('A>X')
  // handOver has noted A here, as the person in whose place X decides. With that gone, the return
  // asks A, whereas the same moves in the table above lead to X.
  for (const task of instance.tasks) task.instead = ''
  go('X')
  go('B<n1')
  expect(waiting()).toBe('A')
})

it('asks whoever is sent the record back, whatever the node wants to know of it', () => {
  begin({ people: 'A' }, { people: 'B' })
  go('A')
  // From now on no condition holds and no node names anybody, so A can be found just through the
  // earlier agreement.
  instance.world.meets = () => false
  instance.world.peopleAt = () => []
  go('B<n1')
  expect(waiting()).toBe('A')
  // Elements are evaluated in order, so waiting() sees the state after A's move. B's node names
  // nobody any more, and the flow passes.
  expect([go('A'), waiting()]).toEqual(['passed', ''])
})

// The first word says who waits at once, and each "X:Y" that Y waits after X has agreed. In "cur"
// with "one", Y is still asked after X, but A's agreement ends the step without Y.
it.each<[place: 'pre' | 'cur' | 'next', rule: 'all' | 'one' | 'onebyone', steps: string]>([
  ['pre', 'all', 'XY X:Y Y:A A:B'],
  ['pre', 'onebyone', 'X X:Y Y:A A:B'],
  ['pre', 'one', 'XY Y:A A:B'],
  ['cur', 'all', 'AXY A:XY X:Y Y:B'],
  ['cur', 'one', 'AXY X:AY A:B'],
  ['next', 'one', 'A A:XY X:B'],
  ['next', 'onebyone', 'A A:X X:Y Y:B'],
])('signers join %s, %s', (place, rule, steps) => {
  begin({ people: 'A' }, { people: 'B' })
  addSigners(instance, taskOf('A'), ['X', 'Y'], { place, rule, note: '' })
  const [first, ...rest] = steps.split(' ')
  expect(waiting()).toBe(first)
  for (const [person = '', after] of rest.map((step) => step.split(':'))) {
    says(person)
    // The person is part of the comparison so that a failure shows at which step it happened.
    expect([person, waiting()]).toEqual([person, after])
  }
  expect(says('B')).toBe('passed')
})

it('asks nobody twice to sign behind a step', () => {
  begin({ people: 'A' })
  const how = { place: 'next', rule: 'all', note: '' } as const
  addSigners(instance, taskOf('A'), ['X'], how)
  // X is asked behind A already, so this adds Y alone, in a new step directly behind A and
  // therefore in front of X.
  addSigners(instance, taskOf('A'), ['X', 'Y'], how)
  says('A')
  says('Y')
  expect(says('X')).toBe('passed')
})

it('looks once for the people of each node, and keeps the tasks ahead that stay the same', () => {
  const asked: string[] = []
  begin({ people: 'A' }, { people: 'N', prop: 'cc' }, { people: 'A' }, { people: 'B' }, { people: 'CD' })
  const { peopleAt } = instance.world
  // Put in place after begin, so the questions asked at the start aren't counted.
  instance.world.peopleAt = (node) => {
    asked.push(node.id)
    return peopleAt(node)
  }
  // C and D, the two people of n5, whose tasks lie ahead.
  const last = instance.tasks.slice(-2)
  says('A')
  expect(waiting()).toBe('B')
  expect(asked).toEqual(['n2', 'n3', 'n4', 'n5'])
  // Compares the objects themselves: a task made anew with the same contents would fail here.
  expect(instance.tasks.slice(-2).map((task, at) => task === last[at])).toEqual([true, true])
})

// Runs before each test of the file, the tables above included; tests that call begin replace this
// flow of A, then B and C together, then D.
beforeEach(() => {
  begin({ people: 'A' }, { people: 'BC', ipasscount: 2 }, { people: 'D' })
})

it('hands a task over, with its weight', () => {
  says('A')
  // C is asked in this step already and is left out, so X alone takes over from B.
  handOver(instance, taskOf('B'), ['X', 'C'], { note: '' })
  expect(waiting()).toBe('CX')
  // With C left out nobody remains to take over, and the call is refused.
  expect(() => handOver(instance, taskOf('X'), ['C'], { note: '' })).toThrow('已经在审批')
  says('C')
  // The step needs two agreements; C's and X's make them up, so X counts as B would have.
  expect(says('X')).toBe('running')
  expect(waiting()).toBe('D')
})

it('asks again who agreed to something else', () => {
  begin({ people: 'A' }, { people: 'B' }, { people: 'A' })
  says('A')
  content = 'changed'
  // A agreed at n1 to what the record said before, so n3 asks A instead of taking that agreement
  // over.
  expect(says('B')).toBe('running')
  expect(waiting()).toBe('A')
})

it('asks those again who agreed together with somebody who has changed the record', () => {
  content = 'before'
  begin({ people: 'ABC', checkjoin: '1', passtype: 'all' })
  says('A')
  says('B')
  content = 'after'
  expect(says('C')).toBe('running')
  // C agreed to the present content and isn't asked again; A and B are, within the same step.
  expect(waiting()).toBe('AB')
  says('A')
  expect(says('B')).toBe('passed')
})

it('counts nobody twice in a step', () => {
  begin({ people: 'ABC', ipasscount: 2 })
  says('A')
  // One person who has decided already is enough to refuse the whole call, although X could have
  // taken over.
  expect(() => handOver(instance, taskOf('B'), ['X', 'A'], { note: '' })).toThrow('A已在这一步')
  const how = { place: 'cur', rule: 'one', note: '' } as const
  expect(() => addSigners(instance, taskOf('B'), ['A'], how)).toThrow('A已在这一步')
  // Whoever has only passed a task on can get it back.
  handOver(instance, taskOf('B'), ['X'], { note: '' })
  handOver(instance, taskOf('X'), ['B'], { note: '' })
  // Together with A's agreement this makes the two that the step needs; C is no longer necessary.
  expect(says('B')).toBe('passed')
})

it('returns to a passed node and asks everybody anew', () => {
  says('A')
  says('B')
  addSigners(instance, taskOf('C'), ['X'], { place: 'pre', rule: 'all', note: '' })
  // n3 lies ahead of X and has no agreement yet, so it is no place to return to.
  expect(() => returnTo(instance, taskOf('X'), { node: 'n3' }, opinion)).toThrow('已经通过')
  returnTo(instance, taskOf('X'), { node: 'n1' }, opinion)
  expect(waiting()).toBe('A')
  says('A')
  expect(waiting()).toBe('BC')
  says('B')
  says('C')
  // Whoever sent it back sees what has come of it.
  says('X')
  expect(says('D')).toBe('passed')
  const grades = instance.tasks.filter(({ state }) => state === 'agreed').map(({ grade }) => grade)
  // Agreements must stand in the list in the order of their grades, even across a return. The copy
  // matters, as sort changes the array it is called on.
  expect(grades).toEqual([...grades].sort((a, b) => a - b))
})

it('gives the record back, but not from a vote or from people who only help', () => {
  tell(instance, taskOf('A'), ['N'], '')
  giveBack(instance, taskOf('A'), opinion)
  // The record is back with its submitter: the tasks of the later steps are gone, while the notice
  // to N stays.
  expect(instance.tasks.map(({ person, state }) => [person, state])).toEqual([
    ['A', 'returned'],
    ['N', 'unread'],
  ])
  // A node with checkjoin is a vote, in which nobody can send the record back alone.
  begin({ people: 'A', checkjoin: '1' })
  expect(() => giveBack(instance, taskOf('A'), opinion)).toThrow('会签')
  // People of a work node can neither return nor refuse; agreeing is what is left to them.
  begin({ people: 'A', prop: 'work' })
  expect(() => giveBack(instance, taskOf('A'), opinion)).toThrow('只能同意')
  expect(() => says('A', false)).toThrow('只能同意')
})
