import { toRaw } from 'vue'

/** The scripts that follow what a user has entered. A save waits for them, since they complete the record. */

/** Milliseconds. There is a limit because a script may itself be waiting for the save. */
const patience = 3000

const running = new WeakMap<object, Set<Promise<unknown>>>()
let depth = 0

/** Runs such a script, or work that leads to one. */
export async function afterEntry(host: object, work: () => unknown): Promise<void> {
  const all = running.get(toRaw(host)) ?? new Set()
  running.set(toRaw(host), all)
  depth++
  const done = new Promise((resolve) => resolve(work()))
  depth--
  all.add(done)
  await done.finally(() => all.delete(done))
}

/** Whether such a script is the caller: it can't wait for its own end. */
export const isEntryScriptCalling = (): boolean => depth > 0

export async function entryScriptsDone(host: object): Promise<void> {
  const all = running.get(toRaw(host))
  if (!all?.size) return
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise((resolve) => (timer = setTimeout(resolve, patience)))
  // One script may start the next.
  while (all.size && (await Promise.race([Promise.allSettled(all), limit])));
  clearTimeout(timer)
}
