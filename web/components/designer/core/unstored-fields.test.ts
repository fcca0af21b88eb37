// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { dataSourceNodes } from './data-source-nodes'
import { findUnstored } from './unstored-fields'

/**
 * A reference lists its own name again among its `Items`. `fieldNames` takes the outer name and
 * those inside, so both `customer` and `city` count as stored.
 */
const customer = { HaveChildren: 1, field: 'customer', Items: [{ field: 'customer' }, { field: 'city' }] }
const lines = { cols: [{ field: 'product' }], extendfields: [{ field: 'place', title: '' }] }
/**
 * One model has a head and a body table. Inputs on the page are checked against the head, columns
 * and cards against the body that they show.
 */
const order: DataModelEntry = {
  modeltype: 'datamodel',
  modelcode: 'order',
  list: [
    { bhead: '1', modelcode: 'order', fields: [{ field: 'memo' }, customer] },
    { bhead: '-1', modelcode: 'lines', fields: [lines] },
  ],
}
const list: DataModelEntry = {
  modeltype: 'datalist',
  modelcode: 'all',
  listcode: 'orders',
  list: [{ fields: [{ cols: [{ field: 'memo' }] }] }],
}

const text = (field: string) => ({ type: 'text', field })
const grid = (datasource: string, ...cols: ControlDescriptor[]) => ({ type: 'table', datasource, cols })
/**
 * The inputs stand two levels down, so the walk must carry the fields of the card's rows through
 * the layout instead of going back to those of the head.
 */
const card = (datasource: string, ...cols: ControlDescriptor[]) => ({
  type: 'card',
  databind: 1,
  datasource,
  cols: [{ type: 'layout', cols: [{ items: cols }] }],
})

const find = (controls: ControlDescriptor[], entries = [list, order]) =>
  findUnstored(controls, dataSourceNodes(entries)).map(({ field }) => field)

// Each row gives a name, the controls and the fields expected back. `memo` shows that the place
// matters: it is known to the page's inputs, yet told as missing in a grid or card on `lines`,
// because it belongs to the head. `product$kind` is told only where its column is editable, since
// otherwise it just shows what the reference knows.
test.each<[string, ControlDescriptor[], string[]]>([
  [
    'inputs, letter for letter',
    ['memo', 'customer', 'city', 'Memo', 'product', ''].map(text),
    ['Memo', 'product'],
  ],
  ['what is always there', ['keyid', 'cversion'].map(text), []],
  ['filters', [{ ...text('x_all'), isfilter: 1 }], []],
  [
    'controls that only show',
    ['label', 'progress', 'tag', 'qrcode'].map((type) => ({ type, field: 'x' })),
    [],
  ],
  [
    'a file alone, and those of a class',
    [1, 0].map((multiple) => ({ type: 'upload', field: `f${multiple}`, options: { multiple } })),
    ['f0'],
  ],
  [
    'columns of a body, whose name may be written otherwise',
    [
      grid(
        'Lines',
        ...['product', 'place', 'product$kind', 'memo', 'line_sortno'].map((field) => ({ field })),
      ),
    ],
    ['memo'],
  ],
  [
    'columns of what a reference knows, where people can write',
    [grid('lines', { field: 'product$kind', edittype: 'text', editable: true })],
    ['product$kind'],
  ],
  ['columns without data', [grid('lines', { field: 'x', coltype: 'link' })], []],
  ['columns of a list, or of nothing', [grid('orders', text('x')), grid('', text('x'))], []],
  ['cards', [card('lines', text('product'), text('memo')), card('orders', text('x'))], ['memo']],
])('%s', (_name, controls, expected) => {
  expect(find(controls)).toEqual(expected)
})

test('filters of a data set that is gone, or of a field that its list has lost', () => {
  const filters = { fields: ['city_rates', 'day_rates'].map((field) => ({ field })) }
  const rates = { ...list, modelcode: 'rates', list: [...list.list, filters] }
  // The first is a known filter. 'city_list' begins like it, and 'town_rates' ends with the code
  // of its data set, so both are told as lost. 'search' does neither and may belong to a script.
  // 'city_orders' begins alike too, but ends with the code of the list itself, which no filter
  // source has.
  const fields = ['city_rates', 'city_list', 'town_rates', 'search', 'city_orders']
  const inputs = fields.map((field) => ({ ...text(field), isfilter: 1 }))
  expect(find(inputs, [rates])).toEqual(['city_list', 'town_rates'])
})

// The inner arrays are argument lists, so each case passes one array of entries: no entries, a
// list without a model, and a model without tables. `storedFields` gives undefined for all three,
// and `lacks` then reports nothing.
test.each([[[]], [[list]], [[{ ...order, list: [] }]]])(
  'nothing is said without a known model',
  (entries) => {
    expect(find([text('x'), grid('lines', text('x'))], entries)).toEqual([])
  },
)
