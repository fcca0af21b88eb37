/*
 * Works out what a method call in a script may give, without running it. `callMethod` first picks
 * out functions of `Object`, `Reflect` and `Array`, then splits the owner into texts and other
 * parts, has a handler answer for each group, and joins the answers. Handlers get the first two
 * arguments directly and look up others in `given` by place. What they write, call or hand out
 * goes to the shared `world` and matters as much as their answer.
 */
import {
  anyOf,
  isText,
  isThing,
  listOf,
  memberOf,
  nothing,
  someNumber,
  someText,
  textsIn,
  unknown,
  type Thing,
  type Value,
} from './values'
import type { World } from './world'

/** A call of a method as it stands in a script. */
export interface MethodCall {
  world: World
  name: string
  /** What the method belongs to, and how the script calls that: "Object". */
  self: Value
  selfName: string
  given: Thing
  /** A list that the call makes, the same one each time that it is read. */
  made: (members: Readonly<Record<string, Value>>, which?: string) => Value
}

type Method = (call: MethodCall, first: Value, second: Value) => Value

export function callMethod(call: MethodCall): Value {
  const { world, name, self, selfName, given } = call
  const first = memberOf(given, '0')
  const second = memberOf(given, '1')
  // A script's own variable named `Object` arrives with an empty `selfName`, and so counts as an
  // ordinary owner.
  const ofObjects = /^(Object|Reflect|Array)$/.test(selfName) ? objectMethods.get(name) : undefined
  if (ofObjects) return ofObjects(call, first, second)
  // These only look at what they are given.
  if (/^(console|JSON|Math|Number)$/.test(selfName)) return someText

  const texts = new Set([...self].filter(isText))
  const others = new Set([...self].filter((part) => !isText(part)))
  // A text method without an entry still lets its arguments out, since `replace`, for one, may
  // call a function that it is given.
  const textMethod = textMethods.get(name) ?? ofAnyText
  const ofText = texts.size ? textMethod({ ...call, self: texts }, first, second) : nothing
  if (texts.size && !others.size) return ofText
  const own = new Set([...world.read(others, [name])].filter(isThing))
  // A function that the owner itself holds under this name is called in addition to a known
  // method. With neither of them, the owner is handed out and the arguments go to an unknown
  // function.
  const method = methods.get(name) ?? (own.size ? () => nothing : ofOthers)
  return anyOf(
    ofText,
    own.size ? world.call(own, given) : nothing,
    method({ ...call, self: others }, first, second),
  )
}

function ofOthers({ world, self, given }: MethodCall): Value {
  world.handOut(self)
  return world.call(unknown, given)
}

function ofAnyText({ world, given }: MethodCall): Value {
  world.handOut(memberOf(given, '*'))
  return someText
}

const textMethods = new Map<string, Method>([
  ['trim', ({ self }) => new Set(textsIn(self).map((text) => text.trim()))],
  ['toLowerCase', ({ self }) => new Set(textsIn(self).map((text) => text.toLowerCase()))],
  [
    'split',
    ({ self, made }, mark) => {
      // Splits at each possible mark: 'a,b' with ',' or ';' gives 'a', 'b' and 'a,b'. A mark that
      // may be '*' could cut anywhere, so the parts may then be any text.
      const parts = textsIn(self).flatMap((text) => textsIn(mark).flatMap((each) => text.split(each)))
      return made({ '#': textsIn(mark).includes('*') ? someText : new Set(parts) })
    },
  ],
])

/**
 * `entries` makes two things in one call. The pair needs the name 'entry', or it would be the same
 * thing as the list around it.
 */
const objectMethods = new Map<string, Method>([
  ['keys', ({ world, made }, first) => made({ '#': world.keysOf(first) })],
  ['values', ({ world, made }, first) => made({ '#': world.elementsOf(first) })],
  [
    'entries',
    ({ world, made }, first) =>
      made({ '#': made({ 0: world.keysOf(first), 1: world.elementsOf(first) }, 'entry') }),
  ],
  [
    'from',
    (call, first, action) =>
      call.made({
        '#': action.size ? walk({ ...call, self: first }, action) : call.world.elementsOf(first),
      }),
  ],
  ['freeze', (_, first) => first],
  ['assign', assign],
  ['set', set],
  ['defineProperty', set],
])

