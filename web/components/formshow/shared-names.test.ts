// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, nextTick, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { TableDescriptor } from '@common/design'
import { confirm } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import { createPart } from '@/components/portaldesign/show/zolvapartview/part'
import { dataSetRows } from '@/components/host/data-set-at'
import { itemOf } from '@/components/formitem/item/testing'
import { createFormHost } from '@/components/host/form-host'
import type { FormHost, Host, Row } from '@/components/host/host'
import { hostAround } from '@/components/host/parts'
import { createGrid } from '@/components/zolvatable/create-grid'
import type { Grid } from '@/components/zolvatable/grid'

/*
 * A form on which everything is called like something else: its record has the fields "label", "items" and "region" and
 * the lines "steps" and "costs", and beside it stand lists and queries of these names and a part with grids of the same
 * names. Whatever is done, the server has what was entered.
 */

vi.mock('@/lib/messages')
// The rest of the module stays real; only the call to the server is replaced, and beforeEach gives
// it its answers.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * The tuple also types the model of the random test, so another name here needs lines in
 * StoredRecord too.
 */
const bodies = ['steps', 'costs'] as const
const headFields = ['label', 'items', 'region']

interface StoredRecord {
  head: Row
  steps: Row[]
  costs: Row[]
}

/**
 * The server's memory, by record key. Tests compare with this and not with the form's data, so
 * only what really went out counts.
 */
const stored = new Map<string, StoredRecord>()
/**
 * Crossed by size, these three lines make two rows: wood with S 1 and L 2, and iron with S 3 and
 * no L. The missing cell lets tests enter a price for which no line exists yet.
 */
const firstCosts = [
  { linekey: 'c1', what: 'wood', size: 'S', price: 1 },
  { linekey: 'c2', what: 'wood', size: 'L', price: 2 },
  { linekey: 'c3', what: 'iron', size: 'S', price: 3 },
]
const drafts: Row[] = []
/**
 * Counts for records and lines alike, so a new line never gets the number of a new record or of
 * another new line.
 */
let keys = 0

const itemsOf = (fields: Record<string, string>) =>
  Object.fromEntries(
    Object.entries(fields).map(([field, dbtype]) => [field, { field, title: field, dbtype }]),
  )
/**
 * Marks `linekey` as the key of a line, by which save tells changed lines from new ones.
 */
const lineItems = {
  ...itemsOf({ what: '文本', size: '文本', price: '数字' }),
  linekey: { field: 'linekey', iskey: 1 },
}
/**
 * The order matters: the part gets only the first entry, and the paging test takes the last one as
 * the record's model. Apart from `visit`, each set has a name or a code that a field or the lines
 * of the record also use.
 */
const dataSets = [
  {
    DataType: 'datalist',
    DsCode: 'l1',
    bodyitems: [{ name: 'steps', item: itemsOf({ what: '文本', owner: '文本' }) }],
  },
  { DataType: 'datalist', DsCode: 'l2', bodyitems: [{ name: 'label', item: itemsOf({ what: '文本' }) }] },
  { DataType: 'datalist', DsCode: 'l3', bodyitems: [{ name: 'items', item: itemsOf({ what: '文本' }) }] },
  { DataType: 'userdef', DsCode: 'region' },
  { DataType: 'datamaster', DsCode: 'costs' },
  {
    DataType: 'datamodel',
    DsCode: 'visit',
    TargetCode: 'visit',
    Items: Object.fromEntries(
      headFields.map((field) => [
        field,
        { field, title: field, type: 'string', dbtype: field === 'items' ? 'number' : 'string' },
      ]),
    ),
    bodyitems: bodies.map((name) => ({ name, item: lineItems, bempty: '1' })),
  },
]

/**
 * What is passed as `more` goes into the table and into each of its columns.
 */
const table = (name: string, datasource: string, fields: string[], more: object = {}) => ({
  type: 'table',
  name,
  datasource,
  pagesize: 2,
  cols: fields.map((field) => ({ field, label: field, allownull: true, ...more })),
  ...more,
})
/**
 * Values of `size` become columns and `price` fills them, under names such as `S$price`; `what` is
 * left to tell the rows apart.
 */
