/** Nothing was entered. 0 and false are values. */
export function isBlank(value: unknown): value is '' | null | undefined {
  return value === '' || value === null || value === undefined
}

/** Nothing was entered, or only spaces. */
export const isEmptyText = (value: unknown): boolean => !String(value ?? '').trim()

/** In columns that take no such text, sheets say with a dash that there is nothing. */
export const isDash = (value: unknown): boolean => typeof value === 'string' && /^\s*[-–—－]+\s*$/.test(value)
