// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import Accounts from './Accounts.vue'

vi.mock('@/lib/messages')
vi.mock('@/lib/session', () => ({ askUser: async () => ({}) }))

test('the buttons stay where they are when a corrected address is left by a click', async () => {
  const place = document.createElement('div')
  const app = createApp(Accounts)
  app.mount(place)
  const field = place.querySelector('input')
  // Tells whether an alert is shown once the text has been typed and rendered.
  const type = async (text: string) => {
    Object.assign(field ?? {}, { value: text })
    field?.dispatchEvent(new Event('input'))
    await nextTick()
    return place.querySelector('[role=alert]') !== null
  }
  // An unfinished address is not faulted before the field has been left.
  expect(await type('me@example')).toBe(false)
  field?.dispatchEvent(new Event('blur'))
  expect(await type('me@example.')).toBe(true)
  // The alert goes while typing, not at the blur that a click causes, which would shift the
  // buttons under the pointer.
  expect(await type('me@example.com')).toBe(false)
  app.unmount()
})
