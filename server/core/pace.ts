import { setImmediate } from 'node:timers/promises'

/** How long work goes on before the other requests get their turn, in milliseconds. */
const turn = 10
let turnStart = 0

/** Long work awaits this between its pieces: the server has one thread for all requests. */
export async function yieldToOthers(): Promise<void> {
  if (performance.now() - turnStart < turn) return
  await setImmediate()
  turnStart = performance.now()
}
