// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick } from 'vue'
import { expect, test } from 'vitest'
import { fakeHost } from '../testing'
import { untilAnswered } from '@/lib/data-facts'
import { checkLateDefaults, newHead } from './defaults'

/**
 * Serves both as a tree, in which b stands below a, and as a flat data set that offers only a.
 */
const rows = [{ value: 'a', children: [{ value: 'b' }] }]
const tree = { datasource: 'known' }
const remote = { bremote: 1, datasource: 'known', valuename: 'value', labelname: 'value' }
const offered = { options: ['a', 'b'].map((value) => ({ value, label: value })) }

// Stars are rounded to the steps of the control: 3.5 becomes 4 in whole stars, but with halves it
// is doubled to 7, rounded and halved to 3.5 again. A path has to lead down to a leaf, so a alone
// is dropped while a, b stays.
test.each<[string, unknown, unknown, object?]>([
  ['date', '@@curdate', '2024/05/01'],
  ['datetime', '2024-05-01T08:30:00', '2024/05/01 08:30:00'],
  ['date', 'none', 'none'],
  ['date', '2024-05-17', '2024/05/01', { viewtype: 'month' }],
  ['date', '2024-05-17', '2024/01/01', { viewtype: 'year' }],
  ['date', '2024-05-17', '2024/05/13', { viewtype: 'week' }],
  ['date', '2026', '2026/01/01', { viewtype: 'year' }],
  ['time', '08:30', '08:30:00'],
  ['time', '2024-05-01 08:30', '08:30:00'],
  ['time', '@@curdate', ''],
  ['number', '12.5', 12.5],
  ['number', 3, 3],
  ['switch', true, true],
  ['switch', true, '1', { trueval: '1', falseval: '0' }],
  ['checkbox', '1', 'yes', { trueval: 'yes', falseval: 'no' }],
  ['checkbox', 'no', 'no', { trueval: 'yes', falseval: 'no' }],
  ['checkbox', 'maybe', ''],
  ['rate', 9, 5],
  ['rate', 3.5, 4],
  ['rate', '3.5', 3.5, { allowHalf: true }],
  ['cascader', '["a","b"]', '["a","b"]', tree],
  ['cascader', '["a"]', '', tree],
  ['cascader', '[["a","b"],["c"]]', '[["a","b"]]', { ...tree, multisel: true }],
  ['cascader', 'a', '', tree],
  ['number', '12', 10, { max: 10 }],
  ['number', 'none', undefined],
  ['checkboxgroup', ['a', 'b'], 'a,b'],
  ['checkboxgroup', ['Option 1', 'b'], 'b', offered],
  ['select', 'Option 1', '', offered],
  ['select', 'Option 1', 'Option 1', { ...offered, bcreate: true }],
  ['select', 'D1', 'D1', { ...offered, bremote: 1 }],
  ['radiogroup', 'NOPE', '', { ...offered, ...remote }],
  ['checkboxgroup', 'NOPE,a', 'a', remote],
  ['radiogroup', 'NOPE', '', { ...remote, datasource: 'empty' }],
  ['select', 'NOPE', 'NOPE', { ...remote, datasource: 'late' }],
  ['label', 'This is a text', undefined],
])('the default of a %s, %j, begins a record as %j', (type, defaultValue, expected, options = {}) => {
  // Without head items the field has no value of its own, so what `newHead` returns for it comes
  // from the control's default.
  const host = fakeHost([], {
    inputControls: [{ type, field: 'f', options: { ...options, defaultValue } }],
    headitems: {},
    headattachment: {},
    // Makes a text of everything but the macro. The number 3 and true keep their type because
    // `defaultOf` doesn't send numbers and booleans through here.
    transLateValue: (value) => (value === '@@curdate' ? '2024-05-01' : String(value)),
  })
  // `late` is left out on purpose: a set that hasn't come can't rule out a default, whereas
  // `empty` has come and offers nothing, so NOPE goes.
  Object.assign(host.remotedata, { known: rows, empty: [] })
  expect(newHead(host).f).toEqual(expected)
})

// The value comes from the head item and there is no default, so `newHead` only asks whether
// people could have chosen it. A disabled control, or one with no options at all, leaves it alone.
test.each([
  ['c', 'select', offered, ''],
  ['a', 'select', offered, 'a'],
  ['c', 'select', { ...offered, disabled: true }, 'c'],
  ['c', 'select', { options: [] }, 'c'],
])('a model that begins with %s begins so in a %s with %j as %j', (value, type, options, expected) => {
  const host = fakeHost([], {
    inputControls: [{ type, field: 'f', options }],
    headitems: { f: { field: 'f', title: 'F', type: 'string', value } },
    headattachment: {},
    transLateValue: (value) => String(value),
  })
  expect(newHead(host).f).toBe(expected)
})

test('defaults that a late data set does not offer go when it comes, unless something else was entered', async () => {
  const names = ['known', 'unknown', 'touched']
  const inputControls = names.map((field) => ({
    type: 'radiogroup',
    field,
    options: { ...remote, datasource: 'late', defaultValue: field === 'known' ? 'a' : 'NOPE' },
  }))
  const host = fakeHost([], {
    inputControls,
    headitems: {},
    headattachment: {},
    transLateValue: (value) => value,
  })
  // Marks the set as still awaited, unlike a plain empty list, which would drop NOPE at once.
  host.remotedata.late = untilAnswered([])
  Object.assign(host.data, newHead(host))
  // Has to follow the filling of `host.data`, because it remembers the values that stand there and
  // skips blank fields.
  checkLateDefaults(host, inputControls, host.data)
  // No longer the value that was remembered, so the watcher leaves it when the set comes.
  host.data.touched = 'x'
  expect(host.data).toMatchObject({ known: 'a', unknown: 'NOPE' })
  host.remotedata.late = rows
  // Watchers run after the current code, so the fields are corrected only by then.
  await nextTick()
  expect(host.data).toMatchObject({ known: 'a', unknown: '', touched: 'x' })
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
  // The 9 of the filter is passed over, and `advance` keeps the 1 of its head item as a number.
  // `toEqual` makes no difference between undefined and a missing field, but an empty text in
  // `blank` would fail.
  expect(newHead(host)).toEqual({ rate: 50, advance: 1, blank: undefined })
})
