// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, nextTick, reactive } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import type { FormHost } from '@/components/host'
import { exportedFields } from '@/components/host/list-export'
import { fakeHost, show } from '@/components/host/testing'
import { ZolvaTable, type Grid } from '@/components/zolvatable'
// The grid loads it when it is shown.
import '@/components/zolvatable/phone/PhoneList.vue'
import { createFilterPanel } from './zolvafilter/filter-panel'

// Vitest hoists this call above the imports, so the components under test load the mocked messages
// as well.
vi.mock('@/lib/messages')

let pageWidth = 1366
// happy-dom does no layout, so a real `clientWidth` would be 0. Here every element reports
// `pageWidth`, which decides between the desktop and the phone cases.
Object.defineProperty(HTMLElement.prototype, 'clientWidth', { get: () => pageWidth })
afterEach(() => (document.body.innerHTML = ''))

const number = {
  editable: true,
  edittype: 'number',
  viewtype: 'number',
  autosum: 1,
  allownull: true,
} as const
const column = (field: string, more: GridColumn = {}): GridColumn => ({
  ...{ ...number, field, label: field, visible: true },
  ...more,
})

/** As their design has them; the screen has the fixed one first, and the user has moved the last one. */
const columns = () => [
  column('a'),
  column('off', { visible: false }),
  column('denied', { visibleformula: 'return false' }),
  column('link', { coltype: 'link', parentlabel: 'P', visibleformula: 'return false' }),
  column('hidden', { visible: false, visibleformula: 'return true' }),
  column('b', { fixed: 'left' }),
  column('c', { colindex: -1 }),
]

/**
 * Mounts one table over a single row in which each field holds 1. The width is set before
 * mounting, so that the first rendering sees it, and the result is handed out once a list item or
 * a cell exists.
 */
async function open(config: Partial<TableDescriptor>, width: number) {
  pageWidth = width
  const cols = columns()
  const table = reactive({
    type: 'table',
    name: 'grid',
    datasource: 'lines',
    cols,
    ...config,
  }) as TableDescriptor
  const state = { formlock: true, isapproving: false, vostate: 'browse', setCurrentRow: vi.fn() } as const
  const host = fakeHost([], { ...state, gridControls: [table], cardControls: [] })
  host.voucherinfo.bodys = ['lines']
  host.data.lines = [Object.fromEntries(cols.map(({ field = '' }) => [field, 1]))]
  const given = { config: table, pagetype: 'inner', innerdata: host.data.lines, formlock: true }
  const page = show(host, ZolvaTable, given)
  await vi.waitFor(() => expect(page.querySelector('li, td')).not.toBeNull())
  await nextTick()
  return { host, table, page, grid: host.tbrefs.grid as Grid }
}

type Opened = Awaited<ReturnType<typeof open>>
const texts = (page: Element, selector: string) =>
  [...page.querySelectorAll(selector)].map(({ textContent }) => textContent.trim())
const fields = (shown: readonly GridColumn[]) => shown.map(({ field }) => field)
/**
 * The panel creates computed values and a watcher outside any component, so an effect scope is
 * there to own them.
 */
const offered = (host: FormHost, config: object) =>
  effectScope().run(() => createFilterPanel(host, { config: { gridconfig: 'grid', ...config } }))

// Each case names a place, the expected fields, a reader for them, and optionally table settings
// and a width. Three orders occur: "abc" is that of the design, "cab" puts `c` first for its
// `colindex` of -1, and "bca" also moves the fixed `b` to the front. The filter by all columns
// additionally offers `off` and `hidden`, but neither `denied` nor `link`, whose formulas return
// false.
test.each<[string, string | string[], (opened: Opened) => unknown, config?: object, width?: number]>([
  ['table', 'bca', ({ page }) => texts(page, 'th')],
  ['workbook of the grid', 'bca', ({ grid }) => fields(grid.drawnColumns.map((leaf) => leaf.column))],
  ['workbook or print of the server', 'bca', ({ host, table }) => exportedFields(host, table)],
  ['change of many rows', 'abc', ({ grid }) => fields(grid.batchColumns)],
  ['cards on a desktop', 'cab', ({ page }) => texts(page, 'dt'), { cardview: 1 }],
  ['cards on a phone', 'abc', ({ page }) => texts(page, '.caption, dt'), {}, 390],
  [
    'sums below cards',
    'abc',
    ({ grid }) => grid.getSummaries({ columns: [] })[0]?.match(/\w+(?=:)/g),
    {},
    390,
  ],
  ['filter by shown columns', 'abc', ({ host }) => fields(offered(host, { onlydisplay: 1 })?.gridcols ?? [])],
  [
    'filter by all columns',
    ['a', 'off', 'hidden', 'b', 'c'],
    ({ host }) => fields(offered(host, {})?.gridcols ?? []),
  ],
  ['quick search', 'abc', ({ host }) => fields(offered(host, { laytype: 'col' })?.quickcols ?? [])],
])(
  'people see the same columns everywhere: %s',
  async (_place, expected, read, config = {}, width = 1366) => {
    // Spreading turns "bca" into ['b', 'c', 'a'], which works because those fields have one-letter
    // names; longer names have to be given as an array.
    expect(read(await open(config, width))).toEqual([...expected])
  },
)
