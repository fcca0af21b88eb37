// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { dataSourceNodes } from '../core/data-source-nodes'
import { keepListsApart } from './list-names'

const columns = (...fields: string[]) => fields.map((field) => ({ field }))
/**
 * `more` is spread last, so it can add settings such as pagetype or replace the ones above.
 */
const grid = (datasource: string, fields: string[], more: object = {}) => ({
  type: 'table',
  datasource,
  cols: columns(...fields),
  ...more,
})
const list = (name: string): DataModelEntry => ({
  modeltype: 'datalist',
  modelcode: `set_${name}`,
  listcode: name,
  list: [{ fields: [grid(name, ['what', 'owner'])] }],
})
const query = (modelcode: string): DataModelEntry => ({ modeltype: 'userdef', modelcode, list: [] })
/**
 * Built anew for each call, because keepListsApart changes the entries. The list "lines" and the
 * query "Costs" are called like bodies of the record, the list "label" like a head field; "others"
 * clashes with nothing.
 */
const entries = (): DataModelEntry[] => [
  query('Costs'),
  query('label'),
  list('lines'),
  list('label'),
  list('others'),
  {
    modeltype: 'datamodel',
    modelcode: 'visit',
    voucherno: 'visit',
    list: [
      { bhead: '1', modelcode: 'visit', fields: columns('label') },
      { bhead: '-1', modelcode: 'lines', fields: [grid('lines', ['what', 'left'])] },
      { bhead: '-1', modelcode: 'costs', fields: [grid('costs', ['what', 'price'])] },
    ],
  },
]

test('lists and queries that are called like something of the record have names of their own in the designer', () => {
  const sets = entries()
  // Lists come before queries, though the query Costs is the first entry. The query label is not
  // among them: a head field of the same name matters to a list, not to a query.
  expect(keepListsApart(sets, [])).toEqual(['list:lines', 'list:label', 'list:Costs'])
  expect(
    dataSourceNodes(sets).flatMap(({ type, sourcecode }) => (type === 'filter' ? [] : sourcecode)),
  ).toEqual(['list:Costs', 'label', 'list:lines', 'list:label', 'others', 'visit', 'lines', 'costs'])
})

// For a grid the fields decide: "owner" is only in the list, "left" only in the record's lines.
// "what" is in both, and then paging by the server points to the list, while without it the record
// wins. A modelcode of the record in the options outweighs even a field that only the list has.
test.each<[string, ControlDescriptor, string]>([
  ['a grid with fields of the list', grid('lines', ['what', 'owner']), 'list:lines'],
  ['one with fields of the record', grid('Lines', ['what', 'left'], { pagetype: 'remote' }), 'Lines'],
  [
    'one whose fields both have, paged by the server',
    grid('lines', ['what'], { pagetype: 'remote' }),
    'list:lines',
  ],
  ['one whose fields both have', grid('lines', ['what'], { align: 'owner' }), 'lines'],
  [
    'one with columns of the record’s model',
    grid('lines', ['owner'], { pagetype: 'remote', options: { modelcode: 'visit' } }),
    'lines',
  ],
  [
    'a drop-down over a list that is called like a field',
    { type: 'select', datasource: 'label' },
    'list:label',
  ],
  ['a grid with fields that only the query can have', grid('costs', ['what', 'owner']), 'list:Costs'],
  [
    'one with fields of the record’s lines and sums of them',
    {
      ...grid('costs', []),
      cols: [
        { field: 'price', editable: true },
        { field: 'sum', formula: 'a+b' },
      ],
    },
    'costs',
  ],
  ['a card of the record’s lines', { type: 'card', datasource: 'costs', cols: columns('price') }, 'costs'],
  ['what is named after a pair that is no more', grid('list:others', ['what']), 'others'],
])('%s', (_what, control, source) => {
  keepListsApart(entries(), [control])
  expect(control.datasource).toBe(source)
})

test('a drop-down over a query that is called like lines offers the query', () => {
  // The body costs has both "price" and "what", yet a drop-down takes the query. The name lies in
  // the options here, not on the control itself.
  const control = { type: 'select', field: 'price', options: { datasource: 'costs', valuename: 'what' } }
  keepListsApart(entries(), [control])
  expect(control.options.datasource).toBe('list:Costs')
})
