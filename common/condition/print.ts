import { isPlainName, isWord, type Condition } from './parse'

/** A value can never end the constant that it stands in. */
const inside = (value: string) => value.replaceAll("'", "''")
const quoted = (value: string) => `'${inside(value)}'`

export const printConstant = (value: string): string => `N${quoted(value)}`

/** A field as people write it. In braces it is one whatever it is called. */
export const printName = (field: string): string => (isPlainName(field) ? field : `{${field}}`)

/** A list's own field, or any other column of its data set. */
export const printField = (field: string, isOwn: boolean): string =>
  isOwn && isWord(field) ? `m.${field}` : `{${field}}`

/** Letters that stand for others in a pattern stand for themselves in brackets. */
export const literal = (value: string) => value.replace(/[[%_]/g, '[$&]')
export const withoutBrackets = (pattern: string) => pattern.replace(/\[([[%_])\]/g, '$1')

/** Fills a comparison such as "like N'%*%'": the value takes the place of "*", letter by letter. */
export const printComparison = (template: string, value: string): string =>
  template.replace('*', () => inside(/^\s*like\b/i.test(template) ? literal(value) : value))

/** A condition as people write it. */
export function printCondition(condition: Condition): string {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return condition.parts
        .map((part) =>
          part.kind === 'and' || part.kind === 'or' ? `(${printCondition(part)})` : printCondition(part),
        )
        .join(` ${condition.kind} `)
    case 'not':
      return `not (${printCondition(condition.part)})`
    case 'compare':
      return `${printName(condition.field)} ${condition.comparison} ${quoted(condition.value)}`
    case 'between':
      return `${printName(condition.field)} between ${quoted(condition.from)} and ${quoted(condition.to)}`
    case 'in':
      return `${printName(condition.field)} in (${condition.values.map(quoted).join(', ')})`
    case 'null':
      return `${printName(condition.field)} is null`
    case 'nothing':
      return 'false'
  }
}
