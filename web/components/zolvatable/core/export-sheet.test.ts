// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { GridColumn } from '@common/design'
import { columnTree, leafColumns } from './columns'
import { cellText } from './cell-text'
import { cellWriter, exportColours, exportHead, exportParts } from './export-sheet'

/**
 * The translator marks what passes through it with "!", so an untranslated title would stand out.
 */
const headOf = (...cols: GridColumn[]) => {
  const columns = leafColumns(columnTree(cols)).map((leaf) => ({ ...leaf, digits: 2 }))
  return exportHead(columns, (text) => `${text}!`)
}

// Headers are compared before translation: 金额, 金额 and an empty text make the runs 0 to 1 and 2 to
// 2, and only a run over several cells is merged.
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

/**
 * What a sheet counts for 2024/05/06; 06:00 adds a quarter of a day.
 */
const day = 45418
// A date becomes a number only if a sheet can write its pattern and its day has a number: dddd and
// the year 1850 leave the shown text. A pattern without hours or seconds drops the time, and a
// bare time keeps only the fraction. Markup is removed only where the shown text differs from the
// value.
test.each<[GridColumn, unknown, unknown]>([
  [{ viewtype: 'number', viewformatter: '#,###.00' }, '12345.005', 12345.01],
  [{ viewtype: 'number' }, 'abc', undefined],
  [{ viewtype: 'date', viewformatter: 'YYYY-MM-DD' }, '2024/05/06 06:00', day],
  [{ viewtype: 'time', viewformatter: 'YYYY年M月D日 HH:mm' }, '2024/05/06 06:00', day + 0.25],
  [{ viewtype: 'time', viewformatter: 'HH:mm' }, '06:00:00', 0.25],
  [{ viewtype: 'date', viewformatter: 'dddd' }, '2024/05/06', 'Monday'],
  [{ viewtype: 'date' }, '1850/05/06', '1850-05-06'],
  [{ viewtype: 'date' }, '下周', '下周'],
  [{ enumarr: [{ code: 1, name: '<b>急</b>&amp;重' }] }, '1', '急&重'],
  [{}, ' <x> ', '<x>'],
  [{}, 0, 0],
  [{}, null, undefined],
])('%j exports %j as %j', (column, value, expected) => {
  const shown = cellText({ viewformatter: '', ...column })(value)
  expect(cellWriter(column)(value, shown)).toBe(expected)
})

// The date's shown text isn't what cellText makes of it, so no day number is written. Tags go
// before a text is matched as an amount.
test('what a script shows is exported, as a number where it is one', () => {
  const write = (viewtype: string, shown: unknown) => cellWriter({ viewtype })('2024/05/06', shown)
  expect(write('date', '<i>今天</i>')).toBe('今天')
  expect([write('number', '5 kg'), write('number', '<b>1,200</b>')]).toEqual(['5 kg', 1200])
})

test('numbers and dates have the form of their columns, and room for it', () => {
  // The sheet's pattern has 21 characters with its quotes; two more, at 7 pixels each, make 161,
  // which goes before the designed 50.
  const date = { viewtype: 'time', viewformatter: 'YYYY年M月D日 HH:mm', width: 50 }
  expect(headOf({ viewtype: 'number' }, date, { viewtype: 'text' })).toMatchObject({
    formats: ['#,##0.00', 'yyyy"年"m"月"d"日" hh:mm', undefined],
    widths: [80, 161, 80],
  })
})

test('a cell that keeps the colours of its page is not black in a sheet', () => {
  onTestFinished(() => void vi.restoreAllMocks())
  // Every text passes for a colour here, so only the check for colours taken from the page can
  // keep these out.
  vi.spyOn(CSS, 'supports').mockReturnValue(true)
  const surface = {
    get fillStyle() {
      return '#000000'
    },
    set fillStyle(_colour) {
      // Stays black, as in browsers for what has no colour of its own.
    },
  }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(surface as CanvasRenderingContext2D)
  expect(exportColours('background: unset; color: var(--text)')).toBeUndefined()
})

test('the colours of a style script reach their cells, by the rows’ places in the whole list', () => {
  expect(exportColours('Color: #F00;background-color:#00ff00;font-size:1px')).toEqual({
    text: 'f00',
    fill: '00ff00',
  })
  expect(exportColours({ fontSize: 1 })).toBeUndefined()
  // One row more than a part holds: the script gets the place in the whole list, 500, but the
  // colour is kept under the place in the second part, 0,0.
  const rows = Array.from({ length: 501 }, (_, n) => ({ n }))
  const style = (_row: object, _field: unknown, at: number) => (at === 500 ? 'color:#123456' : '')
  const columns = [{ column: { field: 'n' }, cellOf: () => 1 }]
  const parts = [...exportParts(rows, columns, style)]
  expect(parts.map((part) => part.rows.length)).toEqual([500, 1])
  expect(parts.map(({ colours }) => [...(colours ?? [])])).toEqual([[], [['0,0', { text: '123456' }]]])
})
