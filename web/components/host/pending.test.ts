// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toRaw } from 'vue'
import * as kit from '@/kit/feedback'
import { asked } from '@/kit/mask'
import { tracked } from '@/lib/request/tracking'
import { compileScript } from '@/lib/scripts/compile'
import { beforeInitEvent } from './events'
import type { FormHost, Row } from './host'
import { scriptsOn } from './scripts'
import { fakeHost, showNext } from './testing'

// Functions of the module become mocks that return undefined until a test gives them something to
// do. formOf does that for confirmBox, and the file test does it for toast.
vi.mock('@/kit/feedback')

beforeEach(() => {
  // The waits tested here last up to 90 seconds, so nothing that hangs on a timer ends before a
  // test moves the clock. Awaiting a save that still waits for something, without moving the clock
  // beside it, would hang the test.
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => (await pause(500), Response.json('fetched')))
})
afterEach(() => {
  // What the last task has worked for is forgotten with the next one.
  vi.advanceTimersByTime(1)
  // The real clock comes back only after the step above, because a timer still pending on the fake
  // clock is not run any more once that is gone.
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Scripts reach this list as this.order and the save writes to it directly, so its sequence shows
 * who waited for whom. formOf puts a new array here and gives the same one to the host. A second
 * formOf in one test would therefore cut the first host's scripts off from what is checked.
 */
let order: string[] = []
const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))
const request = (milliseconds: number) => tracked(pause(milliseconds))

/** A form whose "save" waits for the whole record and then says how it is. */
function formOf(members: Partial<FormHost> = {}): FormHost {
  order = []
  // The user takes longer over a script's question than anybody waits for a script.
  vi.mocked(kit.confirmBox).mockImplementation(async ({ text }) =>
    text === '好?' ? asked(() => pause(30_000).then(() => true)) : !order.push('asked'),
  )
  const host = fakeHost([], members)
  const saveVoucher = async () => void order.push(`save: ${await host.pending.settled()}`)
  return Object.assign(host, { saveVoucher, pause, request, order })
}

/**
 * The body runs with the host's members on `this`, and may use await. The result can be undefined,
 * which is why callers write ?.() after it.
 */
const scriptOf = (host: object, body: string) =>
  compileScript({ owner: 'form', name: 'script', body, async: true, host })

const runStartScript = (host: FormHost, beforevoucherinit: string) =>
  scriptsOn(host, [beforeInitEvent], { beforevoucherinit }, { owner: 'form', host }).beforeFormInit?.()

// Patience of 10 seconds divides the rows. A pause of 5000 ms stays below it, and two requests of
// 900 ms are waited for one after the other. A timeout of 300 ms counts because it is within the
// 1000 ms that a save allows. A pause of 60000 ms exceeds patience, so the user is asked, the save
// ends as "stuck", and the script still finishes afterwards.
test.each<[string, string, string[]]>([
  ['a slow script', 'await this.pause(5000); this.order.push("script")', ['script', 'save: whole']],
  [
    'the callbacks of its requests, and what they ask',
    'this.request(900).then(() => this.request(900)).then(() => this.order.push("script"))',
    ['script', 'save: whole'],
  ],
  [
    'what it puts off for a moment',
    'setTimeout(() => this.order.push("script"), 300)',
    ['script', 'save: whole'],
  ],
  [
    'the answer to its question, and all that follows',
    'this.confirm("好?", async () => { await this.pause(1500); this.order.push("script") })',
    ['script', 'save: whole'],
  ],
  [
    'no question whose answer saves',
    'this.confirm("好?", () => this.saveVoucher())',
    ['save: whole', 'save: whole'],
  ],
  [
    'the user to decide when one takes too long',
    'await this.pause(60000); this.order.push("script")',
    ['asked', 'save: stuck', 'script'],
  ],
  [
    'no script that saves itself, however late',
    'await this.pause(1000); await this.saveVoucher(); await this.pause(60000); this.order.push("script")',
    ['save: whole', 'save: whole', 'script'],
  ],
])('a save waits for %s', async (_, body, expected) => {
  const host = formOf()
  void host.pending.during(() => scriptOf(host, body)?.())
  // The save starts while the script is already at work, and neither is awaited, since both can
  // only end when the next line moves the clock.
  void host.saveVoucher()
  await vi.runAllTimersAsync()
  expect(order).toEqual(expected)
})

