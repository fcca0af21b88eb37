// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick, ref, type SetupContext } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Params } from '@common/operations'
import { openDesign } from '@/components/designer/core/open-design'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import NewDesign from './NewDesign.vue'

vi.mock('@/lib/messages')
vi.mock('@/components/designer/core/open-design')
// The dialog is reduced to its slot, so the form lies directly in the document, where press looks
// for it.
vi.mock('@/components/dialogs/PageDialog.vue', () => ({
  default: (_props: object, { slots }: SetupContext) => slots.default?.(),
}))
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

test('a part keeps its code until an answer came, and the next part has another one', async () => {
  // Parameters of each call in order, kept even for the one that fails, as they are recorded
  // before the throw.
  const sent: Params[] = []
  vi.mocked(callOperation).mockImplementation(async (_name, params = {}) => {
    sent.push(params)
    if (sent.length === 1) throw new TransportError('lost')
    return { bsuc: true }
  })
  const open = ref(false)
  const app = createApp(() =>
    h(NewDesign, { kind: 'part', open: open.value, 'onUpdate:open': (value) => (open.value = value) }),
  )
  app.mount(document.body.appendChild(document.createElement('div')))

  async function press(title: string): Promise<void> {
    // An answered creation closes the dialog, so each press opens it again and waits for the title
    // field.
    open.value = true
    await nextTick()
    const input = await vi.waitUntil(() => document.querySelector<HTMLInputElement>('#new-title'))
    input.value = title
    input.dispatchEvent(new Event('input'))
    // Counted before the form is sent, so that the wait below ends with this press's own call and
    // not an earlier one.
    const count = sent.length
    input.form?.requestSubmit()
    await vi.waitUntil(() => sent.length > count)
    await nextTick()
  }
  await press('a')
  await press('b')
  // The close that follows the second answer must have happened, or it could shut the dialog
  // opened for "c".
  await vi.waitUntil(() => !open.value)
  await press('c')
  app.unmount()

  const [first, second, third] = sent.map(({ code }) => code)
  // "b" repeats the code of the lost "a", and "c" comes after an answer and gets a new one.
  expect([second === first, third === first]).toEqual([true, false])
  // The lost attempt opens no design.
  expect(vi.mocked(openDesign).mock.calls.map(([{ code }]) => code)).toEqual([second, third])
})
