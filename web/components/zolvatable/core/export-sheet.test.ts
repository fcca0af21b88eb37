import { expect, test } from 'vitest'
import type { GridColumn } from '@common/design'
import { columnTree, leafColumns } from './columns'
import { exportColours, exportHead, exportParts, exportValue } from './export-sheet'

const headOf = (...cols: GridColumn[]) => exportHead(leafColumns(columnTree(cols)), (text) => `${text}!`)

test('columns with a common header share a merged cell above their titles', () => {
  const amount = { parentlabel: '金额' }
  const head = headOf({ label: 'a', width: 90, ...amount }, { label: 'b', ...amount }, { label: 'c' })
  expect(head).toMatchObject({
    titles: [
      ['金额!', '金额!', '!'],
      ['a!', 'b!', 'c!'],
    ],
    merges: [{ from: 0, to: 1 }],
    widths: [90, 80, 80],
  })
  expect(headOf({ label: 'a' }, { label: 'b' })).toMatchObject({ titles: [['a!', 'b!']], merges: [] })
})

test.each<[GridColumn, unknown, unknown]>([
  [{ viewtype: 'number' }, '1.005', 1.01],
  [{ viewtype: 'number' }, 'abc', undefined],
  [{ viewtype: 'date' }, '2024-05-06 07:08', '2024/05/06'],
  [{ viewtype: 'datetime' }, '2024-05-06 07:08', '2024-05-06 07:08'],
  [{ viewtype: 'number', coltype: 'formula' }, '5 kg', '5 kg'],
  [{}, ' x ', 'x'],
  [{}, 0, 0],
  [{}, null, undefined],
])('%j exports %j as %j', (column, value, expected) => {
  expect(exportValue(column, value, 2)).toBe(expected)
})

test('the colours of a style script reach their cells, by the rows’ places in the whole list', () => {
  expect(exportColours('Color: #F00;background-color:#00ff00;font-size:1px')).toEqual({
    text: 'f00',
    fill: '00ff00',
  })
  expect(exportColours({ fontSize: 1 })).toBeUndefined()
  const rows = Array.from({ length: 501 }, (_, n) => ({ n }))
  const style = (_row: object, _field: unknown, at: number) => (at === 500 ? 'color:#123456' : '')
  const parts = [...exportParts(rows, [{ column: { field: 'n' } }], (row) => row.n, style)]
  expect(parts.map((part) => part.rows.length)).toEqual([500, 1])
  expect(parts.map(({ colours }) => [...(colours ?? [])])).toEqual([[], [['0,0', { text: '123456' }]]])
})
