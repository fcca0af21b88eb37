// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive, type Component } from 'vue'
import { keptFilterKey } from '@common/browser-user'
import type { GridColumn } from '@common/design'
import { decode, encode } from '@/lib/encoding'
import { toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { provideStatusControl, type StatusControl } from '@/lib/status-control'
import type { FormHost, Row } from '@/components/host'
import { nameCodes } from '@/components/host/row-words'
import { keptFilter } from '@/components/host/list-query'
import type { ListOptions } from '@/components/host/lists'
import type { GridHandle } from '@/components/host/registries'
import { fakeHost, show } from '@/components/host/testing'
import AdvancedDialog from './AdvancedDialog.vue'
import { containsPlain } from './comparisons'
import { freshRow, type ConditionRow } from './condition'
import InForce from './InForce.vue'
import { newField, newSolution } from './solution'
import ValueEditor from './ValueEditor.vue'
import { createFilterPanel } from './zolvafilter/filter-panel'
import ZolvaFilter from './zolvafilter/ZolvaFilter.vue'
import { createSearchButton } from './zolvasearchbutton/search-button'

// Without a factory the functions of this module become mocks that do nothing, so tests can ask
// what toast.warning was called with.
vi.mock('@/lib/messages')
// Only callOperation is replaced; whatever else the module exports stays real.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * What the lists were asked to load, in order. The hosts of all tests push into this one array, so
 * it is emptied in place and never replaced.
 */
const loads: ListOptions[] = []
/**
 * Ends the newest load. No load ends by itself here, so a search stays under way until a test
 * calls this.
 */
let finish: (() => void) | undefined

/**
 * A host with one grid on "orders". Members that are passed in are spread last and win over those
 * given here.
 */
function hostWith(members: Partial<FormHost> = {}): FormHost {
  const cols = [
    { coltype: 'index', label: '#' },
    { field: 'name', label: 'Name', viewtype: 'text', visible: true },
    { field: 'level', label: 'Level', visible: true },
    { field: 'unnamed', visible: false },
  ]
  // filterSettings splits such a text at "$": "枚举" makes the column an enumeration and the rest is
  // its choices. The quotes are plain ones, so "${" is ordinary text. "Name" has no "$" and gives
  // no kind.
  const kinds = { name: 'Name', level: '枚举${"code":"A","name":"High"},{"code":"B","name":"Low"}' }
  const host: FormHost = fakeHost([], {
    gridControls: [{ name: 'grid', key: 'g1', datasource: 'orders', cols }],
    cardControls: [],
    ismobile: false,
    bodyitems: { orders: { type: 'datalist', dscode: 'd', items: {}, items1: kinds, fields: kinds } },
    transLateValue: (value) => value,
    hasQueryChanged: () => false,
    // Notes the options and, where a condition is given, keeps it encoded as the list's filter.
    // The end of the load is only handed to `finish`.
    loadListData(_name, options = {}, done) {
      loads.push(options)
      if (options.where !== undefined) host.remotefilter.orders = { where: encode(options.where) }
      finish = () => done?.()
    },
    ...members,
  })
  return host
}
/**
 * Computed values and watchers that are made outside a component get a scope as their owner. The
 * cast is there because run() may also return undefined by its type.
 */
const inScope = <Made>(make: () => Made) => effectScope().run(make) as Made

const backButton = { changeHistoryState: async () => {}, addListenerAppBack() {}, popStack() {} }
provideStatusControl(backButton as Partial<StatusControl> as StatusControl)

// Filters are kept in localStorage and would come back in the next test. mockReset also drops
// answers that were queued and not used; after it, a call without an answer of its own succeeds
// with an empty result.
beforeEach(() => {
  localStorage.clear()
  loads.length = 0
  vi.mocked(callOperation).mockReset().mockResolvedValue({ bsuc: true, result: [] })
})

test('the quick search sends a field with the text that stands there now, and remembers it', () => {
  const open = (more: object = {}) => {
    const props = { config: { name: 'f', gridconfig: 'grid', ...more } }
    const panel = inScope(() => createFilterPanel(hostWith(), props))
    panel.start()
    return panel
  }
  // The script runs with the panel as `this`, and returning false stops the search.
  const panel = open({ clickevent: "if (this.filterText === 'stop') return false" })
  // The index column has no field and "unnamed" has no label, so neither is offered.
  expect(panel.gridcols.map(({ field }) => field)).toEqual(['name', 'level'])
  Object.assign(panel, { filterText: "o'neill", filterfield: 'level' })
  panel.doFilter()
  const finishFirst = finish
  panel.filterText = '50%'
  // The first load has not ended yet. The text has changed, so the second search is sent all the
  // same.
  panel.doFilter()
  // Neither text names a choice of "level", so both are looked for as parts of a value. The quote
  // is doubled, and "%" stands in brackets because it would otherwise match anything.
  expect(loads).toEqual(
    ["o''neill", '50[%]'].map((text) => ({
      where: ` and level like N'%${text}%'`,
      start: 1,
      bsearch: 1,
      cvalue: '',
    })),
  )
  // The end of the first load must not pass for that of the second, which is still under way.
  finishFirst?.()
  expect(panel.issearching).toBe(true)
  panel.filterText = 'stop'
  panel.doFilter()
  expect(loads).toHaveLength(2)
  panel.filterText = ''
  // Searching with an empty box is a search too: its empty condition takes the earlier one off the
  // list.
  panel.doFilter()
  expect(loads[2]).toMatchObject({ where: '' })

  panel.filterText = 'kept'
  panel.doFilter()
  expect(open()).toMatchObject({ filterText: 'kept', filterfield: 'level' })
  // With `nocache` the text stays away, but the field that was chosen last still comes back.
  expect(open({ nocache: 1 })).toMatchObject({ filterText: '', filterfield: 'level' })
})

test('where only shown columns are offered, the quick search begins with the first of them', () => {
  const cols = ['key', 'name'].map((field) => ({ field, label: field, visible: field === 'name' }))
  const host = hostWith({ gridControls: [{ name: 'grid', datasource: 'orders', cols }] })
  // "key" is hidden. Without a layout type it is offered nevertheless and comes first; with "col"
  // the shown "name" does.
  const begins = ['', 'col'].map((laytype) => {
    const panel = inScope(() => createFilterPanel(host, { config: { gridconfig: 'grid', laytype } }))
    panel.start()
    return panel.filterfield
  })
  expect(begins).toEqual(['key', 'name'])
})

test('a text that comes back filters the list from its first load on, until another filter takes its place', async () => {
  const open = (host: FormHost) => {
    const panel = inScope(() => createFilterPanel(host, { config: { name: 'f', gridconfig: 'grid' } }))
    panel.start()
    return panel
  }
  Object.assign(open(hostWith()), { filterText: 'kept', filterfield: 'level' }).doFilter()
  // Forgets the search that only served to have a text kept, so that what follows counts just the
  // loads of reopened panels.
  loads.length = 0
  const where = " and level like N'%kept%'"

  const host = hostWith()
  const panel = open(host)
  // The panel loads nothing by itself here. It lays its condition ready as the list's filter,
  // where the first load finds it.
  expect([loads, decode(keptFilter(host, 'orders').where)]).toEqual([[], where])
  // Where the host says that the query has changed, the panel loads the list with its condition on
  // its own.
  open(hostWith({ hasQueryChanged: () => true }))
  expect(loads).toMatchObject([{ where }])
  // A form that is opened with a filter field starts with an empty text, though one was kept.
  expect(open(hostWith({ formpara: { filterfield: 'name' } })).filterText).toBe('')
  // A form that is opened with a filter for this list, as behind a figure, gets no kept text
  // either: it would narrow the rows further than the figure does.
  const behindFigure = hostWith({ formpara: { filter: { orders: { lock: "level = 'A'" } } } })
  expect([open(behindFigure).filterText, keptFilter(behindFigure, 'orders')]).toEqual(['', {}])

  await nextTick()
  // Somebody else sets the list's filter. The text in the box no longer describes the list and has
  // to go.
  host.remotefilter.orders = { where: encode('') }
  await nextTick()
  expect(panel.filterText).toBe('')
})

test('a text that comes back is looked for among names that come later', async () => {
  const options = { options: { bremote: 1, datasource: 'places', labelname: 'name', valuename: 'code' } }
  const cols: GridColumn[] = [{ field: 'name', label: 'Place', editable: 1, edittype: 'select', options }]
  // Reactive, so that the panel notices when the names arrive after it has started.
  const remotedata: Row = reactive({})
  const host = hostWith({ gridControls: [{ name: 'grid', datasource: 'orders', cols }], remotedata })
  const open = () => {
    const panel = inScope(() => createFilterPanel(host, { config: { name: 'f', gridconfig: 'grid' } }))
    panel.start()
    return panel
  }
  Object.assign(open(), { filterText: 'One' }).doFilter()
  const panel = open()
  // Until now "One" could only be taken as typed. With the data set there it names the code C1, so
  // the waiting condition becomes an exact one while the box goes on showing the name.
  host.remotedata.places = [{ code: 'C1', name: 'One' }]
  await nextTick()
  expect([decode(keptFilter(host, 'orders').where), panel.filterText]).toEqual([" and name = N'C1'", 'One'])
})

test('choices that were kept come back by the names that they have today', async () => {
  const open = (name: string, make: typeof createFilterPanel = createFilterPanel) => {
    const host = hostWith()
    // The inner expression writes a single dollar sign; a bare one before the brace would start a
    // placeholder. Code A gets the given name, and B stays "Low".
    const kinds = { level: `枚举${'$'}{"code":"A","name":"${name}"},{"code":"B","name":"Low"}` }
    Object.assign(host.bodyitems.orders ?? {}, { fields: kinds, items1: kinds })
    return inScope(() => make(host, { config: { name: 'f', gridconfig: 'grid' } }))
  }
  const keptAs = (name: string) => {
    const panel = open(name)
    panel.start()
    return panel.filterText
  }
  // "high" in small letters still names the choice, so its code A is kept. That is why the text
  // comes back as "Urgent" when A is called so.
  Object.assign(open('High'), { filterText: 'high', filterfield: 'level' }).doFilter()
  expect([keptAs('Urgent'), keptAs('High')]).toEqual(['Urgent', 'High'])
  // As earlier versions have kept it.
  const key = keptFilterKey('quick', '', '', 'grid')
  localStorage.setItem(key, JSON.stringify({ text: 'High', field: 'level', compare: "like N'%*%'" }))
  // The order matters. The first opening still knows "High" and can turn it into a code; only then
  // does the second find "Urgent", since no choice is called "High" any more.
  expect([keptAs('High'), keptAs('Urgent')]).toEqual(['High', 'Urgent'])

  const solution = open('High')
  solution.addSolution()
  const items = [{ ...solution.cursolution?.items[0], field: 'level', defvalue: 'High' }]
  Object.assign(solution.cursolution ?? {}, { name: 'mine', items })
  await solution.saveSolution()
  // Picks the call that saved the solution from among all that were made; the second argument
  // holds what was sent.
  const [, saved] =
    vi.mocked(callOperation).mock.calls.find(([name]) => name === 'sysrun_savefiltersolution') ?? []
  // The default was entered by its name and is sent as the code.
  expect(JSON.parse(String(saved?.data))).toMatchObject({ items: [{ defvalue: 'A' }] })
  const used = open('High')
  for (const defvalue of ['High', 'A', '@@date']) {
    used.curmysolution = { ...newSolution(''), items: [{ ...newField(), field: 'level', defvalue }] }
    used.getMyFilterField()
    expect(used.myfilterfields[0]?.value).toBe(defvalue === '@@date' ? defvalue : 'A')
  }
})

test('what was looked for comes back to its user in its form, not in a list of the same name elsewhere', () => {
  const open = (formid: string, loginCode: string) => {
    const host = hostWith({ formid })
    host.loginInfo.loginCode = loginCode
    const panel = inScope(() => createFilterPanel(host, { config: { name: 'f', gridconfig: 'grid' } }))
    panel.start()
    return panel
  }
  const panel = open('clients', 'ada')
  Object.assign(panel, { filterText: 'C0001', filterfield: 'name' }).doFilter()
  // The rows are replaced before they are applied, because applyConditions keeps what stands in
  // them at that moment.
  panel.filteritems = [{ ...panel.filteritems[0], field: 'name', value: 'x' } as ConditionRow]
  panel.applyConditions()
  const kept = (formid: string, user: string) => {
    const { filterText, filteritems } = open(formid, user)
    return [filterText, filteritems[0]?.value]
  }
  expect(kept('clients', 'ada')).toEqual(['C0001', 'x'])
  // Another form with the same user, and the same form with another user, both start empty,
  // although the grid has the same name.
  expect([kept('devices', 'ada'), kept('clients', 'bo')]).toEqual([
    ['', ''],
    ['', ''],
  ])
})

test('conditions that were applied go with every later search, and stand there again after a restart', async () => {
  const host = hostWith()
  const open = async () => {
    const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
    await button.start()
    return button
  }
  const button = await open()
  const [row] = button.filteritems
  if (!row) throw new Error('A filter begins with a row')
  row.field = 'level'
  // Has to come before the value is set, since changing the field empties it.
  button.setDBType('level', row)
  expect(row).toMatchObject({ dbtype: 'enum', value: '' })
  row.value = 'A'
  button.doAdvanceFilter()
  // The rows were turned into a text when they were applied, and later searches send that text
  // again.
  button.doFilter()
  // A picked choice is compared with "=" by its code, though the row's own comparison is still
  // "like".
  const where = " and ( m.level = N'A' )"
  expect(loads.map((load) => load.where?.trimEnd())).toEqual([where, where])

  const again = await open()
  // The rows stand there again, but nothing has been loaded with them yet, so they don't count as
  // applied.
  expect(again).toMatchObject({ filteritems: [{ field: 'level', value: 'A' }], isApplied: false })
  again.clearFilter()
  expect(loads[2]?.where).toBe('')
})

test('the page says that advanced conditions hold, and one press ends them', async () => {
  const host = hostWith()
  const panel = inScope(() => createFilterPanel(host, { config: { gridconfig: 'grid' } }))
  panel.start()
  const page = show(host, InForce as Component, { filter: panel })
  const mark = () => page.querySelector('button')
  Object.assign(panel, { filterText: 'x' }).doFilter()
  await nextTick()
  // A quick search alone brings no mark: its text can be seen in the box.
  expect(mark()).toBeNull()
  Object.assign(panel.filteritems[0] ?? {}, { field: 'name', value: 'y' })
  panel.doAdvanceFilter()
  panel.filterText = ''
  panel.doFilter()
  await nextTick()
  mark()?.click()
  // In order: the quick search, the applied condition, a later search that still carries it, and
  // the press that ends it.
  expect(loads.map(({ where }) => where?.includes("N'%y%'"))).toEqual([false, true, true, false])
  await nextTick()
  expect(mark()).toBeNull()
})

test('on phones the button of the closed container says that a filter in there holds something', async () => {
  const input = { type: 'text', field: 'city', isfilter: 1 }
  const container = {
    type: 'view',
    name: 'more',
    mobiledistype: 'rtl',
    cols: [{ type: 'layout', cols: [input] }],
  }
  const host = hostWith({ ismobile: true, filterdata: reactive<Row>({}), findControl: () => container })
  const config = { gridconfig: 'grid', filterpanel: 'more' }
  const page = show(host, ZolvaFilter as Component, { host, config })
  const label = () => page.querySelector('.zolva_mobile_filterdiv')?.getAttribute('aria-label')
  expect(label()).toBe('筛选')
  // The input lies in a layout inside the container, so the button has to look through all levels
  // to see the value.
  host.filterdata.city = 'Oslo'
  await nextTick()
  expect(label()).toBe('筛选生效中')
})

test('where a script stops the advanced search, the page says what the list is filtered by, not what was asked', async () => {
  const config = { gridconfig: 'grid', clickevent: 'return !this.isStopping' }
  // The script reads `isStopping` from the button itself, so the flag is put there.
  const button = Object.assign(
    inScope(() => createSearchButton(hostWith(), { config })),
    { isStopping: false },
  )
  await button.start()
  Object.assign(button.filteritems[0] ?? {}, { field: 'name', value: 'x' })
  // The first search is stopped and loads nothing, so the list isn't narrowed. The second one
  // loads. The third is stopped again, and the list remains as the second left it, so it is still
  // narrowed although the rows are empty.
  const isNarrowed = [true, false, true].map((isStopping) => {
    button.isStopping = isStopping
    // The last one is stopped when it has emptied its rows.
    if (loads.length) button.clearFilter()
    else button.applyConditions()
    return button.isNarrowed
  })
  expect(isNarrowed).toEqual([false, true, true])
})

test('a value that has no field, or can not be read, keeps the dialog open until it is corrected', async () => {
  const host = hostWith()
  const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
  await button.start()
  button.dialogVisible = true
  const row = button.filteritems[0] as ConditionRow
  row.value = 'x'
  button.doAdvanceFilter()
  // A value without a field is refused rather than left out, and the dialog stays open.
  expect([loads, button.dialogVisible]).toEqual([[], true])
  Object.assign(row, { field: 'name' })
  // The editor is told to expect a number and to hand on what it can't read, which ends up in the
  // row like any other value.
  const page = show(host, ValueEditor as Component, {
    ...{ kind: 'number', label: '', keepsUnread: true, modelValue: '' },
    'onUpdate:modelValue': (value: unknown) => (row.value = value),
  })
  const box = page.querySelector('input') as HTMLInputElement
  for (const [typed, isOpen] of [
    ['1,5', true],
    ['15', false],
  ] as const) {
    box.value = typed
    // Typing and leaving a box sends both events in a browser.
    for (const type of ['input', 'change']) box.dispatchEvent(new Event(type))
    button.doAdvanceFilter()
    // "1,5" can't be read, yet the row still gives back exactly what was typed. Only "15" lets the
    // search go and closes the dialog.
    expect([String(row.value), button.dialogVisible]).toEqual([typed, isOpen])
  }
  expect(loads).toHaveLength(1)
})

test('values are asked for that stand in the rows and are no longer offered by the form that names them', async () => {
  const host = hostWith()
  const names = [{ code: 'p2', name: 'Bridge' }]
  Object.assign(host.bodyitems.orders ?? {}, { names: { name: names } })
  // Has to run before the button is made, so that its columns already have the names.
  nameCodes(host)
  const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
  const row = button.filteritems[0] as ConditionRow
  row.field = 'name'
  button.setDBType('name', row)
  button.dialogVisible = true
  show(host, AdvancedDialog as Component, { filter: button })
  await nextTick()
  const box = document.querySelector('.condition-line .value input') as HTMLInputElement
  box.value = 'p1'
  // Events made by hand don't bubble unless told to, and would then not reach a listener on an
  // element around the box.
  for (const type of ['input', 'focusout']) box.dispatchEvent(new Event(type, { bubbles: true }))
  button.doAdvanceFilter()
  // "p1" is not among the names, of which "p2" is the only one. It is searched for as typed
  // instead of being refused.
  expect(loads).toMatchObject([{ where: expect.stringContaining("name like N'%p1%'") as unknown }])
})

test('each tab of the advanced search says how many conditions stand there, since all of them are applied', async () => {
  const items = [{ field: 'name', defvalue: 'x' }, { field: 'level' }]
  const result = [{ cdata: JSON.stringify({ id: 'a', items }) }]
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result })
  const host = hostWith()
  const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
  button.cursolutionid = 'a'
  // Two of the three rows have a value, and one of the solution's two fields has a default, hence
  // the counts 2 and 1.
  button.filteritems = ['y', 'z', ''].map((value) => ({ ...freshRow(containsPlain), field: 'name', value }))
  button.dialogVisible = true
  show(host, AdvancedDialog as Component, { filter: button })
  // Those of the newest dialog.
  const tabs = () => Array.from(document.querySelectorAll('[role=tab]')).slice(-2)
  // The solution is fetched after its id has been set, so the count on its tab comes a little
  // later.
  await vi.waitFor(() =>
    expect(tabs().map(({ textContent }) => textContent)).toEqual(['常用条件 (1)', '高级条件 (2)']),
  )
})

