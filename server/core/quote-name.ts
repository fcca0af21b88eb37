/** The name of a column or table as a statement takes it: in quotes "order" and "group" are names like any other. */
export const quoteName = (name: string): string => `"${name.replaceAll('"', '""')}"`

/** For what an index is made of; all other values are bound. */
export const quoteText = (text: string): string => `'${text.replaceAll("'", "''")}'`
