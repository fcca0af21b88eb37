import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { textOf } from '@/lib/format/text'
import type { RecordHost } from '@/lib/unsaved'
import type { FormParameters } from './dialogs'

/** What an overlay is opened for, as text: a record, chosen rows, the conditions and filter values of a list. */
export function askedText(parameters: FormParameters): string {
  const isAsked = ([, value]: [string, unknown]) => !isBlank(value) && isData(toRaw(value))
  return JSON.stringify(Object.entries(parameters).filter(isAsked))
}

/** Scripts also hand over hosts, controls and functions: these hold or are something that can act, or never end. */
function isData(value: unknown, levels = 5): boolean {
  if (typeof value !== 'object' || value === null) return typeof value !== 'function'
  const kind = Object.prototype.toString.call(value)
  // Calendars tell the day that was clicked by one.
  if (kind === '[object Date]') return true
  const isPlain = Array.isArray(value) || kind === '[object Object]'
  const inside = value as Record<string, unknown>
  return isPlain && levels > 0 && Object.keys(inside).every((name) => isData(inside[name], levels - 1))
}

/**
 * Whether the user of a form has gone on to another record than the one of the key, be it a new one, or from none to a
 * stored one.
 */
export function hasGoneOn({ data, vostate }: RecordHost, key: unknown): boolean {
  const shown = textOf(data?.keyid)
  if (!key) return Boolean(shown) && vostate === 'browse'
  return textOf(key) !== shown && (Boolean(shown) || vostate === 'add')
}
