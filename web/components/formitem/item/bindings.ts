import { fieldOf } from '@common/fields/field'
import { holdsNumbers } from '@common/fields/source-types'
import { dateOfField } from '@common/read-date'
import { joinedValues, knownCodes, valuesIn } from '@common/values-in'
import { getDate, getDateTime, type DateValue } from '@/lib/format/dates'
import { formatNumber, patternDigits } from '@/lib/format/numbers'
import { pathsIn } from '@/components/host/record/offered'
import { isBlank, optionsOf, textOf, type FormItem, type ItemValues } from './item'
import { modelItem } from './model'

/** How a stored value becomes the one that a control shows, and back. */
interface Binding {
  read(stored: unknown, item: FormItem): unknown
  write(value: unknown, item: FormItem): unknown
  /** An absent entry becomes the empty text as soon as the control is there. */
  emptyText?: boolean
}

const same = (value: unknown) => value
/** Several values in one text. What can be chosen is asked for only where there is a comma. */
const several = (choicesOf: (item: FormItem) => unknown[]): Binding => ({
  read(stored, item) {
    const text = String(stored ?? '')
    const codes = knownCodes(text.includes(',') ? choicesOf(item) : [])
    return Array.isArray(stored) && !codes.withCommas.length ? stored : valuesIn(text, codes).filter(Boolean)
  },
  write: (value, item) => (Array.isArray(value) ? joinedValues(value, knownCodes(choicesOf(item))) : value),
  emptyText: true,
})
const chosen = several((item) => item.choices.map(({ value }) => value))
/** What is no date, such as a macro in a design, is shown as it is. Browsers would read "to do 5" as the first of May. */
const asDate = (format: (value: DateValue) => string) => (value: unknown) => {
  const date = dateOfField(value)
  return value && Number.isNaN(Number(date ?? NaN)) ? value : format(date)
}
const date = asDate(getDate)
const dateTime = asDate(getDateTime)
const isMultiple = (item: FormItem) => Boolean(item.config.options?.multiple)

/** What scripts call the values of each kind. */
export type BindingName =
  | 'plain'
  | 'form_numvalue'
  | 'formDateValue'
  | 'formDateTimeValue'
  | 'filterValue'
  | 'filterValue1'
  | 'selectModel'
  | 'checkGroupModel'
  | 'transfermodel'
  | 'cascaderData'
  | 'switchdata'

export const bindings: Record<BindingName, Binding> = {
  plain: { read: same, write: same },
  form_numvalue: {
    read: same,
    write: (value, item) =>
      isBlank(value) ? undefined : formatNumber(value, Number(item.zolva_precision) || 0),
  },
  formDateValue: { read: date, write: date },
  formDateTimeValue: { read: dateTime, write: dateTime },
  filterValue: { read: date, write: date },
  filterValue1: { read: dateTime, write: dateTime },
  selectModel: { ...chosen, read: (stored, item) => (isMultiple(item) ? chosen.read(stored, item) : stored) },
  checkGroupModel: chosen,
  transfermodel: several((item) => item.transferdata.map(({ key }) => key)),
  /** Paths travel as JSON text; what is no such text shows no choice and stays until the user picks one. */
  cascaderData: {
    read: pathsIn,
    write: (value) => ((value as unknown[] | null)?.length ? JSON.stringify(value) : ''),
  },
  switchdata: {
    read: (stored) => (Number(stored) === 1 ? String(stored) : stored),
    write: same,
  },
}

/** The names of a control's bindings; without one for filters it always edits the record. */
export interface BoundValue {
  record: BindingName
  filter?: BindingName
}

function bindingOf(item: FormItem): Binding {
  const { record, filter } = item.control.value ?? { record: 'plain' }
  return bindings[item.filtering ? (filter ?? record) : record]
}

function accessor(binding: (item: FormItem) => Binding): PropertyDescriptor & ThisType<FormItem> {
  return {
    get() {
      const { field } = this.config
      return binding(this).read(field ? this.target[field] : this.unbound, this)
    },
    set(value: unknown) {
      if (this.config.field) this.target[this.config.field] = binding(this).write(value, this)
    },
  }
}

/** The values under all their names, for the prototype of items. */
export const valueAccessors: PropertyDescriptorMap = {
  value: accessor(bindingOf),
  ...Object.fromEntries(Object.entries(bindings).map(([name, binding]) => [name, accessor(() => binding)])),
}

export const values: Pick<ItemValues, 'filtering' | 'target' | 'unbound' | 'zolva_precision' | 'valueForm'> &
  ThisType<FormItem> = {
  get filtering() {
    return Boolean(this.config.isfilter) && this.control.value?.filter !== undefined
  },
  get target() {
    if (!this.filtering) return this.formdata ?? this.form.data
    // Rows of cards have no filters of their own.
    return this.filterdata ?? {}
  },
  unbound: undefined,
  get zolva_precision() {
    const item = this.filtering ? undefined : modelItem(this)
    // Lists say -1 where their field names none.
    if (holdsNumbers(item) && !isBlank(item?.precision) && Number(item?.precision) >= 0)
      return Number(item?.precision)
    const { precision, formatter } = optionsOf(this.config)
    const isOfPattern = isBlank(precision) && textOf(formatter).startsWith('#')
    return isOfPattern ? patternDigits(formatter) : precision
  },
  get valueForm() {
    return fieldOf(this.config).limits
  },
}

export function needsEmptyText(item: FormItem): boolean {
  return Boolean(bindingOf(item).emptyText) && !holdsNumbers(modelItem(item))
}