// Files have 60 seconds instead of 10, and are waited for before scripts are. So 30 seconds pass
// without a question, although the surrounding work lasts just as long. After 90 seconds the save
// has already ended as "stuck" with a toast, and "asked" is missing from the list because the step
// that asks is never reached.
test.each<[string, number, string[]]>([
  ['however slow it is, without a question', 30_000, ['arrived', 'save: whole']],
  ['for a minute, and never goes on without it', 90_000, ['附件“photo.jpg”还没有', 'save: stuck', 'arrived']],
])('a save waits for a file %s', async (_, time, expected) => {
  const host = formOf()
  // Sixteen characters reach just past the file name, enough to recognise the message without
  // repeating its whole wording.
  vi.mocked(kit.toast).mockImplementation(async (text) => void order.push(text.slice(0, 16)))
  const send = () => pause(time).then(() => order.push('arrived'))
  void host.pending.during(() => host.pending.uploading('photo.jpg', send))
  void host.saveVoucher()
  await vi.runAllTimersAsync()
  expect(order).toEqual(expected)
})

// What a row's function returns is handed to showNext as the start of the next record. Only the
// last row passes the identity on, which makes it the same record read again. The others give an
// object without an identity, even the string '2' once Object has wrapped it, or set isgivenup,
// and then no record follows.
test.each<[string, FormHost['vostate'], (host: FormHost) => unknown, string]>([
  ['not for one that is being given up', 'edit', (host) => Object.assign(host, { isgivenup: true }), 'left'],
  ['not for the next one', 'browse', (host) => (host.data.keyid = '2'), 'left'],
  ['not for what is stored in its place', 'edit', () => undefined, 'left'],
  ['for one that was only read again', 'browse', ({ record }) => ({ identity: record.identity }), 'whole'],
])('what has waited for a record goes on %s', async (_, vostate, leave, expected) => {
  const host = formOf({ vostate })
  void host.pending.during(() => pause(1000))
  void host.saveVoucher()
  // Leaving has to come after the save has begun: settle notes the record at once when it is
  // called, and compares at the end. With the order reversed it would note the new record and find
  // nothing left.
  const start = leave(host)
  if (!host.isgivenup) showNext(host, Object(start) as object)
  await vi.runAllTimersAsync()
  expect(order).toEqual([`save: ${expected}`])
})

// Both saves meet the same lost entry, but "found" may appear only once. The first repeats the
// look-up as work of the ledger, and the second finds that work under way and waits for it.
test('a save waits for a lost look-up that another one repeats', async () => {
  const host = formOf()
  const { pending, data: target } = host
  async function again(): Promise<void> {
    // The list is emptied before the first await, so the second save no longer sees the entry and
    // doesn't ask again.
    pending.lost = []
    await pause(500)
    order.push('found')
  }
  pending.lost = [{ target, field: 'who', isStale: () => false, again }]
  for (let count = 0; count < 2; count++) void host.saveVoucher()
  await vi.runAllTimersAsync()
  expect(order).toEqual(['found', 'save: whole', 'save: whole'])
})

// Five steps of 6000 ms make 30 seconds, three times the patience. Each stepDone starts the 10
// seconds afresh, and no single step uses them up, so the user is not asked.
test('a save waits for long work as long as that gets on', async () => {
  const host = formOf()
  void host.pending.during(async () => {
    for (let step = 0; step < 5; step++) {
      await pause(6000)
      host.pending.stepDone()
    }
  })
  await Promise.all([host.saveVoucher(), vi.runAllTimersAsync()])
  expect(order).toEqual(['save: whole'])
})

// The paste awaits the script, and the script's save awaits the paste. The ledger breaks the
// circle: when the script asks for the whole record, the inner during ends without an answer, the
// paste finishes its 500 ms, and only then does the save go through.
test('a script that saves during a paste lets the paste go on, and gets all of it saved', async () => {
  const host = formOf()
  void host.pending.during(async () => {
    await host.pending.during(() => scriptOf(host, 'await this.saveVoucher(); this.order.push("script")')?.())
    await pause(500)
    order.push('pasted')
  })
  await vi.runAllTimersAsync()
  expect(order).toEqual(['pasted', 'save: whole', 'script'])
})