const pivoted = { pagetype: 'inner', bpivot: 1, pivotcol: 'size', pivotcol1: 'price' }
const design = {
  form: {},
  list: [
    table('table', 'steps', ['what', 'size'], { pagetype: 'inner' }),
    table('crossed', 'costs', ['what', 'size', 'price'], pivoted),
    table('others', 'steps', ['what', 'owner'], { pagetype: 'remote' }),
    table('labels', 'label', ['what'], { pagetype: 'remote' }),
    table('numbers', 'items', ['what'], { pagetype: 'remote' }),
  ],
}
/**
 * `table` and `crossed` are also names of grids in the form, while `own` exists only here. The
 * part's `steps` is its list and not the record's lines.
 */
const partDesign = {
  form: {},
  list: [
    table('table', 'steps', ['what']),
    table('crossed', 'steps', ['what']),
    table('own', 'steps', ['what']),
  ],
}

/**
 * Stands in for the server's saving: takes head, lines and deleted lines as JSON texts, merges
 * them into the stored record and answers with its key.
 */
function save({ head, body, bodydel }: Record<string, string>): unknown {
  const { keyid, ...values } = JSON.parse(head ?? '') as Row
  // A record without a key is new and gets the next number; one with a key is overwritten.
  const key = String(keyid || ++keys)
  const record = stored.get(key) ?? { head: {}, steps: [], costs: [] }
  record.head = Object.fromEntries(headFields.map((field) => [field, values[field] ?? '']))
  const [sent, gone] = [body, bodydel].map((text) => JSON.parse(text ?? '') as Record<string, Row[]>)
  for (const name of bodies) {
    // Deletions go first, then the sent lines replace or join the rest. A Map keeps the place of a
    // key that is set again, so changed lines stay where they were and new ones come last, an
    // order on which the price lists expected below rely.
    const left = new Map(record[name].map((row) => [row.linekey, row]))
    for (const { linekey } of gone?.[name] ?? []) left.delete(linekey)
    for (const { linekey, what, size, price } of sent?.[name] ?? []) {
      // A line that comes without a key is new. A copied record sends all its lines this way.
      const line = linekey || ++keys
      left.set(line, { linekey: line, what, size, price })
    }
    record[name] = [...left.values()]
  }
  stored.set(key, record)
  return { bsuc: 1, result: { KeyID: key } }
}

/**
 * Keeps the form from changing stored rows through a shared reference. As JSON it also drops
 * properties that are undefined.
 */
const copyOf = <Value>(value: Value) => JSON.parse(JSON.stringify(value)) as Value

function recordOf(key: string, isCopy = false): unknown {
  const { head = {}, steps = [], costs = [] } = copyOf(stored.get(key) ?? {}) as Partial<StoredRecord>
  // A copy loses its line keys, so that saving it creates lines of its own.
  const lines = (rows: Row[]) => rows.map((row) => (isCopy ? { ...row, linekey: null } : row))
  return { bsuc: 1, result: { data: { head: [head], steps: lines(steps), costs: lines(costs) } } }
}

const answers: Record<string, (asked: Record<string, string>) => unknown> = {
  vue_getdesignmodel: () => ({ bsuc: 1, result: { formcontrols: JSON.stringify(design) } }),
  vue_getdesignmodelpart: () => ({ bsuc: 1, result: JSON.stringify(partDesign) }),
  // The part sees only the list `steps`, and the form sees all sets.
  sysrun_formdata: ({ formid }) => ({
    bsuc: 1,
    result: JSON.stringify(formid === 'part' ? dataSets.slice(0, 1) : dataSets),
  }),
  sysrun_voucherdata: ({ key = '' }) => recordOf(key),
  sysrun_copyvouher: ({ key = '' }) => recordOf(key, true),
  sysrun_savevodata: save,
  // Drafts pile up over all tests, but loading answers with the last one only.
  sysrun_savetempdata: ({ data }) => ({ bsuc: 1, result: String(drafts.push({ id: 'd', cdata: data })) }),
  sysrun_loadtempdata: () => ({ bsuc: 1, result: drafts.slice(-1) }),
  // Each row tells which list and which start it was asked for: `steps` from 0 gives "steps 0a"
  // and "steps 0b". The total of 9 makes several pages of two rows.
  sysrun_getvolistdata: ({ typeid = '', start }) => ({
    data: ['a', 'b'].map((end) => ({ keyid: end, what: `${typeid} ${start}${end}`, owner: 'list' })),
    totalCount: 9,
    summary: { what: 7 },
  }),
  // The master row carries `steps` and `keyid` on purpose: taken over blindly, it would overwrite
  // the record's lines and its key.
  sysrun_userdefdata: ({ dscode }) => ({
    bsuc: 1,
    result: dscode === 'region' ? [{ name: 'East' }] : [{ steps: 'master', keyid: 'x', note: 'master' }],
  }),
}

