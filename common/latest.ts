/** One of several requests for the same thing, whose answers may come in any order. */
export interface Run {
  /** Nothing newer has started. */
  isLatest(): boolean
  /** Its answer is nobody's concern any more. */
  isStale(): boolean
  /** Says that its answer is being used; false for a stale one, which is to be dropped. */
  take(): boolean
}

export interface Latest {
  /** The answer, or nothing when it is stale; then its failure is dropped, too. */
  <T>(answer: Promise<T>): Promise<T | undefined>
  /** Begins work of several steps. */
  start(): Run
  /** The work that was begun last. */
  current(): Run
  /** Makes everything stale that is under way. */
  cancel(): void
}

/**
 * Drops stale answers: only the latest request counts. With `takesStale` an older answer counts until a newer one has
 * been taken: what is asked again and again would else never be shown.
 */
export function latest(takesStale = false): Latest {
  let started = 0
  let taken = 0

  function current(): Run {
    const mine = started
    const isLatest = () => mine === started
    const isStale = () => (takesStale ? mine < taken : !isLatest())
    return {
      isLatest,
      isStale,
      take() {
        if (isStale()) return false
        taken = mine
        return true
      },
    }
  }

  function start(): Run {
    started++
    return current()
  }

  async function answerOf<T>(answer: Promise<T>): Promise<T | undefined> {
    const run = start()
    try {
      const value = await answer
      return run.take() ? value : undefined
    } catch (error) {
      if (run.isStale()) return undefined
      throw error
    }
  }

  return Object.assign(answerOf, { start, current, cancel: () => void (taken = ++started) })
}
