import { isBlank } from '../blank'
import { readDate } from '../read-date'
import { say, type Words } from '../sentence'
import type { WashRule } from './process'

/** As numbers are written; "007" is a code. */
const isNumeral = (text: string): boolean => /^-?(0|[1-9]\d*)(\.\d+)?$/.test(text)

const isStoredDate = (text: string) =>
  /^\d{4}-\d\d-\d\d( \d\d:\d\d:\d\d)?$/.test(text) && readDate(text) !== undefined

/** Numbers, dates and times have no other letters, so a rule that looks for one leaves them alone. */
const isInNumbers = (text: string) => /^[-+.:\d\sTe]*$/.test(text)

/** Dates that are written as records hold them can be compared as such. */
export const datePatterns = { date: 'yyyy-MM-dd', datetime: 'yyyy-MM-dd HH:mm:ss' }

/** The type of a column whose dates are written like this. */
export const typeOfPattern = (pattern: string): 'date' | 'datetime' | 'text' =>
  pattern === datePatterns.date ? 'date' : pattern === datePatterns.datetime ? 'datetime' : 'text'

type Changed<Type> = Type | 'text' | 'date' | 'datetime'

/** The type that a field has once a rule has changed its values: designers read it, and later nodes go by it. */
export function typeAfter<Type extends string | undefined>(
  rule: WashRule,
  name: string,
  type: Type,
): Changed<Type> {
  const { fieldname, cols, paddingfields, replacestr, leftstr, rightstr } = rule
  const entry = cols?.find((field) => field.fieldname === name)
  const named = rule.name === 'padding' && Array.isArray(paddingfields) ? paddingfields : [fieldname]
  // A list of fields counts alone, whatever was picked above it last.
  if (cols?.length ? !entry : !named.includes(name)) return type
  switch (rule.name) {
    case 'padding':
    case 'delstr':
    case 'datadim':
    case 'md5':
    case 'hash':
      return 'text'
    case 'addstr':
      return isBlank(leftstr) && isBlank(rightstr) ? type : 'text'
    case 'replace':
      return isInNumbers(String(replacestr)) ? 'text' : type
    case 'nullreplace': {
      const value = entry?.newvalue ?? ''
      const fits = type === 'number' ? isNumeral : isStoredDate
      return isBlank(value) || fits(value) ? type : 'text'
    }
    case 'dateformat':
      return entry?.formatstr?.trim() ? typeOfPattern(entry.formatstr) : type
    default:
      return type
  }
}

/** The numbers that a rule can't do without: what they are called, and the least. */
const numbers: Record<string, (rule: WashRule) => [value: unknown, title: string, least: number][]> = {
  padding: ({ locklen, maxlen }) => (String(locklen) === '1' ? [[maxlen, '填充后长度', 1]] : []),
  delstr: ({ delnum }) => [[delnum, '删除字符数量', 1]],
  datadim: ({ startnum, dimlen }) => [
    [startnum, '起始位置', 0],
    [dimlen, '模糊长度', 0],
  ],
}

/** Without its number a rule would leave every value as it is. */
export function numberFault(rule: WashRule): Words | undefined {
  const wrong = numbers[rule.name]?.(rule).find(([value, , least]) => {
    const number = isBlank(value) ? NaN : Number(value)
    return !(Number.isInteger(number) && number >= least && number <= 10_000)
  })
  if (!wrong) return undefined
  const [value, title] = wrong
  return isBlank(value) ? say`没有填写${title}` : say`请填写有效的${title}`
}
