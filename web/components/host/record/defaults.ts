import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import type { FormHost, HeadItem, Row } from '../host'
import { holdsList, mapItems } from './read'

/** The controls that say `takesFocus`; hosts stand below the registry and can't ask it. */
const typedInto = ['text', 'number', 'date', 'datetime', 'time', 'refer']

export const takesCursor = ({ type = '' }: ControlDescriptor) => typedInto.includes(type)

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
    const value = host.transLateValue(options?.defaultValue)
    if (type === 'number') head[field] = value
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
