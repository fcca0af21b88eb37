/*
 * Checks what happens to a design when a data set's code changes, and which texts count as using a
 * name. The first table runs each control through `renameDataSet` with a shared renaming, which
 * single cases override in part. The second table feeds texts to `mentions`.
 */
import { expect, test } from 'vitest'
import { mentions, renameDataSet, type Renaming } from './data-set-names'

/**
 * "old_sales" ends in "sales" too, so a filter on "city_old_sales" shows that the longer code
 * isn't taken for the shorter one.
 */
const renaming: Renaming = {
  ctype: 'userdef',
  from: 'sales',
  to: 'turnover',
  codes: ['sales', 'old_sales'],
  others: [],
}

// An expected control of undefined means that nothing may change and that the call returns false.
test.each<[string, object, object | undefined, Partial<Renaming>?]>([
  ['a grid, in either case', { datasource: 'Sales' }, { datasource: 'turnover' }],
  [
    'what stands deeper in a control',
    { cols: [{ options: { options: { datasource: 'sales' } } }, { entries: [{ resdatasource: 'sales' }] }] },
    {
      cols: [
        { options: { options: { datasource: 'turnover' } } },
        { entries: [{ resdatasource: 'turnover' }] },
      ],
    },
  ],
  [
    'a query beside lines of its name',
    { datasource: 'list:sales' },
    { datasource: 'list:turnover' },
    { others: ['Sales'] },
  ],
  ['lines of its name', { datasource: 'sales' }, undefined, { others: ['Sales'] }],
  [
    'a query that is called like lines from now on',
    { datasource: 'sales' },
    { datasource: 'list:turnover' },
    { others: ['Turnover'] },
  ],
  ['a list, which has a name of its own', { datasource: 'sales' }, undefined, { ctype: 'datalist' }],
  [
    'a filter',
    { isfilter: 1, field: 'city_sales' },
    { isfilter: 1, field: 'city_turnover' },
    { ctype: 'datalist' },
  ],
  ['a filter of another list', { isfilter: 1, field: 'city_old_sales' }, undefined, { ctype: 'datalist' }],
  ['a query beside a list of its code', { isfilter: 1, field: 'city_sales' }, undefined],
  ['a field', { field: 'city_sales', name: 'sales' }, undefined],
  ['a menu of pictures', { type: 'imgmenu', datasource: 'sales' }, undefined],
])('a new code for %s', (_name, control, expected, more) => {
  // Renaming writes into the design itself, so it gets a copy and `control` stays as it was for
  // the comparison below.
  const design = structuredClone([control])
  expect(renameDataSet(design, { ...renaming, ...more })).toBe(expected !== undefined)
  expect(design).toEqual([expected ?? control])
})

// The sign before the name decides: a dot, quote or brace counts, a mere space doesn't. "sales2"
// fails because a digit follows, and "city_sales" alone because one word is taken for a setting's
// value.
test.each([
  ["this.remotedata['sales'] = 1", true],
  ['return host.remotedata.sales', true],
  ["select 1 where a = '{sales}'", true],
  ['load({ a: 1, sales: 2 })', true],
  ['filterdata.city_sales = 1', true],
  ['filterdata.city_sales', true],
  ["this.loadListData('old_sales')", false],
  ['return salesman.sales2', false],
  ['The sales of a year', false],
  ['city_sales', false],
])('%s', (text, expected) => {
  expect(mentions(text, 'sales')).toBe(expected)
})
