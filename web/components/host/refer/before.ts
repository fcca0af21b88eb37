import { toRaw } from 'vue'
import type { Row } from '../host'

/** What a script said before a reference. */
export interface ReferCondition {
  /** A condition in the language of the reference list. */
  filter: string
  /** The script's own parameters for the reference form. */
  para: Row
  /** The script forbids the reference. */
  refused: boolean
}

/** A script answers with the condition alone, or with a record of condition and parameters. */
export function referCondition(answer: unknown): ReferCondition {
  const { filter, para } = isRecord(answer) ? answer : { filter: answer, para: undefined }
  const text = String(filter ?? '')
  return { filter: text, para: isRecord(para) ? para : {}, refused: text.trim() === 'false' }
}

/**
 * Whether a reference asks for something else than the last one that is kept under the two names; this one is kept in
 * its place.
 */
export function conditionChanged(
  cache: Row,
  filterName: string,
  paraName: string,
  { filter, para }: ReferCondition,
): boolean {
  const lastFilter = cache[filterName]
  const lastPara = cache[paraName]
  cache[filterName] = filter.trim()
  cache[paraName] = para
  return lastFilter !== filter.trim() || !isRecord(lastPara) || !isAlike(lastPara, para)
}

function isAlike(one: Row, other: Row): boolean {
  return Object.keys({ ...one, ...other }).every((key) => {
    const [left, right] = [toRaw(one[key]), toRaw(other[key])]
    if (left === right) return true
    return typeof left !== 'object' && typeof right !== 'object' && String(left) === String(right)
  })
}

function isRecord(value: unknown): value is Row {
  return typeof value === 'object' && value !== null
}
