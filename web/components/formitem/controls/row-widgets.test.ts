// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { Host } from '@/components/host'
import { answered, untilAnswered } from '@/lib/data-facts'
import { formHost } from '@/components/host/testing'
import { formRenderers } from '../form-renderers'
import FormItem from '../FormItem.vue'
import { show } from '../item/testing'
import { scrollranking } from './boards'
import { percentguage } from './gauges'
import * as widgets from './widgets'

// Replaces the messages module, so that the widgets drawn here put up no real messages.
vi.mock('@/lib/messages')

/**
 * Adds the widgets, a gauge and a ranking to the controls of forms, so that `draw` can find them
 * all by type.
 */
const controls = formRenderers.with([...Object.values(widgets), percentguage, scrollranking])

/** Scripts tell what they were given. */
const given: unknown[] = []
// The scripts in the configs are plain text that names `given`, so it has to be a global.
Object.assign(window, { given })

/**
 * What a test hands to `draw`, all of it optional.
 */
interface Rows {
  data?: Record<string, unknown>
  remotedata?: Record<string, unknown>
  /**
   * The record that the control is drawn with; `data` serves where it is left out.
   */
  formdata?: Record<string, unknown>
  /** The data sets that did not come. */
  faults?: string[]
  /**
   * Spread last over the host's members, so these win over the data sets given above.
   */
  members?: Partial<Host>
}

/**
 * Mounts one control on a form host. The returned `press` clicks the first button whose trimmed
 * text or title equals the name, and does nothing where none matches.
 */
async function draw(
  config: ControlDescriptor,
  { data = {}, remotedata = {}, formdata = data, faults = [], members }: Rows = {},
) {
  // Emptied in place, because the global refers to this very array. A second `draw` within a test
  // also drops what the first one's scripts pushed.
  given.length = 0
  const host = formHost({ data: data as Host['data'], remotedata, tbrefs: {}, ...members })
  host.dataRules = { ...host.dataRules, faults: new Set(faults) }
  const control = controls.find(config.type)
  // Lazily loaded parts have to be there before mounting, so that the first render already shows
  // the widget.
  await Promise.all([control.component?.preload?.(), control.preload?.(config, host)])
  const page = show(host, FormItem, { config: { key: 'k', ...config }, formdata, remotedata }, controls)
  const press = (name: string) =>
    [...page.querySelectorAll<HTMLElement>('button, [role=button]')]
      .find(({ textContent, title }) => [textContent?.trim(), title].includes(name))
      ?.click()
  return { page, host, press }
}

/**
 * One count is a number with many decimals and the other is text, and just the second row brings a
 * colour of its own.
 */
const rows = [
  { name: '甲', count: 3.14159 },
  { name: '乙', count: '12.50', color: 'blue' },
]

test('cards run the script with the card and its row, and the record comes before other data sets', async () => {
  const options = { datasource: 'list', title: 'name', number: 'count', color: 'color' }
  const clickevent = 'given.push(data)'
  // Both sets have a "list"; 丙 would show up if the remote one won.
  const sets = { data: { list: rows }, remotedata: { list: [{ name: '丙' }] } }

  const statistic = await draw({ type: 'statistic', clickevent, options }, sets)
  // 3.14159 is drawn as 3, so the first card reads 甲3, while the text "12.50" stays as it is.
  statistic.press('甲3')
  expect(statistic.page.textContent).toBe('甲3乙12.50')
  const block = await draw({ type: 'cardblock', options, colors: [{ color: 'red' }], clickevent }, sets)
  block.press('甲')
  block.press('乙')
  // The first row has no colour and takes red from `colors`; the second keeps its own blue. The
  // card pressed in the statistic is absent, since drawing the block emptied `given`.
  expect(given).toMatchObject([
    { color: 'red', data: rows[0] },
    { color: 'blue', data: rows[1] },
  ])
})

