// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { fakeHost } from './testing'

vi.useFakeTimers()

test('a host waits for the parts that its parts bring, and gives up those that fail or never come', async () => {
  const host = fakeHost([])
  const steps: string[] = []
  const outer = new Promise((resolve) => setTimeout(resolve, 100))
  host.waitFor(outer.then(() => host.waitFor(new Promise(() => undefined))))
  host.waitFor(Promise.reject(new Error('lost')))
  void host.whenReady().then(() => steps.push('start'))
  host.runWhenReady(() => steps.push('control'))

  await vi.advanceTimersByTimeAsync(5000)
  expect(steps).toEqual([])
  await vi.advanceTimersByTimeAsync(6000)
  host.runWhenReady(() => steps.push('at once'))
  expect(steps).toEqual(['control', 'start', 'at once'])
})
