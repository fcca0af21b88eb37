import type { ChartOption } from './option'

/**
 * Whether an option can be laid over the one before, which is quicker than starting afresh. It can't where a setting is
 * gone, or where a series or an axis is another one: what the new option doesn't name would stay.
 */
export function isSameShape(before: ChartOption, now: ChartOption): boolean {
  const names = Object.keys(before) as (keyof ChartOption)[]
  return (
    names.length === Object.keys(now).length &&
    names.every((name) => {
      const [old, fresh] = [before[name], now[name]]
      if (!Array.isArray(old)) return covers(old, fresh)
      return (
        Array.isArray(fresh) &&
        old.length === fresh.length &&
        old.every((entry, index) => isSameEntry(entry, fresh[index]) && covers(entry, fresh[index]))
      )
    })
  )
}

type Entry = Record<string, unknown> | undefined

const isSameEntry = (old: Entry, fresh: Entry) =>
  old?.type === fresh?.type && old?.id === fresh?.id && old?.name === fresh?.name

/** Every setting of the old value is in the new one too. Lists below the first level are replaced whole. */
function covers(old: unknown, fresh: unknown): boolean {
  if (!isGroup(old)) return true
  return isGroup(fresh) && Object.keys(old).every((key) => key in fresh && covers(old[key], fresh[key]))
}

const isGroup = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
