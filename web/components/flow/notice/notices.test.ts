// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { EtlMeta } from '@common/etl/process'
import type { Params } from '@common/operations'
import { confirm } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { createProcessPage } from '../process/create-page'
import { taskFlowKind, taskList, type TaskFlowPage } from '../taskflow/kind'

vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))
vi.mock('@/lib/messages')

const page = createProcessPage<TaskFlowPage>(taskFlowKind, [taskList])
const asked = () => vi.mocked(callOperation).mock.lastCall?.[1] as Params
const answer = (result: object) =>
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result } as never)

test('people are picked page by page, and again if the user wants; positions once', async () => {
  const position = { cposcode: 'P1', cposname: '经理' }
  page.nodeClick({ name: 'mail', prop: 'msg', id: 'n', rolelist: [position] } as unknown as EtlMeta)

  answer({ data: [{ copercode: 'a' }], count: 250 })
  page.personPicker.filter = ' x '
  page.selPerson()
  await vi.waitFor(() => expect(page.personPicker.config.totalcount).toBe(250))
  page.personPicker.filter = 'not asked for yet'
  answer({ data: [{ copercode: 'c', copername: 'C', sys_zolvaguid: '1' }], count: 250 })
  await new Promise((loaded) => page.toPage(3, 'persontable', undefined, loaded))
  expect(asked()).toEqual({ depcode: '', cond: 'x', page: 3, psize: 100 })

  page.personPicker.selected = page.personPicker.rows
  page.doSelPerson()
  page.doSelPerson()
  const person = { copercode: 'c', copername: 'C' }
  expect(page.nodeData).toMatchObject({ personlist: [person, person], rolelist: [] })
  expect(page.nodeData.personlist?.[0]).toEqual(person)
  expect(page.personVisible).toBe(false)

  page.rolePicker.selected = [position]
  page.doSelRole()
  page.doSelRole()
  expect(page.nodeData).toMatchObject({ personlist: [person, person], rolelist: [position] })
})

test('a page that fails leaves the rows and frees the pager', async () => {
  const before = page.personPicker.rows
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '无权限' } as never)
  const result = await new Promise((loaded) => page.toPage(2, 'persontable', undefined, loaded))
  expect([result, page.personPicker.rows, page.personPicker.config.loading]).toEqual([undefined, before, '0'])
})

test('parameters get a number that is free, and go when the user agrees; two have no name in common', async () => {
  page.openParameters()
  const list = () => page.paraDraft?.settings.paramlist ?? []
  const codes = () => list().map(({ paracode }) => paracode)
  while (codes().length < 3) page.addPara()
  page.handleSelectionChange(list().slice(1, 2))

  vi.mocked(confirm).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  await page.removePara()
  expect([codes(), page.rowselection.length]).toEqual([['para1', 'para2', 'para3'], 1])
  await page.removePara()
  page.addPara()
  expect([codes(), page.rowselection]).toEqual([['para1', 'para3', 'para4'], []])

  const [first, , last] = list()
  Object.assign(last ?? {}, { paraname: ` ${first?.paraname}` })
  page.saveParameters()
  expect(page.flowData.paramlist).toEqual([])
  Object.assign(last ?? {}, { paraname: '金额' })
  page.saveParameters()
  expect(page.flowData.paramlist).toHaveLength(3)
})
