import './page'
import '@/lib/test-page'
import { randomUUID } from 'node:crypto'
import { afterAll, expect, test, vi } from 'vitest'
import { requestHeader } from '@common/request-names'
import { confirm, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { commands } from '@/components/host/commands'
import { drafts } from '@/components/host/drafts'
import { edits } from '@/components/host/edits'
import type { BodyRow, FormHost, Row } from '@/components/host/host'
import { record } from '@/components/host/record'
import { save } from '@/components/host/save'
import { fakeHost } from '@/components/host/testing'
import { storeFormFile } from '../../server/setup/form-files'
import { startTestServer } from '../../server/testing'

// The rest of the module stays real. The mocked function does nothing until `network` gives it
// something to do.
vi.mock('@/lib/request/operation', async (original) => ({ ...(await original()), callOperation: vi.fn() }))
vi.mock('@/lib/messages')
// Any question that the client asks through `confirm` is agreed to, so no course stops at one.
vi.mocked(confirm).mockResolvedValue(true)

const server = startTestServer()
const { db, ask, signIn } = server
afterAll(server.stop)
const datasets = [{ kind: 'datamodel', code: 'order', model: 'order' } as const]
storeFormFile(db, 'orders', { title: '订单', datasets, design: { form: {}, list: [] } })
const writer = signIn('chenhai')

/** The same numbers for the same seed, so that a course that fails can be walked again. */
function numbersFrom(seed: number): (below: number) => number {
  // Spreads neighbouring seeds far apart. The first sum brings the state back to 32 bits: seed 1
  // starts at 2654435761 and has 191034278 after it.
  let state = seed * 2654435761
  return (below) => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // The shift makes the number unsigned, so the rest lies between 0 and `below` - 1. `below`
    // must not be 0, as the rest would be NaN.
    return ((mixed ^ (mixed >>> 14)) >>> 0) % below
  }
}

/**
 * “Unheard” is carried out by the server while the page gets an error. “Lost” never arrives. “Held
 * up” gives the page an error now and may arrive later. “Sent twice” arrives two times, and the
 * page hears the second answer.
 */
type Fate = 'answered' | 'unheard' | 'lost' | 'held up' | 'sent twice'

/** Between page and server: what becomes of the requests that change something. */
function network() {
  const late: (() => Promise<unknown>)[] = []
  const state = { fate: 'answered' as Fate }
  vi.mocked(callOperation).mockImplementation(async (name, params = {}) => {
    const sent = Object.entries(params).filter(([, value]) => value !== undefined)
    // Fields without a value are left out, null goes as an empty text, and all else as text.
    const values = Object.fromEntries(sent.map(([key, value]) => [key, String(value ?? '')]))
    // Made once per call and not in `send`, so that a doubled or late request carries the same id
    // as its first sending.
    const headers = { ...writer, [requestHeader]: `${randomUUID()} 1` }
    const send = async () => (await ask(name, values, headers)).json()
    // Fates fall on operations with “save” in their name. The others are answered at once,
    // whatever the state says.
    const fate = /save/.test(name) ? state.fate : 'answered'
    if (fate === 'held up') late.push(send)
    if (fate === 'unheard' || fate === 'sent twice') await send()
    if (fate === 'answered' || fate === 'sent twice') return send() as never
    // Reached by unheard, lost and held up alike: the page sees the same failure and can't tell
    // whether the server has stored anything.
    throw new TransportError('status', 502)
  })
  return { state, late }
}

function openPage(): FormHost {
  const items = (fields: string[]) =>
    Object.fromEntries(fields.map((field) => [field, { field, type: 'string', title: field }]))
  const host = fakeHost([edits, record, save, drafts, commands], {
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
    setButtonName: () => undefined,
    setReferFieldValues: () => Promise.resolve(),
    addRow: () => Promise.resolve(undefined),
    getApproveData: () => Promise.resolve(),
  })
  const lineItems = { ...items(['cproduct', 'cmemo']), linekey: { field: 'linekey', iskey: 1 } }
  // The lines and their fields are set by hand on the finished host. `linekey` is marked as their
  // key.
  host.bodyitems.order_lines = { type: 'datamodel', dscode: 'order', items: lineItems }
  host.data.order_lines = []
  return host
}

