import { isBlank } from '@common/blank'
import type { PlatformFunction } from '@common/wire/designing'

/** A field of the caller's data, as formulas can name it. */
export interface FormulaField {
  field: string
  title?: string
  /** Takes the place of the module in front of the field. */
  prechar?: string
}

export interface FormulaModule {
  modulecode: string
  modulename: string
  fields?: readonly FormulaField[]
}

export const functionCall = (name: string): string => (name.includes('(') ? name : `${name}()`)

export function platformCall({ cfxcode, parainfo = '' }: PlatformFunction): string {
  const call = `zolva.${cfxcode}(${typeof parainfo === 'string' ? parainfo : parainfo.join(',')})`
  // Its answer is text; the formula is to get the rows.
  return cfxcode === 'QueryData' ? `JSON.parse(${call})` : call
}

/** With `byCode` the module's code and the field's name, else the readable form of both. */
export function fieldPath(
  { modulecode, modulename }: FormulaModule,
  { field, title = '', prechar }: FormulaField,
  byCode = false,
): string {
  if (!isBlank(prechar?.trim())) return `${prechar}.${field}`
  return byCode ? `${modulecode}.${field}` : `${modulename}.${title}`
}

/** The global parameters that a caller gives: names, or records with a description. */
export function parameterList(given: unknown): { name: string; des?: string }[] {
  if (!Array.isArray(given)) return []
  return (given as (string | { name: string; des?: string })[]).map((entry) =>
    typeof entry === 'string' ? { name: entry } : entry,
  )
}
