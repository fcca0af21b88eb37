// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { pageRenderers } from '@/components/portaldesign/show/page-renderers'
import { screenRenderers } from '@/components/screenshow/screen-renderers'
import { createDesigner } from './create-designer'
import { formDesigner } from './kind'
import { lostSourcesText } from './lost-sources'

/**
 * Checks which texts a designer gives about data sets that its design lacks. The cases put one
 * control into a fresh designer, hand it a data set list where one is needed, and compare the
 * joined texts; an empty string means that nothing is reported. Form, page and screen cases differ
 * in their renderers, which decide whether a control shows rows and which fields it needs. The
 * grid built here has no title, so its name stands in the texts, and its code has a capital so
 * that codes and scripts in lower case are compared with it.
 */
const grid = () => ({ type: 'table', name: 'grid', datasource: 'Lines', cols: [] })

// Codes are compared in lower case, so "LINES" serves the grid's "Lines". Without that data set,
// an assignment to the rows under either spelling counts as bringing them, and so does a script
// elsewhere that adds them up, since a grid can get its lines from functions of the host. Loading
// again is no such use.
test.each<[string, object | undefined, string, RegExp]>([
  ['lacks its data set', { modelcode: 'others' }, '', /^grid 的数据集不在此设计中/],
  ['has its data set', { modelcode: 'LINES' }, '', /^$/],
  ['gets its rows from a script', { modelcode: 'others' }, 'this.data.Lines = rows', /^$/],
  ['gets them as records name them', { modelcode: 'others' }, 'this.data.lines = rows', /^$/],
  ['is named elsewhere', { modelcode: 'others' }, "columnSum('lines')", /^$/],
  ['is only loaded again elsewhere', { modelcode: 'others' }, "this.loadListData('lines')", /^grid 的数据集/],
  ['waits for the data sets', undefined, '', /^$/],
])('a grid that %s', (_what, entry, script, expected) => {
  const designer = createDesigner(formDesigner, 'f')
  designer.controls.list = [grid()]
  designer.controls.form.aftervoucherinit = script
  // Without this call the data sets stay undefined, which ends the check before anything is
  // reported. An empty list would count as loaded and make the grid lost.
  if (entry) designer.setDataList([{ modeltype: 'userdef', list: [], ...entry } as unknown as DataModelEntry])
  expect(lostSourcesText(designer).join()).toMatch(expected)
})

// Here the script belongs to the grid itself, which is left out when uses of its rows are looked
// for, so adding them up proves nothing. The comparison with null must not pass for an assignment:
// the pattern takes "=" unless a second one follows. The last case assigns through brackets and
// quotes, which the pattern allows between name and "=".
test.each([
  ["this.form.data.total = this.columnSum('lines', 'sum')", /^grid 的数据集/],
  ['if (this.form.data.lines == null) return', /^grid 的数据集/],
  ["this.form.data['lines'] = await load()", /^$/],
])('a grid without a data set whose own script is %s', (valuechanged, expected) => {
  const designer = createDesigner(formDesigner, 'f')
  designer.controls.list = [{ ...grid(), valuechanged }]
  designer.setDataList([])
  expect(lostSourcesText(designer).join()).toMatch(expected)
})

// The text control shows no data set, so what is reported comes from the names in the script. They
// are read after "columnSum(" with a path through data, and after "loadUserDefData(" with a quote.
// "Lines" is known as "lines", and "picked" is unknown but assigned in the same script.
test.each([
  ["this.form.data.sum = this.form.columnSum(this.form.data.order_lines, 'sum')", /数据 order_lines 不在/],
  ["this.form.loadUserDefData('orders', { ...this.form.filterdata })", /数据 orders 不在/],
  ["this.form.columnSum(this.form.data.Lines, 'sum')", /^$/],
  ["this.data.picked = []; this.columnSum(this.data.picked, 'sum')", /^$/],
])('a script that names its data: %s', (valuechanged, expected) => {
  const designer = createDesigner(formDesigner, 'f')
  designer.controls.list = [{ type: 'text', valuechanged }]
  designer.setDataList([{ modeltype: 'userdef', modelcode: 'lines', list: [] } as unknown as DataModelEntry])
  expect(lostSourcesText(designer).join()).toMatch(expected)
})

// A part returns no texts even with an empty list of data sets, which would make the same grid
// lost in a form.
test('a grid of a part may show the rows of the form around it', () => {
  const part = { ...formDesigner, storage: { ...formDesigner.storage, kind: 'part' as const } }
  const designer = createDesigner(part, 'p')
  designer.controls.list = [grid()]
  designer.setDataList([])
  expect(lostSourcesText(designer)).toEqual([])
})

/**
 * Its code differs in case from the "sums" that the cases below have by default, so the two must
 * still meet.
 */
const pie = { type: 'chart-pie', title: '用途', options: { datasource: 'Sums', yfield: 'total' } }

