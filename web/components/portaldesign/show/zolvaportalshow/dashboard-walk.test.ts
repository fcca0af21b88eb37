// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import type { Row } from '@/components/host'
// What the entry page gives every host.
import '@/components/host/testing'
import { createPortalHost } from './portal-host'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => vi.useRealTimers())

/** How many rows there are of each city. */
const cities = { '': 9, a: 5, b: 3, c: 0, d: 1 }
type City = keyof typeof cities
/**
 * With two rows to a page, city a fills two pages and leaves one row for a third, c has no rows at
 * all and d less than a page.
 */
const pageSize = 2

interface Question {
  city?: City
  start?: number
  limit?: number
  sort?: string
}

/**
 * Serves both as the server's table and as the measure of what a grid should show. City b sorted
 * downwards is b2, b1, b0, so from row 2 on it yields b0 alone. The count travels in each row, as
 * the replies for `sales` and `script` have no total beside them.
 */
function rowsOf({ city = '', start = 0, limit = pageSize, sort = '' }: Question): Row[] {
  const count = cities[city]
  const all = Array.from({ length: count }, (_, place) => ({ id: city + place, zolva_totalcount: count }))
  return (sort.includes('desc') ? all.reverse() : all).slice(start, start + limit)
}

/** A list, a query and a script, which a grid each pages and a timer refreshes. */
const names = ['orders', 'sales', 'script'] as const
/**
 * Grid and data set share a name here, so one name finds the rows, the grid and the count of
 * waiting requests.
 */
const design = names.map((name) => ({
  ...{
    type: 'table',
    name,
    datasource: name,
    pagetype: 'remote',
    pagesize: pageSize,
    cols: [{ field: 'id' }],
  },
  options: { autorefresh: 1, seconds: 10 },
}))
/**
 * The list belongs to the set `ds`, hence the filter field `city_ds`. The script calls `answer`,
 * which `open` puts on the host before loading.
 */
const dataSets = [
  { DataType: 'datalist', DsCode: 'ds', bodyitems: [{ name: 'orders', item: { id: {} } }] },
  { DataType: 'userdef', DsCode: 'sales' },
  { DataType: 'script', DsCode: 'script', Script: 'return this.answer("script", para)' },
]

async function open(next: () => number) {
  const server = {
    isLost: () => false,
    delay: () => 0,
    earliest: 0,
    waiting: { orders: 0, sales: 0, script: 0 },
  }
  // Whether an answer gets lost is settled when the question arrives, so a later change of
  // `server.isLost` leaves requests under way as they were. `waiting` falls before the error is
  // thrown, so lost requests do not count as pending.
  async function answer(name: (typeof names)[number], question: Question): Promise<Row[]> {
    const isLost = server.isLost()
    server.earliest = Math.min(server.earliest, Number(question.start ?? 0))
    server.waiting[name]++
    await new Promise((come) => setTimeout(come, server.delay()))
    server.waiting[name]--
    if (isLost) throw new TransportError('lost')
    return rowsOf(question)
  }
  const replies: Record<string, (asked: Row) => unknown> = {
    sysrun_logininfo: () => ({ bsuc: 1, result: { opercode: 'lina' } }),
    vue_getdesignmodel: () => ({
      bsuc: 1,
      result: { formcontrols: JSON.stringify({ form: {}, list: design }) },
    }),
    sysrun_formdata: () => ({ bsuc: 1, result: dataSets }),
    async sysrun_getvolistdata(asked) {
      const data = await answer('orders', asked)
      return { bsuc: true, data, totalCount: cities[(asked.city ?? '') as City] }
    },
    // The parameters come as JSON beside the paging fields and are spread last, so they win where
    // both name the same field.
    async sysrun_userdefdata({ params, ...page }) {
      return {
        bsuc: true,
        result: await answer('sales', { ...page, ...(JSON.parse(String(params)) as Question) }),
      }
    },
  }
  vi.mocked(callOperation).mockImplementation(async (name, asked) => replies[name]?.(asked as Row) ?? {})
  const host = createPortalHost({ query: { formid: 'board' }, go: vi.fn() })
  Object.assign(host, { answer, setPublicFun: async () => undefined })
  await host.load()
  // `load` does not wait for all rows; even an answer without delay needs one turn of the fake
  // clock.
  await vi.advanceTimersByTimeAsync(1)

  const wanted: Record<(typeof names)[number], City> = { orders: '', sales: '', script: '' }
  const oneOf = <One>(all: readonly One[]) => all[Math.floor(next() * all.length)] as One
  const acts = {
    filter(name: (typeof names)[number]) {
      // The wish is noted before the request goes out, since the checks compare with the latest
      // wish and not with the latest answer.
      const city = (wanted[name] = oneOf(Object.keys(cities) as City[]))
      if (name === 'orders') {
        host.filterdata.city_ds = city
        host.autoListFilter('city_ds')
      } else if (name === 'script') void host.loadScriptData(name, { city })
      else void host.loadUserDefData(name, { city })
      return city
    },
    page(name: string) {
      const page = oneOf([1, 2, 3])
      host.toPage(page, name)
      return page
    },
    sort(name: string) {
      const direction = oneOf(['asc', 'desc'] as const)
      host.loadListData(name, { sort: [{ property: 'id', direction }], start: 1 })
      return direction
    },
    async wait() {
      // 3000 ms is less than the longest delay of 4000, so answers may still be out; 11,000 ms
      // passes a refresh of 10 seconds.
      const time = oneOf([0, 500, 3000, 11_000])
      await vi.advanceTimersByTimeAsync(time)
      return time
    },
  }
  // Page and sorting are read back from the host, but the city comes from `wanted`. Rows that
  // belong to an older filter therefore differ from `page`, whatever the host believes.
  const shown = (name: (typeof names)[number]) => {
    const rows = (name === 'orders' ? host.data : host.remotedata)[name] as Row[]
    const { shownpage = 1, totalcount, loading } = host.gridControls.find((grid) => grid.name === name) ?? {}
    const sort = JSON.stringify((host.remotefilter[name] as Row | undefined)?.sort ?? '')
    const start = (Number(shownpage) - 1) * pageSize
    return { rows, totalcount, loading, page: rowsOf({ city: wanted[name], start, sort }) }
  }
  return { host, server, wanted, acts, oneOf, shown }
}

