import { expect, test } from 'vitest'
import { randomCode } from './random-code'

test.each([
  [randomCode(), /^[1-9]\d{3}$/],
  [randomCode(0), /^[1-9]\d{3}$/],
  [randomCode(1), /^[1-9]$/],
  [randomCode(20), /^[1-9]\d{13}$/],
  [randomCode(4, true), /^[1-9]\d{16}$/],
])('%s', (code, pattern) => {
  expect(code).toMatch(pattern)
})
