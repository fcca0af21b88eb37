import './page-without-browser'
import '@/lib/test-page'
import { afterAll, expect, test, vi } from 'vitest'
import type { Draft } from '@common/wire/form'
import { isLine } from '@/lib/lines'
import { confirm, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { drafts } from '@/components/host/drafts'
import { edits } from '@/components/host/edits'
import type { BodyRow, FormHost } from '@/components/host/host'
import { record } from '@/components/host/record'
import { save } from '@/components/host/save'
import { fakeHost } from '@/components/host/testing'
import { storeFormFile } from '../server/setup/form-files'
import { startTestServer } from '../server/testing'

vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))
vi.mock('@/lib/messages')
vi.mocked(confirm).mockResolvedValue(true)

const server = startTestServer()
const { db, ask, signIn } = server
afterAll(server.stop)
const datasets = [{ kind: 'datamodel', code: 'order', model: 'order' } as const]
storeFormFile(db, 'orders', { title: '订单', datasets, design: { form: {}, list: [] } })
const writer = signIn('chenhai')

/** The same numbers for the same seed, so that a course that fails can be walked again. */
function numbersFrom(seed: number): (below: number) => number {
  let state = seed * 2654435761
  return (below) => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) % below
  }
}

type Fate = 'answered' | 'unheard' | 'lost' | 'held up' | 'sent twice'

/** Between page and server: what becomes of the requests that change something. */
function network() {
  const late: (() => Promise<unknown>)[] = []
  let names = 0
  const state = { fate: 'answered' as Fate }
  vi.mocked(callOperation).mockImplementation(async (name, params = {}) => {
    const sent = Object.entries(params).filter(([, value]) => value !== undefined)
    const values = Object.fromEntries(sent.map(([key, value]) => [key, String(value ?? '')]))
    const headers = { ...writer, requestname: `${Math.random().toString(36).slice(2)}-${++names} 1` }
    const send = async () => (await ask(name, values, headers)).json()
    const fate = /save/.test(name) ? state.fate : 'answered'
    if (fate === 'held up') late.push(send)
    if (fate === 'unheard' || fate === 'sent twice') await send()
    if (fate === 'answered' || fate === 'sent twice') return send() as never
    throw new TransportError('status', 502)
  })
  return { state, late }
}

function openPage(): FormHost {
  const items = (fields: string[]) =>
    Object.fromEntries(fields.map((field) => [field, { field, type: 'string', title: field }]))
  const host = fakeHost([edits, record, save, drafts], {
    formid: 'orders',
    voucherinfo: { voucherno: 'order', bodys: ['order_lines'], autocode: true, keyfield: 'ccode' },
    headitems: items(['ccode', 'ccontact', 'cmemo']),
    gridControls: [{ name: 'grid', datasource: 'order_lines', cols: [] }],
    savesonce: true,
    checkValidate: () => true,
    clearValidate: () => undefined,
    setApproveInfo: () => undefined,
    setButtonStatus: () => undefined,
    setRules: () => undefined,
    getApproveData: () => Promise.resolve(),
  })
  const lineItems = { ...items(['cproduct', 'cmemo']), linekey: { field: 'linekey', iskey: 1 } }
  host.bodyitems.order_lines = { type: 'datamodel', dscode: 'order', items: lineItems }
  host.data.order_lines = []
  return host
}

const linesOf = (host: FormHost) => host.data.order_lines as BodyRow[]
const shownBy = ({ data, ...host }: FormHost) => ({
  head: [data.ccontact || null, data.cmemo || null],
  lines: linesOf({ data, ...host } as FormHost)
    .filter(isLine)
    .map(({ cproduct, cmemo }) => `${String(cproduct)} ${String(cmemo ?? '')}`)
    .sort(),
})
function storedUnder(key: string) {
  const head = db.one<{ ccontact: string; cmemo: string }>('select * from vo_order where keyid = ?', key)
  const lines = db.all<{ cproduct: string; cmemo: string }>(
    'select * from vb_order_lines where headid = ?',
    key,
  )
  return {
    head: [head?.ccontact || null, head?.cmemo || null],
    lines: lines.map(({ cproduct, cmemo }) => `${cproduct} ${cmemo ?? ''}`).sort(),
  }
}

