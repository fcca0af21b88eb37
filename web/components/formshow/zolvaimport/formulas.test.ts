// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { readFormula } from '@common/row-formula'
import { compileValueFormula } from '@/components/zolvatable/core/value-formula'

/**
 * The values cover what a cell may hold: a number, a number as text, zero, nothing, a boolean,
 * plain text and empty text.
 */
const row: Record<string, unknown> = { a: 7, b: '0.35', c: 0, d: undefined, e: true, f: 'A7', g: '' }

/** The same formulas each time. */
let seed = 1
/**
 * The sequence is fixed by the seed, so a failing formula comes again in the next run. The first
 * call with a count of 5 gives 48271 % 5 = 1.
 */
const upTo = (count: number) => (seed = (seed * 48271) % 2147483647) % count
const oneOf = (texts: string) => texts.split(' ')[upTo(texts.split(' ').length)] ?? ''

/**
 * Each level takes one from the depth, and at 0 a single operand ends the recursion.
 */
function formula(depth: number): string {
  const part = () => formula(depth - 1)
  if (!depth) return oneOf(`{a} {b} {c} {d} {e} {a} {b} '{f}' "{g}" {f} 3 .5 null 'x'`)
  const ways = [
    () => `${part()} ${oneOf('+ - * / % < > <= >= == != === !== && ||')} ${part()}`,
    () => `(${part()})${oneOf('+ - * /')}(${part()})`,
    () => `${part()} ? ${part()} : ${part()}`,
    () => `${oneOf('- + !')}(${part()})`,
    () => `Math.${oneOf('max min round abs')}(${part()}, ${part()})`,
  ]
  return ways[upTo(ways.length)]?.() ?? ''
}

test('an import computes what the grid computes', () => {
  for (let count = 0; count < 500; count++) {
    const text = formula(3)
    const script = compileValueFormula(text, { owner: '', host: {} })
    let expected: unknown
    try {
      expected = script?.(row)
    } catch {
      // A formula that throws in the grid must give undefined in the import, without throwing
      // there.
      expected = undefined
    }
    // The text stands on both sides so that a failure shows its formula.
    expect([text, readFormula(text)?.((field) => row[field])]).toEqual([text, expected])
  }
})
