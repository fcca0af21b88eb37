import { watch } from 'vue'
import type { Clock, Stop } from '../../types'
import { played } from './settings'

interface Timer {
  due: number
  work: () => void
  handle?: ReturnType<typeof setTimeout>
}

const timers = new Set<Timer>()
const now = () => Date.now() + played.clockOffset

function start(timer: Timer): void {
  clearTimeout(timer.handle)
  timer.handle = setTimeout(timer.work, Math.max(0, timer.due - now()))
}

/** Timers that are due after a jump of the clock run at once; those of a clock set back wait no longer than before. */
watch(
  () => played.clockOffset,
  (offset, before) => {
    for (const timer of timers) {
      if (offset < before) timer.due += offset - before
      start(timer)
    }
  },
)

function after(milliseconds: number, work: () => void): Stop {
  const timer: Timer = {
    due: now() + milliseconds,
    work() {
      timers.delete(timer)
      work()
    },
  }
  timers.add(timer)
  start(timer)
  return () => {
    timers.delete(timer)
    clearTimeout(timer.handle)
  }
}

export const playedClock: Clock = {
  now: () => new Date(now()),
  after,
  every(milliseconds, work) {
    let stop = after(milliseconds, tick)
    function tick(): void {
      stop = after(milliseconds, tick)
      work()
    }
    return () => stop()
  },
}
