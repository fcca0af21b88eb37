// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { followHands } from '@/kit/fields/hands'
import { decode } from '@/lib/encoding'
import { alertBox, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import type { FormHost, ReferRequest, Row } from '@/components/host'
import type { ItemProps } from '../../item/item'
import { references } from '@/components/host/references'
import { fakeHost, formHost, showNext } from '@/components/host/testing'
import FormItem from '../../FormItem.vue'
import { itemOf, show } from '../../item/testing'
import type { ReferItem } from './reference'

// Toasts and alert boxes are recorded instead of shown, so the tests can read their texts and
// count them.
vi.mock('@/lib/messages')
// The module stays real except for the request itself, whose answer each test can choose.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

/**
 * The row that the server finds unless a test says otherwise.
 */
const customer = { code: 'C1', name: '华东', city: '上海' }
/**
 * The two lists are paired by place: `code` goes to `cust` and `city` to `town`. The row's `name`
 * is in neither list, yet ends up in `cust$name`.
 */
const settings = {
  refertype: 'Customer',
  referformid: 'form_refer_customer',
  referfield: 'code,city',
  retfield: 'cust,town',
  keyfield: 'code',
  autorefer: 1,
}
/**
 * The text `old` lets a test tell a field that was left alone from one that was emptied.
 */
const old = { cust: '', town: 'old', cust$name: 'old' }

/**
 * Answers the requests that follow with these rows. A typed look-up reads `result`, while a
 * drop-down reads `data`, which has to be passed in `more`.
 */
function answer(result: Row[], more: Row = {}) {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result, ...more })
}

/**
 * Builds a form with one reference on it. Options are laid over `settings`, so a test names just
 * what differs.
 */
function refer(
  { options = {}, ...more }: ControlDescriptor = {},
  { data = old, given }: { data?: Row; given?: Partial<ItemProps> } = {},
): { host: FormHost; item: ReferItem } {
  const host = formHost({ validateField: vi.fn(), valueChanged: vi.fn(), showDialog: vi.fn() })
  // Copies the values into the host's record, so that the shared `old` isn't changed by a test.
  Object.assign(host.data, data)
  const config = { type: 'refer', key: 'r', name: 'r', title: '客户', field: 'cust', ...more }
  const item = itemOf(host, { ...config, options: { ...settings, ...options } }, given) as ReferItem
  return { host, item }
}

/**
 * Entering takes two steps: `write` puts the value in place, and `valueChanged` looks it up. Tests
 * that need the moment between the two call them apart.
 */
async function type(item: ReferItem, value: unknown): Promise<void> {
  item.write(value)
  await item.valueChanged(value)
}

/**
 * The dialogs that the form was asked to show, in order.
 */
const opened = (host: FormHost) => vi.mocked(host.showDialog).mock.calls.map(([dialog]) => dialog)

// Clearing the mocks forgets their calls but not how they answer. The usual answer is therefore
// set again, or a server that failed in one test would fail in the next.
beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockReturnValue()
  answer([customer])
})

/**
 * `customer` as the pairs in `settings` carry it into the record, with its name beside the code.
 */
const filled = { cust: 'C1', town: '上海', cust$name: '华东' }
const emptied = { cust: '', town: '', cust$name: '' }
/** What is typed stands alone: the other fields belonged to the value before. */
const alone = { ...emptied, cust: 'x' }
/**
 * The same code in two cities: nobody can tell which town to take over.
 */
const namesakes = [customer, { ...customer, city: '北京' }]
// Columns: the case, the options, the rows found, the record afterwards and the texts for which
// the list opens. Without a single row the dependent fields are emptied, and `autocheck` also
// takes the typed text away; the list opens for it either way. Two rows that agree in the fields
// taken over count as one. In a drop-down the text stays free and no list opens.
test.each<[string, Row, Row[], Row, string[]]>([
  ['known', {}, [customer], filled, []],
  ['unknown', {}, [], alone, ['x']],
  ['unknown and checked', { autocheck: 1 }, [], emptied, ['x']],
  ['that of two rows', {}, namesakes, alone, ['x']],
  ['that of two rows and checked', { autocheck: 1 }, namesakes, emptied, ['x']],
  ['that of two rows, of which the reference takes the same', {}, [customer, { ...customer }], filled, []],
  ['free in a drop-down', { droprefer: 1 }, [], alone, []],
])('a typed value that is %s', async (_, options, rows, expected, searched) => {
  answer(rows)
  const { host, item } = refer({ options }, { data: { cust: 'C0', town: 'old', cust$name: 'old' } })
  await type(item, 'x')
  expect(host.data).toMatchObject(expected)
  // The list may open after the typing is done, so the test waits for it.
  await vi.waitFor(() => expect(opened(host).map(({ formpara }) => formpara?.inputval)).toEqual(searched))
})

