// @vitest-environment happy-dom
import '@/lib/test-page'
import { computed, effectScope, nextTick, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TableDescriptor } from '@common/design'
import { decode } from '@/lib/encoding'
import { alertBox, confirm, toast } from '@/lib/messages'
import { tracked } from '@/lib/request/tracking'
import { transport } from '@/lib/request/transport'
import type { FormHost, Row, RowSource } from '@/components/host/host'
import { keptPage } from '@/components/host/list-page'
import type { ListControl } from '@/components/host/list-query'
import type { ListOptions } from '@/components/host/lists'
import { beginEntry } from '@/components/host/record/written'
import { rows } from '@/components/host/rows'
import { newRun, onBehalfOf } from '@/components/host/run'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'
import type { Grid, GridProps } from '../grid'
import { wholeList } from './whole-list'

// Vitest hoists these two calls above the imports, so the grid and the host that are imported
// further up also get the mocked messages and transport.
vi.mock('@/lib/messages')
vi.mock('@/lib/request/transport')

/** What the server has, and how it answers. */
const server = { numbers: [] as number[], delay: () => 0, isLost: () => false, waiting: 0 }

afterEach(() => void vi.useRealTimers())
// Each test starts with 51 rows: at ten a page that makes six pages, the last one holding only row
// 51. The call counts are cleared too, because several tests count how often the user was asked.
beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  Object.assign(server, { numbers: countTo(51), delay: () => 0, isLost: () => false, waiting: 0 })
  // The answer is worked out when the request arrives and handed over after the delay. What a test
  // changes in `server` meanwhile, rows or `isLost`, only touches requests that come later.
  vi.mocked(transport).mockImplementation(async ({ body }) => {
    const query = Object.fromEntries(new URLSearchParams(String(body)))
    // Lists send these plainly.
    const textOf = (text = '') => (query.params ? decode(text) : text)
    // A query carries its search inside the encoded `params`, a list sends it as `filterval`.
    // Numbers match by their digits: of 1 to 51, a search for 7 finds 7, 17, 27, 37 and 47.
    const { search = query.filterval ?? '' } = JSON.parse(textOf(query.params) || '{}') as { search?: string }
    const found = server.numbers.filter((n) => String(n).includes(search))
    // Without a direction the rows keep the order of `server.numbers`. The filter above has made a
    // new array, so sorting never rearranges the server's own.
    const [, direction] = /"(asc|desc)"/.exec(textOf(query.sort)) ?? []
    if (direction) found.sort((a, b) => (direction === 'asc' ? a - b : b - a))
    const [start, limit] = [Number(textOf(query.start)), Number(textOf(query.limit))]
    // `start` is a row offset here: start 20 with limit 10 is page 3. Each row carries this
    // number, so that a test can tell which page was really asked for.
    const page = start / limit + 1
    const isLost = server.isLost()
    // Counted before the first await, hence as soon as the transport is called, and taken back
    // before a loss is thrown. Otherwise a lost answer would keep `settle` running for ever.
    server.waiting++
    await new Promise((answer) => setTimeout(answer, server.delay()))
    server.waiting--
    if (isLost) throw new Error('lost')
    const data = found.slice(start, start + limit).map((n) => ({ n, page, zolva_totalcount: found.length }))
    const reply = query.params ? { bsuc: true, result: data } : { bsuc: true, data, totalCount: found.length }
    return { data: reply, status: 200, headers: {} }
  })
})

const countTo = (last: number) => Array.from({ length: last }, (_, place) => place + 1)

