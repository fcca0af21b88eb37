// @vitest-environment happy-dom
import { effectScope, nextTick, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { useFirstSight } from './first-sight'

// The test calls `useFirstSight` in a bare effect scope without a component, so this hook becomes
// a no-op; the rest of Vue stays real.
vi.mock('vue', async (original) => ({ ...(await original<object>()), onBeforeUnmount: () => undefined }))

test('a page comes to sight when nothing in it is awaited any more, or after a moment', async () => {
  vi.useFakeTimers()
  const root = document.createElement('div')
  const part = root.appendChild(document.createElement('form')).appendChild(document.createElement('i'))
  const awaitPart = (isAwaited: boolean) => part.setAttribute('aria-busy', String(isAwaited))
  const isDrawn = shallowRef(false)
  const isCovered = effectScope().run(() => useFirstSight(shallowRef(root), () => isDrawn.value))
  const draw = async () => {
    isDrawn.value = false
    // Without this tick, false and true would fall together and a watcher would see no change.
    await nextTick()
    awaitPart(true)
    isDrawn.value = true
    await nextTick()
  }

  await draw()
  vi.advanceTimersByTime(300)
  expect(isCovered?.value).toBe(true)
  awaitPart(false)
  vi.advanceTimersByTime(50)
  // Its first part is there, and awaits another.
  awaitPart(true)
  // The 50 ms of quiet were too short, and the part is busy again, so the page stays covered.
  vi.advanceTimersByTime(100)
  expect(isCovered?.value).toBe(true)
  awaitPart(false)
  vi.advanceTimersByTime(100)
  expect(isCovered?.value).toBe(false)

  // A busy computer comes to its timers late.
  await draw()
  // The clock jumps 700 ms once while the timers move only 50, so the wait must end by the clock,
  // although the part is still busy.
  vi.spyOn(performance, 'now').mockReturnValueOnce(performance.now() + 700)
  vi.advanceTimersByTime(50)
  expect(isCovered?.value).toBe(false)

  await draw()
  // Only an attached element can take focus; focus inside the page uncovers it while the part is
  // still awaited.
  document.body.append(root)
  part.tabIndex = 0
  part.focus()
  vi.advanceTimersByTime(50)
  expect(isCovered?.value).toBe(false)
})
