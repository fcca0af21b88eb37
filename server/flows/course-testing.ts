/*
 * Makes random chains of approval nodes and random acts on them, cuts a failing course down and
 * prints it as one line. All draws come from one sequence with a fixed seed, shared by the whole
 * module: the same calls in the same order give the same courses, and one draw more or less shifts
 * those that follow. Callers join nodes and acts into a Course; shrink and describe draw nothing.
 */
import { without } from '../../common/control-options'
import { isVote, type ExpectedWay, type SignerPlace, type SignerRule, type WalkNode } from './way-testing'

/** What one person does with a record that waits for them, or has. */
export interface Act {
  who: string
  does:
    | 'agrees'
    | 'refuses'
    | 'writes'
    | 'returns to'
    | 'gives back'
    | 'takes back'
    | 'hands over to'
    | 'adds'
    | 'holds up'
  /** People by their initials, a node, what they write, or which agreement. */
  what?: string
  place?: SignerPlace
  rule?: SignerRule
}

export interface Course {
  nodes: WalkNode[]
  acts: Act[]
}

const people = 'ABCDEF'
const contents = 'abc'

/** Always the same numbers, from 0 to 1. */
function startRandom() {
  let state = 1
  // The state runs from 1 to 2147483646, so a draw is never 0 or 1 and oneOf stays inside its
  // list. The product stays far below 2^53, which keeps it exact.
  const random = () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647
  const oneOf = <Item>(items: ArrayLike<Item>): Item => items[Math.floor(random() * items.length)] as Item
  const chance = (share: number) => random() < share
  // Picks 1 to most different letters, never none. Each letter costs a draw and the size one more,
  // so six people take seven draws whatever comes out.
  const some = (letters: string, most: number) => {
    const mixed = [...letters].map((letter) => ({ letter, place: random() }))
    const size = 1 + Math.floor(random() * most)
    return mixed
      .sort((one, other) => one.place - other.place)
      .slice(0, size)
      .map(({ letter }) => letter)
      .join('')
  }
  return { oneOf, chance, some }
}

const { oneOf, chance, some } = startRandom()

export const randomNodes = (): WalkNode[] =>
  Array.from({ length: oneOf([2, 3, 4, 5]) }, (_, place) => randomNode(`n${place + 1}`))

function randomNode(id: string): WalkNode {
  // A chance that fails gives false, and spreading false adds no setting.
  const entry = chance(0.2) && { entry: some(contents, 2) }
  if (chance(0.08))
    return { id, prop: 'auto', lists: ['S'], ...entry, ...(chance(0.3) && { writes: oneOf(contents) }) }
  if (chance(0.05)) return { id, prop: 'cc', lists: [some(people, 2)], ...entry }
  // One node in ten splits its people into lists of one, so AC becomes A then C. Outside votes,
  // ipasscount may exceed the people listed.
  return {
    id,
    lists: chance(0.1) ? [...some(people, 3)] : [some(people, 3)],
    ...(chance(0.15) ? { prop: 'condition', branch: some(contents, 2) } : { prop: oneOf(kinds) }),
    ...entry,
    ...(chance(0.15) && { others: [some(people, 3)] }),
    ...(chance(0.15) && { notcombine: '1' }),
    ...(chance(0.05) && { bsign: true }),
    ...(chance(0.05) && { editinfo: [{ FieldName: 'says', Notnull: true }] }),
    ...(chance(0.2) ? randomVote() : chance(0.5) && { ipasscount: oneOf([2, 3]) }),
  }
}

const kinds = [...Array<'approval'>(9).fill('approval'), 'work'] as const

/**
 * All three candidates are built before one is picked, so a count and a rate are drawn even for a
 * vote by all.
 */
const randomVote = (): Partial<WalkNode> => ({
  checkjoin: '1',
  ...oneOf<Partial<WalkNode>>([
    { passtype: 'all' },
    { passtype: 'count', ipasscount: oneOf([1, 2]) },
    { passtype: 'rate', ipassrate: oneOf([30, 50, 67]) },
  ]),
  ...(chance(0.4) && { passway: 'end' }),
  ...(chance(0.4) && { notpassway: 'next' }),
  ...(chance(0.3) && { allreject: '0' }),
})

/**
 * Needs at least one person in asked. The chances apply in turn: writes comes up in 12% of the
 * remaining 88%, about 10.6%.
 */