// Fills the store anew with one record. Its lines are the shared `firstCosts`, which stay intact
// because save builds new rows and a new array instead of changing them.
beforeEach(() => {
  vi.spyOn(document.documentElement, 'clientWidth', 'get').mockReturnValue(1366)
  stored.clear()
  stored.set('first', { head: { label: 'lab', items: 4, region: 'East' }, steps: [], costs: firstCosts })
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(confirm).mockResolvedValue(true)
  // An operation without an answer of its own succeeds with an empty list, so the form can ask for
  // more than a test cares about.
  vi.mocked(callOperation).mockImplementation(
    async (name, asked) =>
      answers[name]?.((asked ?? {}) as Record<string, string>) ?? { bsuc: 1, result: [] },
  )
})

/**
 * A timer fires only after the pending promise callbacks, so chains of mocked answers have run by
 * then.
 */
const settle = () => new Promise((done) => setTimeout(done))

/** The grid that its component would make. */
function enterGrid(config: TableDescriptor, host: Host, part: Host | null = null): void {
  // Rows come from the part if there is one, but the grid is registered with `host`, which for a
  // part is the host around it.
  const owner = part ?? host
  const rows = () => owner.data[config.datasource] as Row[]
  const props = reactive({
    config,
    pagetype: 'inner',
    // A getter, since loading may put another array in place; a value read once would leave the
    // grid with the old rows.
    get innerdata() {
      return rows()
    },
  })
  // Detached, as no component is there to own the effects of the grid.
  effectScope(true).run(() => (host.tbrefs[config.name] = createGrid(props, host, part)))
}

/**
 * Loads the form before its grids are made, because its design says which there are, and the part
 * after the form it belongs to. The remote lists come last, when their grids exist.
 */
async function open(): Promise<{ form: FormHost; part: Host }> {
  const form = createFormHost({ name: 'visit' })
  await form.load()
  for (const config of form.gridControls) enterGrid(config, form)
  const part = createPart({ config: reactive({ type: 'portalpart', formid: 'part' }), form })
  await part.load()
  const around = hostAround(part)
  for (const config of part.gridControls) enterGrid(config, around, part)
  for (const name of ['others', 'labels', 'numbers']) form.loadListData(name)
  await settle()
  return { form, part }
}

test('what shares its name with the record keeps its rows apart', async () => {
  const { form, part } = await open()
  const shown = (name: string) => form.tbrefs[name] as unknown as { boundRows: Row[] }
  expect(['others', 'labels', 'numbers'].map((name) => shown(name).boundRows[0]?.what)).toEqual([
    'steps 0a',
    'label 0a',
    'items 0a',
  ])
  // Only `note` comes from the master row; its `steps` and `keyid` must not get in. The lists
  // "label" and "steps" leave the record's field and lines of that name empty.
  expect(form.data).toMatchObject({ steps: [], costs: [], label: '', keyid: '', note: 'master' })
  expect(form.data.items).toBeUndefined()

  const region = {
    type: 'select',
    field: 'region',
    options: { bremote: 1, datasource: 'region', valuename: 'name', labelname: 'name' },
  }
  expect(itemOf(form, region).choices).toEqual([{ value: 'East', label: 'East' }])

  const gridOf = (host: Host, name: string) =>
    (host.tbrefs[name] as { listHost?: Host } | undefined)?.listHost?.formid
  // The form finds its own `table` although the part has one too, and reaches the part's `own`
  // because no grid of the form is called so.
  expect(['table', 'own'].map((name) => gridOf(form, name))).toEqual(['visit', 'part'])
  // Seen from the part it is the other way round: its `table` comes first, and `labels`, which it
  // lacks, is found in the form.
  expect(['table', 'own', 'labels'].map((name) => gridOf(hostAround(part), name))).toEqual([
    'part',
    'part',
    'visit',
  ])
  // With the part's scope its grids go too, so the form no longer finds `own`.
  part.scope.stop()
  expect(form.tbrefs.own).toBeUndefined()
  form.leave()
})

