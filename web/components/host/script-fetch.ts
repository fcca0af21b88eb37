import { tracked } from '@/lib/request/tracking'
import { onBehalfOf, type Run } from './run'

/** A request like any other, and so is the reading of what it brings. */
export async function fetchFor(run: Run, ...given: Parameters<typeof fetch>): Promise<Response> {
  findClock(run, ...given)
  const response = await onBehalfOf(run, () => tracked(fetch(...given)))
  for (const read of ['json', 'text', 'blob', 'arrayBuffer', 'formData'] as const)
    response[read] = () => onBehalfOf(run, () => tracked(Response.prototype[read].call(response)))
  return response
}

const clockAfter = 10_000
const clockRounds = 3

/**
 * A script that goes on asking one address alone and writing the answer into the record shows a device or waits for
 * something outside, and may never end. Whatever else takes long is completing the record.
 */
function findClock(run: Run, asked: RequestInfo | URL, options?: RequestInit): void {
  if (!run.tie) return
  const address = asked instanceof Request || options?.body ? undefined : String(asked)
  const { repeated, hasWritten } = run
  run.hasWritten = false
  if (!address || !hasWritten || repeated?.address !== address) {
    run.repeated = address ? { address, since: Date.now(), rounds: 0 } : undefined
    return
  }
  repeated.rounds++
  if (repeated.rounds < clockRounds || Date.now() - repeated.since < clockAfter) return
  run.isGivenUp = true
  // Begun by the form itself, it shows the device for all records.
  const { isEdited, data } = run.tie.record ?? {}
  if (!isEdited && !data?.keyid) run.tie = undefined
}
