import { ref, type Ref } from 'vue'
import { latest, type Run } from '@common/latest'
import { getLang, isChinese } from '@/lib/translation'

export interface Countdown {
  /** What is left, as the user reads it; empty until the first start. */
  readonly text: Ref<string>
  /** Counts down to a moment. */
  start(end: Date): Promise<void>
  stop(): void
}

const second = 1000
const minute = 60 * second
const hour = 60 * minute
const day = 24 * hour

/** After which a start that could not read the server's time tries again: nobody stands before a screen on a wall. */
const retryPeriod = 30 * second

const twoDigits = (part: number) => String(part).padStart(2, '0')

/** As in "1天2小时03:04". */
export function remainingText(milliseconds: number): string {
  const days = Math.floor(milliseconds / day)
  const hours = Math.floor(milliseconds / hour) % 24
  const clock = [Math.floor(milliseconds / minute) % 60, Math.floor(milliseconds / second) % 60]
  return [
    days && `${days}${getLang('天')}`,
    (days || hours) && `${hours}${getLang('小时')}`,
    clock.map(twoDigits).join(':'),
  ]
    .filter(Boolean)
    .join(isChinese() ? '' : ' ')
}

/**
 * Counts by the server's time, which it reads again every minute: the clock of the user's computer may be wrong.
 * `readTime` tells by itself what went wrong and gives nothing then.
 */
export function createCountdown(readTime: () => Promise<Date | undefined>, onEnd: () => void): Countdown {
  const text = ref('')
  let timer: ReturnType<typeof setInterval> | undefined
  /** The difference between the server's time and the page's own stopwatch. */
  let offset = 0
  let readAt = 0
  /** Only the last start or stop counts, however late the server answers. */
  const starts = latest()

  async function read(run: Run): Promise<boolean> {
    readAt = performance.now()
    const time = await readTime()
    if (!time || run.isStale()) return false
    offset = time.getTime() - performance.now()
    return true
  }

  function stop(): void {
    starts.cancel()
    clearInterval(timer)
  }

  async function start(end: Date): Promise<void> {
    stop()
    const run = starts.start()
    if (!(await read(run))) {
      if (!run.isStale()) timer = setTimeout(() => void start(end), retryPeriod)
      return
    }
    const tick = () => {
      const left = end.getTime() - offset - performance.now()
      if (left < 0) {
        text.value = getLang('计时结束')
        stop()
        return onEnd()
      }
      text.value = remainingText(left)
      if (performance.now() - readAt >= minute) void read(run)
    }
    timer = setInterval(tick, second)
    tick()
  }

  return { text, start, stop }
}
