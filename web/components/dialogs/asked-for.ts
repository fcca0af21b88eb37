import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import type { FormParameters } from './dialogs'

/**
 * What an overlay is opened for, as text: a record, chosen rows, the conditions and filter values of a list. The window of
 * a reference stays as it was left, whichever row asks, unless its conditions are others.
 */
export function askedFor(parameters: FormParameters): string {
  const { bhead, filter } = parameters
  const locks = Object.entries(filter ?? {}).map(([list, given]) => [list, given?.lock])
  const asked = Object.entries(bhead === undefined ? parameters : { bhead, locks })
  return JSON.stringify(
    asked.filter(([, value]) => !isBlank(value) && isData(value)),
    eachOnce(),
  )
}

/** Scripts also hand over hosts, controls and functions: these or what holds them can act, and their state asks for nothing. */
function isData(value: unknown, known = new Set<unknown>()): boolean {
  const object: unknown = toRaw(value)
  if (typeof object !== 'object' || object === null) return typeof object !== 'function'
  // Calendars tell the day that was clicked by a date.
  if (known.has(object) || Object.prototype.toString.call(object) === '[object Date]') return true
  known.add(object)
  return isPlain(object) && Object.values(object).every((inner) => isData(inner, known))
}

/** Also where it comes from another window, which has a prototype of its own. */
function isPlain(object: object): boolean {
  const prototype = Object.getPrototypeOf(object) as object | null
  return Array.isArray(object) || !prototype || !Object.getPrototypeOf(prototype)
}

/** Nodes of a tree may lead back to those above them. */
function eachOnce(): (name: string, value: unknown) => unknown {
  const places = new Map<unknown, number>()
  return (_name, value) => {
    if (typeof value !== 'object' || value === null) return value
    const object = toRaw(value)
    const place = places.get(object)
    if (place === undefined) places.set(object, places.size)
    return place ?? value
  }
}
