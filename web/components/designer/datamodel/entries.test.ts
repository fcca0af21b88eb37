// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { DataModelEntry } from '@common/wire/data-model'
import { entryBlocks, sortHeadFields } from './entries'

const field = (title: string) => ({ type: 'text', title })

// The titles are compared as 'A', 'B]x' and 'C'. With its bracket '[B]x' would come first, because
// '[' follows the capital letters in code order.
test('the head fields of a model stand in descending order, whatever their first "["', () => {
  const head = { bhead: '1', fields: ['A', '[B]x', 'C'].map(field) }
  const body = { bhead: '-1', fields: ['A', 'B'].map(field) }
  // The body stands before the head here, so the head has to be found by its bhead and not by its
  // place.
  sortHeadFields([{ modeltype: 'datamodel', modelcode: 'm', list: [body, head] }])
  expect(head.fields.map(({ title }) => title)).toEqual(['C', '[B]x', 'A'])
  expect(body.fields.map(({ title }) => title)).toEqual(['A', 'B'])
})

test('each kind of data set has its rows', () => {
  // Reduces a block to its caption and, for each line, the label and the number of fields;
  // undefined means that the line has no fields at all.
  const drawn = (entry: Omit<DataModelEntry, 'modelcode'>) =>
    entryBlocks([{ ...entry, modelcode: 'ds' }]).map(({ caption, tables }) => [
      caption,
      ...tables.map(({ label, fields }) => [label, fields?.length]),
    ])
  const grid = { fields: [{ type: 'table', datasource: 'lines' }] }
  const head = { bhead: '1', modelcode: 'order', label: '订单', fields: [field('a'), field('b')] }

  // A head is labelled with its modelcode, a body with the datasource of its first field.
  expect(drawn({ modeltype: 'datamodel', list: [head, { bhead: '-1', label: '明细', ...grid }] })).toEqual([
    ['数据模型[ds]', ['订单[order]', 2], ['明细[lines]', 1]],
  ])
  // The first table bears the listcode, later ones their own label.
  expect(
    drawn({ modeltype: 'datalist', listcode: 'list', list: [grid, { label: '条件', fields: [] }] }),
  ).toEqual([['数据列表[ds]', ['list', 1], ['条件', 0]]])
  // Each line of a refer shows the fields of the first table, so the empty second one also counts
  // 1.
  expect(drawn({ modeltype: 'refer', refertype: 'person', list: [grid, { fields: [] }] })).toEqual([
    ['参照[ds]', ['person', 1], ['person', 1]],
  ])
  // Without fields there is nothing to unfold.
  expect(drawn({ modeltype: 'ajax', list: [{ fields: [] }] })).toEqual([['异步请求[ds]', ['ds', undefined]]])
  expect(drawn({ modeltype: 'script', list: [] })).toEqual([['函数[ds]', ['ds', undefined]]])
  expect(drawn({ modeltype: 'filter' as never, list: [] })).toEqual([])
})
