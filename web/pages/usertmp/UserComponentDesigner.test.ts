// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import UserComponentDesigner from './UserComponentDesigner.vue'

// No router is installed here, so the hook for leaving a route has to be replaced.
vi.mock('vue-router', () => ({ onBeforeRouteLeave: vi.fn() }))
vi.mock('@/lib/messages')
vi.mock('@/components/designer/core/design-id', () => ({ useDesignId: () => ref('card') }))
vi.mock('@/components/formshow/UserSession.vue', () => ({ default: () => undefined }))
vi.mock('@/kit/codebox/CodeBox.vue', () => ({ default: () => undefined }))
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

test('a save says what of a component can’t run', async () => {
  // Three pieces are broken: the expression `a.` in the HTML, the unclosed brace of the data and
  // the unclosed bracket in `broken`. `load` and `mounted` are sound and must not be reported.
  const method = (funname: string, body: string) => ({ type: 'method', funname, para: '', body })
  const ccontent = JSON.stringify({
    html: '<b>{{ a. }}</b>',
    data: '{ a: 1 ',
    mounted: 'this.load()',
    methods: [method('load', 'return 1'), method('broken', 'return (1')],
  })
  // The same reply serves loading and saving.
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: { ccontent }, stamp: '1' })
  const place = document.createElement('div')
  createApp(UserComponentDesigner).mount(place)
  await vi.waitUntil(() => place.querySelector('.tabs'))
  place.querySelector('button')?.click()
  // The save succeeds in spite of the faults; they are only warnings.
  await vi.waitFor(() => expect(toast.done).toHaveBeenCalled())
  const told = () => vi.mocked(toast.warning).mock.calls.map(([text]) => String(text))
  // The order counts, as the warnings are compared as a list: data, then methods, then HTML.
  const faults = ['Data: ', 'broken: ', 'HTML: '].map((name) => expect.stringContaining(name) as string)
  await vi.waitFor(() => expect(told()).toEqual(faults))
})
