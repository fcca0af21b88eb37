/*
 * A data set that is called like something of the record goes by "list:" and its name on its form, and in the design of
 * its controls.
 */

export const apart = 'list:'

/** The name by which the server and openers know a data set. */
export const listName = (source: string): string =>
  source.startsWith(apart) ? source.slice(apart.length) : source
