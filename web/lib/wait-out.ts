/** Milliseconds between two looks at the clock: a timer stands still while the machine sleeps. */
const lookPeriod = 5000

/**
 * Calls back when the seconds have passed, also while the machine slept or its clock was put back. The returned function
 * ends the wait.
 */
export function waitOut(seconds: number, work: () => void): () => void {
  const clocks = [() => Date.now(), () => performance.now()]
  const ends = clocks.map((clock) => ({ clock, end: clock() + seconds * 1000 }))
  let timer: ReturnType<typeof setTimeout>
  const look = () => {
    const left = Math.min(...ends.map(({ clock, end }) => end - clock()))
    if (left <= 0) return work()
    timer = setTimeout(look, Math.min(left, lookPeriod))
  }
  look()
  return () => clearTimeout(timer)
}