test('a condition on a column that is gone is told, and does not pass for applied', async () => {
  const host = hostWith()
  const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
  Object.assign(button.filteritems[0] ?? {}, { field: 'gone', value: 'x' })
  button.dialogVisible = true
  button.doAdvanceFilter()
  // advancedText would simply pass over such a row. The list would then load without it while the
  // dialog closed as if all had been applied.
  expect([button.dialogVisible, loads]).toEqual([true, []])
  expect(toast.warning).toHaveBeenLastCalledWith(expect.stringContaining('gone'), 6000)
})

test('conditions that were applied last come back without those on columns that are gone', async () => {
  const rows = ['gone', 'name'].map((field) => ({ ...freshRow(containsPlain), field, value: 'x' }))
  // Written straight into the storage, since a row on a column that doesn't exist can't be applied
  // here first.
  localStorage.setItem(keptFilterKey('rows', '', '', 'grid'), JSON.stringify(rows))
  const button = inScope(() => createSearchButton(hostWith(), { config: { gridconfig: 'grid' } }))
  await button.start()
  button.doAdvanceFilter()
  expect(loads.map(({ where }) => where?.trim())).toEqual(["and ( m.name like '%x%' )"])
})

test('what was picked from a reference list is exactly that value, also when it comes back', async () => {
  const host = hostWith({ showDialog: vi.fn() })
  // Makes "name" a reference to "people" whose value is taken from "code".
  Object.assign(host.bodyitems.orders ?? {}, { items1: { name: '参照$people$code' } })
  const open = async () => {
    const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
    // Coming back replaces the rows, so the row must be taken after the start.
    await button.start()
    return { button, row: button.filteritems[0] as ConditionRow }
  }
  const { button, row } = await open()
  row.field = 'name'
  button.setDBType('name', row)
  button.inputbtnClick(row)
  // Stands for the choice in the reference dialog, which the mocked showDialog never opens.
  button.refconfirm({ code: 'C1' })
  button.doAdvanceFilter()
  const again = await open()
  again.button.doAdvanceFilter()
  // The value now differs from what was picked, so it counts as typed and is looked for as a part.
  again.row.value = 'C'
  again.button.doAdvanceFilter()
  expect(loads.map(({ where }) => where?.trim())).toEqual([
    "and ( m.name = N'C1' )",
    "and ( m.name = N'C1' )",
    "and ( m.name like N'%C%' )",
  ])
})

