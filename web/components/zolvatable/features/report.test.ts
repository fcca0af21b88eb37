// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn } from '@common/design'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { server } from '@/lib/server'
import type { ListResult } from '@/components/host/lists'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'

// Messages become mocks, so `toast.warning` can be asserted without anything being drawn.
vi.mock('@/lib/messages')
// Only the call to the server is replaced. The rest of the module, `accepted` among it, stays
// real, so a refused answer takes the same way to the user as on the page.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
beforeEach(() => {
  // This forgets the calls but keeps the answers set by `mockResolvedValue`, so a test that
  // depends on an answer has to set its own.
  vi.clearAllMocks()
  // A blocked pop-up would give null; returning a window stands for a browser that lets it open.
  window.open = vi.fn(() => window)
})

const oneColumn: GridColumn[] = [{ field: 'a', label: '甲' }]

/**
 * The type decides which way `rowsToReport` takes: a `datamodel` has its rows sent, a `datalist`
 * is read again through `toPage`, which answers at once with `loaded`. Left out, `loaded` is
 * undefined and counts as a failed reading.
 */
function open(type: 'datamodel' | 'datalist', loaded?: ListResult, cols = oneColumn) {
  const config = { name: 'grid', datasource: 'lines', guid: 'k&1', cols }
  const host = fakeHost([], {
    voucherinfo: { voucherno: 'order', bodys: type === 'datamodel' ? ['lines'] : [], autocode: false },
    bodyitems: { lines: { type, dscode: 'order', items: {} } },
    toPage: (_page, _name, _flag, done) => done?.(loaded),
  })
  host.data.lines = [{ a: 1 }]
  // The scope holds the grid's computed values and watchers, as there is no component here to own
  // them.
  const grid = effectScope().run(() => createGrid({ config, pagetype: 'remote' }, host))
  if (!grid) throw new Error('no grid')
  return grid
}

test('rows of a record are sent first; what the server refuses opens nothing', async () => {
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '不行' })
  await open('datamodel').showRep()
  expect(toast.warning).toHaveBeenCalledWith('不行')
  expect(window.open).not.toHaveBeenCalled()

  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true })
  await open('datamodel').showRep()
  // The key is made anew at each call, so it is taken from what was sent and then looked for in
  // the address.
  const [, sent] = vi.mocked(callOperation).mock.lastCall ?? []
  expect(sent).toMatchObject({ data: '[{"a":1}]', cols: '{"a":{"title":"甲","dbtype":"text"}}' })
  expect(window.open).toHaveBeenCalledWith(expect.stringContaining(String(sent?.guid)))
  expect(window.open).toHaveBeenCalledWith(expect.stringContaining('&vo=1'))
})

test('the analysis of lines has the names that the grid shows, and numbers to add up', async () => {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true })
  // Both columns have the same label, so their titles need the parent labels: "1 甲" and "2 甲". The
  // format of the second must not reach the data, where 1234.5 has to stay a number.
  const grid = open('datamodel', undefined, [
    { field: 'a', label: '甲', parentlabel: '1', enumarr: [{ code: 1, name: 'Alpha' }] },
    { field: 'n', label: '甲', parentlabel: '2', viewtype: 'number', viewformatter: '#,###.00' },
  ])
  const lines = [{ a: 1, n: 1234.5 }]
  if (grid.parent) grid.parent.data.lines = lines
  await grid.showRep()
  expect(vi.mocked(callOperation).mock.lastCall?.[1]).toMatchObject({
    data: '[{"a":"Alpha","n":1234.5}]',
    cols: '{"a":{"title":"1 甲","dbtype":"text"},"n":{"title":"2 甲","dbtype":"number"}}',
  })
  // The names go into copies; the page's own row still holds the code 1.
  expect(lines[0]?.a).toBe(1)
})

test('a list is read once more by the server, which knows it by its key', async () => {
  await open('datalist', { bsuc: false, msg: '' }).showRep()
  expect(window.open).not.toHaveBeenCalled()
  await open('datalist', { bsuc: true }).showRep()
  // The ampersand in the guid shows that the key is escaped: unescaped, it would end the parameter
  // after "k".
  const key = server().edition === 'core' ? 'flag=k%261' : 'listkey=k%261'
  expect(window.open).toHaveBeenCalledWith(expect.stringContaining(key))
  expect(callOperation).not.toHaveBeenCalled()
})

test('the server hears what only the page knows of a list', async () => {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: 'rows' })
  const formula = { key: 'f', coltype: 'formula', label: '双倍', displayFormula: 'return item.a * 2' }
  // The formula column has no field of its own, so its values can come from the page alone.
  const grid = open('datalist', { bsuc: true }, [...oneColumn, formula])
  Object.assign(grid.listHost?.tbrefs ?? {}, { grid })
  await grid.showRep()
  const [, sent] = vi.mocked(callOperation).mock.lastCall ?? []
  expect(sent).toMatchObject({ listkey: 'k&1', printkey: 'analysis' })
  expect(sent?.shownfields).toContain('双倍')
})

test('what a formula or a step of an approval hides from somebody is in no analysis and no formula of theirs', async () => {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true })
  // `cost` is hidden by its formula and `price` is withheld, whereas `off` is merely not shown and
  // therefore stays in the analysis.
  const cols: GridColumn[] = [
    ...oneColumn,
    { field: 'cost', visibleformula: 'return false' },
    { field: 'price', visible: false, withheld: true },
    { field: 'off', visible: false },
  ]
  const lines = open('datamodel', undefined, cols)
  if (lines.parent) lines.parent.data.lines = [{ a: 1, cost: 2, price: 3, off: 4 }]
  await lines.showRep()
  const { data, cols: described } = vi.mocked(callOperation).mock.lastCall?.[1] ?? {}
  expect(data).toBe('[{"a":1,"off":4}]')
  expect(Object.keys(JSON.parse(String(described)) as object)).toEqual(['a', 'off'])

  const toPage = vi.fn()
  const list = open('datalist', undefined, cols)
  Object.assign(list.listHost ?? {}, { toPage })
  // Not awaited, because this `toPage` never calls back and `showRep` would never end. The fifth
  // argument is the list of open fields.
  void list.showRep()
  await vi.waitFor(() => expect(toPage.mock.lastCall?.[4]).toBe('a,off'))

  list.showFormula()
  expect(list.formulasetinfo.fields[0]?.fields.map(({ field }) => field)).toEqual(['a', 'off'])
})
