// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { filterMeaning } from './filter-meaning'
import { fakeHost } from './testing'

test.each<[type: string, options: Record<string, unknown>, value: string, meaning: object]>([
  ['text', {}, 'a,b', { kind: 'text' }],
  ['select', {}, 'a,b', { kind: 'any', values: ['a,b'] }],
  ['select', { multiple: true }, 'a,b', { kind: 'any', values: ['a', 'b'] }],
  [
    'select',
    { multiple: true },
    'Acme, Inc.,b',
    { kind: 'any', values: ['Acme, Inc.', 'b', 'Acme', ' Inc.'] },
  ],
  [
    'checkboxgroup',
    { options: [{ value: 'a,b' }, { value: 'c' }] },
    'a,b,c',
    { kind: 'any', values: ['a,b', 'c'] },
  ],
  ['cascader', {}, '["a","b"]', { kind: 'any', values: ['["a","b"]'] }],
  ['cascader', { multisel: true }, '[["a","b"],["c"]]', { kind: 'any', values: ['["a","b"]', '["c"]'] }],
  ['date', {}, '2026/02/10', { kind: 'days', from: '2026/02/10', to: '2026/02/10' }],
  ['date', { datetype: 'month' }, '2026/02/10', { kind: 'days', from: '2026/02/01', to: '2026/02/28' }],
  ['date', { datetype: 'year' }, '2026/02/10', { kind: 'days', from: '2026/01/01', to: '2026/12/31' }],
  ['date', { datetype: 'week' }, '2026/12/30', { kind: 'days', from: '2026/12/28', to: '2027/01/03' }],
  ['date', {}, 'soon', { kind: 'text' }],
  [
    'datetime',
    {},
    '2026/02/10 09:05:00',
    { kind: 'days', from: '2026/02/10 09:05:00', to: '2026/02/10 09:05:59' },
  ],
  ['datetime', {}, '2026/02/10 09:05:07', { kind: 'text' }],
  [
    'datetime',
    {},
    '2026/02/10 00:00:00',
    { kind: 'days', from: '2026/02/10 00:00:00', to: '2026/02/10 23:59:59' },
  ],
  ['time', {}, '09:05:00', { kind: 'days', from: '09:05:00', to: '09:05:59' }],
])('a filter of the type %s with %j and the value %s', (type, options, value, meaning) => {
  expect(filterMeaning({ type, options }, value, fakeHost([]))).toEqual(meaning)
})