/** Changes something as people and scripts do. */
function change(host: FormHost, pick: (below: number) => number, deleted: BodyRow[]): void {
  const lines = linesOf(host)
  const line = lines[pick(lines.length || 1)]
  const text = ['', 'a', 'b'][pick(3)]
  const acts = [
    () => (host.data.ccontact = text),
    () => (host.data.cmemo = [undefined, 'x'][pick(2)]),
    () => line && (line.cmemo = text),
    () => lines.push({ cproduct: `P${pick(9)}`, linekey: null, sys_zolvaflag: '1' }),
    () => {
      if (!line || lines.length < 2) return
      lines.splice(lines.indexOf(line), 1)
      deleted.push(line)
      if (pick(2)) host.bodydeldata.order_lines = [...(host.bodydeldata.order_lines ?? []), line]
    },
    () => deleted.length && lines.push(...deleted.splice(0, 1)),
    // A script puts copies in the place of all lines.
    () => (host.data.order_lines = lines.map((row) => ({ ...row }))),
  ]
  acts[pick(acts.length)]?.()
}

const fates: Fate[] = ['answered', 'unheard', 'unheard', 'lost', 'held up', 'sent twice']

async function walk(seed: number): Promise<void> {
  const pick = numbersFrom(seed)
  const { state, late } = network()
  const countRecords = () => db.one<{ count: number }>('select count(*) as count from vo_order')?.count ?? 0
  const countDrafts = () => db.one<{ count: number }>('select count(*) as count from drafts')?.count ?? 0
  const steps: unknown[] = []
  const saveNow = async (host: FormHost) => {
    host.savtimer = false
    await host.saveVoucher()
  }

  let host = openPage()
  host.beginEdit('add')
  host.data.ccontact = 'first'
  linesOf(host).push(
    { cproduct: 'P1', linekey: null, sys_zolvaflag: '1' },
    { cproduct: 'P2', linekey: null, sys_zolvaflag: '1' },
  )
  const isStored = pick(2) > 0
  if (isStored) {
    await saveNow(host)
    host.beginEdit('edit')
  }
  const before = countRecords() - Number(isStored)

  let deleted: BodyRow[] = []
  let shown = shownBy(host)
  for (let step = 0; step < 12 || host.vostate !== 'browse'; step++) {
    if (host.vostate === 'browse') break
    state.fate = step < 12 ? (fates[pick(fates.length)] ?? 'answered') : 'answered'
    const act = step < 12 ? pick(10) : 9
    steps.push([act, state.fate])
    if (act < 5) change(host, pick, deleted)
    else if (act === 5) await late.splice(pick(late.length || 1), 1)[0]?.()
    else if (act < 8) {
      await host.saveTempData()
      const [draft] = db.all<{ id: string; content: string }>('select * from drafts')
      if (!draft || pick(2)) continue
      // What was put aside last is what the person goes on with.
      if (state.fate === 'lost' || state.fate === 'held up') continue
      host = openPage()
      deleted = []
      await host.loadTempData1({ id: draft.id, cdata: draft.content } as Draft)
    } else {
      shown = shownBy(host)
      await saveNow(host)
    }
    expect(countDrafts(), JSON.stringify([seed, steps])).toBeLessThan(2)
    expect(step, JSON.stringify([seed, steps, vi.mocked(toast.failure).mock.lastCall])).toBeLessThan(16)
  }
  state.fate = 'answered'
  for (const send of late) await send()
  const told = JSON.stringify([seed, steps])
  expect([countRecords() - before, countDrafts()], told).toEqual([1, 0])
  expect(storedUnder(host.data.keyid), told).toEqual(shown)
}

test('whatever is lost or late, a record is stored once, as its page showed it', async () => {
  for (let seed = 1; seed <= 200; seed++) await walk(seed)
})
