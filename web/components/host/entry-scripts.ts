import { toRaw } from 'vue'
import { withBusy } from '@/lib/busy'
import { confirm } from '@/lib/messages'

/** The scripts that follow what a user has entered. A save waits for them, since they complete the record. */

/** Milliseconds for a script that may itself be waiting for the save. */
const callerPatience = 3000
/** Milliseconds for any other, before the user is asked: a script that never ends must not hold the record. */
const patience = 10_000
const maskDelay = 200

type Run = Promise<unknown>

interface EntryScripts {
  /** Each with whether a save that begins now may be its own. */
  running: Map<Run, boolean>
  /** Ends the masked wait, while there is one. */
  release?: (() => void) | undefined
}

const byHost = new WeakMap<object, EntryScripts>()
let depth = 0

function scriptsOf(host: object): EntryScripts {
  const scripts = byHost.get(toRaw(host)) ?? { running: new Map<Run, boolean>() }
  byHost.set(toRaw(host), scripts)
  return scripts
}

/** Runs such a script, or work that leads to one. */
export async function afterEntry(host: object, work: () => unknown): Promise<void> {
  const { running } = scriptsOf(host)
  depth++
  const done = new Promise((resolve) => resolve(work()))
  depth--
  running.set(done, true)
  await done.finally(() => running.delete(done))
}

/** A save that follows is the user's, and not that of a script which is running now. */
export function buttonPressed(host: object): void {
  const { running } = scriptsOf(host)
  for (const run of running.keys()) running.set(run, false)
}

/** For a script that asks for the very save which waits for it. False when none waits. */
export function stopWaitingForScripts(host: object): boolean {
  const { release } = scriptsOf(host)
  release?.()
  return !!release
}

/**
 * Gives the wait for the scripts, which answers false when the user won't go on without them. To be called before the
 * caller's first `await`: only a script that runs by then can be the caller, and that can't wait for its own end.
 */
export function entryScriptsWait(host: object): () => Promise<boolean> {
  if (depth > 0) return () => Promise.resolve(true)
  const scripts = scriptsOf(host)
  const runs = () => [...scripts.running.keys()]
  const callers = runs().filter((run) => scripts.running.get(run))
  const skipped = new Set(callers)
  const others = () => runs().filter((run) => !skipped.has(run))

  return async () => {
    await ended(() => callers.filter((run) => scripts.running.has(run)), callerPatience)
    if (!others().length) return true
    const released = new Promise<boolean>((resolve) => (scripts.release = () => resolve(true)))
    const isOver = await withBusy(
      '数据处理中',
      () => Promise.race([ended(others, patience), released]),
      maskDelay,
    )
    scripts.release = undefined
    if (!isOver && !(await confirm('刚才输入的内容还在处理中，数据可能不完整。仍要继续吗'))) return false
    for (const run of others()) skipped.add(run)
    return true
  }
}

/** False when the time is up first. */
async function ended(runs: () => Run[], milliseconds: number): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise((resolve) => (timer = setTimeout(resolve, milliseconds)))
  // One script may start the next.
  while (runs().length && (await Promise.race([Promise.allSettled(runs()), limit])));
  clearTimeout(timer)
  return !runs().length
}
