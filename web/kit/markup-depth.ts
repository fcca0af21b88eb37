/** Browsers take minutes to read elements that lie deeper in each other than in any honest mail. */
const deepest = 2000
/** Those that end by themselves. */
const selfEnding =
  /^(?:area|base|br|col|d[dt]|embed|hr|img|input|li|link|meta|option|p|source|t[dhr]|tbody|tfoot|thead|track|wbr)$/

/** Of a mail that is too deep, the bare text. */
export function withoutDepths(html: string): string {
  const open = new Map<string, number>()
  let depth = 0
  for (const [, end, tag = ''] of html.matchAll(/<(\/?)([a-z][^\s/>]*)/gi)) {
    const name = tag.toLowerCase()
    const count = open.get(name) ?? 0
    if (selfEnding.test(name) || (end && !count)) continue
    const step = end ? -1 : 1
    open.set(name, count + step)
    depth += step
    if (depth > deepest) return html.replace(/<[^<>]*>/g, ' ')
  }
  return html
}
