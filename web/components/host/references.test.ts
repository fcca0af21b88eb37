// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { encode } from '@/lib/encoding'
import { bMobile } from '@/lib/environment'
import * as messages from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import type { BodyRow, FormHost, Row } from './host'
import type { ReferRequest } from './refer'
import { references } from './references'
import { fakeHost, showNext } from './testing'

// Vitest lifts these calls above the imports. The module's other exports stay real, so just the
// request itself is replaced.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/environment', async (original) => ({ ...(await original()), bMobile: vi.fn(() => false) }))
vi.mock('@/lib/messages')

/**
 * C3 has no city at all, which is different from an empty one: fillFrom skips a column that the
 * row lacks.
 */
const customers: Row[] = [
  { code: 'C1', name: '华东', city: '上海' },
  { code: 'C2', name: '华南', city: '深圳' },
  { code: 'C3', name: '华北' },
]
/**
 * By place, code goes to cust and city to town. The name is in neither list, so it can arrive only
 * through a display column such as cust$name.
 */
const refer = { referfield: 'code,city', retfield: 'cust,town' }
/**
 * With brefer on, headReferences and bodyReferences take the reference from this item and don't
 * look at controls or columns.
 */
const item = { field: 'cust', title: '', type: 'string', brefer: '1', reftype: 'customer', ...refer }
const answer = (rows: Row[]) => ({ bsuc: true, result: rows })
const members = {
  transLateValue: (value: unknown) => value as string,
  validateField: vi.fn(),
  inputControls: [],
  headbefore: {},
}

// clearAllMocks forgets calls but keeps implementations, so those that tests replace are set anew
// here.
beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(bMobile).mockReturnValue(false)
  // The reset also drops one-time answers that a test left unused. By default the server finds the
  // customers whose asked column equals the asked value, so an unknown code gives an empty list
  // and no failure.
  vi.mocked(callOperation)
    .mockReset()
    .mockImplementation(async (_, params) =>
      answer(customers.filter((row) => row[String(params?.field)] === params?.val)),
    )
})

/**
 * The values that were looked up, in the order of the requests.
 */
const asked = () => vi.mocked(callOperation).mock.calls.map(([, params]) => params?.val)

/**
 * Runs one confirmation in a reference window whose parent is the opener. `given` is handed to
 * referConfirm as a double-clicked row would be, `selection` is what is ticked in the list, and
 * `list` adds grids and data to the window.
 */
async function confirm(
  request: Partial<ReferRequest>,
  data: Row,
  selection: Row[],
  given?: Row,
  list: Partial<FormHost> = {},
) {
  // The opener's addRow appends to its record's lines and gives that same array back, so a test
  // can read added rows from opener.data.lines.
  const opener = fakeHost([], {
    validateField: vi.fn(),
    addRow: vi.fn(async (_, count = 1) => {
      const body = opener.data.lines as BodyRow[]
      for (let made = 0; made < count; made++) body.push({ cust: '' })
      return body
    }),
  })
  Object.assign(opener.data, data)
  const caller = { afterRefer: vi.fn() }
  const formpara = {
    bhead: true,
    reffield: refer.referfield,
    retfield: refer.retfield,
    refervue: caller,
    ...request,
  }
  // Without rows of its own a request gets the very array of the record, so what is written shows
  // in both. A test that needs a copy passes its own.
  if (formpara.griddata === undefined) formpara.griddata = opener.data.lines as Row[]
  const members = { parent: opener, formpara, userdata: { selection }, close: vi.fn(), ...list }
  const host = fakeHost([references], members)
  await host.referConfirm(given)
  return { host, opener, caller }
}

