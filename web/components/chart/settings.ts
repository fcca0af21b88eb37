import { isOn, type ControlDescriptor } from '@common/design'
import { inPixels } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'

/** Part of a chart's settings as its design stores it. */
export type Settings = Readonly<Record<string, unknown>>

export function settingsOf({ options }: ControlDescriptor): Settings {
  return options ?? {}
}

/** A group of settings; an empty one where none is stored. */
export function group(settings: Settings, name: string): Settings {
  const value = settings[name]
  return typeof value === 'object' && value !== null ? (value as Settings) : {}
}

/** The entries of a list of settings. */
export function entries(settings: Settings, name: string): Settings[] {
  const value = settings[name]
  return Array.isArray(value) ? value.filter((entry) => typeof entry === 'object' && entry !== null) : []
}

/** 0 is a value, a blank text is none. */
export function isSet(value: unknown): boolean {
  return value !== undefined && value !== null && (typeof value !== 'string' || value.trim() !== '')
}

export function text(value: unknown): string | undefined {
  return isSet(value) ? textOf(value).trim() : undefined
}

/** Panels store numbers as texts too, and sizes perhaps with their unit. */
export const number = inPixels

/** For settings where 0 means that nothing is set. */
export function numberNot0(value: unknown): number | undefined {
  return number(value) || undefined
}

/** Pixels, a percentage, or a word such as "center". */
export function place(value: unknown): number | string | undefined {
  return number(value) ?? text(value)
}

export function names(list: unknown): string[] {
  return textOf(list)
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)
}

export { isOn }

/** Without the settings that are missing, so that the library's own hold. */
export function given<Options extends object>(options: Options): Options {
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined)) as Options
}
