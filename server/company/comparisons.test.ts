import { expect, test } from 'vitest'
import { comparisonsIn } from './comparisons'
import { tokensOf } from './parameters'

test('a long statement holds nobody up', () => {
  const sql = `select ${'total as total, '.repeat(20_000)}1 from orders where ${'total > {least} and '.repeat(20_000)}1`
  const tokens = tokensOf(sql)
  const start = performance.now()
  const { exactly, meetsNumber, useOf } = comparisonsIn(tokens)
  expect(tokens.some((token, at) => token === 'total' && tokens[at + 1] === '>' && useOf(at))).toBe(false)
  expect(tokens.some((token, at) => token === '{least}' && meetsNumber(at))).toBe(false)
  expect(tokens.map((token, at) => exactly(at, token))).toEqual(tokens)
  expect(performance.now() - start).toBeLessThan(10_000)
})
