// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp } from 'vue'
import { expect, test, vi } from 'vitest'
import FormSkeleton from './FormSkeleton.vue'

test.each([
  ['a lost connection', { fault: '无法连接服务器', mayRetry: true }, 1],
  ['a refusal', { fault: '无权限', mayRetry: false }, 0],
  ['no fault', { mayRetry: true }, 0],
])('after %s the load goes on with the connection, or does not', (_, given, times) => {
  const onRetry = vi.fn()
  const app = createApp(FormSkeleton, { ...given, onRetry })
  app.mount(document.createElement('div'))
  // Only a fault that may be retried makes the skeleton call `onRetry` when the connection
  // returns.
  dispatchEvent(new Event('online'))
  app.unmount()
  // Sent after unmounting: a listener left on the window would raise the first case's count to 2.
  dispatchEvent(new Event('online'))
  expect(onRetry).toHaveBeenCalledTimes(times)
})
