// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { Params } from '@common/operations'
import { callOperation } from '@/lib/request/operation'
import { createProcessPage } from '../process/create-page'
import { headerDialog } from './header'
import { etlKind } from './kind'
import type { EtlPage } from './page'
import { trial } from './trial'

vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))

test('a process that the address names too early can be drawn as soon as it is made', async () => {
  const made: Params[] = []
  vi.mocked(callOperation).mockImplementation((async (name: string, params: Params) => {
    if (name === 'sysrun_savepro') made.push(params)
    const [process] = made
    return process
      ? { bsuc: true, result: { cprocode: process.code, cproname: process.name } }
      : { bsuc: false, msg: '不存在' }
  }) as typeof callOperation)
  const page = createProcessPage<EtlPage>(etlKind, [headerDialog, trial])
  vi.spyOn(console, 'error').mockImplementationOnce(() => undefined)
  await page.loadFlowdata('new')
  expect(page.flow.isLocked).toBe(true)

  await page.saveProccess({ code: 'new', name: '新的', memo: '' })
  expect([page.flow.isLocked, page.flowData.name, page.storedCode]).toEqual([false, '新的', 'new'])
})

test('nothing is stored under a code of which nobody knows whether it is taken', async () => {
  vi.mocked(callOperation).mockReset().mockRejectedValue(new Error('offline'))
  const page = createProcessPage<EtlPage>(etlKind, [headerDialog, trial])
  await page.saveProccess({ code: 'other', name: '新的', memo: '' })
  expect(vi.mocked(callOperation).mock.calls.map(([name]) => name)).toEqual(['sysrun_getpro'])
})
