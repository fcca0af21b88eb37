/** One of several requests for the same thing, whose answers may come in any order. */
export interface Turn {
  /** No newer one has begun. */
  isNewest(): boolean
  /** Its answer is nobody's concern any more. */
  isLate(): boolean
  /** Shows its answer, unless it is late. */
  take(): boolean
}

/**
 * Numbers the requests for one thing. An answer is late as soon as a newer request has begun. With `takesLate` it is
 * late only when the answer to a newer one has been taken: what is asked again and again would else never be shown.
 */
export function turns(takesLate = false): () => Turn {
  let begun = 0
  let taken = 0
  return () => {
    const mine = ++begun
    const isNewest = () => mine === begun
    const isLate = () => (takesLate ? mine < taken : !isNewest())
    return {
      isNewest,
      isLate,
      take() {
        if (isLate()) return false
        taken = mine
        return true
      },
    }
  }
}
