import { readMeasure } from '@/lib/format/numbers'

/**
 * The number that a value counts as, and 0 for nothing. Web services and queries write amounts as texts, with commas. A
 * share is none.
 */
export function amountOf(value: unknown): number {
  const number = Number(value ?? 0)
  return Number.isNaN(number) && typeof value === 'string' && !value.includes('%')
    ? (readMeasure(value) ?? NaN)
    : number
}
