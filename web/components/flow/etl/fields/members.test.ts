// @vitest-environment happy-dom
import { reactive } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import type { FieldRecord } from '@common/etl/process'
import { fieldsOf, graphWith } from '@common/etl/testing'
import { callOperation } from '@/lib/request/operation'
import { createProcessPage } from '../../process/create-page'
import { etlKind } from '../kind'
import type { EtlPage } from '../page'
import { fieldDialogs } from './members'

vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))

let page: EtlPage

/** A table, an aggregate and an output, of which one is open in the drawer. */
function open(id: string): EtlPage {
  page = createProcessPage(etlKind, [fieldDialogs])
  const nodes = {
    // They stand in the order of their numbers, not of the list.
    t: {
      name: 'tablein',
      fields: fieldsOf('total:number city').map((field, n) => ({ ...field, sortno: -n })),
    },
    s: { name: 'sum1', fields: [] as FieldRecord[] },
    o: { name: 'excelout', fields: [] as FieldRecord[] },
  }
  page.flow.graph = reactive(graphWith(nodes, 't>s', 's>o'))
  const meta = page.prodata.nodeList.find((node) => node.id === id)?.meta
  if (meta) page.nodeClick(meta)
  return page
}

beforeEach(() => page?.scope.stop())

it('takes a node back to its copy, with what the drawer has changed, unless the dialog is confirmed', async () => {
  const { nodeData: sum } = open('s')
  sum.alias = 'typed'
  page.openFieldDialog()
  expect(page.sumFieldVisible).toBe(true)
  await page.toolbarclick('bt_refresh')
  expect(sum.fields).toHaveLength(2)
  page.sumFieldVisible = false
  expect(sum).toMatchObject({ alias: 's', fields: [] })

  page.openFieldDialog()
  await page.toolbarclick('bt_refresh')
  page.saveFields()
  expect(page.openFlag).toBe('sumFieldVisible')
  const [city, total] = sum.fields as [FieldRecord, FieldRecord]
  city.bgroup = '1'
  total.sumtype = 'sum'
  page.saveFields()
  expect(page.openFlag).toBeUndefined()
  expect(sum.fields).toMatchObject([{ fieldname: 'city', bgroup: '1' }, { sumtype: 'sum' }])
  expect(page.flow.isUnsaved).toBe(true)
})

it('keeps what was edited in the list of an output', async () => {
  const { nodeData: output } = open('o')
  page.openFieldDialog()
  page.csvFieldVisible = false
  expect(page.flow.isUnsaved).toBe(false)

  page.openFieldDialog()
  await page.toolbarclick('bt_addrow')
  await page.toolbarclick('bt_addrow')
  page.selectionChange([output.fields?.[0] as never, { fieldname: 'elsewhere' }])
  await page.toolbarclick('bt_delrow')
  page.csvFieldVisible = false
  expect(output.fields).toMatchObject([{ sortno: 20 }])
  expect(page.flow.isUnsaved).toBe(true)
})

it('leaves a table alone whose columns come after its dialog was left', async () => {
  const { nodeData: table } = open('t')
  table.tablename = 'orders'
  page.keepNode()
  page.openFieldDialog()
  let answer: (reply: unknown) => void = () => undefined
  vi.mocked(callOperation).mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const refreshed = page.toolbarclick('bt_refresh')
  page.tbFieldVisible = false
  answer({ bsuc: true, result: [{ cfieldname: 'id', cdbtype: 'number' }] })
  await refreshed
  expect(table.fields).toMatchObject([{ fieldname: 'total' }, { fieldname: 'city' }])
})
