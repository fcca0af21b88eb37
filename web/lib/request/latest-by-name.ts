import { latest, type Latest, type Run } from '@common/latest'

export interface LatestByName {
  start(name: string): Run
  /** Tells what failed. Of what a timer loads the user reads one fault, until it has loaded again. */
  tellFault(name: string, isTimed: boolean, tell: () => unknown): void
}

/** Drops stale answers to the loads of lists and other data sets. In `faults` stand those whose latest answer failed. */
export function latestByName(takesStale = false, faults = new Set<string>()): LatestByName {
  const loads = new Map<string, Latest>()

  return {
    start(name) {
      const ofName = loads.get(name) ?? latest(takesStale)
      loads.set(name, ofName)
      const run = ofName.start()
      return {
        ...run,
        take() {
          const isTaken = run.take()
          if (isTaken) faults.delete(name)
          return isTaken
        },
      }
    },

    tellFault(name, isTimed, tell) {
      if (!isTimed || !faults.has(name)) tell()
      faults.add(name)
    },
  }
}
