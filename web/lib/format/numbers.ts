import { readNumber } from '@common/read-number'
import { decimalText, fixedText, groupedText, plainText, shownFigure } from '@common/rounding'
import { Sum } from '@common/sum'
import { isLine } from '../lines'
import { textOf } from './text'

export { fixedText, shownFigure, shownNumber } from '@common/rounding'

/** Puts the rounding rule in place of the standard conversion for the whole page, libraries included. */
export function installNumberRule(): void {
  Object.defineProperty(Number.prototype, 'toFixed', {
    value: function toFixed(this: number, digits?: number) {
      return fixedText(this.valueOf(), digits)
    },
    writable: true,
    configurable: true,
  })
}

/** The rounded number; nothing for what is no number. */
export function formatNumber(value: unknown, digits?: number): number | undefined {
  const number = isAbsent(value) ? NaN : Number(value)
  return Number.isNaN(number) ? undefined : Number(fixedText(number, digits))
}

/** An amount with a comma between groups of three digits. */
export function formatMoney(value: unknown, digits = 0, fixed = false): string | undefined {
  if (isAbsent(value)) return undefined
  const number = Number(value)
  if (Number.isNaN(number)) return ''
  const rounded = Number(fixedText(number, digits))
  return groupedText(fixed ? fixedText(rounded, digits) : plainText(rounded))
}

/** The fraction digits of a pattern like "#,###.00". */
export function patternDigits(pattern: unknown): number {
  const text = textOf(pattern)
  const point = text.indexOf('.')
  return point > 0 ? text.length - point - 1 : 0
}

/** The measure that a text stands for, with commas or in percent: "12%" is 12 of 100. */
export const readMeasure = (text: string): number | undefined => readNumber(text.trim().replace(/%$/, ''))

/** A value as a chart draws it. Web services and queries write amounts as texts. */
export function measured(value: unknown): unknown {
  const shown = shownFigure(value)
  return typeof shown === 'string' && Number.isNaN(Number(shown)) ? (readMeasure(shown) ?? shown) : shown
}

/** A measure as charts and cards write it, with all its decimals. */
export const amountText = (value: unknown): string =>
  typeof value === 'number' ? groupedText(plainText(value)) : textOf(value)

const numerals = '零壹贰叁肆伍陆柒捌玖'
const placeUnits = ['仟', '佰', '拾', '']
const groupUnits = ['元', '万', '亿']

/** An amount in Chinese capital numerals; from 10^12 on in digits. */
export function upDigit(amount: unknown): string {
  const value = isAbsent(amount) || amount === '' ? NaN : Number(amount)
  if (Number.isNaN(value)) return ''
  const [whole = '', fraction = ''] = decimalText(Math.abs(value), 2).split('.')
  if (whole.length > 12) return plainText(value)
  const text = (wholeNumerals(whole) + (fractionNumerals(fraction) || '整'))
    .replace(/(零.)*零元/, '元')
    .replace(/(零.)+/g, '零')
    .replace(/^整$/, '零元整')
  return value < 0 ? '欠' + text : text
}

function fractionNumerals(fraction: string): string {
  return ['角', '分']
    .map((unit, place) =>
      Number(fraction[place]) > 0 ? numerals.charAt(Number(fraction[place])) + unit : '',
    )
    .join('')
}

function wholeNumerals(whole: string): string {
  if (whole === '0') return ''
  let text = ''
  for (let end = whole.length, group = 0; end > 0; end -= 4, group++) {
    const digits = whole.slice(Math.max(0, end - 4), end)
    const units = placeUnits.slice(-digits.length)
    const written = units.map((unit, place) => numerals.charAt(Number(digits[place])) + unit).join('')
    text = (written.replace(/(零.)*零$/, '') || '零') + groupUnits[group] + text
  }
  return text
}

/** The sum of the numbers in a list, or in one field of its lines; empty and other values are skipped. */
export function doSum(list: readonly unknown[], field?: string): number {
  const sum = new Sum()
  for (const element of list ?? []) {
    const value = field ? (element as Record<string, unknown> | null)?.[field] : element
    if (isAbsent(value) || value === '' || !isLine(element)) continue
    sum.add(Number(value) || 0)
  }
  return sum.total
}

function isAbsent(value: unknown): value is null | undefined {
  return value === null || value === undefined
}
