// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { fieldOf } from '@common/fields/field'
import { dateInField, readValue } from '@/lib/read-value'
import { cellForm } from '../core/cell-form'
import { cellText } from '../core/cell-text'
import { formerChoices, namedChoices } from './cell-value'

// Code a has two names, and the one from the options wins: "Ah", not "A". Code c is named by the
// column's own list alone, so it still shows as "C" and comes back as a former choice. The text
// "own" has no name anywhere: it shows as it is and is not offered.
test.each([
  [false, 'c', 'C', ['C']],
  [true, 'a,c', 'Ah、C', ['C']],
  [true, 'a,own', 'Ah、own', []],
])(
  'a cell (several: %s) that holds %s shows %s, and its editor offers what it holds',
  (multiple, value, text, former) => {
    const column = {
      ...{ field: 'f', editable: true, edittype: 'select' as const },
      enumarr: ['a', 'b', 'c'].map((code) => ({ code, name: code.toUpperCase() })),
      options: { options: { multiple, options: [{ value: 'a', label: 'Ah' }] } },
    }
    expect(cellText(column)(value)).toBe(text)
    expect(formerChoices(column, namedChoices(column, {}), value).map(({ label }) => label)).toEqual(former)
  },
)

test.each([
  ['month', '2026-05', '2026/05/01'],
  ['year', '2026', '2026/01/01'],
  ['date', '2026-05-17', '2026/05/17'],
])(
  'a column that picks by the %s shows %s for its value, and stores %s for that text',
  (viewtype, text, stored) => {
    const form = fieldOf({ edittype: 'date', options: { options: { viewtype } } }).dateForm
    // A missing form fails here too, as undefined is not the text.
    expect(form && dateInField('2026/05/17', form.pattern)).toBe(text)
    expect(form && readValue(text, form).value).toBe(stored)
  },
)

// Six bare digits gain their "#", other readable colours stay as typed. An undefined colour marks
// a text that must be refused.
test.each([
  ['ff8800', '#ff8800'],
  ['#F80', '#F80'],
  ['Red', 'Red'],
  ['hsl(32deg 100% 50% / 0.5)', 'hsl(32deg 100% 50% / 0.5)'],
  ...['ff88', 'rgb(255)', 'nocolour'].map((text) => [text, undefined]),
])('a form and a cell for colours take %s as %s', (text, colour) => {
  const { limits } = fieldOf({ type: 'color' })
  const read = colour ? { value: colour } : { value: '', fault: 'unread' }
  // Both ways to a colour form have to read alike.
  for (const form of [limits, cellForm({ edittype: 'color' })])
    expect(form && readValue(text, form)).toEqual(read)
})
