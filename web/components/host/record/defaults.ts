import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { limitsOf } from '@common/input-limits'
import { getDate, getDateTime, isDate, type DateValue } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'
import { readValue, type ValueForm } from '@/lib/read-value'
import type { FormHost, HeadItem, Host, Row } from '../host'
import { asNumber, isNumberItem } from './field-values'
import { holdsList, mapItems } from './read'

/** The controls that say `takesFocus`; hosts stand below the registry and can't ask it. */
const typedInto = ['text', 'number', 'date', 'datetime', 'time', 'refer']

export const takesCursor = ({ type = '' }: ControlDescriptor) => typedInto.includes(type)

const dateTexts: Record<string, (value: DateValue) => string> = { date: getDate, datetime: getDateTime }

/** They show a field and enter nothing: what their designs call a default is a text of theirs. */
const showing = ['label', 'tag', 'progress', 'qrcode']

export const hasDefault = ({ type = '', options }: ControlDescriptor) =>
  !showing.includes(type) && !isBlank(options?.defaultValue)

/** A control's default value as its field stores it; new records and filters start with it. */
export function defaultOf(host: Host, control: ControlDescriptor): unknown {
  const { type = '', options } = control
  const given = options?.defaultValue
  if (typeof given === 'boolean') return given
  // Only texts hold macros, and numbers would become texts.
  const value =
    typeof given === 'number' ? given : host.transLateValue(Array.isArray(given) ? given.join() : given)
  const dateText = dateTexts[type]
  if (dateText) return isDate(value) ? dateText(value as DateValue) : value
  const choices = choicesOf(control)
  if (choices) return chosenOf(value, choices, control)
  const limits = limitsOf(control)
  return limits ? (readValue(value, limits).value ?? undefined) : value
}

/** The fixed choices of a control. What a data set offers may not have come yet. */
function choicesOf({ type = '', options = {} }: ControlDescriptor): ValueForm['choices'] {
  const isFixed =
    ['select', 'radiogroup', 'checkboxgroup'].includes(type) && !options.bremote && !options.browdata
  return isFixed && Array.isArray(options.options) ? (options.options as ValueForm['choices']) : undefined
}

/** Nobody would see a value that the control doesn't offer. */
function chosenOf(
  value: unknown,
  choices: ValueForm['choices'],
  { type, options }: ControlDescriptor,
): unknown {
  const isMany = type === 'checkboxgroup' || Boolean(options?.multiple)
  const form: ValueForm = { kind: 'choice', choices, takesOthers: Boolean(options?.bcreate) }
  const read = (isMany ? textOf(value).split(',') : [value]).map((one) => readValue(one, form))
  const known = read.filter(({ fault }) => !fault).map((one) => one.value)
  return isMany ? known.join() : (known[0] ?? '')
}

/** The head of a new record. Its controls have the last word; what they say holds for the head items from then on. */
export function newHead(host: FormHost): Row {
  const head: Row = {
    ...mapItems(host.headitems, (item, field) => startValue(host, item, field)),
    ...Object.fromEntries(Object.keys(host.headattachment).map((field) => [field, ''])),
  }
  for (const control of host.inputControls) {
    const { field = '', type, isfilter } = control
    // The design of a step has its number, the record its title.
    if (isOn(isfilter) || type === 'step') continue
    const current = field in head ? head[field] : host.data[field]
    if (!hasDefault(control)) {
      if (type === 'number' && current === '') head[field] = undefined
      continue
    }
    const value = defaultOf(host, control)
    const item = host.headitems[field]
    head[field] = Array.isArray(current) ? [] : isNumberItem(item) ? asNumber(value) : value
    if (item && type !== 'number') item.value = value
  }
  return head
}

function startValue(host: FormHost, item: HeadItem, field: string): unknown {
  if (field === 'ccode') {
    return host.voucherinfo.autocode && host.headitems.ctypecode?.value ? '自动编号' : ''
  }
  if (holdsList(item) || Array.isArray(host.data[field])) return []
  const value = host.transLateValue(item.value ?? '')
  if (!isNumberItem(item) && field !== 'itotal') return value
  return value === '' ? undefined : asNumber(value)
}

/** How many rows each body of a new record starts with: the pressed button may say so. */
export function startRows(buttons: readonly ControlDescriptor[], pressed: string): number {
  const button = buttons.find(({ name, btnfun }) => btnfun === pressed || name === pressed)
  return isBlank(button?.newrowcount) ? 10 : Number(button?.newrowcount)
}

/** Takes the cursor from where it is to a control, when there is one. */
export function moveCursor(controls: readonly ControlDescriptor[], to?: ControlDescriptor): void {
  for (const control of controls) if (control.iscurrent) control.iscurrent = false
  if (to) to.iscurrent = true
}

/** The control in which typing goes on: the first that is open and empty. */
export function firstToFill(
  controls: readonly ControlDescriptor[],
  record: Row,
): ControlDescriptor | undefined {
  return controls.find((control) => {
    const { disabled, allowedit, breadonly, locked } = control.options ?? {}
    return (
      takesCursor(control) &&
      ![disabled, breadonly, locked].some(isOn) &&
      String(allowedit) !== '0' &&
      isBlank(record[control.field ?? ''])
    )
  })
}