test('people read names for the codes of a list, and scripts get the codes', async () => {
  const names = [{ code: 'k1', name: '维修' }]
  // The names are filed under the field "kind", so k1 in that field reads as 维修.
  const list = { type: 'refer' as const, dscode: 'ds', items: {}, names: { kind: names } }
  const options = { datasource: 'list', title: 'kind', content: 'kind', count: 'sum' }
  const menu = { datasource: 'list', titlefield: 'kind', clickevent: 'given.push(item.kind)' }
  const remote = { bremote: 1, datasource: 'list', labelfield: 'kind', iconfield: 'icon' }
  const boxes = { options: remote, clickevent: 'given.push(data.label)' }
  // `arguments[0]` reaches the card whatever name the event gives its parameter, so one script
  // serves all four kinds of card.
  const ofCards = { options, clickevent: 'given.push(arguments[0].title)' }
  const cards = ['data-display', 'statistic', 'cardblock', 'datatext'].map((type) => ({ type, ...ofCards }))
  for (const config of [...cards, { type: 'cardmenu', ...menu }, { type: 'zolvaboxmenu', ...boxes }]) {
    const { page, press } = await draw(config, {
      data: { list: [{ kind: 'k1', sum: 5 }] },
      members: { bodyitems: { list } },
    })
    expect(page.textContent).toContain('维修')
    // Presses the first button by its own text, so the loop need not know what each widget writes
    // there.
    press(page.querySelector('button, [role=button]')?.textContent?.trim() ?? '')
    expect(given).toEqual(['k1'])
  }
})

test('a widget says that there is no data once the data set has answered', async () => {
  // Both lists are empty; they differ only in whether the data set has answered, which is what the
  // busy mark must follow.
  const isBusy = async (list: unknown) => {
    const { page } = await draw(
      { type: 'datatext', options: { datasource: 'list' } },
      { remotedata: { list } },
    )
    return page.querySelector('[aria-busy=true]') !== null
  }
  expect([await isBusy(untilAnswered([])), await isBusy([])]).toEqual([true, false])
})

test('a calendar or figure of some rows says so', async () => {
  const textOf = async (total: number) => {
    const config = { type: 'gantt', datasource: 'list', options: { labelfield: 'name' } }
    const data: Record<string, unknown> = { list: answered([...rows], total) }
    const { page, host } = await draw(config, { data })
    // A script adds a field to the rows.
    host.data.list = rows.map((row) => ({ ...row, more: 1 }))
    await nextTick()
    return page.textContent
  }
  // Two rows out of 120 call for the note; two out of 2 are complete and get none.
  expect(await textOf(120)).toContain('仅根据 2 行绘制，共 120 行')
  expect(await textOf(2)).not.toContain('行绘制')
})

test('a picture of old rows says from when they are, and there is none of a field that is gone', async () => {
  const textOf = async (valuefield: string, faults: string[]) => {
    const config = { type: 'scrollranking', datasource: 'list', namefield: 'name', valuefield }
    const { page } = await draw(config, { remotedata: { list: answered([...rows]) }, faults })
    return page.textContent
  }
  expect(await textOf('count', [])).toMatch(/^No.1/)
  expect(await textOf('count', ['list'])).toMatch(/^未更新：\d\d-\d\d \d\d:\d\dNo.1/)
  // Field names are matched by case: the rows have "count" but no "Count", so the message stands
  // in place of the ranking.
  expect(await textOf('Count', [])).toBe('数据中没有字段“Count”')
})

test.each([
  ...['percentguage', 'marquee', 'datatext'],
  ...['select', 'radiogroup', 'cascader', 'transfer', 'tree', 'dropdownbtn', 'zolvaheadertab', 'amap'],
])('a %s says when its data did not come', async (type) => {
  const options = { datasource: 'list', bremote: true }
  // The switches and the data set stand both at the top and in `options`, so that one config
  // serves all the types in the table.
  const switches = { fromdatasource: 1, bremote: true, isbind: true, showmarker: true }
  const config = { type, ...switches, datasource: 'list', options }
  const textFor = async (faults: string[]) => {
    // The data set is unanswered in both runs, so the fault alone makes the difference.
    const { page, press } = await draw(config, { remotedata: { list: untilAnswered([]) }, faults })
    // A button without a title has an empty one, so the empty name clicks the first such button
    // and opens what needs a click to show its message.
    press('')
    await nextTick()
    return page.textContent
  }
  expect(await textFor(['list'])).toContain('加载失败')
  expect(await textFor([])).not.toContain('加载失败')
})

