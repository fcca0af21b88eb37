/*
 * Checks the conditions that advancedText makes of rows and commonText of a solution's fields, and
 * how commonFields lays those fields out and fills them. Both tables share one set of columns;
 * rows are built on freshRow and a solution's fields on newField, so that a case names only what
 * differs. Row texts that ask something are also joined with a lock and parsed again. The last two
 * tests compare what a solution gives by itself with what the values used last make of it.
 */
import { expect, test } from 'vitest'
import { joinConditions } from '@common/condition/join'
import { parseCondition } from '@common/condition/parse'
import type { SolutionField } from '@common/wire/filter-solution'
import { containsPlain, equalsPlain } from './comparisons'
import { advancedText, commonText, freshRow, type ConditionRow } from './condition'
import { commonFields, newField, type LastUsed } from './solution'

const columns = [
  { field: 'name', label: 'Name', viewtype: 'text' },
  { field: 'count', label: 'Count', viewtype: 'number' },
  { field: 'day', label: 'Day', viewtype: 'date' },
  { field: 'other' },
]
/**
 * "other" is offered but is not among the list's own fields, so it is written as {other}, where
 * the rest get "m." before their names.
 */
const fields = {
  offered: new Map(columns.map((column) => [column.field, column])),
  own: new Set(['name', 'day', 'count']),
}
const row = (field: string, value: unknown, more: Partial<ConditionRow> = {}): ConditionRow => ({
  ...freshRow(containsPlain),
  field,
  value,
  ...more,
})
const or = { and: 'or' }

// An empty text means that nothing is asked, undefined that the brackets don't match. A row that
// is left out takes its bracket along: the "(" without a field does no harm, while the ")" beside
// the empty day is lost and leaves the depth at 1. In the last case the depth is -1 after the
// first row, and the later "(" can't mend that.
test.each<[string, ConditionRow[], string | undefined]>([
  ['nothing to compare with', [row('name', ' '), row('', 'x', { left: '(' }), row('gone', 'x')], ''],
  [
    'a first "or"',
    [row('name', 'a', or), row('other', 'b', or)],
    " and ( m.name like '%a%' or {other} like '%b%' )",
  ],
  ['zero', [row('count', 0, { compare: equalsPlain, dbtype: 'number' })], " and ( m.count ='0' )"],
  [
    'a date',
    [row('day', '2024-3-5', { compare: ">=N'*'", dbtype: 'date' })],
    " and ( m.day >=N'2024/03/05' )",
  ],
  [
    'quotes and patterns of the replacement',
    [row('name', "$&' or 1=1")],
    " and ( m.name like '%$&'' or 1=1%' )",
  ],
  ['another comparison', [row('name', 'x', { compare: "='*' or 1=1" })], ''],
  ['another connector', [row('name', 'x', { and: ') or (' })], ''],
  ['a bracket that stays open', [row('name', 'a', { left: '(' }), row('day', '', { right: ')' })], undefined],
  [
    'a way out of the group',
    [row('name', 'a', { right: ')' }), row('name', 'b', { ...or, left: '(' })],
    undefined,
  ],
])('conditions with %s', (_name, rows, text) => {
  expect(advancedText(rows, fields)).toBe(text)
  // Next to a lock the group has to stay one operand of the "and", even with an "or" inside.
  if (text)
    expect(parseCondition(joinConditions({ lock: 'm.lock=1', where: text }))).toMatchObject({ kind: 'and' })
})

const solutionOf = (items: [string, Partial<SolutionField>][]) => ({
  id: 's',
  items: items.map(([field, more]) => ({ ...newField(), field, ...more })),
})

test.each<[Partial<SolutionField> & { field: string }, unknown, unknown, string]>([
  [{ field: 'name', compare: '' }, "a'b", '', "and m.name = N'a''b' "],
  [{ field: 'name', compare: "!=N'*'" }, '', '', "and m.name !=N'' "],
  [{ field: 'count', compare: "!=N'*'" }, '', '', ''],
  [{ field: 'count', compare: "!=N'*'" }, 3, '', "and m.count !=N'3' "],
  [{ field: 'day', brange: '1' }, '', '2024/1/2', "and m.day <=N'2024/01/02' "],
  [
    { field: 'day', brange: '1' },
    '2024/1/1',
    '2024/1/2',
    "and m.day between N'2024/01/01' and N'2024/01/02' ",
  ],
])('the field %j from %j to %j', ({ field, ...more }, value, value1, text) => {
  const items = commonFields(solutionOf([[field, more]]), columns, undefined, (given) => given)
  expect(
    commonText(
      items.map((item) => ({ ...item, value, value1 })),
      fields,
    ),
  ).toBe(text)
})

test('ranges have lines of their own; values used last come back for their solution only', () => {
  const range = { brange: '1' } as const
  const solution = solutionOf([
    ['name', { defvalue: '@@maker' }],
    ['day', range],
    ['gone', {}],
    ['count', {}],
  ])
  const translate = (value: string) => value && 'Li'
  const made = commonFields(solution, columns, { id: 'other', items: [] }, translate)
  // "name" takes 12, and the entry without a field fills the other 12, so that the range starts a
  // line of its own with 24. "gone" has no column and is left out.
  expect(made.map(({ field, cols, value }) => [field, cols, value])).toEqual([
    ['name', 12, 'Li'],
    ['', 12, ''],
    ['day', 24, ''],
    ['count', 12, ''],
  ])
  const used = made.map((item) => ({ ...item, value: 'used' }))
  expect(commonFields(solution, columns, { id: 's', items: used }, translate)[0]).toMatchObject({
    value: 'used',
  })
})

test('a range that began with today does so every day, as far as nobody has changed it', () => {
  const solution = solutionOf([['day', { brange: '1', defvalue: '@@date' }]])
  const [monday] = commonFields(solution, columns, undefined, () => '2026-12-28')
  const openedWith = (entered: object) => {
    const items = monday && [{ ...monday, ...entered }]
    // Written to JSON and read back, as values are that come out of the browser's storage.
    const used = JSON.parse(JSON.stringify({ id: 's', items })) as LastUsed
    return commonFields(solution, columns, used, () => '2026-12-29')[0]
  }
  expect(openedWith({})).toMatchObject({ value: '2026-12-29', value1: '2026-12-29' })
  // Each end is judged by itself: the changed one stays, the untouched one moves on to the new
  // day.
  expect(openedWith({ value: '2026-12-01' })).toMatchObject({ value: '2026-12-01', value1: '2026-12-29' })
})
