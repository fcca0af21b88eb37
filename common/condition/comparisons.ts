import { isEmptyText } from '../blank'
import type { Comparison } from './parse'

/** What people compare with when they put a condition together. */
export interface ComparisonChoice {
  label: string
  /** As it is stored; "*" stands for the value. Filters write an "N" before its quote, flows don't. */
  template: string
  comparison: Comparison
  /** What is looked for; "*" stands for the value, "%" for any text. */
  pattern: string
}

export const comparisons: readonly ComparisonChoice[] = [
  ...(['=', '>', '>=', '<', '<=', '!='] as const).map((sign) => ({
    label: sign,
    template: `${sign}'*'`,
    comparison: sign,
    pattern: '*',
  })),
  { label: '左包含', template: " like '*%' ", comparison: 'like', pattern: '*%' },
  { label: '右包含', template: "like '%*'", comparison: 'like', pattern: '%*' },
  { label: '包含', template: "like '%*%'", comparison: 'like', pattern: '%*%' },
]

/** A value was given without a field: passed over, the condition would let through more than its author means. */
export const lacksField = ({ field, value }: { field?: unknown; value?: unknown }): boolean =>
  !field && !isEmptyText(value)

const plain = (template: string) => template.trim().replace(/^([^']*)N'/, "$1'")

const byTemplate = new Map(comparisons.map((choice) => [plain(choice.template), choice]))

export const findComparison = (template: string): ComparisonChoice | undefined =>
  byTemplate.get(plain(template))

/** For a field that offers them; the one that is chosen stays as it is written. */
export const comparisonChoices = (
  chosen = '',
  write = (template: string) => template,
): { label: string; value: string }[] =>
  comparisons.map((choice) => ({
    label: choice.label,
    value: findComparison(chosen) === choice ? chosen : write(choice.template),
  }))
