import { onScopeDispose } from 'vue'

/** Gives a `setTimeout` whose work is dropped when the host goes. */
export function ownTimeouts(): (work: () => void, delay: number) => void {
  const timers = new Set<ReturnType<typeof setTimeout>>()
  onScopeDispose(() => timers.forEach(clearTimeout))
  return (work, delay) => {
    const timer = setTimeout(() => {
      timers.delete(timer)
      work()
    }, delay)
    timers.add(timer)
  }
}
