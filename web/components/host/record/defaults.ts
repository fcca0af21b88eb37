import { watch } from 'vue'
import { awaitsNumber } from '@common/awaits-number'
import { isBlank } from '@common/blank'
import { firstChoice, isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import type { InputKind } from '@common/fields/input-kinds'
import { holdsNumbers } from '@common/fields/source-types'
import { namesIn } from '@common/formula-fields'
import { dateOfField } from '@common/read-date'
import { readNumber } from '@common/read-number'
import { textOf } from '@/lib/format/text'
import { readValue, storedDate } from '@/lib/read-value'
import type { BodyItem, FormHost, HeadItem, Host, Row, RowSource } from '../host'
import { isOfTheDay } from '../of-the-day'
import { headInputsOf, withParts } from '../parts'
import { asNumber, tickEndsOf } from './field-values'
import { amongChoices, amongPaths, offeredBy, takesRows } from './offered'
import { holdsList, listOf, mapItems } from './read'

/** What the designs of labels call a default is a text of theirs. */
export const hasDefault = (control: ControlDescriptor) =>
  fieldOf(control).holds !== 'nothing' && !isBlank(control.options?.defaultValue) && !isUnchosen(control)

/** The default of a filter that begins with the unticked: "0" and false are what every new box has. */
export const unticked = '否'

/**
 * New controls come with a default of their own: 0, not ticked, or their first choice. In a filter it is no condition,
 * unless the filter has to have one. Who wants to find 0 has typed it, as a text.
 */
export function isUnchosen(control: ControlDescriptor): boolean {
  const { isfilter, options = {} } = control
  const { holds } = fieldOf(control)
  const { defaultValue, required } = options
  if (!isOn(isfilter) || isOn(required)) return false
  if (['', firstChoice].includes(textOf(defaultValue))) return true
  if (holds === 'stars') return Number(defaultValue) === 0
  if (holds !== 'tick') return defaultValue === 0
  return defaultValue !== unticked && readTick(defaultValue, control) === tickEndsOf(control).off
}

/** A control's default value as its field stores it; new records and filters start with it. */
export function defaultOf(host: Host, control: ControlDescriptor): unknown {
  const given = control.options?.defaultValue
  // Only texts hold macros, and numbers would become texts.
  const value =
    typeof given === 'number' || typeof given === 'boolean'
      ? given
      : host.transLateValue(Array.isArray(given) ? given.join() : given)
  const { holds = 'nothing', limits } = fieldOf(control)
  const read = readers[holds]
  if (read) return read(value, control)
  const offered = offeredBy(host, control)
  if (offered) return among(offered, control, value)
  return limits ? (readValue(value, limits).value ?? undefined) : value
}

/** Nobody would see a value that the control doesn't offer. */
const among = (offered: readonly unknown[], control: ControlDescriptor, value: unknown) =>
  (fieldOf(control).holds === 'path' ? amongPaths : amongChoices)(value, offered, control)

/** Whether people choose from what a control offers, and a value is nothing of it. */
function isNotOffered(host: Host, control: ControlDescriptor, value: unknown): boolean {
  const offered = offeredBy(host, control)
  return !!offered?.length && fieldOf(control).isOpen && isBlank(among(offered, control, value))
}

type Read = (value: unknown, control: ControlDescriptor) => unknown

const readDay: Read = (value, control) => {
  const date = dateOfField(value)
  return date === undefined ? value : storedDate(new Date(date), { kind: fieldOf(control).dateKind })
}

/** A box that says what it stands for may still have the default of one that doesn't. */
export const readTick: Read = (value, control) => {
  const { on, off } = tickEndsOf(control)
  const end = [on, off].find((one) => textOf(one) === textOf(value))
  if (end !== undefined) return end
  if (isOn(value)) return on === true ? value : on
  if (['0', 'false', unticked].includes(textOf(value))) return off === false ? value : off
  return ''
}

const readers: Partial<Record<InputKind['holds'], Read>> = {
  date: readDay,
  datetime: readDay,
  tick: readTick,
  stars(value, control) {
    const steps = control.options?.allowHalf ? 2 : 1
    const stars = readNumber(value)
    const most = fieldOf(control).mostStars * steps
    return stars && Math.max(0, Math.min(Math.round(stars * steps), most)) / steps
  },
}

/** The fields of a record that hold what people couldn't choose for them. */
export const fieldsNotOffered = (host: FormHost, record: Row): string[] =>
  host.headInputs.flatMap((control) => {
    const { field = '' } = control
    const value = record[field]
    return !isBlank(value) && isNotOffered(host, control, String(value)) ? field : []
  })

/** Defaults count at once. Those that a data set turns out not to offer go when it has come, if they still stand there. */
export function checkLateDefaults(
  host: Host,
  controls: readonly ControlDescriptor[],
  record: Row,
  scope = host.scope,
): void {
  for (const control of controls) {
    const { field = '' } = control
    const entered = record[field]
    if (!hasDefault(control) || isBlank(entered) || !takesRows(control) || offeredBy(host, control)) continue
    const check = () => {
      const held = record[field] === entered ? defaultOf(host, control) : entered
      // Number fields hold the same as a number.
      if (textOf(held) !== textOf(entered)) record[field] = Array.isArray(entered) ? listOf(held) : held
    }
    scope.run(() => watch(() => offeredBy(host, control), check, { once: true }))
  }
}

/** The head of a new record. Its controls have the last word; what they say holds for the head items from then on. */
export function newHead(host: FormHost): Row {
  const head: Row = {
    ...mapItems(host.headitems, (item, field) => startValue(host, item, field)),
    ...Object.fromEntries(
      withParts(host).flatMap(({ headattachment }) =>
        Object.keys(headattachment).map((field) => [field, '']),
      ),
    ),
  }
  for (const control of host.headInputs) {
    const { field = '', type, isfilter } = control
    // The design of a step has its number, the record its title.
    if (isOn(isfilter) || type === 'step') continue
    const isNumber = fieldOf(control).holds === 'number'
    const current = field in head ? head[field] : host.data[field]
    // A new group of boxes has an empty list as its default.
    if (!hasDefault(control) || isBlank(String(control.options?.defaultValue))) {
      if (isNumber && current === '') head[field] = undefined
      // Another form of the same records may begin with it.
      else if (!isBlank(current) && isNotOffered(host, control, String(current)))
        head[field] = Array.isArray(current) ? [] : ''
      continue
    }
    const value = defaultOf(host, control)
    const item = host.headitems[field]
    head[field] = Array.isArray(current) ? listOf(value) : holdsNumbers(item) ? asNumber(value) : value
    if (item && !isNumber) item.value = value
  }
  return head
}

/** All that defaults may say of who enters a record. */
const userMacros =
  '@@maker,@@opercode,@@corpid,@@corpcode,@@corpname,@@depid,@@depcode,@@depname,@@poscode,@@posname'

/** Changes with the name, department, company or position of the user. */
export const whoEnters = (host: FormHost): string => host.transLateValue(userMacros)

function fieldsWithDefault(host: FormHost, isMeant: (text: string) => boolean): string[] {
  const inputs = host.headInputs.filter((control) => !isOn(control.isfilter) && hasDefault(control))
  const defaults = new Map(inputs.map(({ field, options }) => [field, options?.defaultValue]))
  return Object.keys(host.headitems).filter((field) =>
    isMeant(textOf(defaults.get(field) ?? host.headitems[field]?.value)),
  )
}

const namesUser = (text: string) => userMacros.split(',').some((macro) => text.includes(macro))

/** The fields of the head with which a new record says who enters it. */
export const userFields = (host: FormHost): string[] => fieldsWithDefault(host, namesUser)

/** The fields that are filled by what is entered into some others. */
const filledBy = (host: FormHost, entered: readonly string[]): string[] => [
  ...headInputsOf(host)
    .filter(({ field = '' }) => entered.includes(field))
    .flatMap((control) => fieldOf(control).filledFields),
  ...entered.flatMap((field) => namesIn(host.headitems[field]?.retfield)),
]

/** What a copy has from its own day and user, and not from its original: also what goes with that by a reference. */
export function fieldsOfEntry(host: FormHost): string[] {
  const own = fieldsWithDefault(host, (text) => isOfTheDay(text) || namesUser(text))
  const others = Object.keys(host.headitems).filter((field) => !own.includes(field))
  const copied = new Set(filledBy(host, others))
  return [...own, ...filledBy(host, own)].filter((field) => !copied.has(field))
}

/** The fields that name the user and that nobody fills in, also not by a reference. */
export function closedUserFields(host: FormHost): string[] {
  const open = headInputsOf(host).flatMap((control) => (fieldOf(control).isOpen ? (control.field ?? []) : []))
  const filled = new Set([...open, ...filledBy(host, open)])
  return userFields(host).filter((field) => !filled.has(field))
}

/** What the fields of a new row begin with. */
export function rowDefaults(host: FormHost, items: RowSource['items']): Row {
  return Object.fromEntries(Object.entries(items).map(([field, item]) => [field, itemDefault(host, item)]))
}

/** Only texts hold macros: a number that a reference has brought stays a number. */
function itemDefault(host: FormHost, item: BodyItem): unknown {
  const value = typeof item.value === 'string' ? host.transLateValue(item.value) : item.value
  if (!holdsNumbers(item)) return value
  return isBlank(value) ? undefined : asNumber(value)
}

function startValue(host: FormHost, item: HeadItem, field: string): unknown {
  if (field === keyOf(host) && host.voucherinfo.autocode) return awaitsOwnNumber(host) ? awaitsNumber : ''
  const value = host.transLateValue(item.value ?? '')
  if (holdsList(item) || Array.isArray(host.data[field])) return listOf(value)
  // Some servers don't say what it is, and scripts add it up.
  const isNumber = item.dbtype ? holdsNumbers(item) : field === 'itotal'
  if (!isNumber) return value
  return value === '' ? undefined : asNumber(value)
}

/** The head field that names the record. Servers that don't tell it call it `ccode`. */
export const keyOf = ({ voucherinfo }: Pick<Host, 'voucherinfo'>) => voucherinfo.keyfield ?? 'ccode'

/** Those servers number only records of a type. */
const awaitsOwnNumber = ({ voucherinfo: { autocode, keyfield }, headitems }: FormHost) =>
  autocode && Boolean(keyfield ?? headitems.ctypecode?.value)

/** How many rows each body of a new record starts with: the pressed button may say so. */
export function startRows(buttons: readonly ControlDescriptor[], pressed: string): number {
  const button = buttons.find(({ name, btnfun }) => btnfun === pressed || name === pressed)
  return isBlank(button?.newrowcount) ? 10 : Number(button?.newrowcount)
}

/** The control in which typing goes on: the first that is open and empty. */
export function firstToFill(
  controls: readonly ControlDescriptor[],
  record: Row,
): ControlDescriptor | undefined {
  return controls.find(
    (control) =>
      fieldOf(control).takesCursor && fieldOf(control).isOpen && isBlank(record[control.field ?? '']),
  )
}
