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

/** How fields and constants are written. */
interface Writing {
  field(name: string): string
  constant(value: string): string
}

/** A condition as people write it, unless told otherwise. */
export function printCondition(
  condition: Condition,
  writing: Writing = { field: printName, constant: quoted },
): string {
  const { field, constant } = writing
  const print = (part: Condition) => printCondition(part, writing)
  switch (condition.kind) {
    case 'and':
    case 'or':
      return condition.parts
        .map((part) => (part.kind === 'and' || part.kind === 'or' ? `(${print(part)})` : print(part)))
        .join(` ${condition.kind} `)
    case 'not':
      return `not (${print(condition.part)})`
    case 'compare':
      return `${field(condition.field)} ${condition.comparison} ${constant(condition.value)}`
    case 'between':
      return `${field(condition.field)} between ${constant(condition.from)} and ${constant(condition.to)}`
    case 'in':
      return `${field(condition.field)} in (${condition.values.map(constant).join(', ')})`
    case 'null':
      return `${field(condition.field)} is null`
    case 'nothing':
      return 'false'
  }
}
