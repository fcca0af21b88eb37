import { isBlank } from '../blank'
import { isOn, type ControlDescriptor } from '../design'
import { namesIn } from '../formula-fields'
import type { InputLimits } from '../input-limits'
import type { DateKind } from '../read-date'
import { writtenDates } from '../written'
import { cellInput, controlInput, isCellEditor, type EditType, type InputKind } from './input-kinds'

/** What designers set of an input, by the names in designs. */
export interface InputSettings extends Record<string, unknown> {
  viewtype?: string
  timeformat?: string
  options?: { label?: string; value?: unknown }[]
  datasource?: string
  labelname?: string
  valuename?: string
  placeholder?: string
  refertype?: string
}

/** How a date or a time is entered and shown. */
export interface DateForm {
  kind: DateKind | 'time'
  pattern: string
}

/** Where no design says anything else. */
export const dateForms: Partial<Record<string, DateForm>> = {
  date: { kind: 'date', pattern: writtenDates.date },
  datetime: { kind: 'datetime', pattern: writtenDates.datetime },
  time: { kind: 'time', pattern: 'HH:mm:ss' },
}

/** The preset "微信号" as designs hold it would take minutes to refuse a long text. The other pattern means the same. */
const quickPatterns: Partial<Record<string, string>> = {
  '^[a-zA-Z]([-_a-zA-Z0-9]{5,19})+$': '^[a-zA-Z][-_a-zA-Z0-9]{5,}$',
}

const periods = ['week', 'month', 'year'] as const

/** What a control or a column says of its field. Scripts change designs, so all of it is read when it is asked for. */
export class Field {
  constructor(private readonly design: ControlDescriptor) {}

  /** Columns have no type. */
  private get isColumn(): boolean {
    return this.design.type === undefined
  }

  get input(): InputKind | undefined {
    const { type, edittype } = this.design
    return this.isColumn ? cellInput(edittype) : controlInput(type)
  }

  /** Enter leads into it from the field before. */
  get takesCursor(): boolean {
    return this.input?.takesCursor ?? false
  }

  /** What people enter; nothing where they can't enter anything. */
  get holds(): InputKind['holds'] | undefined {
    return this.input?.holds
  }

  /** A column keeps the settings of its editor one level below its own options. */
  get settings(): InputSettings {
    const { options } = Object(this.design.options) as InputSettings
    return Object(this.isColumn ? options : this.design.options) as InputSettings
  }

  /** The design demands a value. */
  get isRequired(): boolean {
    if (this.isColumn) return this.design.allownull !== true
    return isOn(this.holds === 'file' ? this.settings.notempty : this.settings.required)
  }

  /** The design lets people write there. The state of the record and their rights have the last word. */
  get isOpen(): boolean {
    if (this.isColumn) return isOn(this.design.editable) && this.input !== undefined
    const { disabled, breadonly, locked, allowedit } = this.settings
    const isClosed = [disabled, breadonly, locked].some(isOn) || String(allowedit) === '0'
    return !isClosed && this.holds !== 'nothing'
  }

  /** The same for approvers whose step opens the field: for them it may be closed to everybody else. */
  get isOpenToApprovers(): boolean {
    if (this.isColumn) return this.isOpen
    const { disabled, allowedit } = this.settings
    return !isOn(disabled) && !isOn(allowedit) && this.holds !== 'nothing'
  }

  /** Several values may be chosen, which the field holds joined by commas. */
  get isSeveral(): boolean {
    const several = this.input?.several
    return several === true || (several !== undefined && isOn(this.settings[several]))
  }

  /** They are stored in the order in which they are offered: nobody sees which box was ticked first. */
  get isInOrder(): boolean {
    return this.input?.several === true && !this.input.choosesOtherwise
  }

  /** The fields that its reference fills. */
  get filledFields(): string[] {
    return this.holds === 'reference' ? namesIn(this.settings.retfield) : []
  }

  /** The editor with which cells take the same texts. Times of day have their day there. */
  get textEditor(): EditType | undefined {
    const { type = this.design.edittype } = this.design
    return this.limits?.kind === 'text' && !this.dateForm && isCellEditor(type) ? type : undefined
  }

  /** The form that its texts must have, as a regular expression. */
  get pattern(): string | undefined {
    const pattern = String(this.design.regex ?? '')
    return (quickPatterns[pattern] ?? pattern) || undefined
  }

  /** How large a number, and how long a text or in which form it takes. */
  get limits(): InputLimits | undefined {
    const { min, max } = this.settings
    const { textForm, isEndless, hasLines } = this.input ?? {}
    if (textForm) return { kind: 'text', textForm }
    if (this.holds === 'number') return { kind: 'number', min, max }
    if (this.holds === 'stars') return { kind: 'number', min: 0, max: this.mostStars }
    const { textlength } = this.design
    // Controls for long texts once came with a length that nobody means.
    const isMeant = this.isColumn || !hasLines || textlength !== 100
    const isLimited = this.holds === 'text' && !isEndless && isMeant
    return isLimited ? { kind: 'text', length: Number(textlength) || undefined } : undefined
  }

  /** Where stars are given. */
  get mostStars(): number {
    return Number(this.settings.max) || 5
  }

  /** The decimals of a number; nothing for as many as there are. */
  get decimals(): number | undefined {
    const { precision } = this.settings
    const decimals = isBlank(precision) ? NaN : Number(precision)
    const isMeant = this.holds === 'number' && Number.isInteger(decimals) && decimals >= 0 && decimals <= 20
    return isMeant ? decimals : undefined
  }

  /** What is picked in its calendar: some ask for a month or a year alone. */
  get dateKind(): DateKind {
    const { datetype, viewtype } = this.settings
    if (this.holds === 'datetime') return 'datetime'
    return periods.find((period) => period === (datetype || viewtype)) ?? 'date'
  }

  /** Of dates and times. */
  get dateForm(): DateForm | undefined {
    const { dateKind: kind, settings } = this
    const form = dateForms[this.holds ?? 'nothing']
    if (form?.kind === 'time') return { ...form, pattern: settings.timeformat || form.pattern }
    return form && { kind, pattern: writtenDates[kind] }
  }

  /** Where its choices stand; nothing without any. A "search" asks the server for them while people type. */
  get choicesFrom(): 'design' | 'data set' | 'record' | 'search' | undefined {
    const { browdata, bremote, remotesearch } = this.settings
    if ((this.holds !== 'choice' && this.holds !== 'path') || this.input?.choosesOtherwise) return undefined
    if (isOn(browdata)) return 'record'
    if (this.holds === 'path') return 'data set'
    return isOn(bremote) ? (isOn(remotesearch) ? 'search' : 'data set') : 'design'
  }
}

export const fieldOf = (design: ControlDescriptor): Field => new Field(design)
