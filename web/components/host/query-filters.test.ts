// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { createHost } from './create-host'
import { partParameters } from './portal/address'
import { beginFilter, followInQueries, noteFilters, withFilters } from './query-filters'
import { formHost } from './testing'

/** What queries are asked for, on a page with a filter for the region and in a part that has a region by its design. */
function opened({ address, parameter, design }: { address?: string; parameter?: string; design?: string }) {
  const inputControls = [{ type: 'text', field: 'region', isfilter: 1 }]
  const page = formHost({ inputControls, datapara: parameter ? { region: parameter } : {} })
  page.options.query = address ? { region: address } : {}
  const placed = { type: 'portalpart', params: design ? { region: design } : {} }
  const part = createHost({ form: page, features: [] })
  part.datapara = partParameters(page, placed)
  beginFilter(page, 'region')
  const asked = () =>
    [page, part].map((host) => (withFilters(host, host.datapara) as { region?: unknown }).region ?? '')
  return { page, placed, asked }
}

test.each([
  ['a link', { address: 'East', design: 'North' }, ['East', 'East'], ['South', 'South'], ['', '']],
  ['a parameter', { parameter: 'East' }, ['East', 'East'], ['South', 'South'], ['', '']],
  ['a region for the part alone', { design: 'North' }, ['', 'North'], ['South', 'North'], ['', 'North']],
])('opened with %s, queries find what stands in the filter', (_name, given, first, chosen, emptied) => {
  const { page, placed, asked } = opened(given)
  expect(asked()).toEqual(first)
  page.filterdata.region = 'South'
  expect(asked()).toEqual(chosen)
  page.filterdata.region = null
  expect(asked()).toEqual(emptied)
  // A script gives the part what the link said.
  partParameters(page, placed, { region: 'East' })
  expect(asked()[1]).toBe('East')
})

test('of a parameter and the filter of its name the one counts that was set last', () => {
  const { page, asked } = opened({ parameter: 'East' })
  expect(asked()).toEqual(['East', 'East'])
  page.datapara.region = 'North'
  expect(asked()[0]).toBe('North')
  page.filterdata.region = 'South'
  expect(asked()[0]).toBe('South')
  // The script of the filter makes something else of it.
  page.filterdata.region = '2026/06/01'
  page.datapara.region = '2026-06'
  expect(asked()[0]).toBe('2026-06')
})

test('a script can give a part all regions', () => {
  const { page, placed, asked } = opened({ design: 'North' })
  page.filterdata.region = 'South'
  expect(asked()).toEqual(['South', 'North'])
  partParameters(page, placed, { region: '' })
  expect(asked()).toEqual(['South', ''])
})

test('a part that is loaded again finds its filter as its user has left it', () => {
  const page = formHost({ datapara: { region: 'East' } })
  const load = () => {
    const part = createHost({ form: page, features: [] })
    beginFilter(part, 'region')
    return page.filterdata.region
  }
  expect(load()).toBe('East')
  page.filterdata.region = null
  expect(load()).toBeNull()
})

test('a script sets the parameter of a query that has not been asked yet', () => {
  const { page, asked } = opened({})
  page.filterdata.region = 'North'
  noteFilters(page)
  page.datapara.region = 'South'
  expect(asked()[0]).toBe('South')
})

test('a time of day, which portal pages keep as a date, is asked for as it was typed', () => {
  const page = formHost({ inputControls: [{ type: 'time', field: 'start', isfilter: 1 }] })
  page.filterdata.start = new Date(2026, 11, 31, 9, 5)
  expect(withFilters(page, page.datapara)).toEqual({ start: '09:05:00' })
})

test.each([
  ['no script loads', '', ['sums', 'cities']],
  ['a script loads one of them', "this.form.loadUserDefData('sums', this.form.filterdata)", ['cities']],
  ['a script loads whatever there is', 'for (const code of codes) this.form.loadUserDefData(code)', []],
])('queries follow the filters that they ask for, where %s', (_name, clickevent, expected) => {
  const query = (DsCode: string, QueryParams?: string[]) => ({ DataType: 'userdef', DsCode, QueryParams })
  const page = formHost({
    dsconfig: [
      query('sums', ['region']),
      query('cities', ['region', 'day']),
      query('days', ['day']),
      query('all'),
    ],
    controls: { form: {}, list: [{ type: 'button', clickevent }] },
  } as never)
  for (const { DsCode } of page.dsconfig) page.filterpara[DsCode] = page.datapara
  const loaded: string[] = []
  page.loadUserDefData = async (code) => void loaded.push(code)
  followInQueries(page, 'region')
  expect(loaded).toEqual(expected)
})
