// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { fakeHost } from '../testing'
import { newHead } from './defaults'

const offered = { options: ['a', 'b'].map((value) => ({ value, label: value })) }

test.each<[string, unknown, unknown, object?]>([
  ['date', '@@curdate', '2024/05/01'],
  ['datetime', '2024-05-01T08:30:00', '2024/05/01 08:30:00'],
  ['date', 'none', 'none'],
  ['time', '08:30:00', '08:30:00'],
  ['number', '12.5', 12.5],
  ['number', 3, 3],
  ['switch', true, true],
  ['number', '12', 10, { max: 10 }],
  ['number', 'none', undefined],
  ['checkboxgroup', ['a', 'b'], 'a,b'],
  ['checkboxgroup', ['Option 1', 'b'], 'b', offered],
  ['select', 'Option 1', '', offered],
  ['select', 'Option 1', 'Option 1', { ...offered, bcreate: true }],
  ['select', 'D1', 'D1', { ...offered, bremote: 1 }],
  ['label', 'This is a text', undefined],
])('the default of a %s, %j, begins a record as %j', (type, defaultValue, expected, options = {}) => {
  const host = fakeHost([], {
    inputControls: [{ type, field: 'f', options: { ...options, defaultValue } }],
    headitems: {},
    headattachment: {},
    transLateValue: (value) => (value === '@@curdate' ? '2024-05-01' : String(value)),
  })
  expect(newHead(host).f).toEqual(expected)
})

test('number fields begin with numbers, and filters have no say in a record', () => {
  const number = { title: '', type: 'string', dbtype: 'number' }
  const host = fakeHost([], {
    inputControls: [
      { type: 'select', field: 'rate', options: { defaultValue: '50' } },
      { type: 'number', field: 'advance', isfilter: true, options: { defaultValue: 9 } },
    ],
    headitems: {
      rate: { ...number, field: 'rate' },
      advance: { ...number, field: 'advance', value: '1' },
      blank: { ...number, field: 'blank', value: '' },
    },
    headattachment: {},
    transLateValue: (value) => value,
  })
  expect(newHead(host)).toEqual({ rate: 50, advance: 1, blank: undefined })
})
