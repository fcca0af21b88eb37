import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
import type { PanelRow, RowCondition, Target } from './rows'

/** What stands at a path such as 'options.defaultValue'; nothing where a record on the way is missing. */
export function valueAt(target: Target, path: string): unknown {
  return path
    .split('.')
    .reduce<unknown>((value, name) => (value as Target | null | undefined)?.[name], target)
}

export const on =
  (path: string): RowCondition =>
  (target) =>
    isOn(valueAt(target, path))

export const off =
  (path: string): RowCondition =>
  (target) =>
    !isOn(valueAt(target, path))

/** Absent, null or nothing but blanks. */
const isEmpty = (value: unknown) => isBlank(typeof value === 'string' ? value.trim() : value)

/** Not only absent: it was switched off. */
export const setAndOff =
  (path: string): RowCondition =>
  (target) =>
    !isEmpty(valueAt(target, path)) && !isOn(valueAt(target, path))

export const filled =
  (path: string): RowCondition =>
  (target) =>
    !isEmpty(valueAt(target, path))

export const blank =
  (path: string): RowCondition =>
  (target) =>
    isEmpty(valueAt(target, path))

/** Anything but exactly the empty text, so that a missing key passes. */
export const notEmptyText =
  (path: string): RowCondition =>
  (target) =>
    valueAt(target, path) !== ''

export const is =
  (path: string, ...values: unknown[]): RowCondition =>
  (target) =>
    values.includes(valueAt(target, path))

export const not =
  (condition: RowCondition): RowCondition =>
  (target, panel) =>
    !condition(target, panel)

export const all =
  (...conditions: RowCondition[]): RowCondition =>
  (target, panel) =>
    conditions.every((condition) => condition(target, panel))

export const any =
  (...conditions: RowCondition[]): RowCondition =>
  (target, panel) =>
    conditions.some((condition) => condition(target, panel))

/** Rows that share a condition, beside their own. */
export const onlyWhen = (condition: RowCondition, rows: readonly PanelRow[]): PanelRow[] =>
  rows.map((row) => ({ ...row, when: row.when ? all(condition, row.when) : condition }))
