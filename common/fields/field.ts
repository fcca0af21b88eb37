import { isBlank } from '../blank'
import { isOn, type ControlDescriptor } from '../design'
import type { InputLimits } from '../input-limits'
import type { DateKind } from '../read-date'
import { writtenDates } from '../written'
import { cellInput, inputKind, inputKinds, type InputKind } from './input-kinds'

/** What designers set of an input, by the names in designs. */
export interface InputSettings extends Record<string, unknown> {
  viewtype?: string
  timeformat?: string
  options?: { label?: string; value?: unknown }[]
  datasource?: string
  labelname?: string
  valuename?: string
  placeholder?: string
}

/** How a date or a time is entered and shown. */
export interface DateForm {
  kind: DateKind | 'time'
  pattern: string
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
    return this.isColumn ? cellInput(edittype) : inputKind(type)
  }

  /** What people enter; nothing where they can't enter anything. */
  get holds(): InputKind['holds'] | undefined {
    return this.input?.holds
  }

  /** A column keeps the settings of its editor one level below its own options. */
  get settings(): InputSettings {
    const { options = {} } = this.design
    return (this.isColumn ? (options.options ?? {}) : options) as InputSettings
  }

  /** The design demands a value. */
  get isRequired(): boolean {
    if (this.isColumn) return this.design.allownull !== true
    return isOn(this.holds === 'file' ? this.settings.notempty : this.settings.required)
  }

  /** The design lets people write there. The state of the record and their rights have the last word. */
  get isOpen(): boolean {
    const { disabled, breadonly, locked } = this.settings
    if (this.isColumn) return isOn(this.design.editable) && this.input !== undefined
    return ![disabled, breadonly, locked].some(isOn)
  }

  /** Several values may be chosen, which the field holds joined by commas. */
  get isSeveral(): boolean {
    const several = this.input?.several
    return several === true || (several !== undefined && isOn(this.settings[several]))
  }

  /** How large a number and how long a text it takes. */
  get limits(): InputLimits | undefined {
    const { min, max } = this.settings
    if (this.holds === 'number') return { kind: 'number', min, max }
    // Controls for long texts come with a length that nobody means.
    const isLimited = this.isColumn ? this.holds === 'text' : this.input === inputKinds.text
    return isLimited ? { kind: 'text', length: Number(this.design.textlength) || undefined } : undefined
  }

  /** The decimals of a number; nothing for as many as there are. */
  get decimals(): number | undefined {
    const { precision } = this.settings
    const decimals = isBlank(precision) ? NaN : Number(precision)
    const isMeant = this.holds === 'number' && Number.isInteger(decimals) && decimals >= 0 && decimals <= 20
    return isMeant ? decimals : undefined
  }

  /** Of dates and times. Some ask for a month or a year alone. */
  get dateForm(): DateForm | undefined {
    const { datetype, viewtype, timeformat } = this.settings
    if (this.holds === 'time') return { kind: 'time', pattern: timeformat || 'HH:mm:ss' }
    if (this.holds === 'datetime') return { kind: 'datetime', pattern: writtenDates.datetime }
    if (this.holds !== 'date') return undefined
    const kind = periods.find((period) => period === (datetype || viewtype)) ?? 'date'
    return { kind, pattern: writtenDates[kind] }
  }

  /** Where its choices stand; nothing without any. A "search" asks the server for them while people type. */
  get choicesFrom(): 'design' | 'data set' | 'record' | 'search' | undefined {
    const { browdata, bremote, remotesearch } = this.settings
    if (this.holds !== 'choice' && this.holds !== 'path') return undefined
    if (isOn(browdata)) return 'record'
    if (this.holds === 'path') return 'data set'
    return isOn(bremote) ? (isOn(remotesearch) ? 'search' : 'data set') : 'design'
  }
}

export const fieldOf = (design: ControlDescriptor): Field => new Field(design)
