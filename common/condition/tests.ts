import type { Condition } from './parse'

/** What a condition says of one field. */
export type Test = Exclude<Condition, { parts: unknown } | { part: unknown } | { kind: 'nothing' }>

/** The condition with other tests. Of each it is told whether the condition holds where the test doesn't. */
export function mapTests(
  condition: Condition,
  change: (test: Test, isNegated: boolean) => Condition,
  isNegated = false,
): Condition {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return { ...condition, parts: condition.parts.map((part) => mapTests(part, change, isNegated)) }
    case 'not':
      return { ...condition, part: mapTests(condition.part, change, !isNegated) }
    case 'nothing':
      return condition
    default:
      return change(condition, isNegated)
  }
}

/** The test with other constants. */
export function withConstants(test: Test, change: (constant: string) => string): Test {
  switch (test.kind) {
    case 'compare':
      return { ...test, value: change(test.value) }
    case 'between':
      return { ...test, from: change(test.from), to: change(test.to) }
    case 'in':
      return { ...test, values: test.values.map(change) }
    case 'null':
      return test
  }
}

export function constantsOf(test: Test): string[] {
  const found: string[] = []
  withConstants(test, (constant) => (found.push(constant), constant))
  return found
}

/** Whether a test looks for a part of a text. */
export const isPart = (test: Test): boolean => test.kind === 'compare' && test.comparison === 'like'

/** Whether it asks what comes before or behind a value, which need not be there itself. */
export const isOrder = (test: Test): boolean =>
  test.kind === 'between' || (test.kind === 'compare' && /^[<>]/.test(test.comparison))

export function testsOf(condition: Condition): Test[] {
  const found: Test[] = []
  mapTests(condition, (test) => (found.push(test), test))
  return found
}
