// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { isConnected } from '@shell/lib/connection'
import { beginSession } from '@shell/lib/sign-in'
import { drop, followCheckIns, hasUnsent, newCheckIn, record, sendAgain, unsentCheckIns } from './outbox'
import type { CheckIn } from './save'

// Keeps `data` plain JSON, which the request mock parses for its `ddate`.
vi.mock('@shell/lib/encoding', () => ({ encode: (text: string) => text }))
vi.mock('vant', () => ({ showNotify: vi.fn() }))
vi.spyOn(console, 'warn').mockReturnValue()
vi.useFakeTimers({ now: new Date(2026, 2, 5, 9, 0) })

/** What reached the server, and what does not: nothing at all, or one request. */
let sent: string[]
let lost: RegExp | undefined
let answer: object
/**
 * Throws before it notes the name, so `sent` holds just what got through.
 */
const reach = (name: string) => {
  if (lost?.test(name)) throw new Error('offline')
  sent.push(name)
}
vi.spyOn(device.net, 'request').mockImplementation(async (_method, url, params) => {
  // Greedy, so all up to the last of these marks goes: an address that ends in "sysrun_savecheck"
  // leaves "savecheck".
  const name = url.replace(/.*(sysrun_|zolva\/|=)/, '')
  reach(name)
  const { ddate } = JSON.parse(String(params?.data ?? '{}')) as { ddate?: string }
  if (name === 'savecheck') sent.push(String(ddate))
  return { status: 200, body: JSON.stringify(name === 'savecheck' ? answer : { bsuc: true }) }
})
vi.spyOn(device.files, 'upload').mockImplementation(async (_url, path) => {
  reach(path)
  return '{"bsuc":true}'
})
const kept = new Map<string, string>()
vi.spyOn(device.files, 'keep').mockImplementation(async (name, path) => void kept.set(name, path))
vi.spyOn(device.files, 'findKept').mockImplementation(async (name) => kept.get(name))
vi.spyOn(device.files, 'drop').mockImplementation(async (name) => void kept.delete(name))

/**
 * Photos, saves and the times noted after them; sign-ins and `verifycheck` are left out.
 */
const data = () => sent.filter((name) => /jpg|^savecheck|^2026/.test(name))
const checkIn = (fileguid: string) => ({
  ...newCheckIn({ fileguid, copercode: 'sunyue' } as CheckIn),
  time: '2026/03/05 09:00:00',
})

beforeEach(() => {
  ;[sent, lost, answer] = [[], undefined, { bsuc: true }]
  beginSession('sunyue', 'secret', true)
})

// Once for all tests here, as at the start of the app. Its repeated sending is what the advanced
// timers set off.
followCheckIns()

test('what was recorded without a connection is sent once, by its user, with its time', async () => {
  // The first photo arrives and the second breaks off, so `arrived` stays at 1 and the next try
  // begins with "two.jpg".
  lost = /two/
  await record(checkIn('a'), ['one.jpg', 'two.jpg'])
  expect([hasUnsent(), isConnected.value]).toEqual([true, false])
  // The app is opened again, by somebody else.
  dispatchEvent(new Event('storage'))
  beginSession('wufang', 'secret', true)
  expect(hasUnsent()).toBe(false)
  // There is a connection again, but the entry belongs to somebody else, so the next minute must
  // send nothing of it.
  lost = undefined
  await vi.advanceTimersByTimeAsync(60_000)
  expect(isConnected.value).toBe(true)
  expect(data()).toEqual(['one.jpg'])

  beginSession('sunyue', 'secret', true)
  // Now the second photo gets through and the save itself is lost. With `arrived` at 2, the try
  // after that sends no photo again.
  lost = /savecheck/
  await vi.advanceTimersByTimeAsync(60_000)
  lost = undefined
  await vi.advanceTimersByTimeAsync(600_000)
  expect(data()).toEqual(['one.jpg', 'two.jpg', 'savecheck', '2026/03/05 09:00:00'])
  expect([hasUnsent(), kept.size]).toEqual([false, 0])
})

test('a fault of the server decides nothing, and nobody waits long for a line that stands still', async () => {
  // An undecided answer must leave `refusal` empty, since `followCheckIns` passes over entries
  // that have one.
  answer = { bsuc: false, undecided: true, msg: '服务器处理失败，请稍后再试' }
  await record(checkIn('d'), [])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(unsentCheckIns().map(({ refusal }) => refusal)).toEqual([''])
  answer = { bsuc: true }
  await vi.advanceTimersByTimeAsync(600_000)
  expect(hasUnsent()).toBe(false)

  let goOn = () => {}
  // Just the next request hangs, until `goOn` lets it arrive.
  vi.mocked(device.net.request).mockReturnValueOnce(
    new Promise((arrive) => (goOn = () => arrive({ status: 200, body: '{"bsuc":true}' }))),
  )
  const recorded = record(checkIn('e'), [])
  // As long as `patience`: `record` stops waiting and resolves while the sending is still under
  // way.
  await vi.advanceTimersByTimeAsync(5000)
  await recorded
  expect(hasUnsent()).toBe(true)
  // It is refused when its user has long gone on.
  answer = { bsuc: false, msg: '已超过 7 天' }
  goOn()
  await vi.advanceTimersByTimeAsync(10)
  const [refused] = unsentCheckIns()
  expect(refused?.refusal).toBe('已超过 7 天')
  // Otherwise the refused entry would still be there in the next test, which expects nothing
  // unsent.
  if (refused) await drop(refused)
})

test('what the server refuses goes back to the page, or waits for its user', async () => {
  answer = { bsuc: false, msg: '已超过 7 天' }
  // Refused while the page still waits, so `record` drops the entry and passes the reason on.
  await expect(record(checkIn('b'), [])).rejects.toThrow('已超过 7 天')
  expect(hasUnsent()).toBe(false)

  lost = /./
  await record(checkIn('c'), [])
  lost = undefined
  await vi.advanceTimersByTimeAsync(600_000)
  const [refused] = unsentCheckIns()
  expect(refused?.refusal).toBe('已超过 7 天')
  // One save for "b" and one for "c". Ten minutes bring no third, because a refused entry waits
  // for `sendAgain`.
  expect(sent.filter((name) => name === 'savecheck')).toHaveLength(2)
  answer = { bsuc: true }
  if (refused) await sendAgain(refused)
  expect(hasUnsent()).toBe(false)
})
