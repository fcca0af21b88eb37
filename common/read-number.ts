import { halfWidth } from './half-width'

const shares = { '%': 'e-2', '‰': 'e-3' }

/** Multiplies the number, or makes it a date or a time. */
const noUnit = '百千万亿年月日号时点分秒'
/** "12元", "12 kg". Latin letters stand apart: "12o" is a slip. */
const unit = new RegExp(`(?<=\\d)(?:\\s+[a-z/²³]+|\\s*(?:(?![${noUnit}])\\p{Script=Han})+)$`, 'iu')

/**
 * The number that a text or a cell stands for, also with group commas, wide digits, a currency or a unit, or as a share:
 * "25%" is 0.25.
 */
export function readNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  const text = halfWidth(String(value ?? ''))
    .trim()
    .replace(/^([+-]?)[¥￥$€£]\s*/, '$1')
    .replace(unit, '')
    .replace(/(\d)\s*([%‰])$/, (_match, digit: string, sign: keyof typeof shares) => digit + shares[sign])
  if (!text) return undefined
  const number = Number(/^[+-]?\d{1,3}(,\d{3})+(\.\d+)?(e-\d)?$/.test(text) ? text.replaceAll(',', '') : text)
  return Number.isFinite(number) ? number : undefined
}