/** Copies what the others have to the first. */
function assign({ world, given }: MethodCall, target: Value): Value {
  for (const [place, sources] of given.members) {
    if (place === '0') continue
    for (const source of sources) {
      const from = new Set([source])
      for (const name of textsIn(world.keysOf(from))) world.write(target, [name], world.read(from, [name]))
    }
  }
  return target
}

function set({ world, given }: MethodCall, target: Value, names: Value): Value {
  world.write(target, textsIn(names), memberOf(given, '2'))
  return unknown
}

/** Calls a function with each element. */
function walk({ world, self }: MethodCall, action: Value): Value {
  return world.call(action, listOf({ 0: world.elementsOf(self), 1: someNumber, 2: self }))
}

const walkFor =
  (answer: (call: MethodCall) => Value): Method =>
  (call, action) => {
    walk(call, action)
    return answer(call)
  }
const ask: Method = () => someNumber
const visit = walkFor(() => someNumber)
const pick = walkFor(({ world, self }) => world.elementsOf(self))

/** Also moves what is there. */
function insert({ world, self, given }: MethodCall): Value {
  // Elements may change their index, as b does in `[a, b].shift()`, so old and new ones all go to
  // '#', the place for elements without a fixed index.
  const elements = anyOf(world.elementsOf(self), memberOf(given, '*'))
  for (const part of self) if (isThing(part)) world.put(part, '#', elements)
  return anyOf(self, elements)
}

const methods = new Map<string, Method>([
  ...['forEach', 'some', 'every', 'findIndex'].map((name) => [name, visit] as const),
  ...['find', 'findLast'].map((name) => [name, pick] as const),
  ['filter', walkFor(({ self }) => self)],
  ['map', (call, action) => call.made({ '#': walk(call, action) })],
  [
    'flatMap',
    (call, action) => {
      const found = walk(call, action)
      return call.made({ '#': anyOf(found, call.world.elementsOf(found)) })
    },
  ],
  [
    'reduce',
    ({ world, self, given }, action, start) => {
      const elements = world.elementsOf(self)
      // Without a start, an element is the first sum. The function is then called twice, the
      // second time also with its first answer: if it adds 'a' to '', the second call gets '' or
      // 'a' as the sum.
      const begun = anyOf(start, elements)
      const goOn = (sum: Value) => world.call(action, listOf({ 0: sum, 1: elements, 2: someNumber, 3: self }))
      return given.members.size ? anyOf(begun, goOn(anyOf(begun, goOn(begun)))) : begun
    },
  ],
  [
    'sort',
    (call, action) => {
      // `insert` gets an empty list below, or the comparing function would itself become an
      // element.
      const elements = call.world.elementsOf(call.self)
      if (action.size) call.world.call(action, listOf({ 0: elements, 1: elements }))
      return insert({ ...call, given: listOf({}) })
    },
  ],
  ...['push', 'unshift', 'splice', 'pop', 'shift', 'reverse', 'add'].map((name) => [name, insert] as const),
  ...['includes', 'indexOf', 'has', 'hasOwnProperty'].map((name) => [name, ask] as const),
  ['join', () => someText],
  ['slice', ({ world, self, made }) => made({ '#': world.elementsOf(self) })],
  [
    'concat',
    ({ world, self, given, made }) => {
      const others = memberOf(given, '*')
      return made({ '#': anyOf(world.elementsOf(self), others, world.elementsOf(others)) })
    },
  ],
  ['call', ({ world, self, given }) => world.call(self, withoutFirst(given))],
  ['assign', assign],
  ['extend', assign],
  ['set', set],
  ['$set', set],
])

function withoutFirst({ members }: Thing): Thing {
  // In `f.call(self, a, b)` a is at '1' and b at '2'; they move to '0' and '1'. A place such as
  // '#' is no number and stays.
  const others = [...members].filter(([place]) => place !== '0')
  return listOf(
    Object.fromEntries(
      others.map(([place, value]) => [Number(place) ? String(Number(place) - 1) : place, value]),
    ),
  )
}
