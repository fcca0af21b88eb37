/*
 * Checks that form fields, encoded values and JSON come out of the piecewise readers just as
 * `URLSearchParams`, `JSON.parse` and the cipher have them. The long inputs run past one piece of
 * 256 KB, so that cuts fall inside characters, escapes and strings. Damaged or oversized input
 * must end in an empty text, `undefined` or a refusal, and never in half a result.
 */
import { Readable } from 'node:stream'
import { expect, test } from 'vitest'
import { createCipher } from '../../common/encoding'
import { decodeValue, readBody } from './body'
import { parseSent } from './operation'

const key = '0123456789abcdef0123456789abcdef'
/** Longer than any piece, and of a period that puts a cut into each of its characters. */
const long = '订单 +%&="\\,]}😀a'.repeat(40_000)

test.each([
  ['odd fields', 'a=1&&b&=c&d==e+f&%41=%zz%4&g=%e8%ae%a2%e8&订=单%'],
  ['a long value', new URLSearchParams({ a: long, b: '1' }).toString()],
])('a form with %s is read as browsers do', async (_, form) => {
  const pairs = await readBody(Readable.from([Buffer.from(form)]), Infinity)
  expect(pairs).toEqual([...new URLSearchParams(form)])
})

test('values of any length are decoded, also with blanks for "+" and in lines', async () => {
  const sent = createCipher(key).encode(long)
  for (const text of [sent, sent.replaceAll('+', ' '), sent.replace(/.{76}/g, '$&\r\n')]) {
    expect((await decodeValue(text, key)) === long).toBe(true)
  }
  // Without its last four characters the text no longer holds whole blocks of 16 bytes, so
  // `decipher.final` throws and the value reads as empty.
  expect(await decodeValue(sent.slice(0, -4), key)).toBe('')
})

const rows = Array.from({ length: 9000 }, (_, id) => ({ id, text: 'a,"]}\\', more: [id, { b: null }] }))
const list = JSON.stringify(rows)

test.each([
  ['a list', list],
  ['lists in records', JSON.stringify({ a: 1, 'b"': { rows, long }, c: [], 7: [rows, 2, rows] }, null, 1)],
  ['blanks', `[${' '.repeat(200_000)}]`],
])('long JSON with %s is read whole', async (_, text) => {
  expect(JSON.stringify(await parseSent(text)) === JSON.stringify(JSON.parse(text))).toBe(true)
})

test('long JSON loses its unsafe keys', async () => {
  // Put together as text, since `__proto__` in an object literal would set the prototype and leave
  // no key for `JSON.stringify` to write.
  const parsed = await parseSent(`{"__proto__":${list},"a":[${list},{"constructor":1}]}`)
  expect(Object.getOwnPropertyNames(parsed)).toEqual(['a'])
  expect(parsed).toHaveProperty('a.1', {})
})

test.each([
  `[${list},]`,
  `[,${list}]`,
  `[${list}${list}]`,
  `[${list}}`,
  `{${list}}`,
  `[${list}]]`,
  `{a:${list}}`,
])('broken long JSON %# is no record', async (text) => expect(await parseSent(text)).toBeUndefined())

test.each([
  ['records', `[${'{},'.repeat(600_000)}0]`],
  ['keys', JSON.stringify(Object.fromEntries(Array.from({ length: 30_000 }, (_, at) => [`k${at}`, 0])))],
  ['levels', '['.repeat(100_000) + ']'.repeat(100_000)],
])('too many %s are refused', (_, text) => expect(parseSent(text)).rejects.toThrow('太大'))
