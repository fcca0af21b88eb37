// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { unloadedLists } from './asked-lists'
import type { Host } from './host'
import { formHost } from './testing'

const list = { type: 'datalist', dscode: 'ds', items: {} } as const

/**
 * By default the form has the list orders and no grid or card; each case overrides only what it is
 * about.
 */
function host(members: Partial<Host> = {}): Host {
  return formHost({ bodyitems: { orders: list }, gridControls: [], cardControls: [], ...members } as never)
}

test.each<[string, Host, string[]]>([
  ['that nobody shows', host(), ['orders']],
  ['of a grid', host({ gridControls: [{ name: 'grid', datasource: 'ORDERS', cols: [] }] } as never), []],
  ['that is another data set', host({ bodyitems: {} }), []],
])('a chart on a list %s', (_what, form, expected) => {
  // The chart says Orders, the form orders and the grid ORDERS, so the cases also need names to
  // match whatever their case.
  expect(unloadedLists(form, { options: { datasource: 'Orders' } })).toEqual(expected)
})
