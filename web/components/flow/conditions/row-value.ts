import type { ConditionRow } from '@common/flow/conditions'

/** Gives a line another value, with the name that people know it by. */
export function setValue(row: ConditionRow, value: unknown, name?: string): void {
  row.value = value
  if (name) row.valuename = name
  else delete row.valuename
}

/** A named value belongs to the field that it was chosen for. */
export function dropNamedValue(row: ConditionRow): void {
  if (row.valuename !== undefined) setValue(row, '')
}