// Drawn as a whole `FormItem`, because the order of real input, click, change and blur events
// matters here.
test('a typed code that has brought its name is settled: the list opens next, and nothing is looked up or given up', async () => {
  // The box shows the name while the check goes by the code: `name` fills `cust`, `code` fills
  // `id` and `city` fills `town`.
  const lists = { referfield: 'name,code,city', retfield: 'cust,id,town', keyfield: 'code' }
  const host = formHost({ showDialog: vi.fn() })
  Object.assign(host.data, { cust: '北方', id: 'C0', town: '北京' })
  const config = { type: 'refer', key: 'r', field: 'cust', options: { ...settings, ...lists, autocheck: 1 } }
  const page = show(host, FormItem, { config, formdata: host.data, filterdata: {}, remotedata: {} })
  const input = page.querySelector('input') as HTMLInputElement
  const button = page.querySelector<HTMLElement>('button.field-part')
  const send = (event: Event) => input.dispatchEvent(event)
  const escape = () => send(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  async function typeCode(): Promise<void> {
    input.focus()
    // Sent as two inputs, so the text in between, `C`, has been in the box as well.
    for (const text of ['C', 'C1']) {
      input.value = text
      send(new Event('input', { bubbles: true }))
    }
    await nextTick()
  }
  followHands()
  await typeCode()
  escape()
  // Escape gives the old name back, and the fields beside it were not touched.
  expect(host.data).toMatchObject({ cust: '北方', id: 'C0', town: '北京' })

  await typeCode()
  // The first click settles the typed code: one row is found, it fills the record, and no list
  // opens.
  button?.click()
  await host.pending.settled()
  expect(opened(host)).toHaveLength(0)
  // Nothing is left to settle, so the second click opens the list. The Escape, change and blur
  // after it must neither bring the old name back nor ask the server again.
  button?.click()
  escape()
  for (const type of ['change', 'blur']) send(new Event(type))
  await host.pending.settled()
  expect(host.data).toMatchObject({ cust: '华东', id: 'C1', town: '上海' })
  // One list and one request for the whole course of events.
  expect([opened(host).length, vi.mocked(callOperation).mock.calls.length]).toEqual([1, 1])
})

// The first save is refused, since the name fits two rows and the user has to choose. A second
// save goes through: by then the user has been shown the list.
test('a save waits until the user has seen which rows a typed name stands for', async () => {
  answer(namesakes)
  const { host, item } = refer()
  const typing = type(item, 'x')
  // Asked while the look-up is still running, as when a save is clicked straight out of the box.
  expect(await host.pending.settled()).toBe('rejected')
  await typing
  expect(await host.pending.settled()).toBe('whole')
})

/**
 * Chosen to be awkward: one name contains the separator, another is the beginning of it, and two
 * branches have the same name.
 */
const branches = [
  { code: 'A1', name: 'Acme, Inc.' },
  { code: 'A2', name: 'Acme' },
  { code: 'S1', name: 'North' },
  { code: 'S2', name: 'South' },
  { code: 'S9', name: 'South' },
]
/** A reference of several that shows names and keeps codes beside them, or the other way round. */
function severalOf([names, codes]: [string, string], [column, keyfield] = ['name', 'name'], options = {}) {
  // Compares the whole value of the field asked for. `South` thus finds two rows, while `S2` finds
  // one.
  vi.mocked(callOperation).mockImplementation((_, params) => {
    const { field, val } = params as { field: 'code' | 'name'; val: string }
    return Promise.resolve({ bsuc: true, result: branches.filter((row) => row[field] === val) })
  })
  // The bound field `cust` holds the names or the codes, and `other` holds the counterpart in the
  // same order.
  const data = column === 'name' ? { cust: names, other: codes } : { cust: codes, other: names }
  const lists = { referfield: column === 'name' ? 'name,code' : 'code,name', retfield: 'cust,other' }
  return refer({ options: { multisel: 1, ...lists, keyfield, ...options } }, { data })
}
/**
 * Names and codes match by place: `Acme, Inc.` is A1, `South` is S2 and `North` is S1.
 */
const held: [string, string] = ['Acme, Inc.,South,North', 'A1,S2,S1']

// Columns: the text typed, the names and codes afterwards, and the number of warnings. A name that
// was held keeps its code, so `South` stays S2 although S9 has the same name. Codes are turned
// into names, and other separators into commas. A name without a row keeps its place with an empty
// code: `North,free` gives `S1,` and a warning.
test.each<[string, string, string, number]>([
  ['', '', '', 0],
  ['Acme, Inc.,South', 'Acme, Inc.,South', 'A1,S2', 0],
  ['South,North', 'South,North', 'S2,S1', 0],
  ['North，Acme, Inc.,', 'North,Acme, Inc.', 'S1,A1', 0],
  ['North,Acme', 'North,Acme', 'S1,A2', 0],
  ['S1,A2', 'North,Acme', 'S1,A2', 0],
  ['North,free', 'North,free', 'S1,', 1],
  ['Acme, Inc.、North', 'Acme, Inc.,North', 'A1,S1', 0],
  ['S1 A2', 'North,Acme', 'S1,A2', 0],
  // Nobody can tell which of the two is meant.
  ['South,South', 'South,South', 'S2,', 1],
])('in a list of names that reads %j now', async (typed, names, codes, warnings) => {
  const { host, item } = severalOf(held, ['name', 'code'])
  // The held text without its last letter is written first, like a key pressed on the way. The
  // codes must still come from the value held before the typing began, not from this half-typed
  // one.
  for (const text of [held[0].slice(0, -1), typed]) item.write(text)
  await item.valueChanged(typed)
  expect([host.data.cust, host.data.other, toasts().length]).toEqual([names, codes, warnings])
})

// Here the codes are bound and the names follow: S1 and A1 give `North` and `Acme, Inc.`. With
// `autocheck` on, S7 is taken out of the list, and the warning names it.
test('codes that are typed bring their names; what is no code is told, and left out where only rows count', async () => {
  const { host, item } = severalOf(['North', 'S1'], ['code', 'code'], { autocheck: 1 })
  await type(item, 'S1,A1,S7')
  expect([host.data.cust, host.data.other]).toEqual(['S1,A1', 'North,Acme, Inc.'])
  expect(toasts()).toEqual([['warning', expect.stringContaining('“S7”'), 6000]])
})

// The second text has the same names the other way round. The codes must follow that order, and
// `South` must keep S2, which it had before either text was typed.
test('names that are typed while others are looked up get codes of their own', async () => {
  const { host, item } = severalOf(['South,Acme', 'S2,A2'])
  const first = type(item, 'South,North')
  await Promise.all([first, type(item, 'North,South')])
  expect([host.data.cust, host.data.other]).toEqual(['North,South', 'S1,S2'])
})

// A limit of three characters cuts the four of the town and tells the user so. The code arrives as
// the text `7.50` and is stored as the number 7.5, since the field's `dbtype` is `number`.
test('what a row brings is held to the limits of its fields, and number fields get numbers', async () => {
  const { host, item } = refer()
  host.inputControls.push({ type: 'text', field: 'town', textlength: 3 })
  host.headitems.cust = { field: 'cust', title: '', type: 'string', dbtype: 'number' }
  answer([{ code: '7.50', city: '乌鲁木齐' }])
  await type(item, '7.5')
  expect(host.data).toMatchObject({ cust: 7.5, town: '乌鲁木' })
  expect(toasts()).toEqual([['warning', '“乌鲁木齐” 超出限制，已改为 “乌鲁木”', 6000]])
})

// The same limit for a list in a dialog, where the target is a row of a card and not the form's
// record.
test('a row of a card holds what is picked for it to its limits, too', async () => {
  const row: Row = { cust: '', town: '' }
  const { host, item } = refer({}, { given: { formdata: row, parentrow: 'card' } })
  const town = { type: 'text', field: 'town', textlength: 3 }
  // The limited field lies inside a layout, so its limit is found only by looking into the card's
  // nested columns.
  host.bindcards.card = { datasource: 'lines', cols: [{ type: 'layout', cols: [town] }] }
  host.bodyitems.lines = { type: 'datamodel', dscode: '', items: {} }
  await item.inputbtnClick(item.config)
  const formpara = opened(host)[0]?.formpara as ReferRequest
  const userdata = { selection: [{ code: 'C1', city: '乌鲁木齐' }] }
  // Plays the dialog that the click opened: it gets the request handed to it, has one row selected
  // and confirms.
  await fakeHost([references], { parent: host, formpara, userdata, close: vi.fn() }).referConfirm()
  expect(row).toMatchObject({ cust: 'C1', town: '乌鲁木' })
})

// A limit of three leaves `C1,` of `C1,C2`. With `multisel` the text is several names joined
// together, and cutting it would damage one of them.
test('a typed name is held to its length, the names of several rows are not', () => {
  const kept = [{}, { multisel: 1 }].map((options) => {
    const { host, item } = refer({ options, textlength: 3 })
    item.change('C1,C2')
    return host.data.cust
  })
  expect(kept).toEqual(['C1,', 'C1,C2'])
})

// A lost request is not the same as no row found: the code stays and its look-up is made up for
// later. While the server is away, a save reports `lost`.
test('a code whose look-up was lost stands without the old name, and is looked up before a save', async () => {
  vi.mocked(callOperation).mockRejectedValue(new TransportError('lost'))
  const { host, item } = refer()
  await type(item, 'C1')
  expect(host.data).toMatchObject({ ...emptied, cust: 'C1' })
  // Entered by the user after the loss, so the late answer must bring the name but leave this town
  // alone.
  host.data.town = '苏州'
  expect(await host.pending.settled()).toBe('lost')

  answer([customer])
  expect(await host.pending.settled()).toBe('whole')
  expect(host.data).toMatchObject({ ...filled, town: '苏州' })
})

// A returned `filter` goes to the server as `con`. Returning `false` takes the typed code back,
// empties the dependent fields, runs no script afterwards and keeps the list shut, even on a
// click.
test('the script before may set a condition or forbid the reference', async () => {
  const { item } = refer({ beforerefer: 'return { filter: "m.a = 1" }' })
  await type(item, 'C1')
  expect(vi.mocked(callOperation).mock.calls[0]?.[1]).toMatchObject({
    field: 'code',
    val: 'C1',
    con: 'm.a = 1',
  })

  const { host, item: forbidden } = refer({
    beforerefer: 'return false',
    afterrefer: 'this.form.data.after = 1',
  })
  await type(forbidden, 'C1')
  await forbidden.inputbtnClick(forbidden.config)
  expect(host.data).toMatchObject(emptied)
  expect([host.data.after, opened(host)]).toEqual([undefined, []])
})

// Columns: how the first customer ends, whether the field is a drop-down, and what its script
// returns in the end.
test.each([
  ['picked', 1, '1=1'],
  ['refused', 0, false],
])(
  'a customer who is entered after another one stays, with their town, when that is %s late',
  async (...given) => {
    const [, droprefer, condition] = given
    const { host, item } = refer({ options: { droprefer } })
    const pick = (code: string) => {
      // The town contains the code, so a town from the wrong customer would show.
      const data = { ...customer, code, city: `${code} town` }
      answer([data])
      // A drop-down passes on the option that was chosen, with its row; a box passes on just the
      // code.
      return type(item, droprefer ? { value: code, label: code, data } : code)
    }
    let answerFirst: (condition: unknown) => void = () => undefined
    // The script before the first reference hangs until `answerFirst` is called, which happens
    // after the second customer is in.
    const script = vi.fn(() => new Promise((resolve) => (answerFirst = resolve)))
    Object.assign(item, { refbtn_r_beforeref: script })
    const first = pick('C1')
    // Replaced before the second entry, so that one doesn't wait.
    Object.assign(item, { refbtn_r_beforeref: () => '1=1' })
    await pick('C2')
    answerFirst(condition)
    await first
    // Neither the permission nor the refusal for C1 may touch what belongs to C2.
    expect(host.data).toMatchObject({ cust: 'C2', town: 'C2 town' })
  },
)

// A filter writes to `filterdata` and a card's row to that row. In both cases the `town` of the
// form's own record stays `old`.
test('filters and rows of cards are filled in their own place', async () => {
  const { host, item: filter } = refer({ isfilter: true })
  // The filter gets a field for the town first; the name has none there and is not written.
  host.filterdata.town = ''
  await type(filter, 'C1')
  expect([host.filterdata, host.data.town]).toEqual([{ cust: 'C1', town: '上海' }, 'old'])
  host.followFilter = vi.fn()
  filter.change('C1')
  // A filter that changes is followed field by field: first the bound one, then the one filled
  // from the row.
  await vi.waitFor(() => expect(vi.mocked(host.followFilter).mock.calls).toEqual([['cust'], ['town']]))

  // This row lacks `town` and gets it all the same, unlike the form's record in the next test. The
  // row is also marked as changed by `sys_zolvaflag`.
  const row: Row = { cust: '' }
  const { host: other, item } = refer({}, { given: { formdata: row, parentrow: 'card' } })
  other.bindcards.card = { datasource: 'lines' }
  other.bodyitems.lines = { type: 'datamodel', dscode: '', items: {} }
  await type(item, 'C1')
  expect([row, other.data.town]).toEqual([{ cust: 'C1', town: '上海', sys_zolvaflag: '1' }, 'old'])
})

// A missing field is a fault of the design: it is named in an alert box and not added to the
// record.
test('writing stops at a field that the record lacks', async () => {
  const { host, item } = refer({}, { data: { cust: '' } })
  await type(item, 'C1')
  expect(host.data).not.toHaveProperty('town')
  expect(alertBox).toHaveBeenCalledExactlyOnceWith('表头字段[town]不存在')
})

// Covers two ways in which an answer is of no use: the text has changed meanwhile, or the request
// has failed.
test('an answer to what was typed before writes nothing, a failure is told, and a save waits for both', async () => {
  const { host, item } = refer({ afterrefer: 'this.form.data.after = 1' })
  // Holds the answer back until the test calls `reply`, so that the text can change while the
  // request is out.
  let reply: (value: unknown) => void = () => undefined
  vi.mocked(callOperation).mockReturnValueOnce(new Promise((resolve) => (reply = resolve)))
  const first = type(item, 'C1')
  let isDone = false
  const done = host.pending.settled().then(() => (isDone = true))
  await vi.waitFor(() => expect(callOperation).toHaveBeenCalled())
  item.write('C2')
  // A save asked for now is still waiting for the answer.
  expect(isDone).toBe(false)
  reply({ bsuc: true, result: [customer] })
  await Promise.all([first, done])
  // The answer for C1 comes to a box that reads C2: no field is filled, and the script for
  // afterwards doesn't run.
  expect(host.data).toMatchObject({ cust: 'C2', town: 'old' })
  expect(host.data.after).toBeUndefined()

  vi.mocked(callOperation).mockRejectedValueOnce(new Error('断开'))
  await type(item, 'C1')
  // After a failure the code stays, but the town of the former value goes, since it can't belong
  // to the new one.
  expect(host.data).toMatchObject({ cust: 'C1', town: '' })
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith('断开')
})

/** Enters a value, or leaves it in a drop-down whose rows are still on their way. */
function enter(host: FormHost, item: ReferItem, value: string): void {
  // An empty text needs no search, even in a drop-down, and is entered as in an ordinary box.
  if (!value || !item.config.options?.droprefer) return item.change(value)
  void item.remoteMethod(value)
  // Runs inside `pending.during`, so that `settled` waits for it as it would for a box that the
  // user has just left.
  void host.pending.during(() => item.takeTyped(value, false))
}

// Four pairs of box and drop-down, three cases each. The customer's row brings a seller, S1 named
// Al, but the seller entered later counts, in whichever order the answers come. An emptied seller
// sends no request, so just the customer's answer is awaited, and it must not fill the seller
// again.
test.each(
  [
    { customer: 0, seller: 0 },
    { customer: 0, seller: 1 },
    { customer: 1, seller: 0 },
    { customer: 1, seller: 1 },
  ].flatMap((drops) => [
    { drops, entered: 'S2', answers: ['Customer', 'Seller'], name: 'Bo' },
    { drops, entered: 'S2', answers: ['Seller', 'Customer'], name: 'Bo' },
    { drops, entered: '', answers: ['Customer'], name: '' },
  ]),
)(
  'the seller $entered who is entered beside a customer keeps their own name when the answers come as $answers, drop-downs $drops',
  async ({ drops, entered, answers, name }) => {
    const replies: Record<string, (reply: unknown) => void> = {}
    vi.mocked(callOperation).mockImplementation((_, asked = {}) => {
      // A look-up names its list in `refertype` and a drop-down in `reftype`. The replies are kept
      // by that name so that they can be given in a chosen order.
      const list = String(asked.refertype ?? asked.reftype)
      return new Promise((reply) => (replies[list] = reply))
    })
    const { host, item } = refer(
      {
        options: {
          referfield: 'code,seller,name',
          retfield: 'cust,seller,sellername',
          droprefer: drops.customer,
        },
      },
      { data: { cust: '', seller: '', sellername: '' } },
    )
    const lists = { refertype: 'Seller', referfield: 'code,name', retfield: 'seller,sellername' }
    const options = { ...settings, ...lists, droprefer: drops.seller }
    const config = { type: 'refer', key: 's', field: 'seller', options }
    enter(host, item, 'C1')
    enter(host, itemOf(host, config) as ReferItem, entered)
    // Both requests must be out before the first answer, or the order of the answers would prove
    // nothing.
    await vi.waitFor(() => expect(Object.keys(replies)).toHaveLength(answers.length))
    const rows: Row = {
      Customer: { code: 'C1', seller: 'S1', name: 'Al' },
      Seller: { code: 'S2', name: 'Bo' },
    }
    for (const list of answers) {
      // The row is given as `result` and as `data`, which suits a box as well as a drop-down.
      replies[list]?.({ bsuc: true, result: [rows[list]], data: [rows[list]] })
      // Lets everything that follows from one answer finish before the next one comes.
      await new Promise((later) => setTimeout(later))
    }
    await host.pending.settled()
    expect(host.data).toMatchObject({ cust: 'C1', seller: entered, sellername: name })
  },
)

// The customer's look-up is lost, the seller is entered, and then the save repeats the look-up.
// Its row still carries S1, which must not replace S2: what counts is when the customer was
// entered, not when the answer came.
test.each([0, 1])(
  'a seller who is entered after a customer whose look-up was lost stays when that is made up for, drop-down %i',
  async (droprefer) => {
    const { host, item } = refer(
      { options: { referfield: 'code,seller,name', retfield: 'cust,seller,sellername', droprefer } },
      { data: { cust: '', seller: '', sellername: '' } },
    )
    const lists = { refertype: 'Seller', referfield: 'code,name', retfield: 'seller,sellername' }
    const config = { type: 'refer', key: 's', field: 'seller', options: { ...settings, ...lists } }
    vi.mocked(callOperation).mockRejectedValue(new TransportError('lost'))
    enter(host, item, 'C1')
    // The loss has to be on record before the server works again, or there would be nothing to
    // make up for.
    await vi.waitFor(() => expect(host.pending.lost).toHaveLength(1))
    answer([{ code: 'S2', name: 'Bo' }])
    await itemOf(host, config).change('S2')
    await vi.waitFor(() => expect(host.data.sellername).toBe('Bo'))
    const customers = [{ code: 'C1', seller: 'S1', name: 'Al' }]
    // From here the server knows the customer, so `settled` can repeat the lost request and end as
    // `whole`.
    answer(customers, { data: customers })
    expect(await host.pending.settled()).toBe('whole')
    expect(host.data).toMatchObject({ cust: 'C1', seller: 'S2', sellername: 'Bo' })
  },
)

// The answer for C1 comes while the box reads C12 and is dropped. When the box reads C1 again,
// that answer is gone, so leaving the box or saving has to ask once more.
test.each(['left', 'saved'])(
  'a code that was typed over until its answer had come brings its name when it is %s',
  async (how) => {
    const { host, item } = refer()
    const first = type(item, 'C1')
    item.write('C12')
    await first
    item.write('C1')
    // Writing the code again doesn't look it up by itself.
    expect(host.data.town).toBe('old')
    if (how === 'left') item.boxLeft()
    await host.pending.settled()
    expect(host.data).toMatchObject(filled)
    item.boxLeft()
    await host.pending.settled()
    // One request for the dropped answer and one for the repeat; leaving a settled box again adds
    // none.
    expect(callOperation).toHaveBeenCalledTimes(2)
  },
)

// Two texts in quick succession make one request, for the last of them. The option shows the
// further column, here the town, as its note.
test('a drop-down offers what was found for the last text; the chosen row fills the record', async () => {
  const { host, item } = refer({ options: { droprefer: 1 } })
  vi.mocked(callOperation).mockImplementation(async (_, params) => ({
    data: [{ ...customer, code: String(params?.query) }],
  }))
  await Promise.all([item.remoteMethod('a'), item.remoteMethod('ab')])
  expect(item.options).toMatchObject([{ value: 'ab', note: '上海' }])
  expect([item.loading1, vi.mocked(callOperation).mock.calls.length]).toEqual([false, 1])
  // The option brings its row along, which fills the record. Choosing the empty value empties the
  // dependent fields too.
  await type(item, item.options[0])
  expect(host.data).toMatchObject({ ...filled, cust: 'ab' })
  await type(item, '')
  expect(host.data).toMatchObject(emptied)
})

/**
 * Agrees with `customer` in code and name but not in town, which is taken over as well.
 */
const twin = { ...customer, city: '北京' }
// Columns: what is found, the options, the answer's rows, the record afterwards and the number of
// lists opened. One row replaces the typed `c1` by its own C1. Without a row the text stays, but
// with `autocheck` the former value C0 comes back. Two rows also leave C0 in place until the user
// picks from the list.
test.each<[string, Row, Row[] | undefined, Row, number]>([
  ['one row', {}, [customer], filled, 0],
  ['no row', {}, [], { ...emptied, cust: 'c1' }, 0],
  ['no row, and only rows count', { autocheck: 1 }, [], { cust: 'C0', town: 'old' }, 0],
  ['two rows', {}, [customer, twin], { cust: 'C0', town: 'old' }, 1],
  ['nothing yet, for the server is not there', {}, undefined, { ...emptied, cust: 'c1' }, 0],
])('what was typed into a drop-down and left names %s', async (_, options, data, expected, lists) => {
  vi.mocked(callOperation).mockResolvedValue({ data })
  const { host, item } = refer(
    { options: { droprefer: 1, ...options } },
    { data: { cust: 'C0', town: 'old', cust$name: '' } },
  )
  void item.remoteMethod('c1')
  await item.takeTyped('c1', false)
  // The case without rows is left unsettled here, because its look-up is to be made up for below,
  // once the server answers.
  if (data) await host.pending.settled()
  expect(host.data).toMatchObject(expected)
  expect(opened(host)).toHaveLength(lists)
  if (data) return
  // The server is back: the save repeats the look-up, and the record is filled as if the answer
  // had come at once.
  vi.mocked(callOperation).mockResolvedValue({ data: [customer] })
  await host.pending.settled()
  expect(host.data).toMatchObject(filled)
})

// The list opens while the save is waiting. The first save is rejected so that the user can
// choose; the next one finds nothing in the way.
test('a save that is clicked out of a drop-down waits until the user has told which row a name stands for', async () => {
  const { host, item } = refer({ options: { droprefer: 1 } })
  vi.mocked(callOperation).mockResolvedValue({ data: [customer, twin] })
  await item.remoteMethod('c1')
  void host.pending.during(() => item.takeTyped('c1', false))
  await vi.waitFor(() => expect(opened(host)).toHaveLength(1))
  expect(await host.pending.settled()).toBe('rejected')
  expect(await host.pending.settled()).toBe('whole')
})

// The twenty other codes run from C10 to C119 and contain the typed text too. The search for
// offers alone would thus miss C1, which takes a request for the exact code.
test('a code in full is known to a drop-down, though more rows than it offers contain it', async () => {
  const { host, item } = refer({ options: { droprefer: 1 } })
  const others = Array.from({ length: 20 }, (_, place) => ({ code: `C1${place}`, name: '', city: '' }))
  // The condition is sent encoded. The exact one finds the customer, and any other request gets
  // the twenty rows.
  vi.mocked(callOperation).mockImplementation((_, params) =>
    Promise.resolve({ data: decode(String(params?.where)) === "code like N'c1'" ? [customer] : others }),
  )
  void item.remoteMethod('c1')
  await item.takeTyped('c1', false)
  await host.pending.settled()
  expect(host.data).toMatchObject(filled)
  // The exact match comes first, ahead of the rows that merely contain the text.
  expect(item.options.map(({ value }) => value).slice(0, 2)).toEqual(['C1', 'C10'])
})

// Offering the full list starts another search while the first is out. The text `c1` that was left
// before must still find its row.
test('a list that is opened again before the answer keeps what was typed before', async () => {
  const { host, item } = refer({ options: { droprefer: 1 } })
  vi.mocked(callOperation).mockResolvedValue({ data: [customer] })
  void item.remoteMethod('c1')
  const isDone = item.takeTyped('c1', false)
  await item.offerAll()
  await isDone
  await host.pending.settled()
  expect(host.data).toMatchObject(filled)
})

// The answer belongs to a record that is no longer shown, so the record on screen keeps its
// values.
test('what was typed into a drop-down is not for the next record', async () => {
  const { host, item } = refer({ options: { droprefer: 1 } })
  vi.mocked(callOperation).mockResolvedValue({ data: [customer] })
  void item.remoteMethod('c1')
  const isDone = item.takeTyped('c1', false)
  // The form moves on while the look-up is still out.
  showNext(host)
  await isDone
  expect(host.data).toMatchObject(old)
})

// The script returns the condition that the record holds at that moment. The second click asks for
// the same as the first and can show the list as it is; the third has another condition and needs
// it loaded again.
test('the list opens with its request, and anew only when it is asked for something else', async () => {
  const { host, item } = refer({ beforerefer: 'return this.form.data.condition' })
  for (const condition of ['a', 'a', 'b']) {
    host.data.condition = condition
    await item.inputbtnClick(item.config)
  }
  expect(opened(host).map(({ reload }) => reload)).toEqual([true, false, true])
  // The dialog's id is made from the list's name. In the filter that name is in small letters,
  // with the condition under `lock`.
  expect(opened(host)[0]).toMatchObject({
    id: 'form_Customer',
    name: 'form_refer_customer',
    formpara: {
      bhead: true,
      refervue: item,
      filter: { customer: { lock: 'a' } },
      multisel: '0',
      userpara: {},
    },
  })
})

// The script for afterwards runs, and the form is told of the new value once, even though
// `afterRefer` is called again for the same one.
test('the form hears of a reference when the field has a script for afterwards', async () => {
  const { host, item } = refer({ afterrefer: 'this.form.data.after = refertype' })
  await type(item, 'C1')
  await item.afterRefer()
  expect(host.data.after).toBe('Customer')
  expect(host.valueChanged).toHaveBeenCalledExactlyOnceWith('cust', 'C1')
  // The same value in the next record is news there.
  host.data.cust = 'C2'
  // With C2 in the record in between, C1 is a change again and is told a second time.
  await type(item, 'C1')
  expect(host.valueChanged).toHaveBeenCalledTimes(2)
})

// Columns: the link's options, the warning and the opening parameters. Without a form, or without
// both field and expression, a warning comes. A field that is empty opens nothing and warns of
// nothing. An expression can read the record through `this.form`, and a field passes its value as
// `keyvalue`.
test.each([
  [{}, '参照关联窗体未设定', undefined],
  [{ referviewformid: 'c' }, '参照关联字段和联查窗体参数至少设定一个', undefined],
  [{ referviewformid: 'c', reflinkfield: 'none' }, undefined, undefined],
  [{ referviewformid: 'c', linkpara: '{ a: this.form.data.town }' }, undefined, { a: 'old' }],
  [{ referviewformid: 'c', reflinkfield: 'town' }, undefined, { keyvalue: 'old' }],
])('a label that leads to the record: %j', (options, fault, formpara) => {
  const { host, item } = refer({ options: { linkinto: 1, ...options } })
  item.labelClick()
  expect(toasts().map(([, text]) => text)).toEqual(fault ? [fault] : [])
  expect(opened(host).map((dialog) => [dialog.title, dialog.formpara])).toEqual(
    formpara ? [['客户-详情', formpara]] : [],
  )
})

// The settings are changed after the item was built. The search must read them anew: it asks for
// `product`, and the first of the new columns, `name`, supplies the value.
test('a drop-down searches by the settings that it has now', async () => {
  const { item } = refer({ options: { droprefer: 1 } })
  vi.mocked(callOperation).mockResolvedValue({ data: [customer] })
  Object.assign(item.config.options ?? {}, { refertype: 'product', referfield: 'name,city' })
  await item.remoteMethod('')
  expect(vi.mocked(callOperation).mock.lastCall?.[1]).toMatchObject({ reftype: 'product' })
  expect(item.options).toMatchObject([{ value: '华东' }])
})
