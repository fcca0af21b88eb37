/*
 * Builds checks out of smaller ones: `simple` makes those for single values, while `listOf`,
 * `mapOf` and `record` hand each entry to the check it belongs to. A check returns nothing and
 * leaves the value as it is; `Checked` reads from its type what the value is afterwards. The place
 * grows on the way down, so that the error names the whole path to the fault.
 */
import { readDay } from '../core/dates'

/** What the files of a company have to look like. A check throws the first fault that it finds, and says where it is. */
export interface Check<Content = unknown> {
  (value: unknown, place?: string): void
  /** For the compiler alone. */
  content?: Content
}

/** What is there when a check has let it pass. */
export type Checked<Passed> = Passed extends Check<infer Content> ? Content : never

function fault(place: string | undefined, expected: string, value: unknown): never {
  // `JSON.stringify` gives undefined, not a text, for undefined itself.
  const found = JSON.stringify(value) ?? 'nothing'
  throw new Error(`${place ?? 'the file'} must be ${expected}, not ${shortened(found)}`)
}

const shortened = (text: string) => (text.length > 60 ? `${text.slice(0, 60)}…` : text)
/**
 * Within "entry 2", the name "code" gives `entry 2, "code"`; at the top, where there is no place
 * yet, it stands alone.
 */
const within = (place: string | undefined, entry: string) => (place ? `${place}, ${entry}` : entry)

export const simple =
  <Content>(expected: string, isGood: (value: unknown) => boolean): Check<Content> =>
  (value, place) => {
    if (!isGood(value)) fault(place, expected, value)
  }

export const text = simple<string>('a text', (value) => typeof value === 'string')
export const filled = simple<string>(
  'a text that is not empty',
  (value) => typeof value === 'string' && value !== '',
)
export const yesOrNo = simple<boolean>('true or false', (value) => typeof value === 'boolean')
/**
 * Nothing is converted: 0 passes, but -1, 1.5 and the text "5" do not.
 */
export const whole = simple<number>(
  'a whole number from 0 on',
  (value) => Number.isInteger(value) && Number(value) >= 0,
)
export const number = simple<number>('a number', (value) => typeof value === 'number')
export const flag = simple('true, false, 1 or 0', (value) => [true, false, 0, 1].includes(value as boolean))
/**
 * `isTime` is defined further down, which works because it is called only when a check runs, not
 * while this module loads.
 */
export const day = simple('a day such as "2027-01-31"', (value) => isTime(value, /^\d{4}-\d\d-\d\d$/))
export const time = simple('a time such as "2027-01-31 09:30:00"', (value) =>
  isTime(value, /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/),
)
export const textOrNumber = simple('a text or a number', (value) =>
  ['string', 'number'].includes(typeof value),
)
/**
 * `const` keeps the values as literal types, so that `Checked` gives their union instead of
 * `string`.
 */
export const oneOf = <const Value extends string>(...values: readonly Value[]) =>
  simple<Value>(`one of ${values.map((value) => `"${value}"`).join(', ')}`, (value) =>
    values.includes(value as Value),
  )

/** `Date.parse` alone takes February 30 for a day in March. */
export const isTime = (value: unknown, pattern: RegExp): boolean =>
  typeof value === 'string' &&
  pattern.test(value) &&
  readDay(value.slice(0, 10)) !== undefined &&
  !Number.isNaN(Date.parse(value))

/** Entries are named by their place, and by what they call themselves. */
export function listOf<Entry>(check: Check<Entry>): Check<Entry[]> {
  return (value, place) => {
    if (!Array.isArray(value)) return fault(place, 'a list', value)
    value.forEach((entry: Record<string, unknown> | null, index) => {
      // This runs before the entry is checked, so it has to bear null and plain texts. The first
      // of the three that is there counts, and only a text is shown: `entry 2 ("Sales")`.
      const name = entry?.name ?? entry?.code ?? entry?.id
      const title = typeof name === 'string' ? ` ("${shortened(name)}")` : ''
      check(entry, within(place, `entry ${index + 1}${title}`))
    })
  }
}

export function mapOf<Entry>(check: Check<Entry>): Check<Record<string, Entry>> {
  return (value, place) => {
    for (const [name, entry] of entriesOf(value, place)) check(entry, within(place, `"${name}"`))
  }
}

type Checks = Record<string, Check>

/** What is unknown is a fault too: a name with a slip in it would do nothing without a word. */
export function record<Required extends Checks, Optional extends Checks = Record<never, never>>(
  required: Required,
  optional?: Optional,
): Check<
  { [Name in keyof Required]: Checked<Required[Name]> } & {
    [Name in keyof Optional]?: Checked<Optional[Name]>
  }
> {
  const known: Checks = { ...required, ...optional }
  return (value, place) => {
    const entries = new Map(entriesOf(value, place))
    // What is lacking is told before anything else: where "name" is required, `{ "nmae": "x" }` is
    // said to lack "name", not to have an unknown "nmae".
    for (const name of Object.keys(required)) {
      if (!entries.has(name)) throw new Error(`${place ?? 'the file'} lacks "${name}"`)
    }
    for (const [name, entry] of entries) {
      // Without `hasOwn`, an entry called "toString" would find the function that every object
      // inherits, and pass as known.
      const check = Object.hasOwn(known, name) ? known[name] : undefined
      if (!check) {
        const names = Object.keys(known).join(', ')
        throw new Error(`${within(place, `"${shortened(name)}"`)} is not known here: there is ${names}`)
      }
      check(entry, within(place, `"${name}"`))
    }
  }
}

function entriesOf(value: unknown, place?: string): [string, unknown][] {
  // For null and lists `typeof` says "object" too.
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? Object.entries(value)
    : fault(place, 'a record in braces', value)
}
