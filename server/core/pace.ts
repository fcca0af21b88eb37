import { AsyncLocalStorage } from 'node:async_hooks'
import { setImmediate } from 'node:timers'
import { addTo } from '../../common/add-to'

/** How long work goes on before the other requests are served, in milliseconds. */
const timeSlice = 10
let sliceStart = 0
const isSliceOver = () => performance.now() - sliceStart >= timeSlice

interface Asker {
  /** Or an address. */
  person: string
  /** Lets their next request begin. */
  makeRoom: () => Promise<void>
}
const asker = new AsyncLocalStorage<Asker>()
/** Whatever is done in there counts for this person, or for whoever they are at this address. */
export const workFor = <Result>(person: Asker, work: () => Result): Result => asker.run(person, work)
/** Work awaits this before it waits for a query or another server. */
export const makeRoom = async (): Promise<void> => asker.getStore()?.makeRoom()

/** Work that goes on, one piece of it each time the server has looked for new requests: a line for each person. */
const lines = new Map<string | undefined, (() => void)[]>()

let hasNewCaller = false
/** Since the last piece of work. */
let lookStart = 0
/** Of callers that stand in line, the server lets in one each time it looks. */
export const lookAgain = () => (hasNewCaller = true)

function goOn(): void {
  lookStart ||= performance.now()
  // One caller may come again and again, so the work goes on in between.
  if (hasNewCaller && performance.now() - lookStart < timeSlice) {
    hasNewCaller = false
    setImmediate(goOn)
    return
  }
  lookStart = 0
  sliceStart = performance.now()
  // Everybody in turn, however much each of them has under way.
  const [[person, line] = [undefined, []]] = lines
  const begin = line.shift()
  lines.delete(person)
  if (line.length) lines.set(person, line)
  if (lines.size) setImmediate(goOn)
  begin?.()
}

function standInLine(person: string | undefined, begin: () => void): void {
  if (!lines.size) setImmediate(goOn)
  addTo(lines, person, begin)
}

/** Long work awaits this between its pieces: the server has one thread for all requests. */
export async function yieldToOthers(): Promise<void> {
  if (!isSliceOver()) return
  await new Promise<void>((resume) => standInLine(asker.getStore()?.person, resume))
}

/** Begins a request once all callers are in: else whoever comes last would wait for the requests of all before them. */
export function beginInTurn(person: string, begin: () => void): void {
  if (hasNewCaller || lines.size) standInLine(person, begin)
  else begin()
}

/** Works through a long list and lets other requests be served in between. */
export async function eachInPieces<Item>(items: Iterable<Item>, work: (item: Item) => void): Promise<void> {
  for (const item of items) {
    work(item)
    if (isSliceOver()) await yieldToOthers()
  }
}

export async function mapInPieces<Item, Result>(
  items: Iterable<Item>,
  resultOf: (item: Item) => Result,
): Promise<Result[]> {
  const results: Result[] = []
  await eachInPieces(items, (item) => results.push(resultOf(item)))
  return results
}
