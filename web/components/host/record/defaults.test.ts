// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { fakeHost } from '../testing'
import { newHead } from './defaults'

test.each([
  ['date', '@@curdate', '2024/05/01'],
  ['datetime', '2024-05-01T08:30:00', '2024/05/01 08:30:00'],
  ['date', 'none', 'none'],
  ['time', '08:30:00', '08:30:00'],
  ['number', '12.5', 12.5],
  ['number', 3, 3],
  ['switch', true, true],
  ['checkboxgroup', ['a', 'b'], 'a,b'],
])('the default of a %s, %j, begins a record as %j', (type, defaultValue, expected) => {
  const host = fakeHost([], {
    inputControls: [{ type, field: 'f', options: { defaultValue } }],
    headitems: {},
    headattachment: {},
    transLateValue: (value) => (value === '@@curdate' ? '2024-05-01' : String(value)),
  })
  expect(newHead(host).f).toEqual(expected)
})
