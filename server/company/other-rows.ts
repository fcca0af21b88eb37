interface Statement {
  words: readonly string[]
  /** The words between two places as the designer has written them. */
  written(start: number, end: number): string
  /** The next of the wanted words in a direction, past whatever stands in brackets. */
  next(at: number, step: 1 | -1, ...wanted: RegExp[]): number
}

type Span = readonly [start: number, end: number]

const nextTable = /^([),;]|join|where|group|having|window|order|limit|union|except|intersect)$/

/**
 * Tells whether one side of a difference is the other side's column in another row of the same table, as the month before is:
 * "m a left join m b", or a query for that row. There may be none, which doesn't count as 0.
 */
export function otherRows({ words, written, next }: Statement): (side: Span, other: Span) => boolean {
  const word = (at: number) => words[at] ?? ';'

  /** The tables and queries behind a "from", and what they are called there. */
  function tablesFrom(from: number) {
    const tables: { rows: string; name: string; mayMiss: boolean }[] = []
    for (let at = from; /^(from|join|,)$/.test(word(at)); at = next(at, 1, nextTable)) {
      const end = word(at + 1) === '(' ? next(at + 1, 1, /^\)$/) + 1 : at + 2
      const called = word(end) === 'as' ? end + 1 : end
      const named = /^(on|using)$/.test(word(end)) ? at + 1 : called
      tables.push({
        rows: written(at + 1, end)
          .toLowerCase()
          .replace(/\s+/g, ' '),
        name: written(named, named + 1).toLowerCase(),
        mayMiss: /^(left|outer)$/.test(word(at - 1)),
      })
    }
    return tables
  }

  const joined = new Set<string>()
  for (const [at, each] of words.entries()) {
    const tables = each === 'from' ? tablesFrom(at) : []
    for (const table of tables)
      if (table.mayMiss && tables.some((other) => other !== table && other.rows === table.rows))
        joined.add(table.name)
  }

  /** The "from" of the query to which an expression belongs. */
  function fromAround(at: number): number {
    do at = next(at, -1, /^(\(|case|from|select)$/)
    while (/^(\(|case)$/.test(word(at)))
    return word(at) === 'select' ? next(at, 1, /^(from|\))$/) : at
  }

  return ([start, end], other) => {
    const others = words.slice(...other)
    if (word(start) !== '(' || word(start + 1) !== 'select')
      return words
        .slice(start, end)
        .some(
          (_, at) =>
            word(start + at + 1) === '.' &&
            others.includes(word(start + at + 2)) &&
            joined.has(written(start + at, start + at + 1).toLowerCase()),
        )
    const from = next(start + 1, 1, /^(from|\))$/)
    const column = words.slice(start + 2, from)
    // A sum of no rows is 0.
    if (column.some((each) => /^(count|sum|total)\(\)$/.test(each))) return false
    const [own] = tablesFrom(from)
    const isSame = tablesFrom(fromAround(start)).some(({ rows }) => rows === own?.rows)
    return isSame && column.some((each) => /^[\p{L}_"`[][^(]*$/u.test(each) && others.includes(each))
  }
}