// Entries are laid over a data set "sums" without columns. Where columns are unknown, no field can
// be called missing, so the second case stays quiet. For "share" the assignment in rowbind is
// enough, and "old" is skipped because its column is hidden. The list "loans" has no columns of
// its own either, so its fields come from the stored ones. The case of choices in cells gives two
// texts, joined by a comma: one for the grid's own data set, one for the value field of the
// choices.
test.each<[string, ControlDescriptor, Partial<DataModelEntry>, string]>([
  ['a chart', pie, { columns: ['total'] }, ''],
  ['a chart whose fields nobody knows', pie, {}, ''],
  ['a chart of a field that is gone', pie, { columns: ['sum'] }, '数据集没有要显示的字段：用途.total'],
  [
    'a chart whose names are gone',
    { ...pie, options: { ...pie.options, xfield: 'kind' } },
    { columns: ['total'] },
    '数据集没有要显示的字段：用途.kind',
  ],
  [
    'a table with a column that is gone, one that a script fills and one that is hidden',
    {
      ...{ type: 'table', title: '用途', datasource: 'Sums', rowbind: 'row.share = 1' },
      cols: [{ field: 'total' }, { field: 'kind' }, { field: 'share' }, { field: 'old', visible: false }],
    },
    { columns: ['total'] },
    '数据集没有要显示的字段：用途.kind',
  ],
  [
    "a portal page's table with a column that is gone",
    { type: 'tableview', title: '客户', datasource: 'Sums', cols: [{ field: 'total' }, { field: 'orders' }] },
    { columns: ['total', 'ordercount'] },
    '数据集没有要显示的字段：客户.orders',
  ],
  [
    'a table of a list with the columns that it came with',
    { type: 'tableview', title: '客户', datasource: 'Loans', cols: [{ field: 'who' }, { field: 'text1' }] },
    {
      ...{ modeltype: 'datalist', listcode: 'loans' },
      list: [{ fields: [{ cols: [{ field: 'who' }] }] }],
    },
    '数据集没有要显示的字段：客户.text1',
  ],
  [
    "a portal page's table from another page",
    { type: 'tableview', title: '客户', datasource: 'Sums', cols: [{ field: 'total' }] },
    { modelcode: 'others' },
    '客户 的数据集不在此设计中，不会有数据，请在“数据集管理”中添加',
  ],
  [
    'choices, and those of cells, by columns that are gone',
    {
      ...{ type: 'table', title: '客户', datasource: 'lines' },
      cols: [
        {
          ...{ title: '等级', edittype: 'select' },
          options: { options: { bremote: '1', datasource: 'Sums', labelname: 'total', valuename: 'code' } },
        },
      ],
    },
    { columns: ['total'] },
    '客户 的数据集不在此设计中，不会有数据，请在“数据集管理”中添加,数据集没有要显示的字段：等级.code',
  ],
  [
    'pictures by a column that is gone',
    { type: 'image', title: '商品', options: { bremote: true, datasource: 'sums', field: 'photo' } },
    { columns: ['picture'] },
    '数据集没有要显示的字段：商品.photo',
  ],
  [
    'a chart from another page',
    pie,
    { modelcode: 'others' },
    '用途 的数据集不在此设计中，不会有数据，请在“数据集管理”中添加',
  ],
  [
    'a chart whose query is only loaded by a script',
    { ...pie, clickevent: "for (const code of ['Sums', 'sums']) this.form.loadUserDefData(code)" },
    { modelcode: 'others' },
    '用途 的数据集不在此设计中，不会有数据，请在“数据集管理”中添加',
  ],
  [
    'a chart that a script fills',
    { ...pie, clickevent: 'this.form.remotedata.sums = []' },
    { modelcode: 'others' },
    '',
  ],
  [
    'choices from another page',
    { type: 'select', title: '城市', options: { bremote: '1', datasource: 'cities' } },
    {},
    '城市 的数据集不在此设计中，不会有数据，请在“数据集管理”中添加',
  ],
])('%s', (_what, control, entry, expected) => {
  const designer = createDesigner({ ...formDesigner, renderers: pageRenderers }, 'p')
  // The control sits inside a layout, so it is found only if the search goes down into containers.
  designer.controls.list = [{ type: 'layout', cols: [{ items: [control] }] }]
  designer.setDataList([{ modeltype: 'userdef', modelcode: 'sums', list: [], ...entry }])
  // An exact comparison, unlike the patterns above: a second text or one more field would fail
  // here.
  expect(lostSourcesText(designer).join()).toBe(expected)
})

// The data set has the single field "sum", so "total" and "kind" are lacking wherever the control
// reads them. A label or gauge that isn't bound, or a label bound to its parent, needs no fields
// of this data set, and nothing is told about it.
test.each<[told: string, control: ControlDescriptor]>([
  ['翻牌.total、翻牌.kind', { type: 'capsule', namefield: 'kind', valuefield: 'total' }],
  ['翻牌.kind', { type: 'scrolltable', header: [{ field: 'sum' }, { field: 'kind' }] }],
  ['翻牌.total', { type: 'label', isbind: true, field: 'total' }],
  ['', { type: 'label', isbind: false, field: 'total' }],
  ['', { type: 'label', isbind: true, isbindparent: true, field: 'total' }],
  ['', { type: 'percentguage', isbind: false, numfield: 'total' }],
])('whoever saves a screen reads "%s" of %j', (told, control) => {
  const designer = createDesigner({ ...formDesigner, renderers: screenRenderers }, 's')
  designer.controls.list = [
    { type: 'layout', cols: [{ items: [{ title: '翻牌', datasource: 'sums', ...control }] }] },
  ]
  designer.setDataList([{ modeltype: 'userdef', modelcode: 'sums', list: [], columns: ['sum'] }])
  // An empty "told" stays an empty string, so those cases expect no text instead of one without
  // names.
  expect(lostSourcesText(designer).join()).toBe(told && `数据集没有要显示的字段：${told}`)
})