const linesOf = (host: FormHost) => host.data.order_lines as BodyRow[]
const newLine = (cproduct: string): BodyRow => ({ cproduct, linekey: null, sys_zolvaflag: '1' })
const count = (table: string) =>
  db.one<{ count: number }>(`select count(*) as count from ${table}`)?.count ?? 0

/** What people read in a record; nobody sees whether an empty field holds nothing. */
const textsOf = (head: Row = {}, lines: readonly Row[]) => ({
  head: [head.ccontact || '', head.cmemo || ''],
  lines: lines.map(({ cproduct, cmemo }) => [cproduct, cmemo || ''].join()).sort(),
})
const shownBy = (host: FormHost) => textsOf(host.data, linesOf(host))
const storedUnder = (key: string) =>
  textsOf(
    db.one('select * from vo_order where keyid = ?', key),
    db.all('select * from vb_order_lines where headid = ?', key),
  )

/** Changes something as people and scripts do. */
function change(host: FormHost, pick: (below: number) => number, deleted: BodyRow[]): void {
  const lines = linesOf(host)
  // With no lines, `pick` gets 1 instead of 0 and `line` is undefined, which the acts below allow
  // for.
  const line = lines[pick(lines.length || 1)]
  const text = ['', 'a', 'b'][pick(3)]
  const acts = [
    () => (host.data.ccontact = text),
    () => (host.data.cmemo = [undefined, 'x'][pick(2)]),
    () => line && (line.cmemo = text),
    () => lines.push(newLine(`P${pick(9)}`)),
    () => {
      // unnumbered
      if (!line || lines.length < 2) return
      // Grids note it, scripts don't.
      lines.splice(lines.indexOf(line), 1)
      // Kept so that a later act can put the same object back, as somebody does who changes their
      // mind.
      deleted.push(line)
      if (pick(2)) host.bodydeldata.order_lines = [...(host.bodydeldata.order_lines ?? []), line]
    },
    () => deleted.length && lines.push(...deleted.splice(0, 1)),
    // A script puts copies in the place of all lines.
    () => (host.data.order_lines = lines.map((row) => ({ ...row }))),
  ]
  acts[pick(acts.length)]?.()
}

/**
 * “Unheard” has two of the six places, since that is where a second save could store a record
 * twice.
 */
const fates = ['answered', 'unheard', 'unheard', 'lost', 'held up', 'sent twice'] as const
const steps = 12