test('a query that is called like lines shows and pages its own rows', async () => {
  const query = table('query', 'costs', ['code'], { pagetype: 'remote' })
  const lines = table('lines', 'costs', ['what'], { pagetype: 'inner' })
  const options = { bremote: 1, datasource: 'costs', valuename: 'code', labelname: 'code' }
  const choice = { type: 'select', field: 'label', options }
  // Collects the start of each request, to prove that turning the page asked the server again.
  const starts: unknown[] = []
  const own: typeof answers = {
    vue_getdesignmodel: () => ({
      bsuc: 1,
      result: { formcontrols: JSON.stringify({ form: {}, list: [query, lines, choice] }) },
    }),
    sysrun_formdata: () => ({
      bsuc: 1,
      result: JSON.stringify([{ DataType: 'userdef', DsCode: 'costs' }, ...dataSets.slice(-1)]),
    }),
    sysrun_userdefdata({ dscode, start }) {
      starts.push(start)
      return { bsuc: 1, result: [{ code: `${dscode} ${start}`, zolva_totalcount: 9 }] }
    },
  }
  // `own` is spread last and so replaces the usual answers of the same name.
  vi.mocked(callOperation).mockImplementation(
    async (name, asked) => ({ ...answers, ...own })[name]?.((asked ?? {}) as Record<string, string>) ?? {},
  )
  const form = createFormHost({ name: 'visit' })
  await form.load()
  await settle()
  await form.loadVoucherData('first')
  // Looks up both tables by their datasource as it stands after loading. Both were designed with
  // "costs", yet one must lead to the query's rows and the other to the record's lines.
  const shown = () => form.gridControls.map(({ datasource }) => dataSetRows(form, datasource))
  const rows = [{ code: 'costs 0' }]
  expect(shown()).toMatchObject([rows, firstCosts])
  // The total that came with the query's row belongs to the query's table alone.
  expect(form.gridControls.map(({ totalcount }) => totalcount)).toEqual([9, undefined])
  const control = form.controls.list.find(({ type }) => type === 'select')
  expect(itemOf(form, control ?? {}).choices).toEqual([{ value: 'costs 0', label: 'costs 0' }])

  // With two rows to a page, page 2 starts at row 2, hence "costs 2".
  form.toPage(2, 'query')
  await settle()
  expect([starts.at(-1), shown()[0]]).toMatchObject([2, [{ code: 'costs 2' }]])
  expect(form.remotedata.costs).toEqual(shown()[0])
  form.leave()
})

/** The same form with more tables of the lines "costs". */
async function openBeside(...tables: object[]): Promise<FormHost> {
  const formcontrols = JSON.stringify({ form: {}, list: [...tables, ...design.list] })
  // Taken before the mock is replaced, as the new answer passes everything but the design on to
  // it.
  const usual = vi.mocked(callOperation).getMockImplementation()
  vi.mocked(callOperation).mockImplementation(async (name, ...asked) =>
    name === 'vue_getdesignmodel' ? { bsuc: 1, result: { formcontrols } } : usual?.(name, ...asked),
  )
  const { form } = await open()
  await form.loadVoucherData('first')
  void form.editVoucher()
  return form
}
const costFields = ['what', 'size', 'price']
/**
 * The same lines crossed the other way: one row for each size, with the columns `wood$price` and
 * `iron$price`. Row S holds the prices of c1 and c3, row L that of c2.
 */
const turned = table('turned', 'costs', costFields, { ...pivoted, pivotcol: 'what' })
const prices = () => stored.get('first')?.costs.map(({ price }) => price)

test('what is entered into a crossed table is stored also where a plain one of the same lines stands before it', async () => {
  const form = await openBeside(table('plain', 'costs', costFields, { pagetype: 'inner' }))
  // Searches anew at each call, since the crossed rows may be rebuilt after an entry.
  const rowOf = (what: string) => form.tbrefs.crossed?.pivotData.find((row) => row.what === what) ?? {}
  Object.assign(rowOf('wood'), { S$price: 7 })
  await form.addRow('plain', 1)
  Object.assign((form.data.costs as Row[]).at(-1) ?? {}, { what: 'iron', size: 'L', price: 5 })
  await nextTick()
  // The line added in the plain table shows up in the crossed one, next to the price that iron
  // already had.
  expect(rowOf('iron')).toMatchObject({ S$price: 3, L$price: 5 })
  Object.assign(rowOf('iron'), { S$price: 8 })
  await form.saveVoucher()
  // In the order of the store: c1 became 7, c2 is untouched, c3 became 8 and the added line comes
  // last.
  expect(prices()).toEqual([7, 2, 8, 5])
  form.leave()
})

