import { latest, type Latest, type Run } from '@common/latest'

/** What a load asks for. */
export interface Asked {
  /** What the answer depends on: filters and parameters, but not who asks. */
  question?: string | undefined
  /** A timer asks, so nobody waits for the answer. */
  isTimed?: boolean
}

export interface NamedRun extends Run {
  /** To be called when nothing more comes of it. */
  end(): void
}

export interface LatestByName {
  start(name: string, asked?: Asked): NamedRun
  /** Tells what failed. Of what a timer loads the user reads one fault, until it has loaded again. */
  tellFault(name: string, isTimed: boolean, tell: () => unknown): void
  /** After a failed load: whether what is here answers another question, and would pass for the answer to this one. */
  dropsOther(name: string): boolean
}

/** What a host lets others know of its loads, and how it takes their answers. */
export interface LoadRules {
  /** A stale answer is shown until a newer one is there, unless its user has asked something else since; see `latest`. */
  takesStale?: boolean
  /** The data sets whose newest answer failed. */
  faults?: Set<string>
  /** The data sets whose user has asked something else than what is here answers. */
  awaited?: Set<string>
  /** Whether somebody may have asked what no timer marks as its own. On a wall, scripts have such timers. */
  isAttended?(): boolean
}

/** Drops stale answers to the loads of lists and other data sets. */
export function latestByName({
  takesStale,
  faults = new Set(),
  awaited = new Set(),
  isAttended = () => true,
}: LoadRules = {}): LatestByName {
  const loads = new Map<string, Latest>()
  const asked = new Map<string, string | undefined>()
  const answered = new Map<string, string | undefined>()
  /** The load that each user waits for. */
  const awaitedRuns = new Map<string, Run>()

  return {
    start(name, { question, isTimed } = {}) {
      const ofName = loads.get(name) ?? latest(takesStale)
      loads.set(name, ofName)
      const isOfUser = !isTimed && isAttended()
      if (isOfUser && asked.get(name) !== question) ofName.cancel()
      asked.set(name, question)
      const run = ofName.start()
      if (isOfUser || (!isTimed && !answered.has(name))) {
        awaitedRuns.set(name, run)
        if (answered.has(name) && answered.get(name) === question) awaited.delete(name)
        else awaited.add(name)
      }
      const isStale = () => run.isStale() || (faults.has(name) && asked.get(name) !== question)
      return {
        ...run,
        isStale,
        take() {
          if (isStale() || !run.take()) return false
          faults.delete(name)
          awaited.delete(name)
          answered.set(name, question)
          return true
        },
        end() {
          if (awaitedRuns.get(name) === run) awaited.delete(name)
        },
      }
    },

    tellFault(name, isTimed, tell) {
      if (!isTimed || !faults.has(name)) tell()
      faults.add(name)
    },

    dropsOther(name) {
      return answered.has(name) && answered.get(name) !== asked.get(name) && answered.delete(name)
    },
  }
}
