// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { GridColumn } from '@common/design'
import { columnWords, fieldWords } from './column-words'
import { filterMemo } from './filter-memo'
import type { RowSource } from './host'
import { fakeHost } from './testing'

/**
 * One code begins with the other, so a match by part of a code would give the wrong city.
 */
const cities = [
  { code: '1', name: 'Berlin' },
  { code: '10', name: 'Rom' },
]
/**
 * The data source's own ticks start with 0. Choices are compared sorted, so this order makes no
 * difference.
 */
const ticks = [
  { code: '1', name: '是' },
  { code: '0', name: '否' },
]
const item = (field: string, title: string, type?: string) => ({ field, title, ...(type && { type }) })
/**
 * Choices come in three ways here: `city` has them as records behind `枚举$`, `open` gets the ticks
 * by its type, and `amount` has none because its text lacks that prefix.
 */
const source: RowSource = {
  type: 'datalist',
  dscode: 'list',
  items: {
    keyid: item('keyid', '内码'),
    city: item('city', 'City'),
    open: item('open', 'Open', 'flag'),
    amount: item('amount', 'Amount'),
    price: { ...item('price', 'Price'), precision: '4' },
  },
  items1: { city: `枚举$${cities.map((city) => JSON.stringify(city)).join(',')}`, amount: 'Amount' },
}

const named = [{ code: 'ok', name: '<b>Fine</b>' }]
/**
 * `falseview` is left out on purpose: the word for 0 then falls back to 否.
 */
const tickOptions = { options: { truelabel: '1', falselabel: '0', trueview: 'Yes' } }
const tag = { custom: [{ type: 'icon' }, { type: 'tag', field: 'city' }] }

// Only differences from the data source are expected, so columns that agree with it give an empty
// object, and a field it doesn't have is passed over. An empty `choices` is a difference, too: it
// says that the column has no names where the source has some. The link and the tag give only
// their titles; the names are those of the hidden column, which match the source. `price` gets no
// digits because its own precision of 4 counts before the pattern.
test.each<[string, GridColumn[], object]>([
  [
    'columns that the start has made',
    [
      { field: 'city', label: 'City', enumarr: cities },
      { field: 'open', label: 'Open', enumarr: ticks },
      { field: 'amount', label: 'Amount', viewtype: 'number', enumarr: [] },
      { field: 'other', label: 'No field of the list' },
    ],
    {},
  ],
  [
    'other titles and names',
    [
      { field: 'amount', label: 'Revenue', parentlabel: '2026', enumarr: named },
      { field: 'city', label: 'City', enumarr: [] },
    ],
    {
      amount: { title: '2026 Revenue', choices: [{ code: 'ok', name: 'Fine' }] },
      city: { choices: [] },
    },
  ],
  [
    'a link before the hidden column of its field',
    [
      { field: 'city', label: 'City', visible: false, enumarr: cities },
      { field: 'city', label: 'Town', coltype: 'link' },
    ],
    { city: { title: 'Town' } },
  ],
  [
    'a tag with the names of its own column',
    [
      { label: 'Where', coltype: 'custom', options: tag },
      { field: 'city', label: 'City', visible: false, enumarr: cities },
    ],
    { city: { title: 'Where' } },
  ],
  [
    'the decimals of a pattern, where the data source has none',
    [
      { field: 'amount', label: 'Amount', viewtype: 'number', viewformatter: '#,###.00' },
      { field: 'price', label: 'Price', viewtype: 'number', viewformatter: '#,###.00' },
    ],
    { amount: { digits: 2 } },
  ],
  [
    'a box to tick with one word of its own',
    [{ field: 'open', label: 'Open', editable: true, edittype: 'checkbox', options: tickOptions }],
    {
      open: {
        choices: [
          { code: '0', name: '否' },
          { code: '1', name: 'Yes' },
        ],
      },
    },
  ],
])('the server is told of %s', (_case, columns, words) => {
  expect(columnWords(columns, source, {})).toEqual(words)
})

/**
 * Only `amount` gets a word of its own here, so the conditions below say Revenue, but take City
 * and Open from the data source.
 */
const words = columnWords([{ field: 'amount', label: 'Revenue' }], source, {})
/**
 * Stands for what can't be told. Beside an `and` the readable half stays and this follows; an `or`
 * with an unknown field is replaced as a whole.
 */
const part = '仅部分数据'

// Some conditions are told by what they mean: the bounds 33.32499995 and 33.33499995 enclose what
// rounds to 33.33, and the three comparisons that look for 1 in a list with commas become one
// city. A pattern keeps its text, so `%1%` isn't turned into Berlin, and `[%]` is a plain percent
// sign.
test.each([
  ['', ''],
  [`city = '10' and (open=0 and amount > N'5')`, 'City: Rom  Open: 否  Revenue > 5'],
  [`(city like '%Ber%' or city in ('1','10'))`, '(City 包含 Ber 或者 City: Berlin、Rom)'],
  [`amount like '5[%]%'`, 'Revenue 左包含 5%'],
  [`city like '%1%'`, 'City 包含 1'],
  [`(city = '1' or (city like '%,%' and (city like '1,%' or city like '%,1')))`, 'City: Berlin'],
  [`amount between '1' and '9' and keyid = 'x'`, `Revenue: 1 – 9  ${part}`],
  [`amount between '33.32499995' and '33.33499995'`, 'Revenue: 33.33'],
  [`amount > '-0.04499995' and amount <= '12.5'`, 'Revenue > -0.05  Revenue <= 12.5'],
  [`(amount = 1 or unknown = 2)`, part],
  [`city = ''`, part],
  [`datediff(day, a, b) > 3`, part],
])('the condition %s is told as %s', (condition, text) => {
  const narrowing = { filters: [], condition, search: '' }
  expect(filterMemo(fakeHost([]), narrowing, (field) => fieldWords(words, source, field))).toBe(text)
})

const tree = [{ value: 'a', label: 'Asia', children: [{ value: 'c', label: 'China' }] }]
const options = cities.map(({ code, name }) => ({ value: code, label: name }))

// The kind of input decides how a value reads: the field has a name for 10, yet a text filter
// shows 10 as typed. A select with remote search brings no options and takes Rom from the data
// source.
test.each([
  [{ type: 'select', options: { multiple: 1, options } }, '1,10', 'Berlin、Rom'],
  [{ type: 'select', options: { bremote: 1, remotesearch: 1 } }, '10', 'Rom'],
  [{ type: 'text' }, '10', '10'],
  [{ type: 'switch', isfilter: 1 }, '0', '否'],
  [{ type: 'date', options: { datetype: 'month' } }, '2026/05/01', '2026/05'],
  [{ type: 'cascader', options: { datasource: 'tree' } }, '["a","c"]', 'Asia / China'],
])('the filter %j with %s says %s', (input, value, text) => {
  // The title of the input is expected in the memo, not the field's own title City.
  const filters = [{ name: 'city', value, input: { title: 'Where', ...input } }]
  // The cascader finds its tree here by the name in its `datasource`, and the stored path of codes
  // becomes Asia / China.
  const host = fakeHost([], { remotedata: { tree } })
  const memo = filterMemo(host, { filters, condition: '', search: ' x ' }, (field) =>
    fieldWords({}, source, field),
  )
  expect(memo).toBe(`Where: ${text}  搜索: x`)
})
