// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import type { RowSource } from './host'
import { nameCodes, nameFilters, rowWords } from './row-words'
import { fakeHost } from './testing'

const towns = [
  { code: '1', name: 'Berlin' },
  { code: '2', name: 'Rom' },
]
/**
 * The data source calls code 1 of `kind` New while forms call it Fresh, so a test can tell whose
 * name was taken. `differs` has an empty list: forms leave no name to use there, though the source
 * has one. `size` holds a single code even when its value has a comma in it.
 */
const list: RowSource = {
  type: 'datalist',
  dscode: 'ds',
  items: { open: { field: 'open', type: 'flag' }, from: { field: 'from' }, kind: { field: 'kind' } },
  items1: { kind: '枚举${"code":"1","name":"New"}', differs: '枚举${"code":"1","name":"New"}' },
  names: { differs: [], from: towns, via: towns, size: towns, kind: [{ code: '1', name: 'Fresh' }] },
  single: ['size'],
}

function hostWith(grid: Partial<TableDescriptor>) {
  // The grid says Orders and the body is called orders, so tests that build on this also need the
  // body to be found whatever the case.
  const gridControls = [{ name: 'g', datasource: 'Orders', cols: [], ...grid }]
  return fakeHost([], { bodyitems: { orders: list }, gridControls })
}

test('columns call codes as forms do today, unless their designer has named them', () => {
  // A designer's names win code by code: `from` with B for 1 keeps that and gains only Rom for 2.
  // Names that merely repeat the source's, even with the number 1 for the text '1', are nobody's
  // choice: `kind` gets Fresh instead, and `differs` is left with an empty list.
  const own = [{ code: '1', name: 'B' }]
  const ofModel = [{ code: 1, name: 'New' }]
  const cols: GridColumn[] = [
    { field: 'from' },
    { field: 'from', enumarr: own },
    { field: 'kind', enumarr: ofModel },
    { field: 'kind', enumarr: own },
    { field: 'kind' },
    { field: 'differs', enumarr: ofModel },
  ]
  nameCodes(hostWith({ cols }))
  const { kind } = list.names ?? {}
  // A code that came later has no name of the designer's.
  expect(cols.map(({ enumarr }) => enumarr)).toEqual([towns, [...own, towns[1]], kind, own, kind, []])

  // A plain number whose codes go by other names is itself a code and turns into text. A sum or a
  // pattern marks an amount, so the other two stay numbers without names.
  const number: GridColumn = { field: 'from', viewtype: 'number', ungrouped: true }
  const numbers = [number, { ...number, autosum: true }, { ...number, viewformatter: '0.0' }]
  nameCodes(hostWith({ cols: numbers }))
  expect(numbers.map(({ viewtype, enumarr }) => [viewtype, enumarr])).toEqual([
    ['text', towns],
    ['number', undefined],
    ['number', undefined],
  ])

  // The formatter mentions the field and compares its code, so a column without names of its own
  // has to stay untouched.
  const scripted = hostWith({ cols: [{ field: 'from' }], formatter: "if (row.from === '1') return 'B'" })
  nameCodes(scripted)
  expect(scripted.gridControls[0]?.cols).toEqual([{ field: 'from' }])
})

test('lines of a record name choices that their form has given up', () => {
  const choices = [
    { code: '1', name: 'New' },
    { code: '2', name: 'Used' },
  ]
  const body: RowSource = { type: 'datamodel', dscode: 'vo', items: { kind: { field: 'kind', choices } } }
  const options = { options: { options: [{ value: '1', label: 'Fresh' }] } }
  // The first editor offers 1 as Fresh, so only the dropped code 2 still needs a name. The second
  // column keeps N for 1 and gets Used beside it. The third is typed into freely and gets no
  // names.
  const cols: GridColumn[] = [
    { field: 'kind', editable: 1, edittype: 'select', options },
    { field: 'kind', enumarr: [{ code: '1', name: 'N' }] },
    { field: 'kind', editable: 1 },
  ]
  const host = hostWith({ cols })
  host.bodyitems.orders = body
  nameCodes(host)
  const [old] = choices.slice(1)
  expect(cols.map(({ enumarr }) => enumarr)).toEqual([[old], [{ code: '1', name: 'N' }, old], undefined])
})

test('filters offer what forms offer today, unless their designer has other choices', () => {
  const filter = (field: string, ...labels: string[]) => ({
    ...{ type: 'select', isfilter: true, field: `${field}_ds` },
    options: { options: labels.map((label, at) => ({ value: String(at + 1), label })) },
  })
  // Labels get the codes 1, 2 and so on by their place. New for 1 repeats the source of `kind`, so
  // Fresh replaces it, while Newest is a choice of its own. A label is compared with the names of
  // its own field, so `open` keeps New.
  const inputs = [filter('kind', 'New'), filter('kind', 'Newest'), filter('open', 'New')]
  nameFilters(fakeHost([], { bodyitems: { orders: list }, headInputs: inputs }))
  expect(inputs.map(({ options }) => options.options[0]?.label)).toEqual(['Fresh', 'Newest', 'New'])
})

test.each([
  ['from', '2', 'Rom'],
  ['via', '1,2', 'Berlin、Rom'],
  ['size', '1,5 mm', '1,5 mm'],
  ['open', 1, '是'],
  ['kind', 1, 'Neu'],
  ['from', 'elsewhere', 'elsewhere'],
  ['amount', 7, 7],
])('people read in the field %s for %j: %j', (field, value, text) => {
  // A missing host is passed over, and the grid's Neu goes before the Fresh of forms.
  const host = hostWith({ cols: [{ field: 'kind', enumarr: [{ code: '1', name: 'Neu' }] }] })
  expect(rowWords([null, host], 'ORDERS')(field, value)).toBe(text)
})

test('columns write times of day and months as forms do, unless their design says how', () => {
  const cols: GridColumn[] = [
    { field: 'at' },
    { field: 'at', viewtype: 'time', viewformatter: 'HH' },
    { field: 'paid', viewtype: 'date', viewformatter: 'YYYY-MM-DD' },
    { field: 'paid', viewtype: 'date', viewformatter: 'MM/DD' },
  ]
  const host = hostWith({ cols })
  // The forms' pattern fills a column without a format and turns a whole date into a month. HH and
  // MM/DD are deliberate and stay.
  host.bodyitems.orders = { ...list, times: { at: 'HH:mm', paid: 'YYYY-MM' } }
  nameCodes(host)
  expect(cols.map(({ viewformatter }) => viewformatter)).toEqual(['HH:mm', 'HH', 'YYYY-MM', 'MM/DD'])
})

test('people read names that come after the rows', () => {
  const choices = { bremote: 1, datasource: 'people', valuename: 'id', labelname: 'name' }
  const column: GridColumn = { field: 'who', editable: 1, edittype: 'select', options: { options: choices } }
  const host = hostWith({ cols: [column] })
  // Made and asked before the data set exists, and not made again: the text of a field is
  // computed, so the arrival of `people` has to renew it.
  const words = rowWords([host], 'orders')
  expect(words('who', 7)).toBe(7)
  host.remotedata.people = [{ id: 7, name: 'Ada' }]
  expect(words('who', 7)).toBe('Ada')
})
