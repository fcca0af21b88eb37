import type { GridColumn } from './design'

const textsIn = (value: unknown): string[] =>
  (Array.isArray(value) ? (value as unknown[]) : [value]).flatMap((entry) => String(entry ?? '').split(','))

/** The names of a setting that is a list, or a text with commas. */
export const namesIn = (value: unknown): string[] => textsIn(value).flatMap((name) => name.trim() || [])

/** The fields that a column's formula names in braces: "{price}*{count}". */
export const formulaFields = (formula: unknown): Set<string> =>
  new Set(Array.from(String(formula ?? '').matchAll(/\{([^{}]+)\}/g), ([, name = '']) => name))

/** The fields whose change computes a column: those that its formula names, as far as its trigger fields allow. */
export function formulaTriggers({ formula, formulafields }: GridColumn): Set<string> {
  const chosen = namesIn(formulafields)
  const names = formulaFields(formula)
  return chosen.length ? new Set(chosen.filter((name) => names.has(name))) : names
}
