import type { Db, SqlValue } from './database'

/** Reads what work on a flow doesn't change: people, departments and what fields can hold. */
export type Lookups = Pick<Db, 'all' | 'one'>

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

  return { all, one: <Found>(sql: string, ...values: SqlValue[]) => all<Found>(sql, ...values)[0] }
}