test('a chosen row fills the head, with the display columns that are there', async () => {
  const { host, opener, caller } = await confirm(
    {},
    { cust: '', town: '', cust$name: '' },
    customers.slice(0, 1),
  )
  // The row also has code and city, but cust$name is the one display column that the record holds,
  // so cust$city isn't created.
  expect(opener.data).toMatchObject({ cust: 'C1', town: '上海', cust$name: '华东' })
  expect(opener.data).not.toHaveProperty('cust$city')
  // fillFrom goes pair by pair and writes the display columns of a pair before its target, hence
  // this order.
  expect(opener.validateField).toHaveBeenCalledWith(['cust$name', 'cust', 'town'])
  // Both were called once and without arguments: for the head, afterRefer is told no row.
  expect([caller.afterRefer.mock.calls, vi.mocked(host.close).mock.calls]).toEqual([[[]], [[]]])
})

// phone is missing in the row, so tel keeps 555; city is there with null, so town is emptied.
test('what the reference lacks erases nothing, and an empty value of it does', async () => {
  const row = { code: 'C4', city: null }
  const lists = { reffield: 'code,city,phone', retfield: 'cust,town,tel' }
  for (const multisel of ['0', '1']) {
    const { opener } = await confirm({ ...lists, multisel }, { cust: '', town: '上海', tel: '555' }, [row])
    // The emptied town may be null or an empty text, and either will do.
    expect([opener.data.cust, opener.data.town || '', opener.data.tel]).toEqual(['C4', '', '555'])
  }
})

test('several rows fill the head joined, or are refused', async () => {
  const several = await confirm({ multisel: '1' }, { cust$name: 'x' }, customers)
  // C3 has no city, but its place stays: the trailing comma keeps the towns parallel to the codes,
  // as heldRows needs them. Display columns aren't joined, so cust$name keeps its x.
  expect(several.opener.data).toMatchObject({ cust: 'C1,C2,C3', town: '上海,深圳,', cust$name: 'x' })
  // Without multisel, three rows are as wrong as none. Nothing is written and the window stays
  // open for another choice.
  for (const selection of [customers, []]) {
    const { host, opener } = await confirm({}, { cust: 'old' }, selection)
    expect([opener.data.cust, vi.mocked(host.close).mock.calls]).toEqual(['old', []])
  }
  expect(vi.mocked(messages.toast.warning).mock.calls).toEqual([['只能选择一条数据'], ['未选择任何数据']])
})

// The given row counts although nothing is selected. It goes into filterdata, and the record keeps
// its old value.
test('a filter field keeps the record out, a script may take the row itself', async () => {
  const { opener } = await confirm({ refconfig: { isfilter: 1 } }, { cust: 'old' }, [], customers[1])
  expect([opener.filterdata, opener.data.cust]).toEqual([{ cust: 'C2', town: '深圳' }, 'old'])
  // With optype "custom" the script gets the first of the selected rows, and no field is filled.
  const obj = vi.fn()
  const custom = await confirm({ userpara: { optype: 'custom', obj } }, { cust: 'old' }, customers)
  expect([obj.mock.calls, custom.opener.data.cust]).toEqual([[[customers[0]]], 'old'])
})

// The last entry is the number of warnings. In the first case the server answers in another order
// and with a new city for C1; the result still follows the order of picking, C1 then C2, with 苏州
// for C1.
test.each<[string, () => unknown, Row, number]>([
  [
    'as they are now',
    () => ({
      data: [
        { code: 'C2', city: '深圳' },
        { code: 'C1', city: '苏州' },
      ],
    }),
    { cust: 'C1,C2', town: '苏州,深圳' },
    0,
  ],
  ['when one of them is gone', () => ({ data: customers.slice(0, 1) }), { cust: 'old' }, 1],
  ['when they are refused', () => ({ bsuc: false, msg: 'no' }), { cust: 'old' }, 1],
  ['without an answer', () => Promise.reject(new TransportError('lost')), { cust: 'old' }, 1],
])('picked rows are asked for: %s', async (_, reply, expected, warnings) => {
  vi.mocked(callOperation).mockImplementation(async () => reply() as never)
  // A source of type refer whose rows all have their identity lets pickedNow ask the server for
  // the rows by key instead of loading the page again.
  const list: Partial<FormHost> = {
    gridControls: [{ type: 'table', name: 'list', datasource: 'Branch', isrefer: 1, cols: [] }],
    bodyitems: { branch: { type: 'refer', dscode: '', refertype: 'Customer', identity: 'code', items: {} } },
    refergrid: { unpick: vi.fn() },
    refreshList: vi.fn(),
  }
  const request = { multisel: '1', filter: { customer: { lock: 'level = 1 or level = 2' } } }
  const { host, opener } = await confirm(request, { cust: 'old' }, customers.slice(0, 2), undefined, list)
  // The lock needs its brackets: "and" binds closer than "or", so without them every row of level
  // 1 would match, picked or not.
  const where = "(level = 1 or level = 2) and code in ('C1', 'C2')"
  // Both rows go into one question, and the limit is the number of picked rows.
  expect(callOperation).toHaveBeenCalledExactlyOnceWith(
    'referdata',
    { query: '', where: encode(where), reftype: 'Customer', limit: 2 },
    expect.anything(),
  )
  expect(opener.data).toMatchObject(expected)
  // Each case either warns and leaves the window open, or closes it without a warning.
  expect([messages.toast.warning, host.close].map((told) => vi.mocked(told).mock.calls.length)).toEqual([
    warnings,
    1 - warnings,
  ])
})

