/**
 * What an expression of a script may come to: texts, things that the script makes, and what comes from outside. In a
 * text, "*" stands for what isn't known; "#" is some number.
 */
export type Value = ReadonlySet<Part>
type Part = string | Thing | Outside

/** A value that grows while a script is read. */
export type Cell = Set<Part>

/** An object, a list or a function. What has a name that isn't known is its member "*", or "#" in a list. */
export class Thing {
  readonly members = new Map<string, Cell>()
  /** Of a function: takes a list and gives what may come back. */
  run?: (given: Thing) => Value
}

/** The head of a record, a row, or whatever else a script is given. */
export class Outside {
  constructor(readonly kind: 'head' | 'row' | 'any') {}
}

export const head = new Outside('head')
export const row = new Outside('row')
export const anything = new Outside('any')

export const nothing: Value = new Set()
export const someText: Value = new Set(['*'])
export const someNumber: Value = new Set(['#'])
export const unknown: Value = new Set(['*', anything])

export const isText = (part: unknown): part is string => typeof part === 'string'
export const isThing = (part: unknown): part is Thing => part instanceof Thing
export const isOutside = (part: unknown): part is Outside => part instanceof Outside
export const isNumber = (text: string): boolean => /^[\d#]+$/.test(text)

export function anyOf(...values: readonly Value[]): Value {
  const filled = values.filter(({ size }) => size)
  return filled.length > 1 ? new Set(filled.flatMap((value) => [...value])) : (filled[0] ?? nothing)
}

/** The names that a value may be as a member's. */
export function textsIn(value: Value): string[] {
  const texts = [...value].filter(isText)
  return texts.length === value.size || texts.includes('*') ? texts : [...texts, '*']
}

/** More are as good as any. */
const mostTexts = 300
const longestText = 200

/** What becomes of two texts put together, for each choice among them. */
export function joined(one: Value, other: Value): Value {
  const ends = textsIn(other)
  const texts = textsIn(one).flatMap((begin) => ends.map((end) => joinedText(begin, end)))
  return texts.length > mostTexts ? someText : new Set(texts)
}

function joinedText(begin: string, end: string): string {
  if (!begin || !end) return begin || end
  if (isNumber(begin) && isNumber(end)) return '#'
  const text = `${begin}${end}`.replaceAll('#', '*')
  return text.length > longestText ? '*' : text.replace(/\*.*\*/s, '*')
}

export function memberOf({ members }: Thing, name: string): Value {
  if (/[*#]/.test(name)) return anyOf(...members.values())
  const places = [name, '*', ...(isNumber(name) ? ['#'] : [])]
  return anyOf(...places.map((place) => members.get(place) ?? nothing))
}

export function listOf(members: Readonly<Record<string, Value>>): Thing {
  const list = new Thing()
  for (const [place, value] of Object.entries(members)) list.members.set(place, new Set(value))
  return list
}
