// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick, ref, type SetupContext } from 'vue'
import { expect, test, vi } from 'vitest'
import { formHost } from '@/components/host/testing'
import { toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import ForwardDialog from './ForwardDialog.vue'

// With no factory given, the messages module is automocked, so the toast functions are spies that
// the second test can question.
vi.mock('@/lib/messages')
vi.mock('@/components/dialogs/PageDialog.vue', () => ({
  default: (_props: object, { slots, emit }: SetupContext) => [
    slots.default?.(),
    h('button', { onClick: () => emit('act') }),
  ],
}))
vi.mock('@/components/widgets/zolvapersonsel', () => ({
  // One person is always selected here, so the note is the only input that the tests vary.
  createPersonPicker: () => ({ getSelPerson: () => [{ copercode: 'a' }], beginAnew: () => undefined }),
  NotedPeople: (_props: object, { emit }: SetupContext) =>
    h('textarea', { onInput: () => emit('update:note', 'look') }),
}))
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

test('what is forwarded after the dialog was closed takes back nothing', async () => {
  const sent: unknown[] = []
  // Each call notes its newid before it fails, so the ids can be compared though no forwarding
  // ever succeeds.
  vi.mocked(callOperation).mockImplementation(async (_name, { newid } = {}) => {
    sent.push(newid)
    throw new TransportError('lost')
  })
  const open = ref(true)
  const place = document.createElement('div')
  createApp(() => h(ForwardDialog, { host: formHost(), open: open.value })).mount(place)
  // The count is taken before the click, so the wait ends with the call of this very press and not
  // with an earlier one.
  const press = async () => {
    place.querySelector('textarea')?.dispatchEvent(new Event('input'))
    const count = sent.length
    place.querySelector('button')?.click()
    await vi.waitUntil(() => sent.length > count)
  }
  await press()
  await press()
  // Each value gets its own tick. Without the wait, false and true would fall into one update and
  // the dialog would never see that it was closed.
  for (const isOpen of [false, true]) {
    open.value = isOpen
    await nextTick()
  }
  await press()
  // Both presses within one opening repeat the same id, and the press after reopening brings
  // another.
  expect(sent.map((name) => name === sent[0])).toEqual([true, true, false])
})

test('a note that was sent is not there for the next record', async () => {
  // The reset drops the failing implementation and the calls of the test above, on which the count
  // of one call at the end depends.
  vi.mocked(callOperation)
    .mockReset()
    .mockResolvedValue({ bsuc: true } as never)
  const place = document.createElement('div')
  createApp(() => h(ForwardDialog, { host: formHost(), open: true })).mount(place)
  place.querySelector('textarea')?.dispatchEvent(new Event('input'))
  place.querySelector('button')?.click()
  await vi.waitFor(() => expect(toast.done).toHaveBeenCalled())
  // Nothing is typed before this second click, so the warning appears only if the sent note was
  // cleared.
  place.querySelector('button')?.click()
  await vi.waitFor(() => expect(toast.warning).toHaveBeenCalledWith('请输入转发说明'))
  expect(callOperation).toHaveBeenCalledOnce()
})
