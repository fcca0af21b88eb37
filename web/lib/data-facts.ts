import { toRaw } from 'vue'

/** What is known of a list or record beside what it holds. It lies in it, and is neither sent nor copied with its rows. */
const facts = Symbol('facts')

interface DataFacts {
  /** Stands for a data set until that has answered. */
  isAwaited?: true
  /** How many rows a list has, by those of them that are here. */
  total?: number | undefined
  /** When it came. */
  since?: Date
}

function withFacts<Data extends object>(data: Data, known: DataFacts): Data {
  if (Object.isExtensible(toRaw(data)))
    Object.defineProperty(toRaw(data), facts, { configurable: true, value: known })
  return data
}

const factsOf = (data: object): DataFacts => (toRaw(data) as { [facts]?: DataFacts })[facts] ?? {}

/** For the empty lists and records that stand for data sets until those have answered. */
export const untilAnswered = <Data extends object>(data: Data): Data => withFacts(data, { isAwaited: true })

export function isPlaceholder(data: unknown): boolean {
  return data === undefined || (typeof data === 'object' && data !== null && !!factsOf(data).isAwaited)
}

/** For what a load brings. Queries may count their rows in each of them. */
export function answered<Data>(data: Data, total: unknown = countedIn(data)): Data {
  const isData = typeof data === 'object' && data !== null
  if (!isData) return data
  return withFacts(data, {
    total: total === undefined ? factsOf(data).total : Number(total),
    since: new Date(),
  })
}

const countedIn = (data: unknown): unknown =>
  Array.isArray(data)
    ? (data[0] as { zolva_totalcount?: unknown } | null | undefined)?.zolva_totalcount
    : undefined

/** For rows in the place of others: scripts make copies of them, of which the same is known. */
export function goOnFrom(former: unknown, rows: unknown): void {
  if (!Array.isArray(former) || !Array.isArray(rows) || former.length !== rows.length) return
  if (!Object.keys(factsOf(rows)).length) withFacts(rows, factsOf(former))
}

/** When the data came that are here. */
export const answeredAt = (data: unknown): Date | undefined =>
  typeof data === 'object' && data !== null ? factsOf(data).since : undefined

/** For whoever draws rows as if they were all: how many there are, where some are missing. */
export function wholeLength(rows: unknown): number | undefined {
  const total = Array.isArray(rows) ? factsOf(rows).total : undefined
  return total !== undefined && total > (rows as unknown[]).length ? total : undefined
}
