// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor, GridColumn, TableDescriptor } from '@common/design'
import { toasts } from '@/lib/testing'
import { fakeHost } from '../testing'
import { walks } from '../walks'
import { closeLostInputs, tellLostEntries } from './lost-fields'

vi.mock('@/lib/messages')
beforeEach(() => vi.clearAllMocks())

const lostfields = { head: ['bike', 'seen'], bodies: { parts: ['from'], costs: [] } }
const told = () => toasts().map(([, text]) => /“.*”/.exec(String(text))?.[0])

test('inputs for what the model has lost are closed and named, and no others', () => {
  const input = (field: string, more: ControlDescriptor = {}): ControlDescriptor => ({
    type: 'text',
    field,
    title: field.toUpperCase(),
    options: { required: true },
    ...more,
  })
  const column = (field: string): GridColumn => ({
    field,
    label: field.toUpperCase(),
    editable: 1,
    edittype: 'text',
  })
  const grid: TableDescriptor = {
    type: 'table',
    name: 'grid',
    datasource: 'Parts',
    cols: [column('from'), column('bike')],
  }
  const list = [
    input('bike'),
    // The page's own.
    input('scratch'),
    input('bike', { isfilter: 1 }),
    input('seen', { options: { locked: true } }),
    { type: 'card', databind: 1, datasource: 'parts', cols: [input('from', { title: 'In cards' })] },
    grid,
  ]
  const host = fakeHost([], { lostfields, controls: { form: {}, list } })
  host.bodyitems.parts = { type: 'datamodel', dscode: 'job', items: {} }
  closeLostInputs(host)
  expect(told()).toEqual(['“BIKE”、“In cards”、“FROM”'])
  const isClosed = ({ options }: ControlDescriptor) => options?.disabled === true && !options.required
  expect(host.inputControls.filter(isClosed).map(({ title }) => title)).toEqual(['BIKE', 'SEEN', 'In cards'])
  expect(host.gridControls[0]?.cols.map(({ editable }) => editable)).toEqual([0, 1])
})

test('a pivoted grid that has lost a field is only read, and named', () => {
  const open = { editable: 1, edittype: 'text' } as const
  const cols = ['part', 'from', 'qty'].map((field): GridColumn => ({ field, label: field, ...open }))
  const grid = (name: string, datasource: string, bpivot: number): TableDescriptor => ({
    type: 'table',
    name,
    datasource,
    bpivot,
    cols,
  })
  const list = [grid('turned', 'parts', 1), grid('plain', 'parts', 0), grid('other', 'costs', 1)]
  const host = fakeHost([], { lostfields, controls: { form: {}, list } })
  closeLostInputs(host)
  expect(told()).toEqual(['“from”', '“turned”'])
  expect(host.gridControls.map(({ lacksfields }) => lacksfields)).toEqual([true, undefined, undefined])
})

test('a draft tells what it holds in fields and tables that are gone', () => {
  const host = fakeHost([walks()], {
    lostfields: { ...lostfields, bodies: { ...lostfields.bodies, tolls: ['fee'] } },
  })
  host.voucherinfo.bodys = ['parts']
  tellLostEntries(host, { name: 'a', parts: [{ part: 'x', from: 'Ulm' }], tolls: [{ fee: 3 }] })
  expect(told()).toEqual(['“from”、“tolls”'])
})
