import type { Row, SqlValue } from './database'

/** What is read from the database. */
export interface Lookups {
  all<Found = Row>(sql: string, ...values: SqlValue[]): Found[]
  one<Found = Row>(sql: string, ...values: SqlValue[]): Found | undefined
  /** The first column alone, of all rows. */
  list<Value = string>(sql: string, ...values: SqlValue[]): Value[]
  /** The same of the first row, if there is one. */
  value<Value = string>(sql: string, ...values: SqlValue[]): Value | undefined
  has(sql: string, ...values: SqlValue[]): boolean
}

export function lookupsBy(all: Lookups['all']): Lookups {
  const list = <Value>(sql: string, ...values: SqlValue[]) =>
    all(sql, ...values).map((row) => Object.values(row)[0] as Value)
  return {
    all,
    one: <Found>(sql: string, ...values: SqlValue[]) => all<Found>(sql, ...values)[0],
    list,
    value: <Value>(sql: string, ...values: SqlValue[]) => list<Value>(sql, ...values)[0],
    has: (sql, ...values) => all(sql, ...values).length > 0,
  }
}

/** Ends work that has looked up for long. It can begin anew and comes further: it gets the answers that it had. */
export class Pause extends Error {}

/** In milliseconds. */
const longestLook = 20

/** Reads for each question once: the nodes of a flow ask for much the same. Whoever can go on later may be `pausing`. */
export function rememberedLookups(db: Lookups, isPausing = false): Lookups {
  const answers = new Map<string, unknown[]>()
  let spent = 0

  function all<Found>(sql: string, ...values: SqlValue[]): Found[] {
    const question = JSON.stringify([sql, values])
    const known = answers.get(question)
    if (known) return known as Found[]
    if (isPausing && spent > longestLook) {
      spent = 0
      throw new Pause('lookups')
    }
    const begun = performance.now()
    const answer = db.all<Found>(sql, ...values)
    spent += performance.now() - begun
    answers.set(question, answer)
    return answer
  }

  return lookupsBy(all)
}
