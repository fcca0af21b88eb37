/** One of several loads of the same thing, whose answers may come in any order. */
export interface Turn {
  /** No newer one has begun. */
  isNewest(): boolean
  /** Its answer is nobody's concern any more. */
  isLate(): boolean
  /** Shows its answer, unless it is late. */
  take(): boolean
}

export interface Turns {
  begin(name: string): Turn
  /** Tells what failed. Of what a timer loads the user reads one fault, until it has loaded again. */
  tellFault(name: string, isTimed: boolean, tell: () => unknown): void
}

/**
 * Numbers the loads of lists and other data sets, each by its name. An answer is late as soon as a newer load has begun.
 * With `takesLate` it is late only when the answer to a newer one has been taken: what is asked again and again would
 * else never be shown. In `faults` stand those whose newest answer failed.
 */
export function turns(takesLate = false, faults = new Set<string>()): Turns {
  const states = new Map<string, { begun: number; taken: number }>()

  function stateOf(name: string) {
    const state = states.get(name) ?? { begun: 0, taken: 0 }
    states.set(name, state)
    return state
  }

  return {
    begin(name) {
      const state = stateOf(name)
      const mine = ++state.begun
      const isNewest = () => mine === state.begun
      const isLate = () => (takesLate ? mine < state.taken : !isNewest())
      return {
        isNewest,
        isLate,
        take() {
          if (isLate()) return false
          state.taken = mine
          faults.delete(name)
          return true
        },
      }
    },

    tellFault(name, isTimed, tell) {
      if (!isTimed || !faults.has(name)) tell()
      faults.add(name)
    },
  }
}
