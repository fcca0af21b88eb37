// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp } from 'vue'
import { expect, test, vi } from 'vitest'
import { confirmRisk } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import Signature from './Signature.vue'

vi.mock('@/lib/messages')
vi.mock('@/components/mail/MailEditor.vue', () => ({ default: () => null }))
vi.mock(import('@/lib/request/operation'), async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

test('nobody replaces a signature that they have not seen without a question', async () => {
  // Takes over the reject function of the pending load, so that the test decides when loading
  // fails.
  let fail: (error: Error) => void = () => undefined
  vi.mocked(callOperation).mockReturnValue(new Promise((_, reject) => (fail = reject)))
  vi.mocked(confirmRisk).mockResolvedValue(false)
  const place = document.createElement('div')
  const app = createApp(Signature)
  app.mount(place)
  const save = place.querySelector('button')

  // While the signature is still loading, a click neither saves nor asks.
  save?.click()
  fail(new Error('lost'))
  await vi.waitFor(() => expect(save?.disabled).toBe(false))
  expect(confirmRisk).not.toHaveBeenCalled()
  save?.click()
  // After the failed load the button works again, but the old signature is unknown, so saving has
  // to ask first.
  await vi.waitFor(() => expect(confirmRisk).toHaveBeenCalledOnce())
  // The question was answered with no, so the load remains the only call.
  expect(vi.mocked(callOperation).mock.calls.map(([name]) => name)).toEqual(['gettmp'])
  app.unmount()
})