test('a row that was chosen in a crossed table is deleted, also after another one has got an entry', async () => {
  const form = await openBeside(turned)
  // The rows are picked before the next entry changes the lines, so deleting must still find what
  // they stood for.
  const chosen = form.tbrefs.turned?.pivotData.filter(({ size }) => size === 'S') ?? []
  Object.assign(form.tbrefs.crossed?.pivotData.find(({ what }) => what === 'iron') ?? {}, { L$price: 4 })
  form.delRow('turned', chosen)
  await form.saveVoucher()
  // Row S stood for c1 and c3, which are gone. Left are c2 and the new line that the entry for
  // iron in size L made.
  expect(prices()).toEqual([2, 4])
  form.leave()
})

test('what is entered into several crossed tables of the same lines is stored, and asked about before it goes', async () => {
  const form = await openBeside(table('plain', 'costs', costFields, { pagetype: 'inner' }), turned)
  // Enters a value as a user does: chooses the row, opens the cell, then types. The value goes
  // into `currow`, which is read after the grid has made its choice, and not into the row that was
  // found.
  const enter = (name: string, sought: Row, field: string, value: unknown) => {
    const grid = form.tbrefs[name] as unknown as Grid
    const [[key, wanted] = ['']] = Object.entries(sought)
    const row = grid.pivotData.find((one) => one[key] === wanted) ?? {}
    grid.setCurrentRow(row)
    grid.setCellEditable(
      row,
      field,
      grid.allColumns.find((column) => column.field === field),
    )
    Object.assign(grid.currow ?? {}, { [field]: value })
  }
  // Nothing new: the table only keeps its row, to which its user comes back.
  enter('turned', { size: 'L' }, 'wood$price', 2)
  enter('crossed', { what: 'wood' }, 'S$price', 7)
  enter('turned', { size: 'L' }, 'wood$price', 8)
  enter('crossed', { what: 'iron' }, 'L$price', 9)
  enter('turned', { size: 'S' }, 'iron$price', 10)
  // No further cell is entered that would end this entry, so it is committed by hand.
  form.tbrefs.turned?.commitCell()
  await nextTick()
  // Scripts write into it.
  expect(form.tbrefs.turned?.pivotData).toContain(form.currentrow)
  await form.saveVoucher()
  // c1 got 7 from one table and c2 got 8 from the other, c3 got 10, and the 9 for iron in size L
  // made a new line at the end.
  expect(prices()).toEqual([7, 8, 10, 9])

  void form.editVoucher()
  expect(form.hasEntries()).toBe(false)
  // Nobody could save two rows that are alike.
  enter('crossed', { what: 'iron' }, 'what', 'wood')
  expect(form.hasEntries()).toBe(true)
  await form.addRow('plain', 1)
  // The row renamed to wood stays beside the real one, even though a change in the plain table
  // makes the lines look different.
  expect(form.tbrefs.crossed?.pivotData.map(({ what }) => what)).toEqual(['wood', 'wood'])
  form.leave()
})

/** Numbers from 0 below 1, the same in each run. */
function numbersFrom(seed: number): () => number {
  // The seed must not be 0, or each number would be 0. Products stay far below the largest exact
  // integer, so no digits are lost.
  let state = seed
  return () => (state = (state * 16807) % 2147483647) / 2147483647
}

/** What the user has entered, as it should be stored. */
type Entered = Record<string, unknown> & Record<(typeof bodies)[number], Row[]>

/**
 * Leaves out keys and lines without `what`, and turns missing values into null, so that lines from
 * the form and from the store compare alike.
 */
const plainLines = (rows: readonly Row[]) =>
  rows
    .filter(({ what }) => what)
    .map(({ what, size, price }) => ({ what, size: size ?? null, price: price ?? null }))

function enteredIn(key: unknown): Entered {
  const { head = {}, steps = [], costs = [] } = (stored.get(String(key)) ?? {}) as Partial<StoredRecord>
  return copyOf({ ...head, steps: plainLines(steps), costs: plainLines(costs) }) as Entered
}

/**
 * The order of lines does not count, so they are compared as sorted texts. This needs the
 * properties in the same order everywhere: what, size, price.
 */
const sorted = (entered: Entered) => ({
  ...entered,
  ...Object.fromEntries(bodies.map((name) => [name, entered[name].map((row) => JSON.stringify(row)).sort()])),
})