test('a script that has opened a dialog may wait for its user, and then nobody waits for it', async () => {
  const host = formOf({ showDialog: vi.fn() })
  void host.pending.during(() => scriptOf(host, 'this.showDialog({}); await this.pause(60000)')?.())
  // The clock is not moved here, so this line returns only if the save waits for no timer at all,
  // least of all for the script's 60 seconds.
  await host.saveVoucher()
  expect(order).toEqual(['save: whole'])
})

// The names tell which record was written to. The first two scripts add to 甲 at 500 ms, after it
// has left, giving "甲!" and "甲!!". The third asked for the next record itself and goes along with
// it, so it gives "乙!". A single "!" on the page proves that no other script reached the new
// record. Adding a row is dropped as well, while isBusy belongs to the page and is still set.
test('a script whose record has left the page writes into that one alone, unless it has asked for the next', async () => {
  const host = formOf({ loadVoucherData: async () => void (await pause(200)), addRow: vi.fn() })
  host.data.name = '甲'
  const write = 'await this.pause(500); this.data.name += "!"; this.order.push(this.data.name)'
  const rest = 'await this.addRow("lines"); this.isBusy = false'
  void host.pending.during(() => scriptOf(host, `${write}; ${rest}`)?.())
  void host.pending.during(() => scriptOf(host, `const { data } = this; ${write}; data.name += "!"`)?.())
  void host.pending.during(() => scriptOf(host, `await this.loadVoucherData("2"); ${write}`)?.())
  // Nobody can know of what this one still waits for.
  void host.pending.during(() => scriptOf(host, `this.pause(500).then(() => { this.data.name += "!" })`)?.())
  await vi.advanceTimersByTimeAsync(100)
  showNext(host)
  host.data.name = '乙'
  await vi.runAllTimersAsync()
  expect(order).toEqual(['甲!', '甲!!', '乙!'])
  expect(host.data.name).toBe('乙!')
  expect(host.addRow).not.toHaveBeenCalled()
  expect(host).toMatchObject({ isBusy: false })
})

// At 3000 ms the script's own run has long ended. The timeout has kept the tie to the record and
// gives it back to the run, and as both readings keep the identity, the record does not count as
// left.
test('a script goes on with a record that is only read again, however late', async () => {
  const host = formOf({ loadVoucherData: vi.fn() })
  const body = 'setTimeout(() => { this.data.name = "late"; this.loadVoucherData("2") }, 3000)'
  void host.pending.during(() => scriptOf(host, body)?.())
  await vi.advanceTimersByTimeAsync(100)
  for (let times = 0; times < 2; times++) showNext(host, { identity: host.record.identity })
  await vi.runAllTimersAsync()
  expect(host.data.name).toBe('late')
  expect(host.loadVoucherData).toHaveBeenCalledExactlyOnceWith('2')
})

