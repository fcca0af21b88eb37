/*
 * Runs washing rules over single rows of three fields and checks the values, the fields and the
 * refusals that come out. Settings are laid over the catalogue's entry for a rule, sent through
 * storedMeta and handed to washer, which sets up its changes before it sees a row. The same
 * settings also go to washfields, whose field types have to agree with those of washer. Later
 * tests chain several rules, and wash dates that need a first look at the rows.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import type { WashItem, WashRule } from '../../common/etl/process'
import { washfields, washruleitems } from '../../common/etl/wash'
import type { SqlValue } from '../core/database'
import { storedMeta } from './stored'
import washer from './wash'

/**
 * Rows in the cases are positional: a, b, n, and after them the fields a rule adds. One list can
 * serve every test because washer copies each column before its rules change types or delete
 * fields.
 */
const columns = [
  { name: 'a', type: 'text' as const },
  { name: 'b', type: 'text' as const },
  { name: 'n', type: 'number' as const },
]

/** A rule as the designer's page stores it: what is not set is as in the catalogue. */
function listed(name: string, settings: Partial<WashRule>): WashItem[] {
  // The catalogue's entry comes first so that the settings win over it. Its defaults matter:
  // addstr with only leftstr 'SO' puts String(rightstr) behind the number, and an undefined
  // rightstr would end the result in "undefined".
  const entry = washruleitems.flatMap(({ items }) => items).find((each) => each.name === name)
  return [{ rulename: '', sortno: 10, data: { ...entry, ...settings, name } }]
}
/**
 * Takes the rules out of their list items, since washer wants the bare data. Without washitems the
 * list is empty, and washer would then change nothing.
 */
const stored = (name: string, settings: Partial<WashRule>): WashRule[] =>
  storedMeta({ washitems: listed(name, settings) }).washitems?.map((item) => item.data) ?? []

/**
 * What is in more belongs to the field and not to the rule: dateformat reads formatstr, and
 * nullreplace newvalue, from each entry of cols. A setting such as delway has to stand beside cols
 * instead.
 */
const cols = (fieldname: string, more = {}) => ({ cols: [{ fieldname, fieldtitle: '', ...more }] })
/**
 * Each name is "field" or "field|joint", numbered 10, 20, 30 in the order given. For colscombine,
 * 'n|/', 'a|-', 'b|!' on ['A', null, 0.1 + 0.2] gives "0.3/" and "A-" and an empty text. The joint
 * of the last field is dropped, so "!" is missing from '0.3/A-'.
 */
const newcols = (...names: string[]) => ({
  newcols: names.map((name, at) => {
    // A name without "|" gets an empty joint. The sign itself can't be a joint here, as the split
    // takes it away.
    const [fieldname = '', linkchar = ''] = name.split('|')
    return { sortno: 10 * (at + 1), fieldname, linkchar }
  }),
})

