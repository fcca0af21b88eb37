/*
 * Checks that parseRecord reads strict and loose notation alike, and drops dangerous keys however
 * they are spelt.
 */
import { expect, test } from 'vitest'
import { parseRecord } from './record-text'

test('reads strict and loose records as data', () => {
  expect(parseRecord('{"a":[1]}')).toEqual({ a: [1] })
  expect(parseRecord("{a:'1',b:[{c:true},],}")).toEqual({ a: '1', b: [{ c: true }] })
  expect(parseRecord({ a: 1 })).toEqual({ a: 1 })
  expect(() => parseRecord('{a:alert(1)}')).toThrow()
})

// Escapes hide the key from a plain search of the text.
test.each([
  '{"a":{"__proto__":{"admin":true},"b":1}}',
  '{a:{"\\u005f_proto__":{admin:true},b:1}}',
  '{a:{"\\_\\_proto__":{admin:true},b:1}}',
])('drops keys that would change other records: %s', (text) => {
  const { a } = parseRecord<{ a: { admin?: boolean } }>(text)
  expect(a).toEqual({ b: 1 })
  // Reading the property also follows the prototype.
  expect(a.admin).toBeUndefined()
})
