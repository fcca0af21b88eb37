/*
 * Checks how gridHeights turns a table's height settings into a fixed, a highest or a filling
 * height, on phones and elsewhere.
 */
import { expect, test } from 'vitest'
import type { TableDescriptor } from '@common/design'
import { gridHeights } from './heights'

const table: TableDescriptor = { type: 'table', name: 'grid', datasource: 'lines', cols: [] }

// The toolbar's 35 pixels are taken only from a highest height: 300 leaves 265. On phones, a
// percentage without minheight gives 400px.
test.each([
  [{ height: '300' }, false, { maxHeight: '265px' }],
  [{ height: '300' }, true, { height: '300px' }],
  [{ height: '100%' }, false, { isWhole: true }],
  [{ height: '100%', autoflex: 1 }, true, { isWhole: true }],
  [{ height: '300', autoflex: 1 }, false, { isWhole: true, basis: '300px' }],
  [{ height: '50%' }, false, {}],
  [{ height: '50%' }, true, { height: '400px' }],
])('%j below a toolbar, on a phone: %s', (config, isPhone, expected) => {
  expect(gridHeights({ ...table, ...config }, isPhone, true)).toEqual({ isWhole: false, ...expected })
})
