import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { getDate, getDateTime, isDate, type DateValue } from '@/lib/format/dates'
import type { FormHost, HeadItem, Host, Row } from '../host'
import { holdsList, mapItems } from './read'

/** The controls that say `takesFocus`; hosts stand below the registry and can't ask it. */
const typedInto = ['text', 'number', 'date', 'datetime', 'time', 'refer']

export const takesCursor = ({ type = '' }: ControlDescriptor) => typedInto.includes(type)

const dateTexts: Record<string, (value: DateValue) => string> = { date: getDate, datetime: getDateTime }

/** A control's default value as its field stores it; new records and filters start with it. */
export function defaultOf(host: Host, { type = '', options }: ControlDescriptor): unknown {
  const given = options?.defaultValue
  // Numbers and ticks would become texts.
  if (typeof given === 'number' || typeof given === 'boolean') return given
  const value = host.transLateValue(given)
  const dateText = dateTexts[type]
  return dateText && isDate(value) ? dateText(value as DateValue) : value
}

/** The head of a new record. Its controls have the last word; what they say holds for the head items from then on. */
export function newHead(host: FormHost): Row {
  const head: Row = {
    ...mapItems(host.headitems, (item, field) => startValue(host, item, field)),
    ...Object.fromEntries(Object.keys(host.headattachment).map((field) => [field, ''])),
  }
  for (const control of host.inputControls) {
    const { field = '', type, options, isfilter } = control
    const current = field in head ? head[field] : host.data[field]
    if (isBlank(options?.defaultValue)) {
      if (type === 'number' && current === '') head[field] = undefined
      continue
    }
    const value = defaultOf(host, control)
    // Designers type it as a text, and scripts add it up.
    if (type === 'number') head[field] = Number.isNaN(Number(value)) ? value : Number(value)
    else if (!isOn(isfilter)) {
      head[field] = Array.isArray(current) ? [] : value
      const item = host.headitems[field]
      if (item) item.value = value
    }
  }
  return head
}

function startValue(host: FormHost, item: HeadItem, field: string): unknown {
  if (field === 'ccode') {
    return host.voucherinfo.autocode && host.headitems.ctypecode?.value ? '自动编号' : ''
  }
  if (holdsList(item) || Array.isArray(host.data[field])) return []
  const value = host.transLateValue(item.value ?? '')
  return value === '' && (item.dbtype === 'number' || field === 'itotal') ? undefined : value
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
