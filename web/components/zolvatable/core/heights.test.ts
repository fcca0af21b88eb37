import { expect, test } from 'vitest'
import type { TableDescriptor } from '@common/design'
import { gridHeights } from './heights'

const table: TableDescriptor = { type: 'table', name: 'grid', datasource: 'lines', cols: [] }

test.each([
  ['300', false, { maxHeight: '265px' }],
  ['300', true, { height: '300px' }],
  ['100%', false, { isWhole: true }],
  ['50%', false, {}],
  ['50%', true, { height: '400px' }],
])('the height %s below a toolbar, on a phone: %s', (height, isPhone, expected) => {
  expect(gridHeights({ ...table, height }, isPhone, true)).toEqual({ isWhole: false, ...expected })
})
