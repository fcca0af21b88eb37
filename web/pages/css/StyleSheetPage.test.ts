// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { holdsUnsaved } from '@/lib/unsaved'
import StyleSheetPage from './StyleSheetPage.vue'

vi.mock('vue-router', () => ({ onBeforeRouteLeave: vi.fn() }))
vi.mock('@/lib/messages')
vi.mock('@/components/formshow/UserSession.vue', () => ({ default: () => undefined }))
// A plain input stands in for the code editor: each input event passes its value on as the
// editor's change.
vi.mock('@/kit/codebox/CodeBox.vue', () => ({
  default: (_props: object, { emit }: { emit: (event: 'change', text: string) => void }) =>
    h('input', { onInput: ({ target }: Event) => emit('change', (target as HTMLInputElement).value) }),
}))
// Only callOperation is replaced; the module's other exports stay real.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

test('a text that was put back after a save without an answer is unsaved', async () => {
  let isLost = true
  // Loading gives "old" with stamp 1. A save throws while isLost holds, and afterwards answers
  // with stamp 3.
  vi.mocked(callOperation).mockImplementation((async (name: string) => {
    if (name === 'sysrun_getcss') return { bsuc: true, result: 'old', stamp: '1' }
    if (isLost) throw new TransportError('lost')
    return { bsuc: true, stamp: '3' }
  }) as typeof callOperation)
  const place = document.createElement('div')
  createApp(StyleSheetPage).mount(place)
  const input = await vi.waitUntil(() => place.querySelector('input'))
  const type = (text: string) => {
    input.value = text
    input.dispatchEvent(new Event('input'))
  }
  const save = async () => {
    place.querySelector('button')?.click()
    // The timeout lets the pending promises of the save run out before the page is rendered again.
    await new Promise((goOn) => setTimeout(goOn))
    await nextTick()
  }
  type('broken')
  await save()
  type('old')
  // The text equals the loaded one, yet the server may have stored "broken" before the answer was
  // lost. Only an answered save settles that.
  expect(holdsUnsaved(window)).toBe(true)
  isLost = false
  await save()
  expect(holdsUnsaved(window)).toBe(false)
})