test.each([
  ['gantt', {}, true],
  ['cardmenu', {}, true],
  ['scrollranking', {}, true],
  ['timeline', {}, false],
  ['select', { bremote: true }, true],
  ['cascader', {}, true],
])('a %s with %j draws a list as a whole: %s', async (type, options, isWhole) => {
  const drawList = vi.fn()
  const bodyitems = { orders: { type: 'datalist', dscode: 'ds', items: {} } }
  await draw({ type, datasource: 'orders', options }, { members: { bodyitems, drawList } as never })
  // The third column of the table is the second argument expected here: a timeline is content with
  // part of the list, the others ask for the whole.
  expect(drawList).toHaveBeenCalledExactlyOnceWith('orders', isWhole)
})

test('the buttons of a table view stand where their kind belongs, and all run its script', async () => {
  const cols = [{ field: 'name', label: '名称', visible: true }]
  const { page, press } = await draw(
    {
      type: 'tableview',
      name: 'grid',
      title: '清单',
      datasource: 'list',
      cols,
      btns: [
        { name: 'first', label: '一' },
        { name: 'second', label: '二' },
        { btnid: 'bar', btntitle: '三' },
      ],
      clickevent: 'given.push(btnname)',
    },
    { remotedata: { list: rows } },
  )
  // The named buttons follow the title in reverse order, and the one with a `btnid` stands outside
  // the header.
  expect(page.querySelector('header')?.textContent).toBe('清单二一')
  press('二')
  press('三')
  // The script gets the name of a button, or its `btnid` where it has no name. It may run after
  // the click has returned, hence the wait.
  await vi.waitFor(() => expect(given).toEqual(['second', 'bar']))
  // Drawing writes the index into the column objects of the config itself, and counts from 1.
  expect(cols).toMatchObject([{ index: 1 }])
})

test('a menu starts at the entry that its design names, and gives the script what was picked', async () => {
  const below = ['入库', '出库'].map((title) => ({ title }))
  // Each digit of "11" picks an entry on one level, counted from zero: 1 is 库存, and 1 below it is
  // 出库.
  const { page, press } = await draw({
    type: 'menu',
    defindex: '11',
    clickevent: 'given.push(item.title)',
    options: { options: [{ title: '首页' }, { title: '库存', options: below }] },
  })
  expect(page.querySelector('[aria-current]')?.textContent).toBe('出库')
  // An entry with others below it runs no script, so only 首页 arrives.
  press('库存')
  press('首页')
  expect(given).toEqual(['首页'])
})

test('a card menu in a bound container lists what the row holds, unless its filter says otherwise', async () => {
  const config = {
    type: 'cardmenu',
    containerbind: true,
    menutitlefield: 'title',
    datasource: 'list',
    titlefield: 'name',
    iconbtns: [{ name: '编辑', icon: 'x' }],
    clickevent: 'given.push([item.name, itemdata.title])',
    iconclickevent: 'given.push([name, item.name])',
  }
  // The rows lie in the record itself, and no other data set is given.
  const formdata = { title: '部门', list: rows }
  const whole = await draw(config, { formdata })
  whole.press('乙')
  // Both rows have this button and `press` takes the first, so the script names 甲.
  whole.press('编辑')
  expect(given).toEqual([
    ['乙', '部门'],
    ['编辑', '甲'],
  ])
  // The filter script gets the record as `item`, and `slice(1)` drops 甲.
  const filtered = await draw({ ...config, rowfilterevent: 'return item.list.slice(1)' }, { formdata })
  expect(filtered.page.textContent?.replace(/\s/g, '')).toBe('部门乙')
})

test('a box menu hands over the row behind a box', async () => {
  const { press } = await draw(
    {
      type: 'zolvaboxmenu',
      clickevent: 'given.push(data)',
      options: { bremote: true, datasource: 'list', labelfield: 'name', iconfield: 'icon' },
    },
    { remotedata: { list: rows } },
  )
  press('乙')
  // The box has just a label of its own; the full row, with its count and colour, comes along as
  // `item`.
  expect(given).toMatchObject([{ label: '乙', item: rows[1] }])
})
