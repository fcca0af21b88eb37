// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as kit from '@/kit/feedback'
import { asked } from '@/kit/mask'
import { tracked } from '@/lib/request/tracking'
import { compileScript } from '@/lib/scripts/compile'
import type { FormHost } from './host'
import { fakeHost } from './testing'

vi.mock('@/kit/feedback')

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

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

const scriptOf = (host: object, body: string) =>
  compileScript({ owner: 'form', name: 'script', body, async: true, host })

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
  void host.saveVoucher()
  await vi.runAllTimersAsync()
  expect(order).toEqual(expected)
})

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
  await host.saveVoucher()
  expect(order).toEqual(['save: whole'])
})

test('a script whose record has left the page writes into that one alone, unless it has asked for the next', async () => {
  const loadVoucherData = vi.fn(async () => undefined)
  const host = formOf({ loadVoucherData, addRow: vi.fn() })
  host.data.name = '甲'
  const write = 'await this.pause(500); this.data.name += "!"; this.order.push(this.data.name)'
  const rest = 'await this.addRow("lines"); this.isBusy = false'
  void host.pending.during(() => scriptOf(host, `${write}; ${rest}`)?.())
  void host.pending.during(() => scriptOf(host, `const { data } = this; ${write}; data.name += "!"`)?.())
  void host.pending.during(() => scriptOf(host, `await this.loadVoucherData("2"); ${write}`)?.())
  // Nobody can know of what this one still waits for.
  void host.pending.during(() => scriptOf(host, `this.pause(500).then(() => { this.data.name += "!" })`)?.())
  await vi.advanceTimersByTimeAsync(100)
  host.pending.letGo()
  host.data.name = '乙'
  await vi.runAllTimersAsync()
  expect(order).toEqual(['甲!', '甲!!', '乙!'])
  expect(host.data.name).toBe('乙!')
  expect(host.addRow).not.toHaveBeenCalled()
  expect(host).toMatchObject({ isBusy: false })
})

test('functions, intervals and clocks of a script work on in the next record at once, what is late does not', async () => {
  const host = formOf()
  const answer = async () => (await pause(500), Response.json('fetched'))
  vi.stubGlobal('fetch', answer)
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
  host.pending.letGo()
  Object.assign(host.data, { name: '乙', ticks: 0 })
  const { device } = host as unknown as { device: { onmessage(code: string): void } }
  await vi.advanceTimersByTimeAsync(1000)
  device.onmessage('P1')
  await vi.advanceTimersByTimeAsync(4000)
  expect(host.data).toMatchObject({ name: '乙', code: 'P1', weight: 7 })
  expect(host.data.ticks).toBeGreaterThan(20)
  vi.unstubAllGlobals()
})
