// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { send } from './net'

/** The request under way, whose events the tests make. */
let request: Record<'onprogress' | 'onload' | 'onabort' | 'onloadend', () => void> & {
  upload: { onprogress?: () => void }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal(
    'XMLHttpRequest',
    class {
      upload = {}
      status = 200
      response = new Blob(['there'])
      constructor() {
        request = this as unknown as typeof request
      }
      open() {}
      send() {}
      /**
       * A real request fires both events when aborted: `send` rejects on the first and clears its
       * timer on the second.
       */
      abort() {
        request.onabort()
        request.onloadend()
      }
    },
  )
})

const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)

test('what moves may take its time, and what stands still for a minute is given up', async () => {
  const slow = send('POST', '/files', new FormData())
  // Five steps of 0.9 minutes make 4.5 in all, yet no pause reaches a minute. The first three
  // steps end with bytes sent, the last two with bytes received.
  for (let part = 0; part < 5; part++) {
    await minutes(0.9)
    if (part < 3) request.upload.onprogress?.()
    else request.onprogress()
  }
  request.onload()
  request.onloadend()
  expect(await (await slow).body.text()).toBe('there')

  // The expectation is attached before the time moves, so the rejection is already handled when it
  // comes.
  const stuck = expect(send('POST', '/files', new FormData())).rejects.toThrow('stood still')
  await minutes(0.9)
  // This restarts the minute at 0.9, so the request is given up at 1.9, within the 1.1 minutes
  // that follow.
  request.upload.onprogress?.()
  await minutes(1.1)
  await stuck
})
