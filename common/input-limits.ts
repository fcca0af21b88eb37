import { isBlank } from './blank'
import type { TextForm } from './text-forms'

/** How large a number, and how long a text or in which form an input takes. */
export type InputLimits =
  | { kind: 'number'; min?: unknown; max?: unknown }
  | { kind: 'text'; length?: number | undefined; textForm?: TextForm | undefined }

/** The most characters of a text that names a record: lists, tasks and messages repeat it. */
export const longestName = 1000
/** The same of any other field, with room for a picture as text. */
export const longestText = 5_000_000

/** The smallest and the largest number, or the length of a text, that an input takes. */
export function rangeOf(limits: InputLimits | undefined): [least: number, most: number] {
  const { min, max } = limits?.kind === 'number' ? limits : { max: limits?.length }
  return [boundOf(min, -Infinity), boundOf(max, Infinity)]
}

/** The number itself, or the bound that it goes beyond. */
export function withinBounds(number: number, { min, max }: { min?: unknown; max?: unknown }): number {
  return Math.max(boundOf(min, -Infinity), Math.min(number, boundOf(max, Infinity)))
}

const boundOf = (limit: unknown, none: number) =>
  isBlank(limit) || Number.isNaN(Number(limit)) ? none : Number(limit)
