import { writtenNumber } from '@common/written'
import { fixedText, formatMoney, formatNumber, patternDigits } from '@/lib/format/numbers'
import { readValue, type ValueForm } from '@/lib/read-value'
import { isBlank, textOf } from '../../item/item'

/** The settings of a design, where numbers may be texts or missing. */
export interface NumberRule {
  min?: unknown
  max?: unknown
  step?: unknown
  /** Decimals, or "any" for as many as there are. */
  precision?: unknown
  /** How it is shown, such as "#,###.00". */
  pattern?: unknown
  /** "12.50" is shown as "12.5", as far as no pattern says how many decimals there are. */
  hidesZeros?: boolean
}

const numberOr = (value: unknown, fallback: number) =>
  isBlank(value) || Number.isNaN(Number(value)) ? fallback : Number(value)

/** More than anybody types; what follows are traces of binary arithmetic. */
const mostDecimals = 10

export function numberForm({ min, max, precision }: NumberRule): ValueForm {
  return { kind: 'number', digits: precision === 'any' ? mostDecimals : numberOr(precision, 0), min, max }
}

/** A stored number as it is typed. */
export function typedText(value: unknown, { precision }: NumberRule): string {
  if (isBlank(value)) return ''
  return Number.isNaN(Number(value)) || isBlank(precision) || precision === 'any'
    ? textOf(typeof value === 'number' ? formatNumber(value, mostDecimals) : value)
    : fixedText(Number(value), numberOr(precision, 0))
}

/** The same as its input shows it until somebody types. A pattern hides none of the field's decimals. */
export function shownText(value: unknown, rule: NumberRule): string {
  const { precision, pattern } = rule
  if (isBlank(value) || Number.isNaN(Number(value))) return typedText(value, rule)
  if (textOf(pattern).startsWith('#')) {
    const digits = Math.max(patternDigits(pattern), numberOr(precision, 0))
    return formatMoney(value, digits, true) ?? ''
  }
  if (isBlank(precision) || precision === 'any') return typedText(value, rule)
  const digits = numberOr(precision, 0)
  const [, decimals = ''] = fixedText(Number(value), digits).split('.')
  return writtenNumber(Number(value), rule.hidesZeros ? decimals.replace(/0+$/, '').length : digits)
}

export function moved(value: unknown, direction: 1 | -1, rule: NumberRule): number {
  const next = numberOr(value, 0) + direction * numberOr(rule.step, 1)
  return Number(readValue(next, numberForm(rule)).value)
}
