import { isBlank } from './blank'

/**
 * A number as text with a fixed count of fraction digits. Halves go up as on paper: 1.005 gives 1.01 and 1.5 × 0.35
 * gives 0.53, although both binary values lie slightly below the half.
 */
export function fixedText(value: number, digits: unknown = 0): string {
  const places = Math.trunc(Number(digits)) || 0
  if (places < 0 || places > 20) throw new RangeError('toFixed() digits argument must be between 0 and 20')
  if (!(Math.abs(value) < 1e21)) return String(value)
  const text = decimalText(Math.abs(value), places)
  if (places === 0) return String(Math.round(Number(value < 0 ? `-${text}` : text)))
  const written = roundedText(text, places)
  return value < 0 && /[1-9]/.test(written) ? `-${written}` : written
}

/** A number's text with a comma between groups of three digits. */
export function groupedText(text: string): string {
  const [whole = '', ...fraction] = text.split('.')
  return [whole.replace(/\B(?=(\d{3})+$)/g, ','), ...fraction].join('.')
}

/** In computed numbers, traces of binary arithmetic follow on these digits. */
const significantDigits = 12

/** A positive number without such traces. `places` decimals stay, with the digits that round them. */
export function decimalText(value: number, places: number): string {
  const text = plainText(value)
  const point = text.indexOf('.')
  const kept = Math.max(places + 3, significantDigits - point)
  return point < 0 || text.length <= point + 1 + kept ? text : roundedText(text, kept)
}

function roundedText(text: string, places: number): string {
  const point = text.indexOf('.')
  if (point < 0) return `${text}.${'0'.repeat(places)}`
  const end = point + 1 + places
  const kept = text.slice(0, end).padEnd(end, '0')
  if (text.charAt(end) < '5') return kept
  const raised = String(BigInt(kept.replace('.', '')) + 1n).padStart(places + 1, '0')
  return `${raised.slice(0, -places)}.${raised.slice(-places)}`
}

/** The shortest decimal text of a number, written without an exponent. */
export function plainText(value: number): string {
  const text = String(value)
  if (!text.includes('e')) return text
  const parts = /^(-?)(\d+)(?:\.(\d+))?e([+-]\d+)$/.exec(text)
  if (!parts) return text
  const [, sign = '', whole = '', fraction = '', exponent] = parts
  const shift = Number(exponent)
  return shift < 0
    ? `${sign}0.${'0'.repeat(-shift - 1)}${whole}${fraction}`
    : sign + whole + fraction.padEnd(shift, '0')
}

/**
 * The least and the greatest number that are written like this one with so many decimals. One that is never written like
 * that stands for itself alone, as all do without a count.
 */
export function writtenAlike(value: number, digits?: number): [number, number] {
  const isWritten =
    digits !== undefined &&
    // The ends need one digit more.
    Math.abs(value) * 10 ** digits < 10 ** (storedDigits - 1) &&
    Number(fixedText(value, digits)) === value
  if (!isWritten) return [value, value]
  const half = 0.5 / 10 ** digits
  // Halves go up, also those that lie slightly below.
  const trace = half / 1e5
  const end = (distance: number) => Number((value + distance).toPrecision(storedDigits))
  return [end(-half + (value > 0 ? -trace : trace)), end(half + (value < 0 ? trace : -trace))]
}

/** The number whose like begins or ends with the one in a text, as it was written; any other text as it is. */
export function writtenFor(end: string, side: 'least' | 'greatest'): string {
  if (!/\.\d{4,}$/.test(end)) return end
  const isLeast = side === 'least'
  for (let digits = 0; digits <= storedPlaces; digits++) {
    const half = 0.5 / 10 ** digits
    const text = fixedText(Number(end) + (isLeast ? half : -half), digits)
    if (writtenAlike(Number(text), digits)[isLeast ? 0 : 1] === Number(end)) return text
  }
  return end
}

/** More than these digits or places only computed numbers have. */
const storedDigits = 15
const storedPlaces = 6

function isAsStored(text: string): boolean {
  const places = text.split('.')[1]?.length ?? 0
  return places <= storedPlaces && digitsOf(text) <= storedDigits
}

/** The amount that a difference of amounts stands for: 100.1 - 100.05 - 0.05 is 0, and 50000.1 - 50000 is 0.1. */
function differenceIn(value: number): number | undefined {
  const isComputed = digitsOf(plainText(value)) > significantDigits
  const amount = Number(fixedText(value, differencePlaces))
  return isComputed && amount === Number(fixedText(value, amountPlaces)) ? amount : undefined
}

/** Amounts have so many decimals. In their differences, traces of binary arithmetic follow behind some zeros or nines. */
const amountPlaces = 4
const differencePlaces = 8

/**
 * A number as a field of a data model keeps it: with the decimals that the model names, else as it is. Only the traces of
 * binary arithmetic go, which no filter would find again: 2140.5099999999998 is 2140.51.
 */
export function storedNumber(value: number, precision?: unknown): number {
  if (!Number.isFinite(value)) return value
  const places = isBlank(precision) ? -1 : Number(precision)
  if (places >= 0 && places <= 20) return Number(fixedText(value, places))
  if (isAsStored(plainText(value))) return value
  const difference = differenceIn(value)
  if (difference !== undefined) return difference
  const short = Number(value.toPrecision(significantDigits))
  return digitsOf(plainText(short)) < significantDigits - 1 ? short : Number(value.toPrecision(storedDigits))
}

/**
 * A value as it is shown without a pattern. A number keeps all digits that an amount can have; in computed ones, what
 * follows on the twelfth digit goes, but two places stay.
 */
export function shownNumber(value: unknown): unknown {
  if (typeof value !== 'number' || Number.isInteger(value) || isAsStored(plainText(value))) return value
  const difference = differenceIn(value)
  if (difference !== undefined) return difference
  return Math.abs(value) < 10 ** (significantDigits - 2)
    ? Number(value.toPrecision(significantDigits))
    : Number(fixedText(value, 2))
}

/** A value as a chart or another widget shows it: quotients without an end are rounded, others are left as they are. */
export function shownFigure(value: unknown): unknown {
  const text = typeof value === 'number' ? plainText(value) : value
  if (typeof text !== 'string' || !/^-?\d+\.\d{7,}$/.test(text)) return shownNumber(value)
  const shown = shownNumber(Number(text))
  if (digitsOf(plainText(Number(shown))) < 11) return typeof value === 'number' ? shown : value
  const number = Number(text)
  return Math.abs(number) < 1 ? Number(number.toPrecision(2)) : Number(fixedText(number, 2))
}

const digitsOf = (text: string) => text.replace(/^[-0.]+|\./g, '').length
