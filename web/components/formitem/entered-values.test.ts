// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick, reactive, toRaw } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor, GridColumn, TableDescriptor } from '@common/design'
import { uploadFile } from '@/lib/files'
import { confirm } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import type { EventScript } from '@/lib/scripts/events'
import type { FormHost, Row } from '@/components/host'
import { laterFormEvents } from '@/components/host/events'
import { references } from '@/components/host/references'
import { rows } from '@/components/host/rows'
import { addScripts } from '@/components/host/scripts'
import { fakeHost, show } from '@/components/host/testing'
import { ZolvaTable, type Grid } from '@/components/zolvatable'
import { gridEvents } from '@/components/zolvatable/events'
// The grid loads them when they are shown.
import '@/components/zolvatable/files/FileEditor.vue'
import '@/components/zolvatable/phone/PhoneList.vue'
import { cardEvents } from './controls/card/events'
import { referEvents } from './controls/refer/events'
import { partRefer } from './controls/refer/part'
import { portalRefer } from './controls/refer/portal'
import { screenRefer } from './controls/refer/screen'
import { formRenderers } from './form-renderers'
import FormItem from './FormItem.vue'
import { show as showItem } from './item/testing'

vi.mock('@/lib/messages')
// Only the upload is replaced; the other exports stay real, because the controls under test use
// the same module.
vi.mock('@/lib/files', async (original) => ({ ...(await original<object>()), uploadFile: vi.fn() }))
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * Replaced for each way by newHost. The helpers below read it when they are called, so they must
 * not keep an earlier one.
 */
let host: FormHost
/** Scripts, formulas and requests with what they are given, and between them what was written. */
let record: string[] = []
/** What has begun and not ended yet. */
const running: string[] = []
/**
 * For each name the fields as they were when last told. The next telling lists only what differs
 * from them.
 */
let lastTold = new Map<string, Row>()
/**
 * Raw rows with their numbers, counted from 1 in the order in which they are first seen. A row
 * keeps its number when others are put before it.
 */
let rowNumbers = new Map<object, number>()

const identityOf = (row: object): unknown => Reflect.get(row, 'sys_zolvaguid')

/**
 * Compares raw objects, since a script may be given either the reactive proxy or what lies beneath
 * it. A row that is not known itself but shares its identity with a known one is a copy. Rows
 * without an identity must not match each other, hence the check that there is one.
 */
function nameOf(given: object): string | undefined {
  const raw = toRaw(given)
  if (raw === toRaw(host.data)) return 'head'
  if (raw === toRaw(host.filterdata)) return 'filter'
  if (rowNumbers.has(raw)) return `row ${rowNumbers.get(raw)}`
  const original = [...rowNumbers].find(([row]) => identityOf(given) && identityOf(row) === identityOf(given))
  return original && `copy of row ${original[1]}`
}

/**
 * The order of the checks matters: the grid and its columns are recognised by a member before
 * anything reaches JSON, which would spell them out or fail on cycles. The empty text becomes two
 * quotes, so that it stays visible in the record.
 */
