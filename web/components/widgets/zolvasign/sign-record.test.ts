// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { tracked } from '@/lib/request/tracking'
import { buttons } from '@/components/host/buttons'
import { commands } from '@/components/host/commands'
import { edits } from '@/components/host/edits'
import { record } from '@/components/host/record'
import { fakeHost } from '@/components/host/testing'
import { signRecord } from './sign-record'

// Replaces callOperation alone: everything else in that module keeps its real behaviour for the
// code under test.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')
beforeEach(() => void vi.clearAllMocks())

/**
 * Shows a stored record with key 7 and hands back `head`, which stands for the server's copy. A
 * test that changes `head` decides what the next load brings, while the form works on copies of
 * its own.
 */
function savedJob(cstate: string) {
  const silent = ['setRules', 'clearValidate', 'setApproveInfo', 'getApproveData'] as const
  const host = fakeHost([edits, record, buttons, commands], {
    headitems: { signed: { field: 'signed', title: 'Signed', type: 'string' } },
    buttonControls: [{ name: 'button_edit', btnfun: 'edit' }],
    isapproving: false,
    ...Object.fromEntries(silent.map((name) => [name, vi.fn()])),
  })
  const head = { signed: '', cversion: '', cstate }
  vi.mocked(callOperation).mockImplementation(() =>
    Promise.resolve({ bsuc: true, result: { data: { head: [{ ...head }] } } }),
  )
  host.showStored('7', { values: { ...head }, task: null })
  return { host, head }
}

// Each outcome lists the mode, the signature, whether there are entries and the number of
// warnings. Where the script stores nothing, 'ink' is taken out again and put back only once the
// record is in editing; a submitted record therefore ends with ''.
test.each([
  ['a saved one goes into editing', '', false, ['edit', 'ink', true, 0]],
  ['a submitted one stays as it is, and the user is told', '审批中', false, ['browse', '', false, 1]],
  ['what the script has stored itself stays', '', true, ['browse', 'ink', false, 0]],
  ['what it has stored itself stays on a submitted one', '审批中', true, ['browse', 'ink', false, 0]],
])('a signature on a record that nobody edits: %s', async (_what, cstate, storesItself, outcome) => {
  const { host, head } = savedJob(cstate)
  await signRecord(host, async () => {
    // The tracked request makes signRecord load the record again. The load brings 'ink' from
    // `head`, equal to what was written, so it returns without editing or warning.
    if (storesItself) head.signed = await tracked(Promise.resolve('ink'))
    host.data.signed = 'ink'
  })
  const { vostate, data } = host
  expect([vostate, data.signed, host.hasEntries(), vi.mocked(toast.warning).mock.calls.length]).toEqual(
    outcome,
  )
})

// The script writes `signed` and `day`. With `signed` open the write stays although `day` is
// closed, since only a write whose fields are all closed is undone. With `remark` open both are
// closed: the signature returns to '' and one warning appears.
test.each([
  ['edit', 'signed', 'ink', 0],
  ['edit', 'remark', '', 1],
  ['browse', 'signed', 'ink', 0],
  ['browse', 'remark', '', 1],
] as const)(
  'an approver in "%s" whose step opens the field %s signs with "%s"',
  async (vostate, open, signed, told) => {
    const { host } = savedJob('')
    const item = { title: '', type: 'string' }
    // changesIn compares only fields named in headitems, so `day` must be listed to count as
    // changed.
    Object.assign(host.headitems, { day: { ...item, field: 'day' }, remark: { ...item, field: 'remark' } })
    Object.assign(host, {
      isapproving: true,
      approvehead: { editable: [open] },
      setapproveHeadEditable: vi.fn(),
    })
    if (vostate === 'edit') void host.editVoucher('button_edit')
    await signRecord(host, () => void Object.assign(host.data, { signed: 'ink', day: '2027-01-05' }))
    expect([host.data.signed, vi.mocked(toast.warning).mock.calls.length]).toEqual([signed, told])
  },
)
