// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { callOperation } from '@/lib/request/operation'
import type { FormHost } from '@/components/host'
import type { ListOptions } from '@/components/host/lists'
import { fakeHost } from '@/components/host/testing'
import { createFilterPanel } from './zolvafilter/filter-panel'
import { createSearchButton } from './zolvasearchbutton/search-button'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

const loads: ListOptions[] = []
let finish: (() => void) | undefined

function hostWith(members: Partial<FormHost> = {}): FormHost {
  const cols = [
    { coltype: 'index', label: '#' },
    { field: 'name', label: 'Name', viewtype: 'text', visible: true },
    { field: 'level', label: 'Level', visible: true },
    { field: 'unnamed', visible: false },
  ]
  const kinds = { name: 'Name', level: '枚举${"code":"A","name":"High"},{"code":"B","name":"Low"}' }
  return fakeHost([], {
    gridControls: [{ name: 'grid', key: 'g1', datasource: 'orders', cols }],
    cardControls: [],
    ismobile: false,
    bodyitems: { orders: { type: 'datalist', dscode: 'd', items: {}, items1: kinds, fields: kinds } },
    transLateValue: (value) => value,
    loadListData: (_name, options, done) => {
      loads.push(options ?? {})
      finish = () => done?.()
    },
    ...members,
  })
}
const inScope = <Made>(make: () => Made) => effectScope().run(make) as Made

beforeEach(() => {
  localStorage.clear()
  loads.length = 0
  vi.mocked(callOperation).mockReset().mockResolvedValue({ bsuc: true, result: [] })
})

test('the quick search sends a field with its text, one search at a time, and remembers it', () => {
  const open = (more: object = {}) => {
    const props = { config: { name: 'f', gridconfig: 'grid', ...more } }
    const panel = inScope(() => createFilterPanel(hostWith(), props))
    panel.start()
    return panel
  }
  const panel = open({ clickevent: "if (this.filterText === 'stop') return false" })
  expect(panel.gridcols.map(({ field }) => field)).toEqual(['name', 'level'])
  Object.assign(panel, { filterText: "o'neill", filterfield: 'level' })
  panel.doFilter()
  panel.doFilter()
  expect(loads).toEqual([{ where: " and level like N'%o''neill%'", start: 1, bsearch: 1, cvalue: '' }])
  finish?.()
  panel.filterText = 'stop'
  panel.doFilter()
  expect(loads).toHaveLength(1)
  panel.filterText = ''
  panel.doFilter()
  expect(loads[1]).toMatchObject({ where: '' })

  panel.filterText = 'kept'
  finish?.()
  panel.doFilter()
  expect(open()).toMatchObject({ filterText: 'kept', filterfield: 'level' })
  expect(open({ nocache: 1 })).toMatchObject({ filterText: '', filterfield: 'level' })
})

test('conditions that were applied go with every later search, and stand there again after a restart', async () => {
  const host = hostWith()
  const open = async () => {
    const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
    await button.start()
    return button
  }
  const button = await open()
  const [row] = button.filteritems
  if (!row) throw new Error('A filter begins with a row')
  row.field = 'level'
  button.setDBType('level', row)
  expect(row).toMatchObject({ dbtype: 'enum', value: '' })
  row.value = 'A'
  button.doAdvanceFilter()
  button.doFilter()
  const where = " and ( m.level like N'%A%' )"
  expect(loads.map((load) => load.where?.trimEnd())).toEqual([where, where])

  const again = await open()
  expect(again).toMatchObject({ filteritems: [{ field: 'level', value: 'A' }], filterstr1: '' })
  again.clearFilter()
  expect(loads[2]?.where).toBe('')
})

test('sets of filter values change only when the server has kept them', async () => {
  const host = hostWith({ filterdata: { city_orders: 'Suzhou', day_d: '1', other: 1 } })
  const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
  const ofAnotherWindow = { name: 'other', data: [] }
  vi.mocked(callOperation).mockResolvedValueOnce([])
  await button.start()
  button.filtername = 'mine'
  vi.mocked(callOperation).mockResolvedValueOnce([]).mockResolvedValueOnce({ bsuc: false, msg: 'no' })
  await button.saveDefFilter()
  expect(button.userdeffilter).toEqual([])
  vi.mocked(callOperation).mockResolvedValueOnce([ofAnotherWindow])
  await button.saveDefFilter()
  expect(button.userdeffilter).toEqual([
    ofAnotherWindow,
    {
      name: 'mine',
      data: [
        { name: 'city_orders', value: 'Suzhou' },
        { name: 'day_d', value: '1' },
      ],
    },
  ])
  host.filterdata.city_orders = ''
  button.showAdvance('filter_mine')
  expect([host.filterdata, loads]).toEqual([
    { city_orders: 'Suzhou', day_d: '1', other: 1 },
    [{ start: 1, bsearch: 1 }],
  ])
})

test('the fields that count are those of the solution that is ticked, whatever becomes of the answers', async () => {
  const answers = new Map<unknown, { resolve(reply: unknown): void; reject(error: Error): void }>()
  vi.mocked(callOperation).mockImplementation(
    (_name, params) => new Promise((resolve, reject) => answers.set(params?.key, { resolve, reject })),
  )
  const button = inScope(() => createSearchButton(hostWith(), { config: { gridconfig: 'grid' } }))
  const settled = () => new Promise((later) => setTimeout(later))
  const choose = (id: string) => ((button.cursolutionid = id), settled())
  const answer = (key: string | undefined, result: unknown[]) => (
    answers.get(key)?.resolve({ bsuc: true, result }),
    settled()
  )
  const solution = (id: string) => [
    { cdata: JSON.stringify({ id, items: [{ field: 'name', defvalue: id }] }) },
  ]

  localStorage.setItem('myadvfilter_grid', JSON.stringify({ id: 'used', items: [] }))
  button.showAdvance('adv')
  await choose('slow')
  await choose('a')
  await answer('a', solution('a'))
  await answer('slow', solution('slow'))
  await answer(undefined, [{ id: 'used' }, { id: 'a' }])
  expect(button.cursolutionid).toBe('a')

  await choose('lost')
  answers.get('lost')?.reject(new Error('no connection'))
  await settled()
  expect(button.cursolutionid).toBe('a')

  button.doAdvanceFilter()
  button.doFilter()
  expect(loads.map(({ where }) => where?.trim())).toEqual(["and m.name = N'a'", ''])
})
