// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import type { GridColumn } from '@common/design'
import { columnKinds, type ColumnKind } from '@common/fields/column-kinds'
import { readValue } from '@/lib/read-value'
import { cellForm } from './cell-form'
import { cellText } from './cell-text'
import { cellWriter } from './export-sheet'
import { sumText } from './sums'

// The bounds hold typed text only: a stored 1077 is shown and exported as it is, although max is
// 100. An empty cell gets no unit.
test('numbers of a kind with a unit are shown, summed, typed and exported with it, within its bounds', () => {
  const share: ColumnKind = {
    name: '',
    holds: 'data',
    fields: () => [],
    shows: 'number',
    unit: '%',
    min: 0,
    max: 100,
  }
  // columnKinds is shared within the module, so the kind is registered before a column is looked
  // at and taken out when the test ends, passed or failed.
  Object.assign(columnKinds, { share })
  onTestFinished(() => void Reflect.deleteProperty(columnKinds, 'share'))
  const column: GridColumn = { coltype: 'share', edittype: 'number' }
  const shown = cellText(column)(1077)
  expect([shown, sumText(column, 1077), cellText(column)('')]).toEqual(['1,077%', '1,077%', ''])
  expect(cellWriter(column)(1077, shown)).toBe(1077)
  const read = (text: string) => readValue(text, cellForm(column))
  // 150 is cut to 100 and marked as limited.
  expect(['77%', '77 ％', '77', '150'].map(read)).toEqual([
    { value: 77 },
    { value: 77 },
    { value: 77 },
    { value: 100, fault: 'limited' },
  ])
})