/** A form with two grids and a card over one list, and what is asked of it. */
async function open(design: Partial<TableDescriptor> = {}, type: RowSource['type'] | 'userdef' = 'datalist') {
  // The given design is spread last and so overrides these defaults, such as `pagetype` or
  // `pagesize`. Both grids get the same design and differ only in name.
  const describe = (name: string) =>
    reactive({
      name,
      type: 'table',
      pagetype: 'remote',
      datasource: 'orders',
      pagesize: 10,
      cols: [{ field: 'n', viewtype: 'number' }],
      ...design,
    })
  const card = reactive<ListControl>({ type: 'card', name: 'card', datasource: 'orders', items: [] })
  const gridControls = [describe('a'), describe('b')] as TableDescriptor[]
  const isQuery = type === 'userdef'
  // A query is described by `dsconfig` and has neither body items nor a card in the host; a list
  // is described by `bodyitems` and shares its source with the card.
  const host = fakeHost([rows], {
    gridControls,
    cardControls: isQuery ? [] : [card],
    inputControls: [],
    dsconfig: isQuery ? [{ DataType: 'userdef', DsCode: 'orders', TargetCode: '' }] : [],
    bodyitems: isQuery ? {} : { orders: { type, dscode: 'ds', items: { n: { field: 'n' } } } },
  } as Partial<FormHost>)
  // Loaded rows land in `remotedata` for a query and in `data` for a list. Being computed, this
  // follows when the host replaces the array.
  const shown = computed(() => (isQuery ? host.remotedata : host.data).orders as Row[] | undefined)
  const grids = gridControls.map((config) => {
    const source = config.pagetype === 'remote' ? { griddata: shown } : { innerdata: shown }
    const props = reactive({ config, pagetype: config.pagetype, ...source }) as GridProps
    // No component surrounds the grid here, so a scope of its own holds its watchers and computed
    // values.
    const grid = effectScope().run(() => createGrid(props, host)) as Grid
    host.tbrefs[config.name] = grid
    return grid
  }) as [Grid, Grid]
  // The promise resolves when the host calls back. Tests drop it and call `settle` instead: the
  // clock is fake, and awaiting the promise directly would wait for an answer whose timer never
  // runs.
  const load = (options: ListOptions, forPrint?: boolean) =>
    new Promise((done) => host.loadListData('a', options, done, forPrint))
  void (isQuery ? host.loadUserDefData('orders', {}) : load({ start: 1 }))
  await settle()
  return { host, grids, card, load }
}

/** Until no answer is awaited. */
async function settle(): Promise<void> {
  // The clock moves before `waiting` is looked at, so that requests which start only after some
  // promises or timers are counted as well. A delay of 20 ms simply takes more rounds.
  do await vi.advanceTimersByTimeAsync(10)
  while (server.waiting)
}

/**
 * Current page, number of rows on it and the first row's number: [6, 1, 51] is the last page of 51
 * rows.
 */
const seen = ({ currentPage, pageRows }: Grid) => [currentPage, pageRows.length, pageRows[0]?.n]

test.each(['datalist', 'userdef'] as const)(
  'whoever comes back to a list (%s) after a save is on his page, after a deletion on the last one',
  async (type) => {
    const { host, grids, load } = await open({}, type)
    // Only the first grid is turned, but both must follow, since they show one list.
    grids[0].toPage(6)
    await settle()
    expect(grids.map(seen)).toEqual([
      [6, 1, 51],
      [6, 1, 51],
    ])
    // In these options `start` is a page number, unlike the row offset that the server receives.
    void load({ start: 6 })
    await settle()
    expect(grids.map(seen)).toEqual([
      [6, 1, 51],
      [6, 1, 51],
    ])
    // Row 51 was alone on page 6. With 50 rows left there are five pages, and the refresh has to
    // end on the fifth, which begins with 41.
    server.numbers.pop()
    host.refreshList('b')
    await settle()
    expect(grids.map(seen)).toEqual([
      [5, 10, 41],
      [5, 10, 41],
    ])
    // An empty list falls back to page 1, not to page 0, and has no first row.
    server.numbers.length = 0
    host.refreshList('a')
    await settle()
    expect(grids.map(seen)).toEqual([
      [1, 0, undefined],
      [1, 0, undefined],
    ])
  },
)

test('a list that pages by itself stays on its page when it is refreshed or sorted by the server', async () => {
  const {
    host,
    grids: [grid],
  } = await open({ pagetype: 'inner', sorttype: 'remote' })
  grid.toPage(3)
  host.refreshList('a')
  await settle()
  expect(seen(grid)).toEqual([3, 10, 21])
  // The server now gives 51 down to 1. Page 3 skips twenty of them, 51 to 32, and begins with 31.
  grid.tableSortChange({ prop: 'n', order: 'descending' })
  await settle()
  expect(seen(grid)).toEqual([3, 10, 31])
})

