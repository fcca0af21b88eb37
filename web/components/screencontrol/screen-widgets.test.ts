import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { placeStyle, sizeStyle } from './box-style'
import { ornamentText } from './decoration/ornament'
import { numbersOf, widthOf } from './digital/numbers'
import { boardOf, cellsOf } from './scrolltable/board'

const rows = [{ total: '12.5', name: '<b>华东</b>' }, { total: 7 }, { total: null }]

test.each([
  ['', rows, [12.5]],
  ['{nt}\\n{nt}\\n{nt}', rows, [12.5, 7, 0]],
  ['{nt}个', { total: 3 }, [3]],
  ['', [], []],
])('a flip counter with the template "%s" has a number for each of its marks', (content, data, numbers) => {
  expect(numbersOf({ valuefield: 'total', content }, data)).toEqual(numbers)
})

test.each<[ControlDescriptor, box: string | undefined, drawing: string]>([
  [{ width: '50%' }, undefined, '50%'],
  [{ width: '50%', display: 'inline-block' }, '50%', '100%'],
  [{ width: '50%', position: 'absolute' }, '50%', '100%'],
  [{ width: 200, position: 'absolute' }, undefined, '200px'],
])('a widget with %j has a box of %s and a drawing of %s', (config, box, drawing) => {
  expect([placeStyle(config).width, sizeStyle(config).width]).toEqual([box, drawing])
})

test('a flip counter has room for its longest line', () => {
  expect(widthOf('', [1234567], 2)).toBeGreaterThan(widthOf('', [12], 2))
  expect(widthOf('合计{nt}\n{nt}', [1, 2], 0)).toBe(widthOf('合计{nt}', [1], 0))
})

const header = [
  { label: '大区', field: 'name', width: '80' },
  { label: '销售额', field: 'total', width: 120 },
]

test.each<[ControlDescriptor, object]>([
  [
    { index: true, indexHeader: '#', autowidth: false, align: 'left' },
    {
      header: ['#', '大区', '销售额'],
      columnWidth: [50, 80, 120],
      align: ['left', 'left', 'left'],
      data: [['1', '&lt;b>华东&lt;/b>', '12.5']],
    },
  ],
  [{ autowidth: true }, { header: ['大区', '销售额'], columnWidth: undefined, align: ['center', 'center'] }],
])('a scroll table with %j', (settings, board) => {
  const config = { ...settings, header }
  expect(boardOf(config, cellsOf(config, rows.slice(0, 1), false))).toMatchObject(board)
})

test.each<[ControlDescriptor, unknown, string]>([
  [{ text: '概览' }, rows, '概览'],
  [{ isbind: 1, field: 'name', formatter: '<i>{value}</i>' }, rows, '<i>&lt;b>华东&lt;/b></i>'],
  [{ isbind: 1, field: 'total', formatter: '' }, { total: 3 }, '3'],
  [{ isbind: 1, field: 'total', formatter: '{value}%' }, [], ''],
])('an ornament with %j shows its text', (config, data, text) => {
  expect(ornamentText({ config, bdev: false, rows: data })).toBe(text)
})
