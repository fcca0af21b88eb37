import { isRefused } from '@common/reply'
import { operations } from '../../server/operations'
import { differences, type Contents } from './contents'
import type { Loss } from './proxy'

/** What is kept for repeats alone. */
const notes = ['answers', 'made']
/** Of a save that comes again as a later one: when each came, and who has sent it. */
const savings = [...notes, 'record_log']
/** The demo company has none of these that would change anything, so what is kept for repeats must do. */
const idle = ['execrespone', 'execrespone1', 'docompute', 'exreflection']

/** The plug-in that sends documents names no requests. Each document takes the place of the one before. */
const unnamed = ['savevodocument', 'sysrun_savevodocument']

const changeOf = (operation: string) => operations.find(({ name }) => name === operation)?.declaration.changes

const short = (text: string) => text.slice(0, 200)

function isDenied(body: string): boolean {
  try {
    return isRefused(JSON.parse(body))
  } catch {
    return false
  }
}

const without = (contents: Contents, tables: readonly string[]): Contents =>
  new Map([...contents].filter(([table]) => !tables.includes(table)))

/** Who presses again may send a later try, which puts its own in the place of what the first has made. */
function growth(before: Contents, after: Contents): string[] {
  return [...without(after, savings)].flatMap(([table, { length }]) => {
    const former = before.get(table)?.length ?? 0
    return length === former ? [] : [`${table}: ${former} rows became ${length}`]
  })
}

/** What is wrong with the way in which a lost answer was made up for; `before` is from before it all. */
export function faultsOf({ operation, way, lost, repeated }: Loss<Contents>, before: Contents): string[] {
  if (!lost) return ['no answer was lost']
  if (isDenied(lost.body)) return [`the first request was refused: ${short(lost.body)}`]
  if (!repeated) return ['nothing came again']
  const left = idle.includes(operation) ? [] : notes
  const isDoneAgain = way === 'gateway error' && changeOf(operation) === 'again'
  const changed =
    lost.asked === repeated.asked && !isDoneAgain && !unnamed.includes(operation)
      ? differences(lost.state, without(repeated.state, left))
      : growth(lost.state, repeated.state)
  return [
    // Whoever is signed out already has what they wanted.
    ...(isDenied(repeated.body) && operation !== 'sysrun_clearlogin'
      ? [`the repeat was refused: ${short(repeated.body)}`]
      : []),
    ...changed.map((line) => `the repeat changed ${line}`),
    ...(differences(before, without(lost.state, left)).length ? [] : ['the first request changed nothing']),
  ]
}
