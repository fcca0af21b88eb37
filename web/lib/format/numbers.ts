/**
 * A number as text with a fixed count of fraction digits. Halves are found in the number's shortest decimal text,
 * so 1.005 gives 1.01 although the binary value lies slightly below the half.
 */
export function fixedText(value: number, digits: unknown = 0): string {
  const places = Math.trunc(Number(digits)) || 0
  if (places < 0 || places > 20) throw new RangeError('toFixed() digits argument must be between 0 and 20')
  if (!(Math.abs(value) < 1e21)) return String(value)
  if (places === 0) return String(Math.round(value))
  const text = roundedText(plainText(Math.abs(value)), places)
  return value < 0 ? '-' + text : text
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
function plainText(value: number): string {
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
  const scale = 10 ** digits
  const rounded = Number(fixedText(number * scale)) / scale
  const [whole = '', ...fraction] = (fixed ? fixedText(rounded, digits) : plainText(rounded)).split('.')
  return [whole.replace(/\B(?=(\d{3})+$)/g, ','), ...fraction].join('.')
}

const numerals = '零壹贰叁肆伍陆柒捌玖'
const placeUnits = ['仟', '佰', '拾', '']
const groupUnits = ['元', '万', '亿']

/** An amount in Chinese capital numerals; from 10^12 on in digits. */
export function upDigit(amount: unknown): string {
  const value = isAbsent(amount) || amount === '' ? NaN : Number(amount)
  if (Number.isNaN(value)) return ''
  const [whole = '', fraction = ''] = plainText(Math.abs(value)).split('.')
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

/** The sum of the numbers in a list, or in one field of its records; empty and other values are skipped. */
export function doSum(list: readonly unknown[], field?: string): number {
  let sum = 0
  for (const element of list ?? []) {
    const value = field ? (element as Record<string, unknown> | null)?.[field] : element
    if (isAbsent(value) || value === '') continue
    sum += Number(value) || 0
  }
  return sum
}

function isAbsent(value: unknown): value is null | undefined {
  return value === null || value === undefined
}