test.each(countTo(5).flatMap((seed) => [['datalist', seed] as const, ['userdef', seed] as const]))(
  'pager, headers and rows tell the same page and order, whatever happens to a list (%s %i)',
  async (type, seed) => {
    // The steps depend on the seed alone, so a failing run can be repeated by its number. Seeds
    // begin at 1, because a state of 0 would stay 0.
    let state = seed
    const random = (count: number) => {
      state = (state * 48_271) % 2_147_483_647
      return state % count
    }
    const { host, grids, card, load } = await open({}, type)
    const gridOf = () => grids[random(2)] ?? grids[0]
    // Set only after `open`, so the first load always succeeds. Delays of 0 to 7 ms let a later
    // request be answered before an earlier one, and about one answer in six is lost.
    Object.assign(server, { delay: () => random(8), isLost: () => random(6) === 0 })

    const search = () => String(random(3) || '')
    const orders = ['ascending', 'descending', null] as const
    // `turn` needs the lower bound of 1, because a remainder by a page count of 0 would be NaN.
    // `remove` takes 1 to 12 rows off the end and refreshes; `add` appends up to 29 numbers from
    // 101 on and tells nobody, so the next load meets a changed total.
    const common = {
      turn: () => gridOf().toPage(1 + random(Math.max(1, gridOf().pageCount))),
      resize: () => gridOf().handleSizeChange(10 * (1 + random(3))),
      sort: () => gridOf().tableSortChange({ prop: 'n', order: orders[random(3)] ?? null }),
      remove: () => server.numbers.splice(-1 - random(12)) && host.refreshList('a'),
      add: () => server.numbers.push(...countTo(random(30)).map((n) => n + 100)),
    }
    const ofQuery = {
      search: () => host.loadUserDefData('orders', { search: search() }),
      refresh: () => host.refreshList(random(2) ? 'a' : 'b'),
    }
    // Page 9 may lie behind the end of the list. `save` comes back to the page that was kept, and
    // exports and prints run in between although they are not meant for the pager: the checks
    // below must hold after them as well.
    const ofList = {
      turnTooFar: () => host.toPage(9, 'b'),
      turnCard: () => host.toPage(1 + random(3), 'card'),
      search: () => load({ cvalue: search(), start: 1 }),
      save: () => load({ start: keptPage(host, card) ?? 1 }),
      refresh: () => host.refreshList(random(2) ? 'a' : 'card'),
      exportList: () => load({ export: '1' }),
      exportGrid: () => wholeList(gridOf()),
      print: () => load({ start: 1, analyse: 1 }, true),
    }
    const steps: Record<string, () => unknown> = { ...common, ...(type === 'userdef' ? ofQuery : ofList) }
    // The host of a query has no card, so there the first grid's design tells page, size and
    // total.
    const viewer = type === 'userdef' ? grids[0].config : card
    // The last eight steps go into the messages of the checks, to show what led to a failure.
    const done: string[] = []
    for (let step = 0; step < 150; step++) {
      const name = Object.keys(steps)[random(Object.keys(steps).length)] ?? ''
      done.push(name)
      void steps[name]?.()
      // Some steps follow while answers are awaited.
      if (random(3)) continue
      await settle()
      // Compared only once nothing is awaited any more. Even after lost answers both pagers must
      // be usable again and tell the kept page and size.
      const page = keptPage(host, viewer)
      const size = viewer.pagesize
      const told = grids.map((grid) => [grid.currentPage, grid.pageSize, grid.pagerdisabled])
      expect(told, done.slice(-8).join()).toEqual([
        [page, size, false],
        [page, size, false],
      ])
      const [{ boundRows, pageRows }] = grids
      // The rows tell the page they were fetched for, which must be the one in the pager. No rows
      // are allowed only on page 1 of a list with a total of 0.
      if (boundRows.length) expect(boundRows[0]?.page, done.slice(-8).join()).toBe(page)
      else expect([page, viewer.totalcount], done.slice(-8).join()).toEqual([1, 0])
      for (const { sortlist } of grids) {
        // The sign turns a descending order into an ascending one: 3, 2, 1 becomes -3, -2, -1. One
        // comparison then serves both directions. The rows are those of the first grid, but the
        // sorts of both grids have to fit them.
        const sign = { asc: 1, desc: -1 }[sortlist[0]?.direction ?? 'asc']
        const numbers = pageRows.map(({ n }) => Number(n) * sign)
        if (sortlist[0]) expect(numbers, done.slice(-8).join()).toEqual([...numbers].sort((a, b) => a - b))
      }
    }
  },
)