test('the second press of a double click asks for nothing, unless the filters have changed since', async () => {
  const host = hostWith()
  const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
  await button.start()
  button.doFilter()
  button.doFilter()
  expect(loads).toHaveLength(1)
  // The same search is sent again when the host reports changed filters.
  host.hasQueryChanged = () => true
  button.doFilter()
  expect(loads).toHaveLength(2)
})

test('sets of filter values change only when the server has kept them', async () => {
  // "city_orders" and "day_d" end with the data source and the code of the grid's list; "other"
  // belongs to neither and is not saved.
  const host = hostWith({ filterdata: { city_orders: 'Suzhou', day_d: '1', other: 1 } })
  const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
  const ofAnotherWindow = { name: 'other', data: [] }
  vi.mocked(callOperation).mockResolvedValueOnce([])
  await button.start()
  button.filtername = 'mine'
  // Saving reads the stored sets first and then writes, so two answers are queued: an empty list
  // and a refusal.
  vi.mocked(callOperation).mockResolvedValueOnce([]).mockResolvedValueOnce({ bsuc: false, msg: 'no' })
  await button.saveDefFilter()
  expect(button.userdeffilter).toEqual([])
  // Only the reading gets an answer of its own; the writing falls back to the success from
  // beforeEach. The set that another window has added in between must survive.
  vi.mocked(callOperation).mockResolvedValueOnce([ofAnotherWindow])
  await button.saveDefFilter()
  expect(button.userdeffilter).toEqual([
    ofAnotherWindow,
    {
      name: 'mine',
      data: [
        { name: 'city_orders', value: 'Suzhou' },
        { name: 'day_d', value: '1' },
      ],
    },
  ])
  host.filterdata.city_orders = ''
  // Also for the other lists that these filters are for, or keep from loading.
  const follow = vi.spyOn(host, 'followFilter').mockReturnValue()
  // The name of the set follows the prefix "filter_".
  button.showAdvance('filter_mine')
  expect([host.filterdata, loads, follow.mock.calls]).toEqual([
    { city_orders: 'Suzhou', day_d: '1', other: 1 },
    [{ start: 1, bsearch: 1 }],
    [['city_orders'], ['day_d']],
  ])

  // The form has lost an input since.
  Reflect.deleteProperty(host.filterdata, 'city_orders')
  button.showAdvance('filter_mine')
  // The lost input is not made anew; the rest of the set is used, and the user is told.
  expect(host.filterdata).toEqual({ day_d: '1', other: 1 })
  expect(toast.warning).toHaveBeenLastCalledWith('部分保存的条件已不在页面上，没有用于查询')
})

