/*
 * Asks the server for one sample file under different range headers and compares status, range,
 * length and bytes with slices of the same file read from the disk.
 */
import { readFileSync } from 'node:fs'
import { afterAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'

const { app, signIn, stop } = startTestServer()
afterAll(stop)
const session = signIn('chenhai')
const whole = readFileSync(new URL('../demo/documents/doc/samples/contract.txt', import.meta.url))
const { length } = whole

// Both ends count, so 0-9 is ten bytes, and an end beyond the file is cut to length - 1. A start
// at length lies behind the last byte: 416. Reversed or double ranges get everything.
it.each([
  ['bytes=0-9', 206, whole.subarray(0, 10), `bytes 0-9/${length}`],
  ['bytes=10-', 206, whole.subarray(10), `bytes 10-${length - 1}/${length}`],
  ['bytes=-5', 206, whole.subarray(-5), `bytes ${length - 5}-${length - 1}/${length}`],
  [`bytes=5-${length * 2}`, 206, whole.subarray(5), `bytes 5-${length - 1}/${length}`],
  [`bytes=${length}-`, 416, Buffer.alloc(0), `bytes */${length}`],
  ['bytes=9-3', 200, whole, undefined],
  ['bytes=0-1,4-5', 200, whole, undefined],
])('answers the range %s', async (range, status, bytes, described) => {
  const headers = { ...session, range }
  const answer = await app.inject({ url: '/doc/samples/contract.txt', headers })
  expect([answer.statusCode, answer.headers['content-range']]).toEqual([status, described])
  expect(answer.rawPayload.equals(bytes)).toBe(true)
  expect(Number(answer.headers['content-length'])).toBe(bytes.length)
})