test.each([1, 2, 3, 4])('whatever is done on such a form, what was entered is stored (%i)', async (seed) => {
  const { form } = await open()
  const next = numbersFrom(seed)
  // Gives undefined for an empty list, for which the steps on rows check.
  const oneOf = <One>(all: readonly One[]) => all[Math.floor(next() * all.length)] as One
  let count = 0
  // The model: each step changes the form and this side by side, and saving compares it with the
  // store.
  let entered = enteredIn('')
  let draft: Entered | undefined
  // Serves as the message of a failed check, so that the steps leading to it can be read and
  // repeated.
  const done: string[] = []
  const isOpen = () => form.vostate !== 'browse'
  const crossed = () => form.tbrefs.crossed?.pivotData ?? []

  // Steps are drawn without regard to the form's state, so those that need an open record return
  // early when there is none.
  const steps: Record<string, () => unknown> = {
    async add() {
      await form.addVoucher('', 0)
      entered = { label: '', region: '', items: '', steps: [], costs: [] }
    },
    edit: () => isOpen() || !form.data.keyid || form.editVoucher(),
    type() {
      if (!isOpen()) return
      const field = oneOf(headFields)
      entered[field] = form.data[field] = field === 'items' ? ++count : `text ${++count}`
    },
    async addLine() {
      if (!isOpen()) return
      const what = `line ${++count}`
      await form.addRow('table', 1)
      Object.assign((form.data.steps as Row[]).at(-1) ?? {}, { what, size: 'S' })
      entered.steps.push({ what, size: 'S', price: null })
    },
    typeCrossed() {
      const row = isOpen() ? oneOf(crossed()) : undefined
      // Finds the first line of that row. For wood this is size S, so the number goes into
      // `S$price` of the row and into the price of the line.
      const line = row && entered.costs.find(({ what }) => what === row.what)
      if (line) line.price = row[`${String(line.size)}$price`] = ++count
    },
    deleteLine() {
      const row = isOpen() ? oneOf(form.data.steps as Row[]) : undefined
      if (!row) return
      form.delRow('table', [row])
      entered.steps = entered.steps.filter(({ what }) => what !== row.what)
    },
    async save() {
      if (!isOpen()) return
      form.savtimer = false
      await form.saveVoucher()
      expect(form.vostate, done.join()).toBe('browse')
      // By now a new record has its key, under which the store is read.
      expect(sorted(enteredIn(form.data.keyid)), done.join()).toEqual(sorted(entered))
    },
    async copy() {
      const key = oneOf([...stored.keys()])
      await form.copyVoucher(key)
      // Read from the store, since unsaved entries of the record that was open do not belong to
      // the copy.
      entered = enteredIn(key)
    },
    async storeDraft() {
      if (!isOpen()) return
      await form.saveTempData()
      // Remembers the record's key as well, because only a draft of a record that had none is
      // taken up again later.
      draft = copyOf({ ...entered, key: form.data.keyid }) as Entered
    },
    async takeDraft() {
      if (!isOpen() || !draft || draft.key) return
      await form.loadTempData()
      entered = copyOf({ ...draft, key: undefined }) as Entered
    },
    async giveUp() {
      if (!isOpen()) return
      await form.giveUp()
      entered = enteredIn(form.data.keyid)
    },
    // This step and the next two leave the model alone: whatever the lists do, the record must not
    // change.
    refreshList: () => form.refreshList(oneOf(['others', 'labels', 'numbers'])),
    sortList: () => form.loadListData('others', { sort: [{ property: 'what', direction: 'desc' }] }),
    turnPage: () => form.toPage(1 + Math.floor(next() * 4), oneOf(['others', 'labels', 'numbers'])),
  }
  // Begins with a record that has an entry and ends with saving, so each run compares at least
  // once. The steps between are all drawn before the first one runs.
  const names: string[] = [
    'add',
    'type',
    ...Array.from({ length: 60 }, () => oneOf(Object.keys(steps))),
    'save',
  ]
  for (const name of names) {
    done.push(name)
    await steps[name]?.()
    await settle()
    await nextTick()
  }
  // Messages that say "incorrect", "does not exist" or "error" must not have been shown on the
  // way.
  expect(toasts().filter(([, text]) => /不正确|不存在|错误/.test(String(text)))).toEqual([])
  form.leave()
})