test.each([true, false])(
  'what a load script brings late says nothing of the next reading, of the same record: %s',
  async (isSame) => {
    const host = formOf({ setButtonDisabled: vi.fn(), loadListData: vi.fn() })
    host.voucherinfo.voucherno = 'order'
    host.headitems = { client: { field: 'client', title: '', type: 'string' } }
    // Some scripts fetch once what stands beside all records.
    const load = `const time = this.times.shift(); await this.request(time)
      this.data.client += '!'; this.data.credit = time; if (time > 2000) this.data.rates = 'all'
      this.setButtonDisabled(['button_edit'], time > 2000); this.loadListData('history', { time })`
    Object.assign(host, { times: [3000, 1000], load: scriptOf(host, load) })
    const button = scriptOf(
      host,
      `await this.request(3500); this.data.credit = 'of ' + this.data.client
      this.loadListData('history', { time: 0 })`,
    )
    // The readings start at 0 and 100 ms, and their answers come at 3000 and 1100 ms, so the older
    // one arrives last. It may add rates, which the newer one doesn't set, but must not put a
    // second "!" on the client or turn credit back to 3000.
    for (const client of ['甲', '乙']) {
      showNext(host, isSame ? { identity: host.record.identity } : {})
      host.data.client = client
      // The order of nesting matters: during takes over from afterReading that the work belongs to
      // a reading. The button script below runs without that mark, so a new reading of the same
      // record doesn't make it out of date.
      void host.pending.afterReading(() => host.pending.during(() => host.load?.()))
      if (client === '甲') void host.pending.during(() => button?.())
      await vi.advanceTimersByTimeAsync(100)
    }
    // This stops at 3300 ms, after the late answer of the first reading and before the button
    // script goes on at 3500 ms, so the two effects on credit can be checked apart.
    await vi.advanceTimersByTimeAsync(3100)
    expect(host.data).toMatchObject({ client: '乙!', credit: 1000, rates: 'all' })
    await vi.runAllTimersAsync()
    // Who is at work on the record goes on with it.
    expect(host.data.credit).toBe(isSame ? 'of 乙!' : 1000)
    expect(host.setButtonDisabled).toHaveBeenCalledExactlyOnceWith(['button_edit'], false)
    const loads = vi
      .mocked(host.loadListData)
      .mock.calls.map(([, options]) => Reflect.get(options ?? {}, 'time') as number)
    expect(loads).toEqual(isSame ? [1000, 0] : [1000])
  },
)

test('a script that the user has not waited for stays with its record, too', async () => {
  const host = formOf()
  Object.assign(host, { foreign: pause(20_000) })
  // This replaces the answer that formOf has set, so it must come after it. The user agrees to go
  // on after 10 seconds, the script is given up, and the save has ended by 12 seconds. The script
  // itself wakes at 20 seconds, when its record is gone.
  vi.mocked(kit.confirmBox).mockResolvedValue(true)
  void host.pending.during(() => scriptOf(host, 'await this.foreign; this.data.name = "late"')?.())
  void host.saveVoucher()
  await vi.advanceTimersByTimeAsync(12_000)
  expect(order).toEqual(['save: whole'])
  showNext(host)
  await vi.runAllTimersAsync()
  expect(host.data).not.toHaveProperty('name')
})

test('what scripts store and hand over is the host itself, and can be read', async () => {
  const showDialog = vi.fn()
  const host = formOf({ showDialog })
  const body = `this.showDialog({ formpara: { parent: this } })
    this.userdata.opener = this
    this.panel = { form: this, rows: [this] }
    this.order.push(this.userdata.opener.data.name, this.panel.form.data.name)`
  host.data.name = '甲'
  await host.pending.during(() => scriptOf(host, body)?.())
  expect(order).toEqual(['甲', '甲'])
  const { panel } = host as unknown as { panel: { form: unknown; rows: unknown[] } }
  const [[{ formpara }]] = showDialog.mock.calls as [[{ formpara: { parent: unknown } }]]
  // A script works through a view of the host, and that view must not be what gets stored. toRaw
  // takes Vue's proxy off both sides, so that the objects beneath are compared.
  for (const stored of [formpara.parent, host.userdata.opener, panel.form, panel.rows[0]])
    expect(toRaw(stored)).toBe(toRaw(host))
})

