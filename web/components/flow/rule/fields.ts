import type { ListedField } from '@common/flow/map'
import type { RuleParameter } from '@common/flow/rules'

const isHead = ({ bhead }: ListedField) => bhead === '是'
const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)

/** The head's fields first, then table by table; in a table by their names. */
export const inOrder = (fields: readonly ListedField[]): ListedField[] =>
  [...fields].sort(
    (one, other) =>
      compare(other.bhead, one.bhead) ||
      compare(one.ctabtext, other.ctabtext) ||
      compare(one.cfieldname, other.cfieldname),
  )

export const bodyTitles = (fields: readonly ListedField[]): string[] => [
  ...new Set(fields.filter((field) => !isHead(field)).map(({ ctabtext }) => ctabtext)),
]

export const isSummed = ({ paratype = '' }: RuleParameter): boolean =>
  ['sum', 'max', 'min', 'avg'].includes(paratype)

/** The fields from which a parameter can take its value. */
export function fieldsFor(param: RuleParameter, fields: readonly ListedField[]): ListedField[] {
  if (param.paratype === 'head') return fields.filter(isHead)
  const isNumeric = param.paratype === 'sum' || param.paratype === 'avg'
  return fields.filter(
    (field) => field.ctabtext === param.tabtext && (!isNumeric || field.cdbtype === '数字'),
  )
}