// C1 is found once and takes its new city. C2 isn't on the page, and C3 is there twice, so both
// stay as they were picked. A load that fails writes nothing and keeps the window open.
test("rows of a designer's query are looked for in what it finds now", async () => {
  const now = [{ code: 'C1', city: '苏州' }, { code: 'C3' }, { code: 'C3' }]
  for (const [bsuc, expected] of [
    [true, { cust: 'C1,C2,C3', town: '苏州,深圳,' }],
    [false, { cust: 'old' }],
  ] as const) {
    // There is no body item for this source, so it has neither a type nor an identity, and
    // pickedNow turns to loadedAgain.
    const list: Partial<FormHost> = {
      gridControls: [{ type: 'table', name: 'list', datasource: 'own', isrefer: 1, cols: [] }],
      remotedata: { own: customers },
      // The new rows must be in place before the callback runs, because loadedAgain reads the data
      // set as soon as it is told.
      toPage(_page, _name, _export, onLoaded) {
        if (bsuc) Object.assign(list.remotedata ?? {}, { own: now })
        onLoaded?.({ bsuc, msg: '' })
      },
    }
    // Without an identity the key comes from the pairs: cust is filled from code, so rows are
    // compared by code.
    const request = { multisel: '1', currentfield: 'cust' }
    const { host, opener } = await confirm(request, { cust: 'old' }, customers, undefined, list)
    expect(opener.data).toMatchObject(expected)
    expect(host.close).toHaveBeenCalledTimes(bsuc ? 1 : 0)
  }
})

test('a window that was closed at work and opened for another field waits for its turn, and stays', async () => {
  const opener = fakeHost([], { validateField: vi.fn() })
  const order: string[] = []
  // The field's name also serves as the mark in `order`, which tells whose work ended first.
  const requestOf = (retfield: string, work: () => unknown) => ({
    ...{ bhead: true, reffield: 'code', retfield },
    refervue: {
      async afterRefer() {
        await work()
        order.push(retfield)
      },
    },
  })
  let end = () => {}
  // `end` gets the real resolve once the work has begun. Called earlier, it would do nothing and
  // the first confirmation would hang.
  const slow = requestOf('first', () => new Promise<void>((resolve) => (end = resolve)))
  const close = vi.fn()
  const host = fakeHost([references], { parent: opener, formpara: slow, userdata: {}, close })
  const first = host.referConfirm(customers[0])
  await vi.waitFor(() => expect(opener.data.first).toBe('C1'))
  // This choice comes while the first is still at work. It returns without writing, so the field
  // keeps C1.
  await host.referConfirm(customers[1])
  // The same window now serves another field. Its work starts after the first has ended, and at
  // that moment the first must not have closed the window.
  host.formpara = requestOf('second', () => expect(close).not.toHaveBeenCalled())
  const second = host.referConfirm(customers[2])
  end()
  await Promise.all([first, second])
  expect([opener.data.first, opener.data.second, order]).toEqual(['C1', 'C3', ['first', 'second']])
  // The one closing belongs to the second request; the first found its window in use for another
  // field.
  expect(close).toHaveBeenCalledOnce()
})

