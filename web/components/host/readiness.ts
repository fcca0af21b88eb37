import { nextTick } from 'vue'
import type { HostFeature } from './host'

/**
 * Controls may come late: their code loads on first use, their definition is asked for, their tab is closed. Scripts
 * must not notice, so whatever is late tells its host, and whoever starts a script waits here first.
 */
export interface Readiness {
  /** It has been ready once. From then on drawing isn't put off: a script that brings up a control expects it. */
  hasStarted: boolean
  /** The host isn't ready before this has ended, well or badly, and what it leads to is drawn. */
  waitFor(part: Promise<unknown>): void
  /** Ends when the page is drawn and nothing is late. It never fails: a part that is lost or stuck is given up. */
  whenReady(): Promise<void>
  /** For scripts that nobody waits for: at once when nothing is late, else before those who wait for `whenReady`. */
  runWhenReady(script: () => unknown): void
}

/** Milliseconds after which the host goes on without a part. */
const patience = 10_000

export const readiness: HostFeature<Readiness> = (host) => {
  const parts: Promise<void>[] = []
  const scripts: (() => unknown)[] = []
  let settling: Promise<void> | undefined

  async function settle(): Promise<void> {
    // What arrives may bring late parts of its own.
    while (parts.length) {
      await Promise.all(parts.splice(0))
      await drawn()
    }
    settling = undefined
    for (const script of scripts.splice(0)) if (host.scope.active) script()
  }

  return {
    hasStarted: false,

    waitFor(part) {
      parts.push(endOf(part))
      settling ??= settle()
    },

    async whenReady() {
      await drawn()
      while (settling) await settling
      host.hasStarted = true
    },

    runWhenReady(script) {
      if (settling) scripts.push(script)
      else script()
    },
  }
}

/** A control that fails while it is drawn holds up nobody. */
const drawn = () => nextTick().catch(console.error)

function endOf(part: Promise<unknown>): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, patience)
    const end = () => {
      clearTimeout(timer)
      resolve()
    }
    part.then(end, end)
  })
}
