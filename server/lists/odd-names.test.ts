/*
 * Filters a list by fields that share their names with request parameters such as start, limit and
 * sort, and compares how many rows are counted.
 */
import { afterAll, expect, it } from 'vitest'
import type { FilterValue } from '../../common/wire/filter-values'
import { startOddServer } from '../testing'

const server = startOddServer()
afterAll(() => server.stop())

const day: FilterValue = {
  value: '2026/01/31',
  meaning: { kind: 'days', from: '2026/01/31', to: '2026/01/31' },
}

// As a plain value, c finds two rows by sort; given as a choice of kind any it finds one.
it.each<[string, FilterValue, number]>([
  ['start', day, 1],
  ['limit', { value: '5' }, 1],
  ['sort', { value: 'c' }, 2],
  ['sort', { value: 'c', meaning: { kind: 'any', values: ['c'] } }, 1],
  ['cols', { value: '4' }, 1],
  ['name', { value: 'Roma' }, 1],
])(
  'a list is filtered by its field %s, whatever a request means by that name',
  async (name, value, count) => {
    const asked = { typeid: 'trip_list', start: '0', limit: '10', sort: '', cols: 'name' }
    // The filter goes in a parameter of its own, so in one request limit can be 10 for the page
    // and 5 for the field.
    const filtervalues = JSON.stringify({ [name]: value })
    const answer = await server.ask('sysrun_getvolistdata', { ...asked, filtervalues }, server.signIn('ada'))
    expect(answer.json()).toMatchObject({ bsuc: true, totalCount: count })
  },
)