// A caller that says isOpen: false gets neither values nor afterRefer, yet the window closes, as
// there is nothing left to choose for.
test('a field that was locked while its list was open stays as it is', async () => {
  const refervue = { isOpen: false, afterRefer: vi.fn() }
  const { host, opener } = await confirm({ refervue }, { cust: 'old' }, customers.slice(0, 1))
  expect([opener.data.cust, refervue.afterRefer.mock.calls]).toEqual(['old', []])
  expect(host.close).toHaveBeenCalledOnce()
})

/**
 * Made anew for each case, since rows are written in place. The third one is empty and can take a
 * further row.
 */
const lines = () => ['1', '2', '', '4'].map((cust) => ({ cust }))
// The first chosen row goes to rowindex, even over an entered value; the others fill empty rows
// below and are then appended. From index 1, C1 replaces 2, C2 takes the empty row, 4 is passed
// over and C3 comes at the end.
test.each<[string, Partial<ReferRequest>, string[], Row?]>([
  ['three from an empty row', { rowindex: 2, fromtmp: '0' }, ['1', '2', 'C1', '4', 'C2', 'C3']],
  ['three from an entered row', { rowindex: 1, fromtmp: '0' }, ['1', 'C1', 'C2', '4', 'C3']],
  ['the row editor takes one', { rowindex: 2, fromtmp: '1' }, ['1', '2', 'C1', '4']],
  ['a double click takes that one', { rowindex: 3, fromtmp: '0' }, ['1', '2', '', 'C2'], customers[1]],
])('rows of a grid: %s', async (_, request, expected, given?: Row) => {
  const { opener, caller } = await confirm({ bhead: false, ...request }, { lines: lines() }, customers, given)
  const body = opener.data.lines as BodyRow[]
  expect(body.map(({ cust }) => cust)).toEqual(expected)
  // Rows that were filled carry this flag. afterRefer gets each of them once, in the order of the
  // grid.
  const written = body.filter((row) => row.sys_zolvaflag === '1')
  expect(caller.afterRefer.mock.calls.map(([, row]) => row)).toEqual(written)
})

test('a grid that handed out a copy of its rows gets the added ones too; a card row is the target itself', async () => {
  // These rows come from a call of their own, so they share neither the array nor the row objects
  // with the record.
  const griddata = lines().slice(3)
  const request = { bhead: false, rowindex: 0, fromtmp: '0' }
  const { opener } = await confirm({ ...request, griddata }, { lines: lines() }, customers.slice(0, 2))
  // Arrays match only at equal length, so the copy still has its single row, and C2 was added to
  // the record's lines.
  expect(griddata).toMatchObject([{ cust: 'C1' }])
  expect((opener.data.lines as BodyRow[]).at(-1)).toMatchObject({ cust: 'C2' })

  // With a negative rowindex griddata is the row itself. There is no place for further rows, so
  // the first of the three is taken.
  const card = { cust: '' }
  await confirm({ bhead: false, rowindex: -1, fromtmp: '0', griddata: card }, {}, customers)
  expect(card).toMatchObject({ cust: 'C1', sys_zolvaflag: '1' })
})

test('rows that are no part of the record get the added ones from their own keeper', async () => {
  const rows: BodyRow[] = [{ cust: '' }]
  // Takes the place of the opener's addRow: these rows live outside its record, and adding to that
  // record would lose them.
  const rowkeeper = {
    addRow: async (_: string, count = 1, place = rows.length) => {
      rows.splice(place, 0, ...Array.from({ length: count }, () => ({ cust: '' })))
      return rows
    },
  }
  const refervue = { props: { rowkeeper } }
  // The array is copied but the row in it is shared, so C1 shows in `rows` at once, while C2 and
  // C3 can get there only through the keeper.
  const request = { bhead: false, rowindex: 0, fromtmp: '0', griddata: [...rows], refervue }
  await confirm(request, { lines: [] }, customers)
  expect(rows).toMatchObject([{ cust: 'C1' }, { cust: 'C2' }, { cust: 'C3' }])
})

