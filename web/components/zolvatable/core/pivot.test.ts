import { expect, test } from 'vitest'
import type { GridColumn } from '@common/design'
import type { Row } from '@/components/host/host'
import { buildPivot, pivotColumns, pivotPlan, unpivotRows } from './pivot'

const columns: GridColumn[] = [
  { field: 'goods', label: '货物' },
  { field: 'place', label: '地点' },
  { field: 'month', label: '月份' },
  { field: 'qty', label: '数量', edittype: 'number' },
]

function pivot(rows: Row[], measures = ['qty']) {
  const plan = pivotPlan(columns, 'month', measures)
  if (!plan) throw new Error('There is no plan')
  const pivoted = buildPivot(rows, plan)
  return { ...pivoted, plan, back: (shown: Row[] = pivoted.rows) => unpivotRows(shown, pivoted, plan, 'id') }
}

const line = (id: number, goods: string, month: unknown, qty: unknown, place = ''): Row => ({
  id,
  goods,
  place,
  month,
  qty,
})

test('values become columns, and rows that tell apart only by them one row', () => {
  const { rows, plan, values } = pivot([
    line(1, 'A', 'M1', 5),
    line(2, 'A', 'M1', 3),
    line(3, 'A', 'M2', 1),
    line(4, 'ab', 'M1', 0.1, 'c'),
    line(5, 'ab', 'M1', 0.2, 'c'),
    line(6, 'a', 'M1', 7, 'bc'),
  ])
  expect(rows).toMatchObject([
    { goods: 'A', M1$qty: 8, M2$qty: 1 },
    { goods: 'ab', M1$qty: 0.3, M2$qty: null },
    { goods: 'a', M1$qty: 7 },
  ])
  const shown = pivotColumns(
    columns,
    plan,
    new Map([...values.keys(), '10', '9'].map((value) => [value, value])),
  )
  expect(shown.slice(2).map(({ field, parentlabel, label }) => [field, parentlabel, label])).toEqual([
    ['10$qty', '数量', '10'],
    ['9$qty', '数量', '9'],
    ['M1$qty', '数量', 'M1'],
    ['M2$qty', '数量', 'M2'],
  ])
})

test('what the user changed goes back to the rows that it came from', () => {
  const { rows, back } = pivot([
    line(1, 'A', 'M1', 5),
    line(2, 'A', 'M2', 1),
    line(3, 'B', 'M1', 2),
    line(4, 'A', '', 9),
    line(5, 'A', 'M3', null),
  ])
  expect(back()).toMatchObject({ rows: [{ id: 1 }, { id: 2 }, { id: 3 }], gone: [] })
  const [first = {}, second = {}] = rows
  Object.assign(first, { M1$qty: 6, M2$qty: null })
  Object.assign(second, { goods: 'C' })
  const { rows: saved, gone } = back([...rows, { goods: 'D', M2$qty: 4 }, {}, {}])
  expect(saved).toMatchObject([
    { id: 1, goods: 'A', month: 'M1', qty: 6, sys_zolvaflag: '1' },
    { id: null, goods: 'C', month: 'M1', qty: 2 },
    { id: null, goods: 'D', month: 'M2', qty: 4 },
  ])
  expect(gone.map(({ id }) => id)).toEqual([2, 3])
  expect(back([]).gone).toHaveLength(5)
  expect(() => back([{ goods: 'D' }, { goods: 'D' }])).toThrow('存在重复行，请检查')
})