test('the current row is one of the list, or there is none', async () => {
  const {
    host,
    grids: [grid, other],
    load,
  } = await open()
  // The form's current row and the grid's two notions of it, side by side. Without a current row
  // the form holds an empty array, whose `n` is undefined.
  const current = () => [(host.currentrow as Row).n, grid.highlightedRow?.n, grid.currow?.n]
  const choose = (place: number) => {
    grid.cellClick(grid.pageData[place] ?? {}, {}, undefined, {} as Event)
    grid.setCurrentRow(grid.pageData[place])
  }
  choose(4)
  // The form must end up with the very object that now stands in the grid, not merely with one of
  // equal values; otherwise changes to the current row would miss the list.
  host.refreshList('a')
  await settle()
  expect([current(), host.currentrow === grid.pageData[4]]).toEqual([[5, 5, 5], true])
  // Somebody writes into it.
  grid.editedCell = { row: grid.pageData[4] ?? {}, field: 'n', column: {} }
  // Row 5 does not match this search, yet it stays current as long as its cell is being edited. It
  // is let go once `editedCell` is cleared.
  void load({ cvalue: '7' })
  await settle()
  expect(current()).toEqual([5, 5, 5])
  grid.editedCell = undefined
  await nextTick()
  expect([current(), host.currentrow]).toEqual([[undefined, undefined, undefined], []])

  choose(0)
  grid.selectChange({ type: 'n', coltype: 'number', value1: 8 })
  await nextTick()
  expect(current()).toEqual([undefined, undefined, undefined])
  grid.clearFilter()
  choose(0)
  // Now the form's current row, 17, was chosen in the other grid. When the filter here drops row
  // 7, this grid loses its own row but must leave the form's alone.
  other.setCurrentRow(other.pageData[1])
  grid.selectChange({ type: 'n', coltype: 'number', value1: 8 })
  await nextTick()
  expect([current(), host.currenttable]).toEqual([[17, undefined, undefined], 'b'])
})

test('a changed row of a query stays chosen where it can be told for certain', async () => {
  const cols = [{ field: 'n' }, { field: 'state' }]
  const { host, grids } = await open({ cols }, 'userdef')
  const [grid] = grids
  const chosen = () => [(host.currentrow as Row).state, grid.reportedRows.map(({ state }) => state)]
  // Replaces all rows by new objects, as a load would, with one of them changed. The old objects
  // are gone, so a chosen row can only be found again by its values and its place.
  const change = async (place: number, row: Row) => {
    host.remotedata.orders = grid.boundRows.map(({ n, state }, at) => (at === place ? row : { n, state }))
    await nextTick()
  }
  for (const place of [0, 2]) {
    // Otherwise the row ticked in the first round would still be reported in the second.
    grid.clearSelection()
    grid.setCurrentRow(grid.pageData[place])
    grid.toggleRowSelection(grid.pageData[place] ?? {})
    // Two changes in a row: after the second, the row has to be found from its changed version,
    // not from the one first chosen.
    for (const state of ['paid', 'sent']) {
      await change(place, { n: place + 1, state })
      expect(chosen()).toEqual([state, [state]])
    }
  }
  // Another one stands there, which shares only what others have too.
  await change(2, { n: 60, state: 'sent' })
  // Row 60 has taken the place of row 3. The state "sent" proves nothing, since row 1 has had it
  // too since the first round.
  expect(chosen()).toEqual([undefined, []])

  // Another one may have moved up from the next page.
  grid.setCurrentRow(grid.pageData[9])
  // Although `n` is still 10, this is the last place of the page, where the choice has to be given
  // up.
  await change(9, { n: 10, state: 'sent' })
  expect(host.currentrow).toEqual([])
})

test('a column that a script adds sorts the rows that are all here, and no others', async () => {
  const { host, grids } = await open({}, 'userdef')
  const [grid] = grids
  // The callback adds `twice` to the rows that have come; the server knows nothing of this column.
  const load = async (search: string) => {
    await host.loadUserDefData('orders', { search }, (found) => {
      for (const row of found as Row[]) row.twice = Number(row.n) * 2
    })
  }
  void load('7')
  await settle()
  grid.tableSortChange({ prop: 'twice', order: 'descending' })
  expect(grid.pageRows.map(({ n }) => n)).toEqual([47, 37, 27, 17, 7])
  // Now 51 rows are found and only ten are here. Sorting those ten would give a wrong order for
  // the whole, so the sort has to be dropped.
  void load('')
  await settle()
  expect([grid.sortlist, grid.pageRows.length]).toEqual([[], 10])
})

