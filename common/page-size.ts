/** How many rows a control shows on a page, also where its design doesn't say so. */
export const pageSize = ({ type, pagesize }: { type?: string; pagesize?: unknown }): number =>
  Number(pagesize) || (type === 'card' ? 50 : 100)