test('the fields that count are those of the solution that is ticked, whatever becomes of the answers', async () => {
  // Requests wait here by the key they were sent with, so that the test can answer them in any
  // order. The one for the list of solutions has no key.
  const answers = new Map<unknown, { resolve(reply: unknown): void; reject(error: Error): void }>()
  vi.mocked(callOperation).mockImplementation(
    (_name, params) => new Promise((resolve, reject) => answers.set(params?.key, { resolve, reject })),
  )
  const button = inScope(() => createSearchButton(hostWith(), { config: { gridconfig: 'grid' } }))
  // A timer runs after all promise callbacks that are ready, so the button has dealt with an
  // answer by then.
  const settled = () => new Promise((later) => setTimeout(later))
  const choose = (id: string) => ((button.cursolutionid = id), settled())
  const answer = (key: string | undefined, result: unknown[]) => (
    answers.get(key)?.resolve({ bsuc: true, result }),
    settled()
  )
  const solution = (id: string) => [
    { cdata: JSON.stringify({ id, items: [{ field: 'name', defvalue: id }] }) },
  ]

  // Without a choice by the user, this solution used last would be ticked once the list arrives.
  localStorage.setItem(keptFilterKey('fields', '', '', 'grid'), JSON.stringify({ id: 'used', items: [] }))
  button.showAdvance('adv')
  await choose('slow')
  await choose('a')
  await answer('a', solution('a'))
  // An answer that comes late, for a solution that is no longer ticked, must not replace the
  // fields of "a".
  await answer('slow', solution('slow'))
  await answer(undefined, [{ id: 'used' }, { id: 'a' }])
  // The list comes last and contains "used", but what was chosen in the meantime stays.
  expect(button.cursolutionid).toBe('a')

  await choose('lost')
  answers.get('lost')?.reject(new Error('no connection'))
  await settled()
  // When a solution can't be fetched, the tick goes back to the one whose fields are there.
  expect(button.cursolutionid).toBe('a')

  expect(button.isApplied).toBe(false)
  button.doAdvanceFilter()
  expect(button.isApplied).toBe(true)
  button.doFilter()
  expect(loads.map(({ where }) => where?.trim())).toEqual(["and m.name = N'a'", ''])
  // A solution's fields go with no later search, so the quick one has loaded the list without them
  // and they don't count any more.
  expect(button.isApplied).toBe(false)
})

