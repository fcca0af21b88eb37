/**
 * Keeps only the answer to the question asked last: an answer to an earlier one comes back as nothing, and its
 * failure is nobody's concern any more.
 */
export function latest(): <T>(answer: Promise<T>) => Promise<T | undefined> {
  let asked = 0
  return async (answer) => {
    const mine = ++asked
    try {
      const value = await answer
      return mine === asked ? value : undefined
    } catch (error) {
      if (mine === asked) throw error
      return undefined
    }
  }
}
