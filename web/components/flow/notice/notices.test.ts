// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { EtlMeta } from '@common/etl/process'
import { confirm } from '@/lib/messages'
import { createProcessPage } from '../process/create-page'
import { taskFlowKind, taskList, type TaskFlowPage } from '../taskflow/kind'

// Only `callOperation` is replaced; the module's other functions stay real.
vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))
vi.mock('@/lib/messages')

/**
 * Both tests share this page, so what the first leaves behind is there in the second.
 */
const page = createProcessPage<TaskFlowPage>(taskFlowKind, [taskList])

test('people are added again if the user wants; positions once', () => {
  const position = { cposcode: 'P1', cposname: '经理' }
  // The node starts with a position, to show that choosing people empties that list.
  page.nodeClick({ name: 'mail', prop: 'msg', id: 'n', rolelist: [position] } as unknown as EtlMeta)
  const person = { copercode: 'c', copername: 'C' }
  page.doSelPerson([person])
  page.doSelPerson([person])
  expect(page.nodeData).toMatchObject({ personlist: [person, person], rolelist: [] })

  page.doSelRole([position])
  page.doSelRole([position])
  expect(page.nodeData).toMatchObject({ personlist: [person, person], rolelist: [position] })
})

test('parameters get a number that is free, and go when the user agrees; two have no name in common', async () => {
  page.openParameters()
  const list = () => page.paraDraft?.settings.paramlist ?? []
  const codes = () => list().map(({ paracode }) => paracode)
  while (codes().length < 3) page.addPara()
  // Ticks the second entry, `para2`.
  page.handleSelectionChange(list().slice(1, 2))

  // The first question is answered with no, which must leave list and ticks alone; the second with
  // yes.
  vi.mocked(confirm).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  await page.removePara()
  expect([codes(), page.rowselection.length]).toEqual([['para1', 'para2', 'para3'], 1])
  await page.removePara()
  // Two entries are left, yet `para3` is still taken, so the new one becomes `para4`; the gap at 2
  // isn't filled.
  page.addPara()
  expect([codes(), page.rowselection]).toEqual([['para1', 'para3', 'para4'], []])

  const [first, , last] = list()
  // The space in front doesn't make the name a different one: saving is refused, and the process
  // still has no parameters.
  Object.assign(last ?? {}, { paraname: ` ${first?.paraname}` })
  page.saveParameters()
  expect(page.flowData.paramlist).toEqual([])
  Object.assign(last ?? {}, { paraname: '金额' })
  page.saveParameters()
  expect(page.flowData.paramlist).toHaveLength(3)
})
