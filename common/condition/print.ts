/** A value can never end the constant that it stands in. */
const inside = (value: string) => value.replaceAll("'", "''")

export const printConstant = (value: string): string => `N'${inside(value)}'`

/** A list's own field, or any other column of its data set. */
export const printField = (field: string, isOwn: boolean): string => (isOwn ? `m.${field}` : `{${field}}`)

/** Letters that stand for others in a pattern stand for themselves in brackets. */
const literal = (value: string) => value.replace(/[[%_]/g, '[$&]')

/** Fills a comparison such as "like N'%*%'": the value takes the place of "*", letter by letter. */
export const printComparison = (template: string, value: string): string =>
  template.replace('*', () => inside(/^\s*like\b/i.test(template) ? literal(value) : value))