// The functions are made by one script and called by another, and their work has to count for the
// caller. Otherwise a save inside help would wait for the calling script, which itself waits for
// help, until patience runs out and the user is asked.
test.each<[string, string, string, string[]]>([
  [
    'asks and saves',
    'this.help = async () => { if (await this.confirm("好?")) await this.saveVoucher() }',
    'await this.help(); this.order.push("script")',
    ['save: whole', 'script'],
  ],
  [
    'waits for something foreign and saves',
    'this.tools = { help: async () => { await this.foreign; await this.saveVoucher() } }',
    'await this.pause(50); await this.tools.help(); this.order.push("script")',
    ['save: whole', 'script'],
  ],
  [
    'fetches, while the user saves',
    'this.help = async () => { const reply = await fetch("/"); this.order.push(await reply.json()) }',
    'this.help(); this.saveSoon()',
    ['fetched', 'save: whole'],
  ],
  [
    'opens another record',
    'this.help = async () => { await this.loadVoucherData("2") }',
    'await this.help(); this.data.name += "!"; this.order.push(this.data.name)',
    ['乙!'],
  ],
  [
    'writes when another record is on the page',
    'this.help = async () => { await fetch("/"); this.data.name += "!"; this.order.push(this.data.name) }',
    'this.leaveSoon(); await this.help()',
    ['甲!'],
  ],
])(
  'a function of the start script that %s works for the script that calls it',
  async (_, start, body, expected) => {
    const host = formOf()
    // The new name shows where a script has written: "甲!" is the record that left, "乙!" the one
    // that came.
    const next = () => {
      showNext(host)
      host.data.name = '乙'
    }
    Object.assign(host, {
      loadVoucherData: async () => (await request(50), next()),
      leaveSoon: () => void setTimeout(next, 100),
      // The save comes 100 ms after the call, while the fetch takes 500 ms, so "fetched" stands
      // first only if the save waits for a function that its caller did not await.
      saveSoon: () => void setTimeout(() => void host.saveVoucher(), 100),
      foreign: pause(3000),
    })
    host.data.name = '甲'
    await runStartScript(host, start)
    await vi.advanceTimersByTimeAsync(100)
    void host.pending.during(() => scriptOf(host, body)?.())
    await vi.runAllTimersAsync()
    expect(order).toEqual(expected)
  },
)

test('what a dialog calls back completes the record of its opener', async () => {
  const showDialog = vi.fn()
  const host = formOf({ showDialog })
  const pick = 'async () => { await this.request(1500); this.data.price = 5; this.order.push("price") }'
  await host.pending.during(() => scriptOf(host, `this.showDialog({ formpara: { pick: ${pick} } })`)?.())
  const [[{ formpara }]] = showDialog.mock.calls as [[{ formpara: Row }]]
  // The function belongs to the opener's script but is called by a script of another host with its
  // own ledger. The opener's save must wait for its 1500 ms all the same, or the price would be
  // missing.
  const dialog = fakeHost([], { formpara })
  void dialog.pending.during(() => scriptOf(dialog, 'this.formpara.pick()')?.())
  void host.saveVoucher()
  await vi.runAllTimersAsync()
  expect(order).toEqual(['price', 'save: whole'])
})

// The mock never calls answer, so the script hangs in its await when the record changes. The
// listener of the start script is not tied to that record, and writes to the one now on the page.
test('a dialog that is closed without an answer leaves listeners and saves alone', async () => {
  const host = formOf({ showDialog: vi.fn() })
  const start = `this.ask = () => new Promise((answer) => this.showDialog({ formpara: { answer } }))
    addEventListener("scan", () => { this.data.code = "P1" })`
  await runStartScript(host, start)
  void host.pending.during(() => scriptOf(host, 'this.data.count = await this.ask()')?.())
  await vi.advanceTimersByTimeAsync(1000)
  showNext(host)
  dispatchEvent(new Event('scan'))
  expect(host.data.code).toBe('P1')
})

// Here headitems decides: city is a field of the record, so its late value stays away from the
// next one. There is no such field for weather, which therefore reaches the page.
test('what comes late for the page around the record is shown, whichever record stands there', async () => {
  const host = formOf({ voucherinfo: { voucherno: 'trip', bodys: [] } as never })
  Object.assign(host.headitems, { city: {} })
  const late = 'await this.pause(500); this.data.weather = "rain"; this.data.city = "late"'
  void host.pending.during(() => scriptOf(host, late)?.())
  showNext(host)
  await vi.runAllTimersAsync()
  expect(host.data).toMatchObject({ weather: 'rain' })
  expect(host.data).not.toHaveProperty('city')
})

// The function travels from script to script by way of the host, and must still be recognised as
// the one that was added. "key" comes once, from the dispatch before the removal.
test('a listener of one script can be removed by another', async () => {
  const host = formOf()
  const run = (body: string) => host.pending.during(() => scriptOf(host, body)?.())
  await run(
    'const onKey = () => this.order.push("key"); this.onKey = onKey; addEventListener("keydown", onKey)',
  )
  dispatchEvent(new Event('keydown'))
  await run('removeEventListener("keydown", this.onKey); addEventListener("keyup", this.onKey)')
  await run('removeEventListener("keyup", this.onKey)')
  for (const type of ['keydown', 'keyup']) dispatchEvent(new Event(type))
  expect(order).toEqual(['key'])
})

