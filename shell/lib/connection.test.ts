// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { isConnected, loseConnection } from './connection'

test('a lost server is asked every three seconds, however often the phone comes online', async () => {
  // Comes before the connection is lost, so that the timers started from then on are fake ones.
  vi.useFakeTimers()
  const request = vi.spyOn(device.net, 'request').mockRejectedValue(new Error('lost'))
  loseConnection()
  for (let times = 0; times < 5; times++) {
    dispatchEvent(new Event('online'))
    await vi.advanceTimersByTimeAsync(10)
  }
  // Requests made during the five online events don't count. From here 9000 ms at one per 3000 ms
  // gives exactly 3; timers running side by side would give more.
  request.mockClear()
  await vi.advanceTimersByTimeAsync(9000)
  expect(request).toHaveBeenCalledTimes(3)
  request.mockResolvedValue({ status: 200, body: '' })
  await vi.advanceTimersByTimeAsync(3000)
  expect(isConnected.value).toBe(true)
})
