/*
 * Checks that ownChanges cuts a layout down to what differs from the design. Layouts that name
 * every column and layouts that are already short go through the same table.
 */
import { expect, test } from 'vitest'
import { ownChanges, type ColumnRecord } from './column-layout'

const design = [
  { identity: 'a', width: 100 },
  { identity: 'b', width: '50%', fixed: 'left' },
  { identity: '3', visible: false },
]
/** As layouts were stored that name every column. */
const whole = [
  { field: 'a', visible: true, width: 100, sortindex: 0 },
  { field: 'b', visible: true, width: '50%', fixed: 'left', sortindex: 1 },
  { field: 3, visible: false, sortindex: 2 },
]
const own = { field: 'u', useradded: true, visible: true, width: 150 }
/**
 * Makes room for the user's column: with place 1, a keeps 0, the new column gets 1, and b and 3
 * move on to 2 and 3.
 */
const withOwn = (place: number) => [
  ...whole.map((column) => ({ ...column, sortindex: column.sortindex + Number(column.sortindex >= place) })),
  { ...own, sortindex: place },
]

// Places stay only if the design's order is broken. In withOwn(1) the columns rank 0, 3, 1, 2,
// which falls after the 3, so all four keep theirs. An unknown field ranks -1 and has the same
// effect.
test.each<[string, ColumnRecord[], object[]]>([
  ['nothing', whole, []],
  ['a width', [{ ...whole[0], width: 70 } as ColumnRecord, ...whole.slice(1)], [{ field: 'a', width: 70 }]],
  ['a column that is hidden', [{ field: 'a', visible: false }], [{ field: 'a', visible: false }]],
  ['a column that is set free', [{ field: 'b', fixed: '' }], [{ field: 'b', fixed: '' }]],
  [
    'the order',
    whole.map((column) => ({ ...column, sortindex: 2 - column.sortindex })),
    [
      { field: 3, sortindex: 0 },
      { field: 'b', sortindex: 1 },
      { field: 'a', sortindex: 2 },
    ],
  ],
  ['a column behind the others', withOwn(3), [own]],
  [
    'columns behind the others, in their order',
    [...whole, { ...own, field: 'v', sortindex: 4 }, { ...own, sortindex: 3 }],
    [own, { ...own, field: 'v' }],
  ],
  [
    'the place of a column that is not known',
    [
      { field: 'digest', sortindex: 0 },
      { field: 'a', sortindex: 1 },
    ],
    [
      { field: 'digest', sortindex: 0 },
      { field: 'a', sortindex: 1 },
    ],
  ],
  [
    'a column among the others',
    withOwn(1),
    [
      { field: 'a', sortindex: 0 },
      { ...own, sortindex: 1 },
      { field: 'b', sortindex: 2 },
      { field: 3, sortindex: 3 },
    ],
  ],
])('a layout changes %s', (_name, layout, expected) => {
  const changes = ownChanges(layout, design)
  expect(changes).toMatchObject(expected)
  expect(changes).toHaveLength(expected.length)
  // A reduced layout must survive another pass unchanged, as it may be given to ownChanges again.
  expect(ownChanges(changes, design)).toEqual(changes)
})
