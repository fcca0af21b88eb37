import { halfWidthFigures } from './half-width'
import { storedNumber } from './rounding'

const shares = { '%': 'e-2', '‰': 'e-3' }
const share = /(\d)\s*([%‰])$/
/** "0,335" is no such number: its comma stands for the point. */
const grouped = /^[+-]?[1-9]\d{0,2}(,\d{3})+(\.\d+)?(e-\d)?$/

/** A number of more digits before the point has lost some on its way. */
export const mostDigits = 15

/**
 * What multiplies the number, is one itself, or makes it a date or a time, and the side of an account on which it stands.
 * "两" is a weight, too.
 */
const noUnit = {
  han: '〇零一二三四五六七八九十壹贰貳叁參肆伍陆陸柒捌玖拾廿卅百佰千仟万萬亿億兆打半成折角年月日号號时時点點分秒刻借贷貸',
  latin: '[kKwM]|[mb]n|[mb]io|mrd|tsd|hundred|thousand|[mb]illion|dozen|lakh|crore|[ap]m|AM|PM|[CcDd][Rr]',
}
/** "12元", "12 kg". Latin letters stand apart: "12o" is a slip. */
const unit = new RegExp(
  `(?<=\\d)(?:\\s+(?!(?:${noUnit.latin})$)[a-zA-Z/²³]+|\\s*(?:(?![${noUnit.han}])\\p{Script=Han})+)$`,
  'u',
)

/**
 * The number that a text or a cell stands for, also with group commas, wide digits, a currency or a unit, or as a share:
 * "25%" is 0.25. A text of more digits than a number can keep is none: a card's number, say. Nor is a share for a field of
 * too few `digits`: whoever types "5%" where one decimal is kept means 5, not 0.1.
 */
export function readNumber(value: unknown, digits?: number): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  const text = halfWidthFigures(String(value ?? ''))
    .trim()
    // The minus of typeset tables and web pages.
    .replace('\u2212', '-')
    // Accountants put what is below 0 in brackets.
    .replace(/^([¥￥$€£]?)\s*\(\s*([¥￥$€£]?\s*[\d.][^()]*)\)$/, '-$1$2')
    // Ledgers print the minus behind an amount. "12-" is a slip.
    .replace(/^([^+-].*\.\d\d)-$/, '-$1')
    .replace(/^([+-]?)[¥￥$€£]\s*/, '$1')
    .replace(unit, '')
  if (!text) return undefined
  const plain = text.replace(
    share,
    (_match, digit: string, sign: keyof typeof shares) => digit + shares[sign],
  )
  const number = Number(grouped.test(plain) ? plain.replaceAll(',', '') : plain)
  if (share.test(text) && storedNumber(number, digits) !== storedNumber(number)) return undefined
  return Math.abs(number) < 10 ** mostDigits ? number : undefined
}