function textOf(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(textOf).join(', ')}]`
  if (value instanceof Event) return 'event'
  if (value instanceof Element) return 'element'
  if (typeof value !== 'object' || value === null) return value === '' ? "''" : String(value)
  if ('tblKeyUp' in value) return 'grid'
  if ('property' in value) return String(value.property)
  return nameOf(value) ?? JSON.stringify(value).replaceAll('"', '')
}

/**
 * Runs before each line of the record, so that a write stands above the script that could already
 * see it. When a qty goes from 1 to 5 in the first row, the line reads "row 1: qty = 5".
 */
function tellWritten(): void {
  const lines = host.data.lines as Row[]
  // New rows get their number first, because nameOf needs it for the loop below.
  for (const row of lines) if (!rowNumbers.has(toRaw(row))) rowNumbers.set(toRaw(row), rowNumbers.size + 1)
  for (const target of [host.data, host.filterdata, ...lines]) {
    const name = nameOf(target) ?? ''
    const before = lastTold.get(name) ?? {}
    // A copy, so that later writes to the row leave the remembered state alone and the deletions
    // below do not touch the row. The lines are told row by row, and identities are left out of
    // the record.
    const now = { ...target }
    for (const field of ['lines', 'sys_zolvaguid']) delete now[field]
    lastTold.set(name, now)
    const changes = Object.entries(now).filter(([field, value]) => value !== before[field])
    const texts = changes.map(([field, value]) => `${field} = ${textOf(value)}`)
    if (texts.length) record.push(`      ${name}: ${texts.join(', ')}`)
  }
}

function tell(name: string, ...given: unknown[]): void {
  tellWritten()
  // The set names a script once even if it is running several times at the moment.
  const during = running.length ? `   during ${[...new Set(running)].join(', ')}` : ''
  record.push(`    ${name}(${given.map(textOf).join(', ')})${during}`)
}

/**
 * Told before it counts as running, so a call is not listed as happening during itself. Whatever
 * starts within its 10 ms is marked with its name, which shows whether callers wait for it.
 */
async function tellLong(name: string, ...given: unknown[]): Promise<void> {
  tell(name, ...given)
  running.push(name)
  await new Promise((done) => setTimeout(done, 10))
  // Takes out one entry only, so another run of the same name still counts.
  running.splice(running.indexOf(name), 1)
}

/**
 * Hands the result on, so that the formula still yields its value: with a qty of 5, the text {qty}
 * * 2 gives 10 and is told once.
 */
function tellFormula(field: string, result: unknown): unknown {
  tell('formula', field)
  return result
}

// Stored scripts find them by these names.
Object.assign(globalThis, { tell, tellLong, tellFormula })

/** For each of these events a stored script that tells what it is given. */
function scriptsFor(events: readonly EventScript[], ...keys: string[]): Record<string, string> {
  // Builds the text of the scripts. The name is quoted but the params are not, so they are
  // evaluated where the script runs. A method 'm_{x}' with the params a and b becomes
  // tell('m',a,b), or an awaited tellLong if the event is async. A key that no event has is passed
  // over silently.
  return Object.fromEntries(
    events
      .filter(({ key }) => keys.includes(key))
      .map(({ key, method, params = [], async }) => {
        const given = [`'${method.replace(/_\{\w+\}/, '')}'`, ...params].join()
        return [key, async ? `await tellLong(${given})` : `tell(${given})`]
      }),
  )
}

const gridScripts = scriptsFor(
  gridEvents,
  ...['cellclick', 'beforrefer', 'afterrefer', 'valuechanged', 'batcheditevent', 'batcheditevent1'],
  ...['beforeaddrow', 'afteraddrow'],
)
const formScripts = scriptsFor(laterFormEvents, 'headChange')
const referScripts = scriptsFor(referEvents, 'beforerefer', 'afterrefer')
const cardScripts = scriptsFor(cardEvents, 'cardValueChanged')

const products: Row[] = [
  { code: 'P1', price: 3 },
  { code: 'P2', price: 4 },
]
/** Two products of one name. */
const twins: Row[] = [
  { code: 'T', price: 5 },
  { code: 'T', price: 6 },
]
/**
 * The two field lists run in parallel: code stands beside product, and price beside price.
 */
const productSettings = {
  refertype: 'Product',
  referformid: 'products',
  referfield: 'code,price',
  retfield: 'product,price',
  keyfield: 'code',
  autorefer: 1,
}

/**
 * Read by the fake requests after their delay, so it decides how a request ends and not whether it
 * is recorded.
 */
let isOffline = false
let pageWidth = 0
// The test page has no layout and would report a width of 0. The getter looks up pageWidth at each
// reading, so newHost can switch between phone and desktop.
Object.defineProperty(HTMLElement.prototype, 'clientWidth', { get: () => pageWidth })

beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(confirm).mockResolvedValue(true)
  // Without a val the answer is the list of products. With one, the twins are searched too: 'P1'
  // finds one row, 'T' two and 'X' none, which is still a successful answer.
  vi.mocked(callOperation).mockImplementation(async (operation, { val, query, fileid } = {}) => {
    await tellLong(`request ${operation}`, val ?? query ?? fileid)
    // Thrown like a lost connection, unlike an answer that reports failure, so the code takes its
    // offline path.
    if (isOffline) throw new TransportError('lost')
    const found = val === undefined ? products : [...products, ...twins].filter(({ code }) => code === val)
    return { bsuc: true, result: found, data: found }
  })
  vi.mocked(uploadFile).mockImplementation(async () => {
    await tellLong('upload')
    return { bsuc: true, result: [{ filename: '7.jpg' }] }
  })
  // The returned function runs after the test and gives the real timers back.
  return () => vi.useRealTimers()
})

/** Ends when all scripts and requests have. */
async function settle(): Promise<void> {
  // Imports come first, since a component that has just loaded may start timers. The fake second
  // then has room for a hundred waits of 10 ms one after another.
  await vi.dynamicImportSettled()
  await vi.advanceTimersByTimeAsync(1000)
}

/** What the open reference list was asked for. */
let asked: Row = {}

function newHost(isPhone: boolean, grids: TableDescriptor[] = []): void {
  pageWidth = isPhone ? 390 : 1366
  // The fake app keeps only its latest post, which takePhoto reads back.
  if (isPhone) window.zolvaApp = { postMessage: (post) => (window.zolvaAppPosts = [post]) }
  else delete window.zolvaApp
  // Removes the page of the previous way; otherwise searches in the whole body could find its
  // leftovers.
  document.body.innerHTML = ''
  host = fakeHost([rows, references], {
    ismobile: isPhone,
    formlock: false,
    isapproving: false,
    vostate: 'edit',
    labelPosition: 'right',
    rules: {},
    fieldErrors: {},
    bodydeldata: {},
    gridControls: grids,
    voucherinfo: { voucherno: 'order', bodys: ['lines'], autocode: false },
    validateField: () => undefined,
    transLateValue: (value) => value,
    showDialog({ formpara = {} }) {
      // Kept for pickInList, which opens the list with the same parameters as the dialog would.
      asked = formpara
      tell('reference list', ...(formpara.inputval ? [formpara.inputval] : []))
    },
  })
  addScripts(host, laterFormEvents, formScripts)
}

/** From here on it counts what happens. */
async function begin(): Promise<void> {
  // Whatever opening sets off must end first. Then the present values are told to serve as the
  // base for comparison, and only after that is the record emptied, so that neither shows up in
  // it.
  await settle()
  lastTold = new Map()
  rowNumbers = new Map()
  tellWritten()
  record = []
}

interface OpenGrid {
  grid: Grid
  page: HTMLElement
  cell(field: string, place?: number): HTMLElement | undefined
  /** Clicks a cell and gives the input of its editor. */
  enter(field: string, place?: number): Promise<HTMLInputElement | null>
}

/**
 * The last argument is spread at the end, so it can override what is set here, such as the view
 * type.
 */
const column = (field: string, edittype: GridColumn['edittype'], options = {}, more = {}): GridColumn => ({
  field,
  label: field,
  key: field,
  visible: true,
  editable: true,
  edittype,
  options: { options },
  ...more,
})

async function openGrid(isPhone: boolean, refer: Row): Promise<OpenGrid> {
  // Writes its result into another field, while the formula of the total column fills its own. One
  // changed qty thus has two formulas to set off.
  const targetFormula = { formula: "tellFormula('amount', {qty} * 2)", targetfield: 'amount' }
  const cols = [
    column('product', 'refer', { ...productSettings, ...refer }),
    column('qty', 'number', {}, { viewtype: 'number', ...targetFormula }),
    column('kind', 'select', { options: [{ label: 'A', value: 'a' }] }),
    column('note', 'text'),
    column('done', 'checkbox', { truelabel: 'yes', falselabel: 'no' }),
    column('photo', 'image'),
    { field: 'total', viewtype: 'number', formula: "tellFormula('total', {qty} * {price})" },
  ]
  // On phones the script of a click is asked whenever a field is drawn.
  const scripts = isPhone ? { ...gridScripts, cellclick: '' } : gridScripts
  const config = reactive({ type: 'table', name: 'grid', datasource: 'lines', cols, ...scripts })
  newHost(isPhone, [config as TableDescriptor])
  const row = {
    product: '',
    price: 2,
    qty: 1,
    amount: 2,
    total: 2,
    kind: '',
    note: '',
    done: 'no',
    photo: '',
  }
  const items = Object.keys(row).map((field) => [field, { field, title: '', type: 'string' }])
  host.bodyitems.lines = { type: 'datamodel', dscode: 'order', items: Object.fromEntries(items) }
  // Two separate objects, so that a write to one row cannot show in the other. The second keeps an
  // amount of 2 beside a qty of 4, so its formula would visibly write 8.
  host.data.lines = [{ ...row }, { ...row, qty: 4 }]
  const page = show(host, ZolvaTable, {
    config,
    pagetype: 'inner',
    innerdata: host.data.lines,
    // The component that holds the grid can listen as well; these handlers show where its turn
    // comes among the stored scripts.
    cellclickevent: (...given: unknown[]) => tell('cellclickevent', ...given),
    cellvaluechanged1: (...given: unknown[]) => tellLong('cellvaluechanged1', ...given),
  })
  await begin()

  // Finds a cell by the position of its column in cols, so the drawn cells must keep that order.
  // Filler rows of the table are skipped, and a missing row or field gives undefined.
  const cell = (field: string, place = 0) => {
    const line = page.querySelectorAll(isPhone ? '.cards > li' : 'tbody tr:not(.gap)')[place]
    const cells = line?.querySelectorAll<HTMLElement>(isPhone ? '.field' : 'td')
    return cells?.[cols.findIndex((one) => one.field === field)]
  }
  return {
    grid: host.tbrefs.grid as Grid,
    page,
    cell,
    async enter(field, place) {
      const entered = cell(field, place)
      ;(isPhone ? entered?.querySelector<HTMLElement>('.idle') : entered)?.click()
      await settle()
      return page.querySelector<HTMLInputElement>('.cell-editor input')
    },
  }
}

async function openField(config: ControlDescriptor, renderers = formRenderers): Promise<HTMLElement> {
  newHost(false)
  host.bodyitems.lines = { type: 'datamodel', dscode: 'order', items: {} }
  const values = { product: '', price: 2, note: '', done: '' }
  // Head, filter and the single row start with the same values, so one config can be tried in all
  // three places.
  Object.assign(host.data, values, { lines: [{ ...values }] })
  Object.assign(host.filterdata, values)
  const { data: formdata, filterdata, remotedata } = host
  // The ways share config objects such as refer. The clone keeps changes made by one way from
  // reaching the next.
  const given = { config: reactive(structuredClone(config)), formdata, filterdata, remotedata }
  const page = showItem(host, FormItem, given, renderers)
  await begin()
  return page
}

const press = (element: Element | null, key: string) =>
  element?.dispatchEvent(new KeyboardEvent('keydown', { key, altKey: true, bubbles: true }))

/**
 * Follows the order of a browser: input while typing, change on leaving, then blur. The tick
 * between lets Vue take up the text before it is confirmed. Focus is needed first, as blur does
 * nothing on an element without it.
 */
async function type(input: HTMLInputElement | null, text: string): Promise<void> {
  if (!input) throw new Error('There is no input')
  input.focus()
  input.value = text
  input.dispatchEvent(new Event('input', { bubbles: true }))
  await nextTick()
  input.dispatchEvent(new Event('change', { bubbles: true }))
  input.blur()
}

async function click(page: Element | undefined, css: string): Promise<void> {
  const element = page?.querySelector<HTMLElement>(css)
  // Fails loudly, because a click that hits nothing would otherwise just leave a shorter record.
  if (!element) throw new Error(`There is no ${css}`)
  element.click()
  await settle()
}

async function pickInList(...chosen: Row[]): Promise<void> {
  const userdata = { selection: chosen }
  const list = fakeHost([references], { parent: host, formpara: asked, userdata, close: () => undefined })
  // Both run together: confirming waits for scripts that end by fake timers, and only settle moves
  // those. Awaiting the confirmation alone first would hang.
  await Promise.all([list.referConfirm(), settle()])
}

type GridStep = (open: OpenGrid) => unknown
/**
 * Pairs an opener with an act. The opener is wrapped in a function, so no page is built until
 * follow calls it; the same holds for onPhone and inField.
 */
const inTable = (act: GridStep, refer: Row = {}) => [() => openGrid(false, refer), act] as const
const onPhone = (act: GridStep, refer: Row = {}) => [() => openGrid(true, refer), act] as const

const typeInCell =
  (field: string, text: string): GridStep =>
  async ({ enter }) =>
    type(await enter(field), text)

const chooseInCell =
  (field: string): GridStep =>
  async ({ enter }) => {
    const input = await enter(field)
    // Entering the cell may already have opened the list, and another click would close it.
    if (input?.ariaExpanded !== 'true') input?.click()
    await settle()
    await click(document.body, '[role=option]')
  }

/** From the last row. */
const pickForCell =
  (...chosen: Row[]): GridStep =>
  async ({ enter, page }) => {
    // Place 1 is the last of the two rows, so a second picked product finds no row below it.
    await enter('product', 1)
    await click(page, '.cell-editor .field-part')
    await pickInList(...chosen)
  }

const tickCell: GridStep = ({ cell }) => click(cell('done'), 'input')

const pasteBlock: GridStep = async ({ enter }) => {
  const clipboardData = new DataTransfer()
  // Tabs part cells and line breaks part rows: P1 with 5 goes into the last row, and P2 with 6 has
  // no row yet.
  clipboardData.setData('text/plain', 'P1\t5\nP2\t6')
  const input = await enter('product', 1)
  input?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
}

const importRows =
  (importcheck: boolean): GridStep =>
  ({ grid }) => {
    Object.assign(host, { importcheck })
    const lines = products.map(({ code }, place) => ({ product: code, qty: place + 5 }))
    // Not awaited, since it may wait for timers that only move once follow settles.
    void grid.setPaseData({ lines })
  }

const fillDown: GridStep = async ({ enter }) => {
  // Alt+S in the first row and Alt+E in the second mark the two ends, so the qty of 1 can replace
  // the 4 below it.
  press(await enter('qty'), 's')
  press(await enter('qty', 1), 'e')
}

const changeAll: GridStep = ({ grid }) => {
  grid.openBatch()
  grid.setSelCol('qty')
  grid.batcheditinfo.value = 5
  void grid.batchEdit()
}

const uploadAndRemove: GridStep = async ({ enter, page }) => {
  const input = await enter('photo')
  // Scripts cannot put files into a file input by plain means, so the property itself is replaced
  // before the change is announced.
  if (input) Object.defineProperty(input, 'files', { value: [new File(['x'], 'a.jpg')] })
  input?.dispatchEvent(new Event('change', { bubbles: true }))
  // The upload has to be finished before there is a file to remove.
  await settle()
  await click(page, '.cell-editor .remove')
}

const takePhoto: GridStep = async ({ cell }) => {
  await click(cell('photo'), '.sign')
  // The post names a member of window that takes the files. Calling it here plays the part of the
  // app's answer.
  const { data } = JSON.parse(String(window.zolvaAppPosts?.at(-1)?.data)) as { data: { keyobj: string } }
  const receiver = Reflect.get(window, data.keyobj) as { getAppFiles(text: string): void }
  receiver.getAppFiles(JSON.stringify({ bsuc: true, result: [{ filename: '7.jpg' }] }))
}

/** The answers are lost until the user saves. */
const offline =
  <Opened>(act: (opened: Opened) => unknown) =>
  async (opened: Opened): Promise<void> => {
    // The act is settled while the flag is still set, so its requests are lost for certain. Only
    // then does the connection return, and the line "save" parts what happens before from what is
    // sent again.
    isOffline = true
    await act(opened)
    await settle()
    isOffline = false
    tell('save')
    void host.pending.settled()
  }

type FieldStep = (page: HTMLElement) => unknown
/**
 * The renderers can be replaced, which lets the same config be drawn as on portal pages, in portal
 * parts or on big screens.
 */
const inField = (config: ControlDescriptor, act: FieldStep, renderers = formRenderers) =>
  [() => openField(config, renderers), act] as const

const typeInField =
  (text: string): FieldStep =>
  (page) =>
    type(page.querySelector('input'), text)

const chooseInField: FieldStep = async (page) => {
  await click(page, 'input')
  await click(document.body, '[role=option]')
}

const pickForField: FieldStep = async (page) => {
  await click(page, '.field-part')
  await pickInList({ code: 'P1', price: 3 })
}

const text = { type: 'text', field: 'note' }
const plainRefer = { type: 'refer', key: 'r', field: 'product', options: productSettings }
const refer = { ...plainRefer, ...referScripts }
const filter = { ...refer, isfilter: true }
/**
 * Bound to the lines of the host, of which openField makes one, so a single card is drawn and its
 * controls write to that row rather than to the head.
 */
const cardOf = (...cols: ControlDescriptor[]): ControlDescriptor => ({
  type: 'card',
  name: 'card',
  databind: 1,
  datasource: 'lines',
  cols,
  ...cardScripts,
})

/**
 * Swaps in one variant of the reference control and repeats the same four acts, so that the
 * records of the three places can be compared.
 */
const referOn = (control: typeof portalRefer) => {
  const renderers = formRenderers.with([control])
  return {
    'a reference is typed': inField(refer, typeInField('P1'), renderers),
    'a reference is typed that its list does not know': inField(refer, typeInField('X'), renderers),
    'a reference is typed that stands for two rows': inField(refer, typeInField('T'), renderers),
    'a row is picked in the reference list': inField(refer, pickForField, renderers),
  }
}

/**
 * The keys become headings of the snapshot in this order, so renaming or moving an entry changes
 * the stored file even if nothing behaves differently.
 */
const ways = {
  'In a table': {
    'a number is typed': inTable(typeInCell('qty', '5')),
    'a text is typed': inTable(typeInCell('note', 'x')),
    'an entry of a select is chosen': inTable(chooseInCell('kind')),
    'a reference is typed': inTable(typeInCell('product', 'P1')),
    'a reference is typed that nobody looks up': inTable(typeInCell('product', 'P1'), { autorefer: 0 }),
    'a reference is typed that its list does not know': inTable(typeInCell('product', 'X')),
    'the same where the list must know it': inTable(typeInCell('product', 'X'), { autocheck: 1 }),
    'a reference is chosen in its drop-down': inTable(chooseInCell('product'), { droprefer: 1 }),
    'a reference is typed into its drop-down': inTable(typeInCell('product', 'P1'), { droprefer: 1 }),
    'a reference is typed offline': inTable(offline(typeInCell('product', 'P1'))),
    'a reference is typed offline into its drop-down': inTable(offline(typeInCell('product', 'P1')), {
      droprefer: 1,
    }),
    'a row is picked in the reference list': inTable(pickForCell({ code: 'P1', price: 3 })),
    'two rows are picked for the last row': inTable(pickForCell(...products)),
    'a box is ticked': inTable(tickCell),
    "a box is ticked in its cell's editor": inTable(async ({ enter }) => (await enter('done'))?.click()),
    'two lines are pasted into the last row': inTable(pasteBlock),
    'a workbook is imported': inTable(importRows(true)),
    'a workbook is imported offline': inTable(offline(importRows(true))),
    'a workbook is imported without checks': inTable(importRows(false)),
    'a number is filled down': inTable(fillDown),
    'a number is changed in all rows': inTable(changeAll),
    'a file is uploaded and removed': inTable(uploadAndRemove),
  },
  "In a row's form on a phone": {
    'a number is typed': onPhone(typeInCell('qty', '5')),
    'a reference is typed': onPhone(typeInCell('product', 'P1')),
    'a reference is typed that nobody looks up': onPhone(typeInCell('product', 'P1'), { autorefer: 0 }),
    'a reference is chosen in its drop-down': onPhone(chooseInCell('product'), { droprefer: 1 }),
    'a row is picked in the reference list': onPhone(pickForCell({ code: 'P1', price: 3 })),
    'a box is ticked': onPhone(tickCell),
    'the phone app takes a photo': onPhone(takePhoto),
  },
  'In the head of a form': {
    'a text is typed': inField(text, typeInField('x')),
    'a box is ticked': inField({ type: 'checkbox', field: 'done' }, (page) => click(page, 'input')),
    'a reference is typed': inField(refer, typeInField('P1')),
    'a reference is typed offline': inField(refer, offline(typeInField('P1'))),
    'a reference without scripts is typed': inField(plainRefer, typeInField('P1')),
    'a reference is typed that its list does not know': inField(refer, typeInField('X')),
    'a reference is typed that stands for two rows': inField(refer, typeInField('T')),
    'a reference is chosen in its drop-down': inField(
      { ...refer, options: { ...productSettings, droprefer: 1 } },
      chooseInField,
    ),
    'a row is picked in the reference list': inField(refer, pickForField),
  },
  'In a filter': {
    'a text is typed': inField({ ...text, isfilter: true }, typeInField('x')),
    'a reference is typed': inField(filter, typeInField('P1')),
    'a row is picked in the reference list': inField(filter, pickForField),
  },
  'In the card of a row': {
    'a text is typed': inField(cardOf(text), typeInField('x')),
    'a reference is typed': inField(cardOf(refer), typeInField('P1')),
    'a reference is typed that its list does not know': inField(cardOf(refer), typeInField('X')),
    'a reference is typed that stands for two rows': inField(cardOf(refer), typeInField('T')),
    'a row is picked in the reference list': inField(cardOf(refer), pickForField),
  },
  'On a portal page': referOn(portalRefer),
  'In a portal part': referOn(partRefer),
  'On a big screen': referOn(screenRefer),
}

/**
 * The last telling catches what was written after the final script. The record is read at the end
 * because begin replaces the array while opening.
 */
async function follow<Opened>([open, act]: readonly [() => Promise<Opened>, (opened: Opened) => unknown]) {
  await act(await open())
  await settle()
  tellWritten()
  return record
}

/** Stored scripts rely on what they hear, in which order, and on what is written by then. */
test('a value that comes in one of these ways sets off these scripts, formulas and requests', async () => {
  const lines: string[] = []
  for (const [place, ofPlace] of Object.entries(ways)) {
    lines.push(place)
    // One way after the other: host, record and clock are shared, so two at once would mix their
    // lines.
    for (const [name, way] of Object.entries(ofPlace)) lines.push(`  ${name}`, ...(await follow(way)), '')
  }
  // Any difference in order, arguments or written values fails here, and the stored file changes
  // only when snapshots are updated on purpose.
  await expect(lines.join('\n')).toMatchFileSnapshot('./entered-values.snapshot.txt')
})