function headForm(data: Row): FormHost {
  const host = fakeHost([references], { ...members, headitems: { cust: item } })
  Object.assign(host.data, data)
  return host
}

// An unknown code is emptied with all that it fills, though the item has no autocheck. The control
// default further down keeps its unknown code unless autocheck is on.
test.each<[string, Row, Row]>([
  ['found', { cust: 'C2', town: '', cust$name: '' }, { cust: 'C2', town: '深圳', cust$name: '华南' }],
  ['unknown', { cust: 'X', town: 'a', cust$name: 'b' }, { cust: '', town: '', cust$name: '' }],
  ['emptied', { cust: '', town: 'a', cust$name: 'b' }, { cust: '', town: '', cust$name: '' }],
])('the head after a refresh: %s', async (_, data, expected) => {
  const host = headForm(data)
  await host.setReferFieldValues(true)
  expect(host.data).toMatchObject(expected)
})

// The name alone fits all three rows. The town that the record already holds picks C2; with an
// empty town nothing decides, and id stays empty.
test.each([
  ['深圳', 'C2'],
  ['', ''],
])('of two namesakes the head takes the one that fits its %j', async (town, expected) => {
  const byName = { ...item, referfield: 'name,city,code', retfield: 'cust,town,id' }
  const host = fakeHost([references], { ...members, headitems: { cust: byName } })
  Object.assign(host.data, { cust: '华', town, id: '' })
  // Answers with all three rows whatever is asked, since the default mock would filter by the real
  // names.
  vi.mocked(callOperation).mockResolvedValue(answer(customers.map((row) => ({ ...row, name: '华' }))))
  await host.setReferFieldValues(true)
  expect(host.data.id).toBe(expected)
})

// keyfield makes the default a code, while the field itself keeps the name: C1 becomes 华东. Once
// the value differs from defaultValue, it is no default any more and isn't translated.
test.each<[string, string, Row, Row]>([
  ['a row', 'C1', {}, { cust: '华东', id: 'C1' }],
  ['no row', 'C9', {}, { cust: 'C9', id: 'own' }],
  ['no row, where only rows count', 'C9', { autocheck: 1 }, { cust: '', id: '' }],
  ['a row, but the user has typed over it', 'C1', { defaultValue: 'C2' }, { cust: 'C1', id: 'own' }],
])('the default of a reference control that stands for %s', async (_, cust, options, expected) => {
  const settings = {
    refertype: 'Customer',
    referfield: 'name,code',
    retfield: 'cust,id',
    keyfield: 'code',
    defaultValue: cust,
  }
  // The data model declares nothing here, so the reference can come only from the control.
  const host = fakeHost([references], {
    ...members,
    headitems: {},
    inputControls: [{ type: 'refer', field: 'cust', options: { ...settings, ...options } }],
  })
  Object.assign(host.data, { cust, id: 'own' })
  await host.setReferFieldValues(true)
  expect(host.data).toMatchObject(expected)
})

test('a late, failed or unwanted answer writes nothing', async () => {
  const host = headForm({ cust: 'C1', town: 'a' })
  const refreshed = host.setReferFieldValues(true)
  // There is no await before this, so the value changes between question and answer. The city of
  // C1 would no longer fit C2.
  host.data.cust = 'C2'
  await refreshed
  expect(host.data.town).toBe('a')

  const abandoned = host.setReferFieldValues(true)
  // The record is left while its look-up is on the way; the answer would have brought 深圳.
  showNext(host)
  await abandoned
  expect(host.data.town).toBe('a')

  const silent = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  // One request breaks off, the other is answered with a refusal. Neither says that C2 is unknown,
  // so nothing is emptied, and both are logged.
  vi.mocked(callOperation).mockRejectedValueOnce(new Error('断开')).mockResolvedValueOnce({ bsuc: false })
  await host.setReferFieldValues(true)
  await host.setReferFieldValues(true)
  expect([host.data.cust, host.data.town, silent.mock.calls.length]).toEqual(['C2', 'a', 2])

  // Forgets the calls so far, so that the check below counts from here.
  vi.mocked(callOperation).mockClear()
  host.bquarnel = true
  await host.setReferFieldValues(true)
  expect(callOperation).not.toHaveBeenCalled()
})