test('rows follow what a script writes into the list of sorts', async () => {
  const { host, grids } = await open({ sorttype: 'inner' }, 'userdef')
  const [grid] = grids
  host.remotedata.orders = [3, 1, 2].map((n) => ({ n }))
  const numbers = () => grid.pageRows.map(({ n }) => n)
  expect(numbers()).toEqual([3, 1, 2])
  // Nothing is awaited between writing the sort and reading the rows: `pageRows` must follow the
  // list itself, even when it is changed in place.
  grid.sortlist.push({ property: 'n', direction: 'desc' })
  expect(numbers()).toEqual([3, 2, 1])
  grid.sortlist.splice(0, 1, { property: 'n', direction: 'asc' })
  expect(numbers()).toEqual([1, 2, 3])
})

test('a row of a long query is found again when another one has gone', async () => {
  const cols = [{ field: 'n' }, { field: 'page' }]
  // Set before `open`, which does the first load. With a page size of 2000 the 1500 rows stand on
  // one page.
  server.numbers = countTo(1500)
  const { host, grids } = await open({ pagesize: 2000, cols }, 'userdef')
  const [grid] = grids
  // Long lists get their identities in pieces.
  await vi.advanceTimersByTimeAsync(200)
  grid.setCurrentRow(grid.pageData[700])
  // Takes out number 301, so row 701 moves from place 700 to 699 and has to be followed there.
  server.numbers.splice(300, 1)
  host.refreshList('a')
  await settle()
  expect([grid.highlightedRow?.n, host.currentrow === grid.pageData[699]]).toEqual([701, true])
})

test.each(['datalist', 'userdef'] as const)(
  'a refresh (%s) goes without a word, but not what a script loads after it',
  async (type) => {
    const { host, grids } = await open({}, type)
    const { config } = grids[0]
    Object.assign(server, { delay: () => 5, isLost: () => true })
    for (let times = 0; times < 3; times++) {
      host.refreshList('a')
      // After 1 ms the answer is still out, as it takes 5, so this looks at the grid in the middle
      // of a refresh.
      await vi.advanceTimersByTimeAsync(1)
      expect(config.loading).not.toBe('1')
      await settle()
    }
    // Three failed refreshes may give one message in all, whether as a toast or as a box.
    expect(vi.mocked(toast.warning).mock.calls.length + vi.mocked(alertBox).mock.calls.length).toBe(1)
    void (type === 'userdef' ? host.loadUserDefData('orders') : host.loadListData('a'))
    expect(config.loading).toBe('1')
  },
)

test.each(['datalist', 'userdef'] as const)(
  'a refresh (%s) that fails takes nothing from the order and the page that its user waits for',
  async (type) => {
    const { host, grids } = await open({}, type)
    const [grid] = grids
    grid.tableSortChange({ prop: 'n', order: 'descending' })
    await settle()
    // The user's sort takes 20 ms. The refresh sent after it is lost after 1 ms, so its failure
    // arrives first and must neither undo the new order nor discard the answer still to come.
    server.delay = () => 20
    grid.tableSortChange({ prop: 'n', order: 'ascending' })
    await vi.advanceTimersByTimeAsync(1)
    Object.assign(server, { delay: () => 1, isLost: () => true })
    host.refreshList('a')
    await vi.advanceTimersByTimeAsync(1)
    server.isLost = () => false
    await settle()
    expect([seen(grid), grid.sortlist]).toEqual([[1, 10, 1], [{ property: 'n', direction: 'asc' }]])
    host.refreshList('a')
    await settle()
    expect(seen(grid)).toEqual([1, 10, 1])
  },
)

test('the few rows that a search leaves go back to the order of their query', async () => {
  const { host, grids } = await open({}, 'userdef')
  const [grid] = grids
  // The server's own order is now 50 down to 1, then 71 and 70. It differs from both sorted
  // orders, so going back to it can be told from sorting.
  server.numbers = [...countTo(50).reverse(), 71, 70]
  const numbers = () => grid.pageRows.map(({ n }) => n)
  grid.tableSortChange({ prop: 'n', order: 'descending' })
  void host.loadUserDefData('orders', { search: '7' })
  await settle()
  expect(numbers()).toEqual([71, 70, 47, 37, 27, 17, 7])
  // The seven rows have been sorted, but without a sort they must stand as the server gives them:
  // 47 to 7 first, then 71 and 70.
  grid.tableSortChange({ prop: 'n', order: null })
  await settle()
  expect(numbers()).toEqual([47, 37, 27, 17, 7, 71, 70])
})

