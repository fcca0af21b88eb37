import { latest, type Latest, type Run } from '@common/latest'

export interface LatestByName {
  /** `question` says what the answer depends on: filters and parameters, but not who asks. */
  start(name: string, question?: string): Run
  /** Tells what failed. Of what a timer loads the user reads one fault, until it has loaded again. */
  tellFault(name: string, isTimed: boolean, tell: () => unknown): void
  /** After a failed load: whether what is here answers another question, and would pass for the answer to this one. */
  dropsOther(name: string): boolean
}

/** Drops stale answers to the loads of lists and other data sets. In `faults` stand those whose latest answer failed. */
export function latestByName(takesStale = false, faults = new Set<string>()): LatestByName {
  const loads = new Map<string, Latest>()
  const asked = new Map<string, string | undefined>()
  const answered = new Map<string, string | undefined>()

  return {
    start(name, question) {
      const ofName = loads.get(name) ?? latest(takesStale)
      loads.set(name, ofName)
      asked.set(name, question)
      const run = ofName.start()
      const isStale = () => run.isStale() || (faults.has(name) && asked.get(name) !== question)
      return {
        ...run,
        isStale,
        take() {
          if (isStale() || !run.take()) return false
          faults.delete(name)
          answered.set(name, question)
          return true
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