// The first paste runs at once, before the record changes. The second comes 500 ms later and must
// be held back even though it goes through the grid and not through the host.
test('late lines stay out of the next record, also through a grid', async () => {
  const host = formOf()
  const grid = { parent: host, setPaseData: vi.fn(), commitCell: vi.fn() }
  Object.assign(host.tbrefs, { lines: grid })
  const paste = 'this.tbrefs.lines.setPaseData({ lines: [{}] })'
  void host.pending.during(() => scriptOf(host, `${paste}; await this.pause(500); ${paste}`)?.())
  showNext(host)
  await vi.runAllTimersAsync()
  expect(grid.setPaseData).toHaveBeenCalledOnce()
})

test.each([
  'const next = () => fetch("/scale").then((r) => r.json()).then((w) => { this.data.weight = w; next() }); next()',
  'for (;;) { this.data.weight = await (await fetch("/scale")).json(); await new Promise((go) => setTimeout(go, 300)) }',
])('what is asked on and on holds no save, and its answers stay with their record: %s', async (body) => {
  const host = formOf()
  host.data.keyid = '1'
  void host.pending.during(() => scriptOf(host, body)?.())
  await vi.advanceTimersByTimeAsync(5000)
  void host.saveVoucher()
  // The 8 seconds stay below the patience of 10, so a save that has ended by now was not held by
  // the loop and didn't need the user's consent.
  await vi.advanceTimersByTimeAsync(8000)
  expect(order).toEqual(['save: whole'])
  showNext(host)
  host.data.weight = 0
  await vi.advanceTimersByTimeAsync(2000)
  expect(host.data.weight).toBe(0)
})

// Addresses repeat here too, every third line, yet this work ends and must be waited for. 35
// answers of 500 ms take 17.5 seconds. The save comes at 12, and the remaining 5.5 seconds are
// within its patience.
test('a script that fetches something for many lines is no device, however long it takes', async () => {
  const host = formOf()
  const fill = `for (let line = 0; line < 35; line++) { await fetch("/price?" + (line % 3)); this.data.line = line }
    this.order.push("filled")`
  void host.pending.during(() => scriptOf(host, fill)?.())
  await vi.advanceTimersByTimeAsync(12_000)
  void host.saveVoucher()
  await vi.runAllTimersAsync()
  expect(order).toEqual(['filled', 'save: whole'])
})

test('functions, intervals and clocks of a script work on in the next record at once, what is late does not', async () => {
  const host = formOf()
  void host.pending.during(() =>
    scriptOf(
      host,
      `this.device = { onmessage: (code) => { this.data.code = code } }
      setInterval(() => { this.data.weight = 7 }, 200)
      const tick = () => { this.data.ticks = (this.data.ticks || 0) + 1; setTimeout(tick, 200) }
      tick()
      setTimeout(() => { this.data.name = "late" }, 3000)
      fetch("/name").then((reply) => reply.json()).then((name) => { this.data.name = name })`,
    )?.(),
  )
  await vi.advanceTimersByTimeAsync(100)
  showNext(host)
  // Both values are set anew on the next record. The name would be overwritten by the fetch at 500
  // ms or the timeout at 3000 ms if either got through, and the ticks count from zero.
  Object.assign(host.data, { name: '乙', ticks: 0 })
  const { device } = host as unknown as { device: { onmessage(code: string): void } }
  await vi.advanceTimersByTimeAsync(1000)
  device.onmessage('P1')
  await vi.advanceTimersByTimeAsync(4000)
  expect(host.data).toMatchObject({ name: '乙', code: 'P1', weight: 7 })
  // The clock has moved 5000 ms since the reset, which gives about 25 ticks of 200 ms. More than
  // 20 shows that the chain of timeouts didn't break off with the old record.
  expect(host.data.ticks).toBeGreaterThan(20)
})