test('whatever is filtered, paged and lost, a dashboard shows what was asked for last', async () => {
  let state = 7
  // A fixed seed repeats the same walks on each run, so a failure can be replayed. The state stays
  // between 1 and the modulus less one, so the result lies strictly between 0 and 1 and `oneOf`
  // cannot run past its array.
  const next = () => (state = (state * 16807) % 2147483647) / 2147483647
  for (let walk = 0; walk < 60; walk++) {
    const { host, server, wanted, acts, oneOf, shown } = await open(next)
    const done: unknown[] = []
    for (let round = 0; round < 5; round++) {
      const worst = oneOf([0, 0.4])
      // With `worst` 0 nothing is lost, with 0.4 about two in five. Random delays let a later
      // question be answered before an earlier one.
      Object.assign(server, { isLost: () => next() < worst, delay: () => next() * 4000 })
      for (let act = 0; act < 6; act++) {
        const [what, name] = [oneOf(['filter', 'page', 'sort', 'wait'] as const), oneOf(names)]
        done.push(`${what} ${what === 'wait' ? '' : name} ${await acts[what](name)}`)
      }
      server.isLost = () => true
      // Longer than the longest delay, so what was asked before the server went down has been
      // answered or lost by now.
      await vi.advanceTimersByTimeAsync(4500)
      for (const name of names) {
        const others = shown(name).rows.filter(
          ({ id }) => !rowsOf({ city: wanted[name], limit: 9 }).some((row) => row.id === id),
        )
        // While a request is pending, rows of the former filter may still stand. Once none is,
        // rows of another city must be gone, even though the new ones could not be loaded.
        if (!server.waiting[name])
          expect(others, `${name} without a server, after ${done.join(', ')}`).toEqual([])
      }
      Object.assign(server, { isLost: () => false, delay: () => 0 })
      // Two refresh intervals with a working server must repair what was lost, without anybody
      // acting.
      await vi.advanceTimersByTimeAsync(20_000)
      done.push('all is well')
      for (const name of names) {
        const { page, ...grid } = shown(name)
        const expected = { rows: page, totalcount: cities[wanted[name]], loading: '0' }
        expect(grid, `${name} after ${done.join(', ')}`).toEqual(expected)
      }
    }
    // Starts at 0 and can only fall, so this fails if paging ever asked for a negative row.
    expect(server.earliest, 'the first row that was asked for').toBe(0)
    host.leave()
  }
})
