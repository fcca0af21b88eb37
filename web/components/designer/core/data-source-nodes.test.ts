// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { DataModelEntry } from '@common/wire/data-model'
import { dataSourceNodes } from './data-source-nodes'

/**
 * One shown column and one field that is loaded without being shown.
 */
const grid = (title: string) => ({
  type: 'table',
  title,
  cols: [{ field: 'code', label: '编码' }],
  extendfields: [{ field: 'more', title: '更多' }],
})
/**
 * What `columnsOf` makes of that grid: the title of the hidden field becomes its label, and it
 * gets a `viewtype`.
 */
const gridFields = [
  { field: 'code', label: '编码' },
  { field: 'more', label: '更多', viewtype: 'text' },
]
/**
 * The position decides: the grid is in the first part, the filter fields are in the second.
 */
const list = (modelcode: string, title: string, filters: string[]): DataModelEntry => ({
  modeltype: 'datalist',
  modelcode,
  listcode: `${modelcode}_list`,
  list: [{ fields: [grid(title)] }, { fields: filters.map((field) => ({ field, title: field })) }],
})

test('lists bring their filter fields, and those of all lists stand in one more node', () => {
  const nodes = dataSourceNodes([
    list('a', '甲', ['x', 'y']),
    list('b', '乙', ['y', 'z']),
    list('c', '丙', []),
  ])
  // The shared node comes second, because the first list with filter fields makes it before adding
  // its own. It has three fields, as `y` counts once. The third list has no filters and still gets
  // an empty node of its own.
  expect(nodes.map(({ title, sourcecode, cols }) => [title, sourcecode, cols.length])).toEqual([
    ['列表:甲', 'a_list', 2],
    ['过滤条件', 'filter', 3],
    ['过滤条件:甲', 'a_list', 2],
    ['列表:乙', 'b_list', 2],
    ['过滤条件:乙', 'b_list', 2],
    ['列表:丙', 'c_list', 2],
    ['过滤条件:丙', 'c_list', 0],
  ])
  expect(nodes[0]?.cols).toEqual(gridFields)
  // `y` is in both lists and keeps the title of the first one.
  expect(nodes[1]?.cols).toEqual([
    { field: 'x', title: '甲.x' },
    { field: 'y', title: '甲.y' },
    { field: 'z', title: '乙.z' },
  ])
})

test('a record gives its head and each body; other data sets give themselves', () => {
  const head = [{ type: 'text', title: '日期', field: 'ddate' }]
  // Only the reference has a grid; the others have no fields to give.
  const plain = (modeltype: DataModelEntry['modeltype']): DataModelEntry => ({
    modeltype,
    modelcode: 'm',
    list: [{ fields: modeltype === 'refer' ? [grid('参照')] : [] }],
  })
  const nodes = dataSourceNodes([
    {
      modeltype: 'datamodel',
      modelcode: 'order',
      voucherno: 'ORD',
      list: [
        { bhead: '1', modelcode: 'orders', fields: head },
        { bhead: '-1', modelcode: 'lines', fields: [grid('明细')] },
      ],
    },
    ...(['ajax', 'script', 'refer', 'userdef', 'datamaster'] as const).map(plain),
  ])
  // `datamaster` gives no node. The reference passes on only the shown columns, so the hidden
  // field is missing there, unlike in the record's body.
  expect(nodes).toEqual([
    { type: 'vohead', sourcecode: 'orders', dscode: 'order', title: '单据ORD:日期', cols: head },
    { type: 'vobody', sourcecode: 'lines', dscode: 'order', title: '单据ORD:明细', cols: gridFields },
    { type: 'ajax', sourcecode: 'm', dscode: 'm', title: '异步请求:m', cols: [] },
    { type: 'ajax', sourcecode: 'm', dscode: 'm', title: '函数:m', cols: [] },
    { type: 'refer', sourcecode: 'm', dscode: 'm', title: '参照:m', cols: [gridFields[0]] },
    { type: 'userdef', sourcecode: 'm', dscode: 'm', title: '自定义查询:m', cols: [] },
  ])
})
