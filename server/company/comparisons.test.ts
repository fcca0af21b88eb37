/*
 * Sets a limit to the time that `comparisonsIn` takes for 20,000 names, each given once and
 * compared once, where work growing with the square of their number would show.
 */
import { expect, test } from 'vitest'
import { comparisonsIn } from './comparisons'
import { tokensOf } from './parameters'

test('a long statement holds nobody up', () => {
  const names = Array.from({ length: 20_000 }, (_, at) => `total${at}`)
  // Without a bracket after it, `total` is a column, not the function, so no comparison below
  // meets a number.
  const columns = names.map((name) => `total as ${name}, `).join('')
  const sql = `select ${columns}1 from orders where ${names.map((name) => `${name} > {least} and `).join('')}1`
  const tokens = tokensOf(sql)
  const start = performance.now()
  const { exactPieces, meetsNumber, useOf } = comparisonsIn(tokens)
  expect(tokens.some((_, at) => tokens[at + 1] === '>' && useOf(at))).toBe(false)
  expect(tokens.some((token, at) => token === '{least}' && meetsNumber(at))).toBe(false)
  const exactly = exactPieces((start, end) => tokens.slice(start, end).join(' '))
  expect(tokens.map((token, at) => exactly(at, token))).toEqual(tokens)
  expect(performance.now() - start).toBeLessThan(10_000)
})
