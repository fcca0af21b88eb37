import { toRaw } from 'vue'

/** The empty lists and records that stand for data sets until those have answered. */
const unanswered = new WeakSet<object>()

export function untilAnswered<Data extends object>(data: Data): Data {
  unanswered.add(data)
  return data
}

export function isUnanswered(data: unknown): boolean {
  return data === undefined || (typeof data === 'object' && data !== null && unanswered.has(toRaw(data)))
}