/** Holds the answers to look-ups back; gives how many are asked for, and lets them come. */
function holdAnswers(): { count(): number; release(): void } {
  const held: (() => void)[] = []
  // What is found is settled when the question is asked, and only its delivery waits. Look-ups
  // that start after a release need another one.
  vi.mocked(callOperation).mockImplementation(
    (_, params) =>
      new Promise((resolve) => {
        const found = customers.filter((row) => row[String(params?.field)] === params?.val)
        held.push(() => resolve(answer(found)))
      }),
  )
  return { count: () => held.length, release: () => held.forEach((give) => give()) }
}

test('look-ups of defaults run side by side and leave alone what is entered meanwhile', async () => {
  const second = { ...item, field: 'other', retfield: 'other,port' }
  const host = fakeHost([references], {
    ...members,
    vostate: 'add',
    headitems: { cust: item, other: second },
  })
  Object.assign(host.data, { cust: 'C1', town: '', other: 'C2', port: '' })
  const answers = holdAnswers()
  const refreshed = host.setReferFieldValues(true)
  host.data.town = '苏州'
  // Nothing was awaited since the refresh began, so both questions went out before either had an
  // answer.
  expect(answers.count()).toBe(2)
  answers.release()
  await refreshed
  // C1 would bring 上海, but the town entered meanwhile stays. The second reference isn't held up by
  // that and fills its port.
  expect(host.data).toMatchObject({ cust: 'C1', town: '苏州', other: 'C2', port: '深圳' })
})

// town is empty at the start, so the second reference has nothing to ask until the first has
// brought 深圳. Asked side by side, region would stay empty.
test('a value that one reference brings is looked up by the next one', async () => {
  const second = { ...item, field: 'town', referfield: 'city,name', retfield: 'town,region' }
  const host = fakeHost([references], { ...members, headitems: { cust: item, town: second } })
  Object.assign(host.data, { cust: 'C2', town: '', region: '' })
  await host.setReferFieldValues(true)
  expect(host.data).toMatchObject({ town: '深圳', region: '华南' })
})

test('new lines keep what is typed into them while their defaults are looked up', async () => {
  const host = fakeHost([references], {
    ...members,
    gridControls: [{ name: 'grid', datasource: 'lines', cols: [] }],
    bodyitems: { lines: { type: 'datamodel', dscode: '', items: { cust: item } } },
  })
  const rows: BodyRow[] = ['C1', 'C2'].map((cust) => ({ cust, town: '' }))
  const answers = holdAnswers()
  const refreshed = host.setReferFieldValues(false, null, 'grid', rows)
  // Typed into the first line before its answer, which would have been 上海; the second line is
  // untouched and gets 深圳.
  Object.assign(rows[0] ?? {}, { town: '苏州' })
  expect(answers.count()).toBe(2)
  answers.release()
  await refreshed
  expect(rows.map(({ town }) => town)).toEqual(['苏州', '深圳'])
})