test('what was entered into a list goes with its rows only when its user has agreed', async () => {
  const { host, grids } = await open()
  const [grid] = grids
  const [row] = grid.boundRows
  if (row) grid.rowWritten(row)
  // Each of these would replace the rows on screen. The user declines four times, and page, size
  // and order must stay as they were.
  const leavings = [
    () => grid.toPage(2),
    () => grid.handleSizeChange(20),
    () => grid.tableSortChange({ prop: 'n', order: 'descending' }),
    // One answer is enough for both.
    () => ['ds_n', 'ds_n'].forEach((name) => host.autoListFilter(name)),
  ]
  for (const leave of leavings) {
    vi.mocked(confirm).mockResolvedValueOnce(false)
    leave()
    await settle()
    expect(seen(grid)).toEqual([1, 10, 1])
  }
  vi.mocked(confirm).mockResolvedValueOnce(true)
  grid.toPage(2)
  await settle()
  // Nothing was entered here.
  grid.toPage(3)
  await settle()
  // Five questions: four declined, one accepted. Turning on to page 3 asks nothing, because the
  // entry went with page 1.
  expect([seen(grid), vi.mocked(confirm).mock.calls.length]).toEqual([[3, 10, 21], 5])
})

test('what was entered into a list lives through the loads of timers and scripts, until the server has it', async () => {
  const { host, grids } = await open()
  const [grid] = grids
  const source = host.bodyitems.orders
  if (source) source.identity = 'n'
  // The server sends 1 as `page` for these rows, so any other value found there later is what was
  // entered.
  const enter = (row: Row | undefined) => {
    if (!row) return
    beginEntry(row).wrote(['page'])
    row.page = 'entered'
    grid.rowWritten(row)
  }
  enter(grid.boundRows[1])
  enter(grid.boundRows[9])
  // Row 10 moves to the next page.
  server.numbers.unshift(0)
  for (const load of [() => host.refreshList('a'), () => host.loadListData('a')]) {
    load()
    await settle()
    // Row 2 shows the new total of 52, so it has fresh data with the entry kept on top. Row 10
    // would no longer be on page 1 and stays only because of its entry.
    expect(grid.boundRows.filter(({ page }) => page !== 1)).toMatchObject([
      { n: 2, page: 'entered', zolva_totalcount: 52 },
      { n: 10, page: 'entered' },
    ])
  }
  const others = [
    () => grid.toPage(2),
    () => host.toPage(2, 'a'),
    () => host.loadListData('a', { cvalue: '7' }),
  ]
  // Unlike the loads above, these lead to other rows and therefore ask, once each.
  for (const [count, loadOthers] of others.entries()) {
    vi.mocked(confirm).mockResolvedValueOnce(false)
    loadOthers()
    await settle()
    expect([grid.currentPage, vi.mocked(confirm).mock.calls.length]).toEqual([1, count + 1])
  }
  // A script has stored them, and loads nothing.
  for (const row of grid.boundRows) if (row.page === 'entered') row.page = 1
  server.numbers.shift()
  grid.toPage(2)
  await settle()
  // The entered fields equal the server's values again, so page 2 comes without a fourth question.
  expect([seen(grid), vi.mocked(confirm).mock.calls.length]).toEqual([[2, 10, 11], others.length])
})

test('a filter that its user takes back leaves the entries of its list', async () => {
  const { host, grids } = await open()
  host.filterdata.n_ds = ''
  // Lets the host see the empty filter before anything is entered; that is the value it must
  // return to when the user declines.
  host.followFilter('n_ds')
  await settle()
  const [row] = grids[0].boundRows
  if (row) grids[0].rowWritten(row)
  for (const isLeft of [false, true]) {
    vi.mocked(confirm).mockResolvedValueOnce(isLeft)
    host.filterdata.n_ds = '5'
    host.followFilter('n_ds')
    await settle()
    // Declined, the filter is empty again and the same row object is still listed; agreed, the
    // filter stays 5 and the row is gone.
    expect([host.filterdata.n_ds, grids[0].boundRows.includes(row as Row)]).toEqual([
      isLeft ? '5' : '',
      !isLeft,
    ])
  }
})

