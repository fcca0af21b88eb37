// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, nextTick, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { TableDescriptor } from '@common/design'
import { confirm } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import { createPart } from '@/components/portaldesign/zolvapartview/part'
import { createFormHost } from '@/components/host/form-host'
import type { FormHost, Host, Row } from '@/components/host/host'
import { hostAround } from '@/components/host/parts'
import { createGrid } from '@/components/zolvatable/create-grid'

/*
 * A form on which everything is called like something else: its record has the fields "label", "items" and "region" and
 * the lines "steps" and "costs", and beside it stand lists and queries of these names and a part with grids of the same
 * names. Whatever is done, the server has what was entered.
 */

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

const bodies = ['steps', 'costs'] as const
const headFields = ['label', 'items', 'region']

interface StoredRecord {
  head: Row
  steps: Row[]
  costs: Row[]
}

const stored = new Map<string, StoredRecord>()
const drafts: Row[] = []
let keys = 0

const itemsOf = (fields: Record<string, string>) =>
  Object.fromEntries(Object.entries(fields).map(([field, dbtype]) => [field, { field, title: field, dbtype }]))
const lineItems = {
  ...itemsOf({ what: '文本', size: '文本', price: '数字' }),
  linekey: { field: 'linekey', iskey: 1 },
}
const dataSets = [
  { DataType: 'datalist', DsCode: 'l1', bodyitems: [{ name: 'steps', item: itemsOf({ what: '文本', owner: '文本' }) }] },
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

const table = (name: string, datasource: string, fields: string[], more: object = {}) => ({
  type: 'table',
  name,
  datasource,
  pagesize: 2,
  cols: fields.map((field) => ({ field, label: field, allownull: true, ...more })),
  ...more,
})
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
const partDesign = {
  form: {},
  list: [table('table', 'steps', ['what']), table('crossed', 'steps', ['what']), table('own', 'steps', ['what'])],
}

function save({ head, body, bodydel }: Record<string, string>): unknown {
  const { keyid, ...values } = JSON.parse(head ?? '') as Row
  const key = String(keyid || ++keys)
  const record = stored.get(key) ?? { head: {}, steps: [], costs: [] }
  record.head = Object.fromEntries(headFields.map((field) => [field, values[field] ?? '']))
  const [sent, gone] = [body, bodydel].map((text) => JSON.parse(text ?? '') as Record<string, Row[]>)
  for (const name of bodies) {
    const left = new Map(record[name].map((row) => [row.linekey, row]))
    for (const { linekey } of gone?.[name] ?? []) left.delete(linekey)
    for (const { linekey, what, size, price } of sent?.[name] ?? []) {
      const line = linekey || ++keys
      left.set(line, { linekey: line, what, size, price })
    }
    record[name] = [...left.values()]
  }
  stored.set(key, record)
  return { bsuc: 1, result: key }
}

const copyOf = <Value>(value: Value) => JSON.parse(JSON.stringify(value)) as Value

function recordOf(key: string, isCopy = false): unknown {
  const { head = {}, steps = [], costs = [] } = copyOf(stored.get(key) ?? {}) as Partial<StoredRecord>
  const lines = (rows: Row[]) => rows.map((row) => (isCopy ? { ...row, linekey: null } : row))
  return { bsuc: 1, result: { data: { head: [head], steps: lines(steps), costs: lines(costs) } } }
}

const answers: Record<string, (asked: Record<string, string>) => unknown> = {
  vue_getdesignmodel: () => ({ bsuc: 1, result: { formcontrols: JSON.stringify(design) } }),
  vue_getdesignmodelpart: () => ({ bsuc: 1, result: JSON.stringify(partDesign) }),
  sysrun_formdata: ({ formid }) => ({
    bsuc: 1,
    result: JSON.stringify(formid === 'part' ? dataSets.slice(0, 1) : dataSets),
  }),
  sysrun_voucherdata: ({ key = '' }) => recordOf(key),
  sysrun_copyvouher: ({ key = '' }) => recordOf(key, true),
  sysrun_savevodata: save,
  sysrun_savetempdata: ({ data }) => ({ bsuc: 1, result: String(drafts.push({ id: 'd', cdata: data })) }),
  sysrun_loadtempdata: () => ({ bsuc: 1, result: drafts.slice(-1) }),
  sysrun_getvolistdata: ({ typeid = '', start }) => ({
    data: ['a', 'b'].map((end) => ({ keyid: end, what: `${typeid} ${start}${end}`, owner: 'list' })),
    totalCount: 9,
    summary: { what: 7 },
  }),
  sysrun_userdefdata: ({ dscode }) => ({
    bsuc: 1,
    result: dscode === 'region' ? [{ name: 'East' }] : [{ steps: 'master', keyid: 'x', note: 'master' }],
  }),
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(confirm).mockResolvedValue(true)
  vi.mocked(callOperation).mockImplementation(
    async (name, asked) => answers[name]?.((asked ?? {}) as Record<string, string>) ?? { bsuc: 1, result: [] },
  )
})

const settle = () => new Promise((done) => setTimeout(done))

/** The grid that its component would make. */
function enterGrid(config: TableDescriptor, host: Host, part: Host | null = null): void {
  const owner = part ?? host
  const rows = () => owner.data[config.datasource] as Row[]
  const props = reactive({
    config,
    pagetype: 'inner',
    get innerdata() {
      return rows()
    },
  })
  effectScope(true).run(() => (host.tbrefs[config.name] = createGrid(props, host, part)))
}

async function open(): Promise<{ form: FormHost; part: Host }> {
  const form = createFormHost({ name: 'visit' })
  form.ismobile = false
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
  expect(form.data).toMatchObject({ steps: [], costs: [], label: '', keyid: '', note: 'master' })
  expect(form.data.items).toBeUndefined()

  const gridOf = (host: Host, name: string) => (host.tbrefs[name] as { listHost?: Host } | undefined)?.listHost?.formid
  expect(['table', 'own'].map((name) => gridOf(form, name))).toEqual(['visit', 'part'])
  expect(['table', 'own', 'labels'].map((name) => gridOf(hostAround(part), name))).toEqual(['part', 'part', 'visit'])
  part.scope.stop()
  expect(form.tbrefs.own).toBeUndefined()
  form.leave()
})