/** One record from its first entry to the save that is answered, and whatever comes late. */
async function walk(seed: number): Promise<void> {
  const pick = numbersFrom(seed)
  const { state, late } = network()
  const course: unknown[] = [seed]
  // Gives the seed, the acts with their fates and the last failure shown, which is what is needed
  // to walk a failed course again.
  const told = () => JSON.stringify([...course, vi.mocked(toast.failure).mock.lastCall])
  let records = count('vo_order')
  let deleted: BodyRow[] = []
  let host = openPage()
  const otherWindows: FormHost[] = []

  async function saveNow(): Promise<void> {
    host.savtimer = false
    await host.saveVoucher()
  }
  /** Opens the draft in another window, and goes on in one of both. */
  async function leave(): Promise<void> {
    // Without a stored draft there is nothing to open, and the walk stays in its window.
    const [draft] = db.all<{ id: string; content: string }>('select * from drafts')
    if (!draft) return
    const other = openPage()
    await other.loadTempData1({ id: draft.id, cdata: draft.content, ddate: '', cformid: 'orders' })
    // One time in three the walk stays where it is and the new window is left behind; otherwise
    // the old one is. Windows left behind try to save at the end.
    if (!pick(3)) return void otherWindows.push(other)
    otherWindows.push(host)
    host = other
    // These rows belong to the window just left and must not turn up in the other.
    deleted = []
  }

  host.beginEdit('add')
  linesOf(host).push(newLine('P1'), newLine('P2'))
  if (pick(2)) {
    await saveNow()
    if (pick(2)) host.beginEdit('edit')
    else {
      // The first record is finished when its copy begins, so it joins the base. From 0 records,
      // saving and copying ends with 2, and 2 - 1 is the one expected. An edited record needs no
      // such step, as it stays the same one.
      records++
      await host.copyVoucher(host.data.keyid)
    }
  }
  let shown = shownBy(host)
  // The host goes to “browse” once a save has got through, and that ends the course.
  for (let step = 0; host.vostate !== 'browse'; step++) {
    // From step 12 on, the walk does nothing but save, with an answer. The check at the end of the
    // loop allows three such tries, steps 12 to 14.
    const isLast = step >= steps
    const fate = isLast ? 'answered' : (fates[pick(fates.length)] ?? 'answered')
    const act = isLast ? 9 : pick(10)
    course.push([act, fate])
    state.fate = fate
    // Of ten numbers, 0 to 4 change something, 5 lets a held-up request arrive, 6 and 7 save a
    // draft, 8 and 9 save the record.
    if (act < 5) change(host, pick, deleted)
    else if (act === 5) await late.splice(pick(late.length || 1), 1)[0]?.()
    else if (act < 8) {
      await host.saveTempData()
      // What didn't arrive is no draft that anybody would leave the page for.
      if (fate !== 'lost' && fate !== 'held up' && pick(2)) await leave()
    } else {
      // Read before the save, so that after the loop it holds what the page showed when the
      // successful save began.
      shown = shownBy(host)
      await saveNow()
    }
    expect(count('drafts'), told()).toBeLessThan(2)
    expect(step, told()).toBeLessThan(steps + 3)
  }
  // Requests still held up arrive after the record is finished. They must neither add a record nor
  // alter the stored one.
  for (const send of late) await send()
  // Has to be read here, because the loop below uses `host` for the other windows.
  const { keyid } = host.data
  for (host of otherWindows) {
    // Where nobody has entered anything, a window goes to the newer record by itself, under a mask.
    await host.coming?.shown
    if (host.vostate === 'browse') continue
    linesOf(host).push(newLine('late'))
    await saveNow()
    // A window left behind holds an outdated state, so its save must not go through, even with an
    // answer.
    expect(host.vostate, told()).not.toBe('browse')
  }
  expect([count('vo_order') - records, count('drafts')], told()).toEqual([1, 0])
  expect(storedUnder(keyid), told()).toEqual(shown)
}

test('an unanswered save stays with its record when a script begins the next one at once', async () => {
  const { state } = network()
  const host = openPage()
  const enter = (ccontact: string) => {
    host.beginEdit('add')
    host.data.ccontact = ccontact
    linesOf(host).push(newLine('P1'))
  }
  const records = count('vo_order')
  enter('甲')
  state.fate = 'unheard'
  // Taken before the next line replaces it for one call, so that the request still goes through
  // the network with its fate.
  const send = vi.mocked(callOperation).getMockImplementation()
  vi.mocked(callOperation).mockImplementationOnce((...request) => {
    // Begins the second record while the request of the first is under way, before its failure
    // comes back.
    enter('乙')
    return send?.(...request) as never
  })
  await host.saveVoucher()
  state.fate = 'answered'
  host.savtimer = false
  await host.saveVoucher()
  // Both records must be there, each once: the first wasn't heard of but mustn't be taken for the
  // second.
  expect(count('vo_order')).toBe(records + 2)
})

test('whatever is lost or late, a record is stored once, as its page showed it', async () => {
  for (let seed = 1; seed <= 250; seed++) await walk(seed)
})
