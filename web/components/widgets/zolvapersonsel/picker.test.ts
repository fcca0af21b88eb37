// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { Params } from '@common/operations'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { createPersonPicker } from './picker'

vi.mock('@/lib/messages')
// The rest of the module stays real; `callOperation` alone is replaced.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

/** Two people on each page, named by department, search and page. */
vi.mocked(callOperation).mockImplementation(async (name: string, params: Params = {}) => {
  if (name === 'sysrun_getdeptreejson') return { result: [{ value: 'd', label: 'D' }] } as never
  const { dep, cond, page } = params
  // The code spells out the question: department `d`, search `x` and page 1 give `dx1a` and
  // `dx1b`. With neither department nor search it is `1a`.
  const data = ['a', 'b'].map((one) => ({ copercode: `${dep}${cond}${page}${one}`, copername: one }))
  return { bsuc: true, result: { data, count: 40 } } as never
})

test('people stay chosen over pages, departments and searches', async () => {
  const picker = createPersonPicker()
  await picker.start()
  const codes = () => picker.getSelPerson().map(({ copercode }) => copercode)
  picker.handleSelectionChange(picker.tableData.slice(0, 1))
  await picker.toPage(3)
  expect(picker.ticked).toEqual([])
  picker.handleSelectionChange(picker.tableData)
  // Emptying the ticks, as a table does when its rows change, must not remove anyone already
  // chosen.
  picker.handleSelectionChange([])
  expect(codes()).toEqual(['1a', '3a', '3b'])

  // Another question begins on its first page.
  await picker.handleNodeClick({ value: 'd', label: 'D' })
  expect([picker.curpage, picker.tableData[0]?.copercode]).toEqual([1, 'd1a'])
  await picker.toPage(2)
  picker.condition = 'x'
  await picker.doFilter()
  expect([picker.curpage, picker.tableData[0]?.copercode]).toEqual([1, 'dx1a'])

  // `elsewhere` is not on the page shown, so it is neither ticked nor chosen. `dx1b` is, and joins
  // the end of the selection.
  picker.setSelPerson([
    { copercode: 'dx1b', copername: 'b' },
    { copercode: 'elsewhere', copername: '' },
  ])
  expect([picker.ticked, codes()]).toEqual([['dx1b'], ['1a', '3a', '3b', 'dx1b']])
  picker.removePer({ copercode: 'dx1b', copername: 'b' })
  // Removing a person also takes the tick away, because the ticks are set anew from those who
  // remain.
  expect([picker.ticked, codes()]).toEqual([[], ['1a', '3a', '3b']])
  picker.doResel()
  expect(codes()).toEqual([])
  picker.beginAnew()
  // `beginAnew` does not hand out the promise of its loading, so the test has to wait for the rows
  // of the first page.
  await vi.waitFor(() => expect([picker.condition, picker.tableData[0]?.copercode]).toEqual(['', '1a']))
})

test('persons of another department are not shown for those that did not come', async () => {
  const picker = createPersonPicker()
  await picker.start()
  // This one call fails; later ones get the usual answers again.
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await picker.handleNodeClick({ value: 'd', label: 'D' })
  expect([picker.hasFailed, picker.tableData]).toEqual([true, []])
  // The department stays chosen after the failure, so starting again asks for `d` and clears
  // `hasFailed`.
  await picker.start()
  expect([picker.hasFailed, picker.tableData[0]?.copercode]).toEqual([false, 'd1a'])
})