test('a solution that is changed and saved again after a lost answer is the same one, the next is another', async () => {
  const made: string[] = []
  let isLost = true
  let stored: object[] = []
  vi.mocked(callOperation).mockImplementation(async (name, params) => {
    if (name !== 'sysrun_savefiltersolution') return { bsuc: true, result: stored }
    // The id that the browser has made for a new solution, and how often it has been sent.
    made.push(`${String(params?.newid)} ${String(params?.attempt)}`)
    // The answer is lost on its way, so the button can't know whether the server has saved the
    // solution.
    if (isLost) throw new TransportError('status', 502)
    return { bsuc: true, result: 'id' }
  })
  const button = inScope(() => createSearchButton(hostWith(), { config: { gridconfig: 'grid' } }))
  const save = async (name: string) => {
    button.addSolution()
    Object.assign(button.cursolution ?? {}, { name, items: [] })
    await button.saveSolution()
  }
  await save('a')
  isLost = false
  await save('b')
  await save('c')
  const [first = '', , third = ''] = made
  // "b" repeats the id of "a" with attempt 2, so that the server can tell it is the same solution.
  // That one was answered, so "c" gets another id.
  expect(made).toEqual([first, first.replace(/1$/, '2'), expect.not.stringContaining(first.slice(0, -2))])
  isLost = true
  await save('d')
  // What is unsaved stays in the editor, and may become something else.
  await button.openSolutionSet()
  await save('e')
  // The server did save "e", although no answer arrived.
  stored = [{ id: 'e', data: { ...button.cursolution, id: 'e' } }]
  await button.openSolutionSet()
  // On opening, the editor finds its unsaved solution among the stored ones and takes over the id,
  // instead of showing it twice.
  expect([button.solution.map(({ id }) => id), button.cursolution?.id]).toEqual([['e'], 'e'])
  const names = made.slice(2).map((name) => name.split(' ')[0])
  // "c", "d" and "e" have three different ids: opening the editor after "d" was lost ends the
  // repetition, so "e" isn't taken for "d".
  expect([new Set(names).size, third]).toEqual([3, expect.stringMatching(/ 1$/)])
})

test('a search that its user gives up for what was entered into the list is not in force', () => {
  const host = hostWith()
  let goOn = () => {}
  // The grid holds back the load and hands over how to go on, as if it were asking about entries
  // that aren't saved.
  host.tbrefs.grid = { leaveRows: (leave: () => void) => (goOn = leave) } as unknown as GridHandle
  const button = inScope(() => createSearchButton(host, { config: { gridconfig: 'grid' } }))
  const field = { field: 'name', dbtype: 'text', compare: containsPlain, value: 'x', value1: '' }
  Object.assign(button, { myfilterfields: [field] })
  button.applyConditions()
  // Applying alone changes nothing yet: what is in force is set with the load, not with the press.
  expect([loads.length, button.isNarrowed]).toEqual([0, false])
  goOn()
  expect([loads.length, button.isNarrowed]).toEqual([1, true])
})
