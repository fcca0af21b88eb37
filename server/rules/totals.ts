import { tokensOf } from '../company/parameters'

/** With several arguments, "max" and "min" choose among these. */
const totalling = /^(count|sum|total|avg|min|max|group_concat|string_agg)$/
/** Each makes several rows of one total, or may leave none. */
const dividing = /^(group|having|over|offset|union|intersect|except)$/

/** Whether a query adds up whatever it finds, as "select count(*) from …" does: it gives a row also where nothing is found. */
export function isTotal(sql: string): boolean {
  const own = withoutInner(tokensOf(sql.toLowerCase()))
  const end = own.indexOf('from')
  const columns = own.slice(0, end < 0 ? own.length : end)
  const totals = (name: string, at: number) =>
    totalling.test(name) && columns[at + 1] === '(' && !(/^m/.test(name) && hasSeveral(columns, at + 1))
  return columns.some(totals) && !own.some((token) => dividing.test(token))
}

/** The tokens of a query but for those of the queries within it. */
function withoutInner(tokens: readonly string[]): string[] {
  let depth = 0
  return tokens.filter((token, at) => {
    if (depth || (token === '(' && /^(select|with|values)$/.test(tokens[at + 1] ?? ''))) {
      depth += { '(': 1, ')': -1 }[token] ?? 0
      return false
    }
    return true
  })
}

/** Whether there are several arguments in the brackets that open there. */
function hasSeveral(tokens: readonly string[], start: number): boolean {
  let depth = 0
  for (const token of tokens.slice(start)) {
    depth += { '(': 1, ')': -1 }[token] ?? 0
    if (!depth) return false
    if (depth === 1 && token === ',') return true
  }
  return false
}
