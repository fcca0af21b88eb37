/** A value can never end the constant that it stands in. */
const inside = (value: string) => value.replaceAll("'", "''")

export const printConstant = (value: string): string => `N'${inside(value)}'`

/** A list's own field, or any other column of its data set. */
export const printField = (field: string, isOwn: boolean): string => (isOwn ? `m.${field}` : `{${field}}`)

/** Fills a comparison such as "like N'%*%'": the value takes the place of "*". */
export const printComparison = (template: string, value: string): string =>
  template.replace('*', () => inside(value))
