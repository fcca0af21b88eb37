/*
 * Checks that a cipher made from a fixed key gives back what it encoded, and how it treats unset
 * and unreadable input.
 */
import { expect, test } from 'vitest'
import { createCipher } from './encoding'

const { encode, decode } = createCipher('0123456789ABCDEF0123456789ABCDEF')

test('values come back as their text, unset values as they are', () => {
  for (const value of ['订单 “一”', '\uFEFFcode,name', 0, false, 12.5, 'a'.repeat(100_000)]) {
    expect(decode(encode(value))).toBe(String(value))
  }
  expect([encode(''), encode(null), encode(undefined)]).toEqual(['', null, undefined])
  expect(encode('abc')).toBe(encode('abc'))
})

test('a text that is no cipher text gives the empty text', () => {
  // The last text is valid base64, but `encode` didn't make it.
  expect(['%%%', 'plain', btoa('0123456789abcdef')].map(decode)).toEqual(['', '', ''])
})
