// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { checkStrong, isTooShort, isTooWeak } from './password-rule'

const rule = { PwdLen: '6', PassCount: 3, PwdChar: '#é' }

// The length comes first: "Ab1#x" has four kinds but five characters, so it counts 0. Characters
// outside PwdChar, such as "!", add nothing.
test.each([
  ['Ab1#x', 0],
  ['abcdef', 1],
  ['abcde1', 2],
  ['Abcde1', 3],
  ['Abcd1#', 4],
  ['ab!?ß*', 1],
  ['abcdeé', 2],
])('%s holds %i kinds of characters', (password, kinds) => {
  expect(checkStrong(password, rule)).toBe(kinds)
})

// Missing numbers become NaN, and no comparison with NaN is true.
test('a rule that has not arrived demands nothing', () => {
  expect([isTooShort('a', {}), isTooWeak('a', {})]).toEqual([false, false])
})