test('a query is loaded over entries only when they are stored, or their user lets them go', async () => {
  const { host, grids } = await open({}, 'userdef')
  const enter = () => {
    const [row] = host.remotedata.orders as [Row]
    beginEntry(row).wrote(['count'])
    Object.assign(row, { count: 5, sys_zolvaflag: '1' })
  }
  // Runs the script as a run of its own and returns the first row's count: 5 while the entry
  // lives, undefined once the server's row has replaced it.
  const load = async (script = () => host.loadUserDefData('orders', {})) => {
    void onBehalfOf(newRun(), script)
    await settle()
    return (host.remotedata.orders as Row[])[0]?.count
  }
  enter()
  vi.mocked(confirm).mockResolvedValueOnce(false)
  expect(await load()).toBe(5)
  vi.mocked(confirm).mockResolvedValueOnce(true)
  expect(await load()).toBeUndefined()
  expect(confirm).toHaveBeenCalledTimes(2)

  enter()
  // The tracked request stands for a script that stores the entries. The load that follows in the
  // same run must not ask, so the count of questions stays at two.
  const store = async () => {
    await tracked(Promise.resolve())
    await host.loadUserDefData('orders', {})
  }
  expect(await load(store)).toBeUndefined()

  // The server gives the row with all that was entered there.
  const [row] = host.remotedata.orders as [Row]
  // The entry names `n`, whose value is just what the server sends. Nothing would be lost, so the
  // load asks nothing and the row comes back without its flag.
  beginEntry(row).wrote(['n'])
  row.sys_zolvaflag = '1'
  await load()
  expect(grids[0].boundRows[0]).not.toHaveProperty('sys_zolvaflag')
  expect(confirm).toHaveBeenCalledTimes(2)
})

test('a list that pages by itself keeps its entries when it is sorted, and asks before it is filtered', async () => {
  const { host, grids, load } = await open({ pagetype: 'inner', sorttype: 'remote' })
  const [row] = host.data.orders as [Row]
  beginEntry(row).wrote(['count'])
  Object.assign(row, { count: 5, sys_zolvaflag: '1' })
  const counts = () => (host.data.orders as Row[]).flatMap(({ count }) => count ?? [])
  // Sorting changes only the order of a list that is here as a whole, so the row with the entry is
  // still in it and nobody is asked. The filter below could drop the row and does ask.
  grids[0].tableSortChange({ prop: 'n', order: 'descending' })
  await settle()
  expect([counts(), vi.mocked(confirm).mock.calls.length]).toEqual([[5], 0])
  vi.mocked(confirm).mockResolvedValueOnce(false)
  void load({ start: 1, cvalue: '7' })
  await settle()
  expect([counts(), vi.mocked(confirm).mock.calls.length]).toEqual([[5], 1])
})

test('a query whose user stays with their entries shows its page on, also to timers, until the server has them', async () => {
  const { host, grids } = await open({}, 'userdef')
  const [row] = host.remotedata.orders as [Row]
  beginEntry(row).wrote(['page'])
  Object.assign(row, { page: 'entered', sys_zolvaflag: '1' })
  vi.mocked(confirm).mockResolvedValueOnce(false)
  host.toPage(2, 'a')
  await settle()
  // The declined page 2 must not be remembered: a later refresh has to ask for page 1 and still
  // keep the entry.
  host.refreshList('a')
  await settle()
  expect([seen(grids[0]), row.page]).toEqual([[1, 10, 1], 'entered'])
  expect(grids[0].boundRows[0]).toMatchObject({ page: 'entered' })
  // A script has stored it, and loads nothing.
  row.page = 1
  // Takes out row 4. With the entry settled, the refresh shows the server's rows again, 11 moves
  // up, and page 2 begins with 12.
  server.numbers.splice(3, 1)
  host.refreshList('a')
  await settle()
  expect(grids[0].boundRows.map(({ n }) => n)).toEqual([1, 2, 3, 5, 6, 7, 8, 9, 10, 11])
  host.toPage(2, 'a')
  await settle()
  expect([seen(grids[0]), vi.mocked(confirm).mock.calls.length]).toEqual([[2, 10, 12], 1])
})