/** What a rule makes of the fields a, b and n, and of those that it adds. */
const cases: [string, Partial<WashRule>, SqlValue[], SqlValue[]][] = [
  [
    'coltocols_split',
    { fieldname: 'a', splitchar: '.', ...newcols('x', 'y') },
    ['1.2.3', '', 0],
    ['1.2.3', '', 0, '1', '2'],
  ],
  [
    'coltocols_split',
    { fieldname: 'a', splitchar: '-', ...newcols('x', 'b') },
    ['1', 'old', 0],
    ['1', null, 0, '1'],
  ],
  [
    'coltocols_split',
    { fieldname: 'a', splitchar: '-', ...newcols('x') },
    [null, '', 0],
    [null, '', 0, null],
  ],
  [
    'coltocols_char',
    { fieldname: 'a', splitchar: '(', splitchar1: ')', ...newcols('x', 'y') },
    ['k(1)(2', '', 0],
    ['k(1)(2', '', 0, '1', null],
  ],
  [
    'coltocols_char',
    { fieldname: 'a', splitchar: '|', splitchar1: '|', ...newcols('x', 'y') },
    ['|1|,|2|', '', 0],
    ['|1|,|2|', '', 0, '1', '2'],
  ],
  [
    'coltocols_char',
    { fieldname: 'a', splitchar: '#', ...newcols('x', 'y') },
    ['k#1#2', '', 0],
    ['k#1#2', '', 0, '1', '2'],
  ],
  [
    'colscombine',
    { fieldname: 'x', ...newcols('n|/', 'a|-', 'b|!') },
    ['A', null, 0.1 + 0.2],
    ['A', null, 0.1 + 0.2, '0.3/A-'],
  ],
  ['coldelete', cols('b'), ['A', 'B', 1], ['A', 1]],
  ['coldelete', cols('gone'), ['A', 'B', 1], ['A', 'B', 1]],
  ['colcompare', { fieldname: 'a', fieldname1: 'n', newfieldname: 'x' }, ['5', '', 5], ['5', '', 5, '1']],
  [
    'colcompare',
    { fieldname: 'a', fieldname1: 'b', newfieldname: 'x', falseval: '否' },
    ['5', '6', 5],
    ['5', '6', 5, '否'],
  ],
  [
    'colcompare',
    { fieldname: 'a', fieldname1: 'b', newfieldname: 'x' },
    ['2026-12-01 09:30:00', '2026-12-01', 5],
    ['2026-12-01 09:30:00', '2026-12-01', 5, '1'],
  ],
  [
    'colcompare',
    { fieldname: 'a', fieldname1: 'n', newfieldname: 'x' },
    ['1,005.50', '', 1005.5],
    ['1,005.50', '', 1005.5, '1'],
  ],
  ['colcompare', { fieldname: 'a', fieldname1: 'n', newfieldname: 'x' }, ['', '', 0], ['', '', 0, '0']],
  [
    'padding',
    { paddingfields: ['a', 'n'], paddingstr: '0', locklen: '1', maxlen: 3 },
    ['12345', null, 7],
    ['12345', null, '007'],
  ],
  [
    'padding',
    { paddingfields: ['a', 'b'], paddingstr: 'ab', paddingway: 'right', locklen: '1', maxlen: 4 },
    ['好', '', 7],
    ['好aba', 'abab', 7],
  ],
  ['padding', { paddingfields: ['a'], paddingstr: '#' }, ['1', '', 7], ['#1', '', 7]],
  ['replace', { fieldname: 'a', replacestr: '.', newstr: '$&' }, ['.a.', '', 7], ['$&a.', '', 7]],
  ['replace', { fieldname: 'a', replacestr: '.', replaceway: 'right' }, ['.a.', '', 7], ['.a', '', 7]],
  [
    'replace',
    { fieldname: 'a', replacestr: '.', replaceway: 'all', newstr: '$&' },
    ['.a.', '', 7],
    ['$&a$&', '', 7],
  ],
  ['addstr', { fieldname: 'n', leftstr: '￥', rightstr: '元' }, ['', '', 7.5], ['', '', '￥7.5元']],
  ['addstr', { fieldname: 'n', leftstr: 'SO' }, ['', '', 2025010112345679], ['', '', 'SO2025010112345679']],
  ['replace', { fieldname: 'n', replacestr: '¥' }, ['', '', 8.5], ['', '', 8.5]],
  [
    'replace',
    { fieldname: 'n', replacestr: '.', replaceway: 'all', newstr: ',' },
    ['', '', 9],
    ['', '', '9'],
  ],
  ['delstr', { fieldname: 'a', delnum: 2 }, ['😀好的', '', 7], ['的', '', 7]],
  ['delstr', { fieldname: 'a', delnum: 2, delway: 'right' }, ['a', '', 7], [null, '', 7]],
  ['nullreplace', cols('a', { newvalue: '无' }), [null, null, 7], ['无', null, 7]],
  ['nullreplace', cols('n', { newvalue: '0' }), ['', '', null], ['', '', 0]],
  ['nullreplace', cols('n', { newvalue: '' }), ['', '', null], ['', '', null]],
  ['nullreplace', cols('n', { newvalue: '' }), ['', '', 9], ['', '', 9]],
  ['nullreplace', cols('n', { newvalue: '无' }), ['', '', 9], ['', '', '9']],
  ['blankreplace', cols('a'), [' a b\u3000', ' ', 7], ['a b', ' ', 7]],
  ['blankreplace', { delway: 'start', ...cols('a') }, [' a b ', ' ', 7], ['a b ', ' ', 7]],
  ['blankreplace', { delway: 'all', ...cols('a') }, [' a b\n\u3000c ', ' ', 7], ['ab\nc', ' ', 7]],
  [
    'blankreplace',
    { delway: 'all', ...cols('a') },
    ['2026-03-04 09:30:00', ' ', 7],
    ['2026-03-04 09:30:00', ' ', 7],
  ],
  ['fulltohalf', cols('a'), ['Ａ１\u3000（好）', '１', 7], ['A1 (好)', '１', 7]],
  ['dateformat', cols('a', { formatstr: 'yyyy年M月d日' }), ['20240305', '', 7], ['2024年3月5日', '', 7]],
  ['dateformat', cols('a', { formatstr: 'yyyy年第WW周' }), ['2024-12-30', '', 7], ['2025年第01周', '', 7]],
  ['dateformat', cols('a', { formatstr: 'yyyy-MM-dd' }), ['待定', '', 7], [null, '', 7]],
  ['dateformat', cols('a', { formatstr: 'yyyy-MM-dd' }), ['08:30', '', 7], [null, '', 7]],
  ['dateformat', cols('a', { formatstr: 'yyyy/MM' }), ['待定', '', 7], ['待定', '', 7]],
  ['dateformat', cols('n', { formatstr: 'yyyy-MM-dd' }), ['', '', 46085], ['', '', '2026-03-04']],
  ['dateformat', cols('a', { formatstr: 'HH:mm' }), ['8:30:15', '', 7], ['08:30', '', 7]],
  [
    'dateformat',
    cols('a', { formatstr: 'yyyy-MM-dd HH:mm:ss' }),
    ['2024年3月5日下午3点', '', 7],
    ['2024-03-05 15:00:00', '', 7],
  ],
  ['dateformat', cols('a'), ['2024/3/5', '', 7], ['2024/3/5', '', 7]],
  ['datadim', { fieldname: 'a', startnum: 3, dimlen: 4 }, ['13812345678', '', 7], ['138****5678', '', 7]],
  ['datadim', { fieldname: 'a', dimchar: '某' }, ['张三丰', '', 7], ['张某丰', '', 7]],
  [
    'datadim',
    { fieldname: 'a', autodimchar: '1', startnum: 0, dimlen: 9 },
    ['王五', '', 7],
    [expect.stringMatching(/^[a-z\d]{2}$/) as never, '', 7],
  ],
  ['md5', cols('a'), ['好', null, 7], ['ac2c8f13c6e60810197b19d683f5f184', null, 7]],
  [
    'hash',
    cols('b'),
    ['', 'abc', 7],
    ['', 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad', 7],
  ],
]

// Each case builds its own washer, so remembered dates and the letters of datadim start afresh.
// With names empty, all columns leave, the added ones last. Padding to 3 with '0' shows the
// pattern: '12345' lacks max(0, 3 - 5) = 0 signs and stays, while 7 lacks 2 and becomes '007'.
it.each(cases)('%s %j: %j', (name, settings, row, washed) => {
  const found = washer({ columns, rules: stored(name, settings), names: [] })
  expect(found.wash(row)).toEqual(washed)
  expect(found.columns).toHaveLength(washed.length)
  // Field types are worked out twice, here from the settings alone and in washer along with the
  // changes. A rule that adds, drops or retypes a field has to do so in both, and in the same
  // order.
  const shown = washfields({
    washitems: listed(name, settings),
    fieldsori: columns.map((column) => ({ fieldname: column.name, dbtype: column.type })),
  })
  // washer tells moments from days, but washfields is expected to give 'date' for both.
  expect(shown.map((field) => field.dbtype)).toEqual(
    found.columns.map(({ type }) => (type === 'datetime' ? 'date' : type)),
  )
})

it('covers every rule of the catalogue but scripts', () => {
  const names = washruleitems.flatMap(({ items }) => items.map(({ name }) => name))
  // A rule added to the catalogue fails here until it has a case above. The exception, cusvalue,
  // has no entry among the rules washer can run, and its refusal is checked below.
  expect(names.filter((name) => !cases.some(([covered]) => covered === name))).toEqual(['cusvalue'])
})

// A text given to toThrow need only be part of the message, so some rows leave out the rule's
// title. Null and '' matter as numbers: Number() makes 0 of both, which would quietly delete or
// pad nothing, so they have to be refused beforehand.
it.each<[string, Partial<WashRule>, string]>([
  ['cusvalue', cols('a'), '不能运行清洗规则“通过js代码逻辑将指定字段值转换为目标值”'],
  ['md5', cols('x'), '清洗规则“将字符串转为md5值”：没有字段[x]'],
  ['addstr', {}, '没有选择字段'],
  ['coltocols_split', { fieldname: 'a' }, '没有填写分隔符'],
  ['coldelete', {}, '没有选择字段'],
  ['delstr', { fieldname: 'a', delnum: null }, '没有填写删除字符数量'],
  ['padding', { paddingfields: ['a'], paddingstr: '0', locklen: '1', maxlen: '' }, '没有填写填充后长度'],
  ['padding', { paddingfields: ['a'], paddingstr: '0', locklen: '1', maxlen: 1e9 }, '请填写有效的填充后长度'],
])('refuses %s %j', (name, settings, message) => {
  // Building the washer is enough to be refused; no row is washed.
  expect(() => washer({ columns, rules: stored(name, settings), names: [] })).toThrow(message)
})

// The row '1-2' is split into x = '1' and y = '2', then a is deleted, and y, "-" and x are joined
// into a new a: '2-1'. The new a gets a place of its own in the row, as places of deleted fields
// aren't given out again.
it('applies rules one after the other, and gives the fields that were confirmed', () => {
  const rules = [
    ...stored('coltocols_split', { fieldname: 'a', splitchar: '-', ...newcols('x', 'y') }),
    ...stored('coldelete', cols('a')),
    ...stored('colscombine', { fieldname: 'a', ...newcols('y|-', 'x') }),
  ]
  // The names choose and order what leaves: b, x and y are still there for the rules, but not in
  // the result.
  const { columns: leaving, wash } = washer({ columns, rules, names: ['a', 'n'] })
  expect(leaving.map(({ name }) => name)).toEqual(['a', 'n'])
  expect(wash(['1-2', '', 7])).toEqual(['2-1', 7])
})

// The text has no year, so the nearest one counts: on 8 January 2027, 28 December 2026 is 11 days
// back, and that of 2027 almost a year ahead.
it('reads a sheet of December in January', () => {
  vi.setSystemTime('2027-01-08')
  // Registered as a hook so that the real clock returns even if an expectation fails; otherwise
  // later tests would run in 2027.
  onTestFinished(() => void vi.useRealTimers())
  const rules = stored('dateformat', cols('a', { formatstr: 'yyyy-MM-dd' }))
  const { wash } = washer({ columns, rules, names: ['a'] })
  // The first look only shows the text to the finder of date orders and leaves the value as it is.
  // It has to come before the real washing, because a date once read is remembered for its text.
  wash(['12月28日', '', 7], true)
  expect(wash(['12月28日', '', 7])).toEqual(['2026-12-28'])
})
