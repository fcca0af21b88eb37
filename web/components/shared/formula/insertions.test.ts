/*
 * Checks the texts that clicks insert: brackets are added only where missing, only the exact code
 * `QueryData` is wrapped in `JSON.parse`, and a `prechar` replaces the module unless it is blank.
 * The calls run while the table is built, before any test starts.
 */
import { expect, it } from 'vitest'
import { fieldPath, functionCall, platformCall } from './insertions'

const item = { modulecode: 'item', modulename: '数据列' }
const price = { field: 'iprice', title: '单价' }

it.each([
  [functionCall('.charAt'), '.charAt()'],
  [functionCall('Math.ceil(x)'), 'Math.ceil(x)'],
  [
    platformCall({ cfxcode: 'QueryData', cfxname: '', parainfo: ['a', 'b'] }),
    'JSON.parse(zolva.QueryData(a,b))',
  ],
  [platformCall({ cfxcode: 'querydata', cfxname: '', parainfo: 'a' }), 'zolva.querydata(a)'],
  [fieldPath(item, price), '数据列.单价'],
  [fieldPath(item, price, true), 'item.iprice'],
  [fieldPath(item, { ...price, prechar: 'row' }, true), 'row.iprice'],
  [fieldPath(item, { ...price, prechar: ' ' }), '数据列.单价'],
])('a click inserts a text that the formula can use: %s', (inserted, expected) => {
  expect(inserted).toBe(expected)
})
