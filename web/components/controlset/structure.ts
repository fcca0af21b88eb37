import { isBlank } from '@common/blank'

/** Passwords that designs hold in the clear. */
const secrets = ['revisionpwd']

/** A copy with sorted keys, and dots in place of passwords. */
export function shownStructure(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(shownStructure)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value)
      .sort(([one], [other]) => (one < other ? -1 : 1))
      .map(([key, part]) => [key, secrets.includes(key) && !isBlank(part) ? '••••••' : shownStructure(part)]),
  )
}
