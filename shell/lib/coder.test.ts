/*
 * Checks that encoding and decoding undo each other.
 */
import { expect, test } from 'vitest'
import { coder } from './coder'

test('records come back as they were, also where the text has a "+"', () => {
  // The "%" in "50%" starts no valid escape, so decoding must leave that text alone.
  const record = { name: '办公椅', sign: '>>>???~~~', part: '50%', count: 3 }
  const text = coder.encode(record)
  expect(text).toMatch(/%2B/)
  expect(text).not.toContain('+')
  expect(coder.decode(text)).toEqual(record)
  expect(coder.decode(record)).toBe(record)
})