test('defaults whose look-ups were lost are completed by the next save, in lines too', async () => {
  const items = { cust: item, town: { field: 'town' } }
  const host = fakeHost([references], {
    ...members,
    vostate: 'add',
    headitems: { cust: item },
    gridControls: [{ name: 'grid', datasource: 'lines', cols: [] }],
    bodyitems: { lines: { type: 'datamodel', dscode: '', items } },
  })
  const lines: BodyRow[] = ['C1', 'C2', 'C2', 'C3'].map((cust) => ({ cust, town: '' }))
  const [entered, other] = lines
  // The record takes the first three lines. The fourth was looked up too but isn't part of it, so
  // a save has no reason to complete it.
  Object.assign(host.data, { cust: 'C1', town: '', cust$name: '', lines: lines.slice(0, 3) })
  // Kept because the rejection below replaces it, and the second save needs a server that answers
  // again.
  const answering = vi.mocked(callOperation).getMockImplementation()
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(callOperation).mockRejectedValue(new TransportError('lost'))
  await Promise.all([host.setReferFieldValues(true), host.setReferFieldValues(false, null, 'grid', lines)])
  // Losing the look-ups is no matter for the user yet; the save is what warns.
  expect(messages.toast.warning).not.toHaveBeenCalled()
  // The first line now has a town of its own, and the second has lost its code, so neither may be
  // filled later.
  Object.assign(entered ?? {}, { town: '苏州' })
  Object.assign(other ?? {}, { cust: '' })

  expect(await host.pending.settled()).toBe('lost')
  // Once for each code that is still there.
  expect(messages.toast.warning).toHaveBeenCalledTimes(2)

  vi.mocked(callOperation).mockImplementation(answering ?? (() => Promise.reject()))
  expect(await host.pending.settled()).toBe('whole')
  expect(host.data).toMatchObject({ cust: 'C1', town: '上海', cust$name: '华东' })
  // Only the third line still lacked its town: the first keeps what was entered, the second has no
  // code, and the fourth is outside the record.
  expect(lines.map(({ town }) => town)).toEqual(['苏州', '', '深圳', ''])
})

test('body rows: own items and editable columns, equal questions once', async () => {
  const settings = { refertype: 'customer', referfield: 'code,city', retfield: 'second,town2' }
  const column = {
    field: 'second',
    edittype: 'refer' as const,
    editable: true,
    options: { options: settings },
  }
  // Narrows the look-up of one field and gives false for the others; its filter must arrive in the
  // request as `con`.
  const beforrefer1 = vi.fn(
    (_type: string, _row: Row, field: string) => field === 'second' && { filter: 'm.x=1' },
  )
  const host = fakeHost([references], {
    ...members,
    gridControls: [{ name: 'grid', datasource: 'Lines', cols: [column] }],
    bodyitems: {
      lines: { type: 'datamodel', dscode: '', items: { cust: item, second: { field: 'second' } } },
    },
    tbrefs: { grid: { beforrefer1, referWritten: vi.fn() } as unknown as FormHost['tbrefs'][string] },
  })
  const rows: BodyRow[] = [
    { cust: 'C1', town: '', second: 'X', town2: 'keep' },
    { cust: 'C1', town: '', second: '', town2: 'keep' },
  ]
  await host.setReferFieldValues(false, null, 'grid', rows)
  expect(rows).toMatchObject([
    { town: '上海', second: 'X', town2: 'keep' },
    { town: '上海', second: '', town2: 'keep' },
  ])
  // Both rows hold C1, which is asked once, and the blank second isn't asked at all.
  expect(asked()).toEqual(['C1', 'X'])
  expect(vi.mocked(callOperation).mock.calls[1]?.[1]).toMatchObject({ con: 'm.x=1' })

  // The column refers to this same object, so the next refresh sees the change: X is still
  // unknown, but now it is emptied together with town2.
  Object.assign(settings, { autocheck: 1 })
  await host.setReferFieldValues(false, ['second'], 'grid', rows)
  expect(rows[0]).toMatchObject({ second: '', town2: '' })
})

// The answer goes into the `value` of the items, from which new lines take their defaults, and not
// into rows. cust$name is filled because it is declared as an item; other isn't filled by the
// reference and keeps its o.
test('reference defaults of body items become the defaults of what they fill', async () => {
  const items = {
    cust: { ...item, value: 'C1' },
    town: { field: 'town', value: '' },
    cust$name: { field: 'cust$name' },
    other: { field: 'other', value: 'o' },
  }
  const host = fakeHost([references], {
    ...members,
    bodyitems: { lines: { type: 'datamodel', dscode: '', items } },
  })
  await host.setBodyDefValue()
  const values = Object.values(host.bodyitems.lines?.items ?? {}).map(({ value }) => value)
  expect(values).toEqual(['C1', '上海', '华东', 'o'])
})
