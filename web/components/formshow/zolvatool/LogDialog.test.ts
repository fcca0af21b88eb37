// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick, ref, type SetupContext } from 'vue'
import { expect, test, vi } from 'vitest'
import { callOperation } from '@/lib/request/operation'
import { formHost } from '@/components/host/testing'
import LogDialog from './LogDialog.vue'

vi.mock('@/components/dialogs/PageDialog.vue', () => ({
  default: (_props: object, { slots }: SetupContext) => slots.default?.(),
}))
// The table is replaced by one that renders just the joined cmemo texts of its rows, so
// textContent shows directly which log entries arrived.
vi.mock('@/components/zolvatable', () => ({
  ZolvaTable: { props: ['innerdata'], inheritAttrs: false, render: listed },
}))
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * It has to stay a function declaration: vi.mock is moved above the imports, and its factory may
 * run before a const at this place would have a value.
 */
function listed(this: { innerdata: { cmemo: string }[] }) {
  return this.innerdata.map(({ cmemo }) => cmemo).join()
}

test('the log of a former record does not come to a new one', async () => {
  let answer = () => {}
  const reply = { bsuc: true, msg: '', result: [{ cmemo: '新增' }] }
  // The promise stays open until answer() is called, so the reply for record 1 can be held back
  // until the dialog is open for the new record.
  vi.mocked(callOperation).mockReturnValue(new Promise((tell) => (answer = () => tell(reply))) as never)
  const host = formHost()
  host.data.keyid = '1'
  const open = ref(true)
  const place = document.createElement('div')
  createApp(() => h(LogDialog, { host, open: open.value })).mount(place)
  open.value = false
  await nextTick()
  host.data.keyid = ''
  open.value = true
  await nextTick()
  answer()
  // A timer runs after the pending promise callbacks, so a late reply would have been rendered by
  // now. Checked at once, the text would be empty in any case.
  await new Promise((later) => setTimeout(later))
  expect(place.textContent).toBe('')
})
