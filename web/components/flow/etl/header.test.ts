// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Params } from '@common/operations'
import { confirmRisk } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { createProcessPage } from '../process/create-page'
import { headerDialog } from './header'
import { etlKind } from './kind'
import type { EtlPage } from './page'
import { trial } from './trial'

// Both module mocks are shared by the whole file, so a test that needs other answers from
// `callOperation` has to reset it first.
vi.mock('@/lib/messages')
// The rest of the operation module stays real, as header.ts also takes `Refusal` from it.
vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))

test('a process that the address names too early can be drawn as soon as it is made', async () => {
  const made: Params[] = []
  // A small server that knows no process until one has been saved, and from then on gives back the
  // first one it got.
  vi.mocked(callOperation).mockImplementation((async (name: string, params: Params) => {
    if (name === 'sysrun_savepro') made.push(params)
    const [process] = made
    return process
      ? { bsuc: true, result: { cprocode: process.code, cproname: process.name } }
      : { bsuc: false, msg: '不存在' }
  }) as typeof callOperation)
  const page = createProcessPage<EtlPage>(etlKind, [headerDialog, trial])
  // Swallows one error message only; a second one would still be printed.
  vi.spyOn(console, 'error').mockImplementationOnce(() => undefined)
  await page.loadFlowdata('new')
  expect(page.flow.isLocked).toBe(true)

  // The code is still unknown, so it is saved as a new process. The flow is locked at that moment,
  // which makes `saveProccess` load the process again, and this load unlocks it.
  await page.saveProccess({ code: 'new', name: '新的', memo: '' })
  expect([page.flow.isLocked, page.flowData.name, page.storedCode]).toEqual([false, '新的', 'new'])
})

// The question whether "other" is taken is rejected, so `replaced` gives nothing and
// `saveProccess` ends before `sysrun_savepro`.
test('nothing is stored under a code of which nobody knows whether it is taken', async () => {
  vi.mocked(callOperation).mockReset().mockRejectedValue(new Error('offline'))
  const page = createProcessPage<EtlPage>(etlKind, [headerDialog, trial])
  await page.saveProccess({ code: 'other', name: '新的', memo: '' })
  expect(vi.mocked(callOperation).mock.calls.map(([name]) => name)).toEqual(['sysrun_getpro'])
})

test('whoever got no answer for a new process may correct its name and save again unasked', async () => {
  // `saves` counts what has been stored and also serves as the stamp: "0" stands for a process
  // that doesn't exist yet, as in header.ts.
  const stored = { name: '', newid: '', saves: 0 }
  vi.mocked(callOperation)
    .mockReset()
    .mockImplementation((async (name: string, { name: sent, stamp, newid }: Record<string, string>) => {
      const headerstamp = String(stored.saves)
      if (name === 'sysrun_getpro')
        return stored.saves
          ? { bsuc: true, result: { cproname: stored.name }, headerstamp }
          : { bsuc: false, msg: '不存在' }
      // An outdated stamp alone is no conflict. A save that brings the `newid` of the last stored
      // one still gets through, which the retry after the lost answer relies on.
      if (stamp !== headerstamp && newid !== stored.newid)
        return { bsuc: false, changed: { stamp: headerstamp, person: '沈若溪', time: '9:00' } }
      // The header is stored before the error is thrown, so the first save has arrived although
      // the page hears nothing of it.
      Object.assign(stored, { name: sent, newid, saves: stored.saves + 1 })
      if (stored.saves === 1) throw new TransportError('lost')
      return { bsuc: true, stamp: String(stored.saves) }
    }) as typeof callOperation)
  const page = createProcessPage<EtlPage>(etlKind, [headerDialog, trial])
  // Set once before the loop, because each change of `propVisible` makes header.ts forget the
  // attempt that got no answer.
  page.propVisible = true
  for (const name of ['新', '新的', '更新的']) await page.saveProccess({ code: 'new', name, memo: '' })
  // Three names make three saves, so the stamp ends at "3" with the last name stored.
  expect([stored.name, page.headerStamp]).toEqual(['更新的', '3'])
  expect(confirmRisk).not.toHaveBeenCalled()
})

test('what is entered after the dialog was closed takes the place of nothing that was entered before', async () => {
  const sent: unknown[] = []
  vi.mocked(callOperation)
    .mockReset()
    .mockImplementation((async (name: string, { newid }: Params) => {
      if (name === 'sysrun_getpro') return { bsuc: false, msg: '不存在' }
      sent.push(newid)
      throw new TransportError('lost')
    }) as typeof callOperation)
  const page = createProcessPage<EtlPage>(etlKind, [headerDialog, trial])
  // "a" and "b" are typed into the same open dialog, and "c" after it was closed. No save gets an
  // answer, so each one leaves an attempt behind.
  for (const code of ['a', 'b', 'c']) {
    page.propVisible = code !== 'c'
    // Watchers run with the next tick. The wait makes sure that the last attempt is forgotten
    // before the save of "c" begins.
    await nextTick()
    await page.saveProccess({ code, name: '新', memo: '' })
  }
  // "b" repeats the `newid` of "a", since it only corrects the code of the same attempt. "c" has
  // to bring another one.
  expect(sent.map((name) => name === sent[0])).toEqual([true, true, false])
})