export function randomAct(nodes: WalkNode[], { asked, node }: ExpectedWay): Act {
  const who = oneOf(asked)
  if (chance(0.12)) return { who: oneOf(people), does: 'takes back', what: oneOf(['', '', 'before']) }
  if (chance(0.12)) return { who, does: 'writes', what: oneOf(contents) }
  if (chance(0.1)) return { who, does: 'returns to', what: oneOf(nodes).id }
  if (chance(0.1)) return { who, does: 'hands over to', what: some(people, 2) }
  if (chance(0.12)) {
    const place = oneOf(['pre', 'cur', 'next'] as const)
    const rule = oneOf(place === 'cur' ? (['all', 'one'] as const) : (['all', 'one', 'onebyone'] as const))
    return { who, does: 'adds', what: some(people, 2), place, rule }
  }
  if (chance(0.02)) return { who, does: 'holds up' }
  if (chance(0.01)) return { who, does: 'gives back' }
  // About 54% of the draws get this far.
  return { who, does: chance(isVote(node) ? 0.35 : 0.03) ? 'refuses' : 'agrees' }
}

/** The shortest course that still goes wrong: without acts, nodes, people and settings that don't matter. */
export function shrink(course: Course, isWrong: (course: Course) => boolean): Course {
  // Greedy: takes the first smaller course that is still wrong and starts again from it. Every
  // candidate must be strictly simpler, or this never ends. isWrong has to give steady answers and
  // bear courses without nodes, or with acts that name a dropped node.
  const smaller = smallerCourses(course).find(isWrong)
  return smaller ? shrink(smaller, isWrong) : course
}

const smallerCourses = ({ nodes, acts }: Course): Course[] => [
  ...eachLess(acts).map((fewer) => ({ nodes, acts: fewer })),
  ...eachLess(nodes).map((fewer) => ({ nodes: fewer, acts })),
  ...eachReplaced(nodes, simplerNodes).map((simpler) => ({ nodes: simpler, acts })),
  ...eachReplaced(acts, simplerActs).map((simpler) => ({ nodes, acts: simpler })),
]

const eachLess = <Item>(items: readonly Item[]): Item[][] =>
  items.map((_, place) => items.filter((_, other) => other !== place))

const eachReplaced = <Item>(items: readonly Item[], simpler: (item: Item) => Item[]): Item[][] =>
  items.flatMap((item, place) =>
    simpler(item).map((one) => items.map((old, other) => (other === place ? one : old))),
  )

/**
 * BC gives C and B; a single person gives nothing, so no list becomes empty.
 */
const fewerPeople = (letters: string): string[] =>
  letters.length > 1 ? eachLess([...letters]).map((left) => left.join('')) : []

function simplerNodes(node: WalkNode): WalkNode[] {
  const { id, prop, lists, ...settings } = node
  // AB then C is tried as C, as AB, as B then C and as A then C.
  const fewerLists = [...(lists.length > 1 ? eachLess(lists) : []), ...eachReplaced(lists, fewerPeople)]
  return [
    ...(prop === 'work' || prop === 'condition' ? [{ ...node, prop: 'approval' as const }] : []),
    ...Object.keys(settings).map((name) => ({ id, prop, lists, ...without(settings, name as 'entry') })),
    ...fewerLists.map((fewer) => ({ ...node, lists: fewer })),
  ]
}

/**
 * Only these two acts hold people in what; a node id or a content must not be cut letter by
 * letter.
 */
function simplerActs(act: Act): Act[] {
  const { does, what = '', rule = 'all' } = act
  return [
    ...(does === 'adds' || does === 'hands over to' ? fewerPeople(what) : []).map((fewer) => ({
      ...act,
      what: fewer,
    })),
    ...(rule === 'all' ? [] : [{ ...act, rule: 'all' as const }]),
  ]
}

/** As people read it, such as "n1 A → n2 BC ipasscount 2; A agrees; B agrees; C returns to n1". */
export function describe({ nodes, acts }: Course): string {
  const way = nodes.map(({ id, prop, lists, ...settings }) => {
    const set = Object.entries(settings).map(([name, value]) => `${name} ${JSON.stringify(value)}`)
    return [id, prop === 'approval' ? '' : prop, lists.join(' then '), set.join(', ').replaceAll('"', '')]
  })
  const told = acts.map(({ who, does, what, place, rule }) => [who, does, what, place, rule])
  const sentences = told.map((words) => words.filter(Boolean).join(' '))
  return [way.map((words) => words.filter(Boolean).join(' ')).join(' → '), ...sentences].join('; ')
}
