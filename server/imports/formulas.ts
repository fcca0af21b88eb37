import { isEmptyText } from '../../common/blank'
import { fieldPath, followingFields } from '../../common/following-fields'
import { fixedText, storedNumber } from '../../common/rounding'
import { readFormula, type RowFormula } from '../../common/row-formula'
import { isNumber, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import type { GridFormula } from '../design-reading/design-uses'
import { speakingForms } from '../rights/forms'
import type { ImportRow } from './check'
import type { Importer, ImportField } from './fields'

/** What a field begins with. */
export type DefaultOf = (field: ImportField) => unknown

/** Gives what the forms' grids compute for a field of the row; undefined where they leave it as it is. */
type Computed = (field: ImportField) => unknown

interface Formula extends GridFormula {
  run: RowFormula
}

/** By field, what imports work out themselves. */
function formulasFor({ db, formid }: Importer<{ db: Db }>, { code }: DataModel): Map<string, Formula[]> {
  const formulas = new Map<string, Formula[]>()
  const [first, ...others] = speakingForms(db, code, formid).map(({ uses }) => uses.formulas)
  const formulasOf = (all: readonly GridFormula[], field: string) => all.filter((one) => one.field === field)
  for (const formula of first ?? []) {
    const run = readFormula(formula.formula)
    // Nobody knows which of several forms is meant.
    const same = JSON.stringify(formulasOf(first ?? [], formula.field))
    if (run && others.every((other) => JSON.stringify(formulasOf(other, formula.field)) === same))
      formulas.set(formula.field, [...(formulas.get(formula.field) ?? []), { ...formula, run }])
  }
  return formulas
}

/**
 * Lines are computed as if they had been typed. What the file says itself counts; a formula is worked out where at least
 * one of its triggers has a value.
 */
export function rowComputer(
  importer: Importer<{ db: Db }>,
  model: DataModel,
  fields: readonly ImportField[],
): (row: ImportRow, defaultOf: DefaultOf) => Computed {
  const byName = new Map(fields.map((field) => [field.name, field]))
  const formulas = formulasFor(importer, model)
  return (row, defaultOf) => {
    const known = new Map<string, unknown>()
    const entered = (name: string) => (isEmptyText(row[name]) ? undefined : row[name])

    function computed(field: ImportField): unknown {
      const { name } = field
      const own = formulas.get(name)
      if (!own) return undefined
      if (!known.has(name)) {
        // Where fields compute each other the circle isn't followed.
        known.set(name, undefined)
        for (const formula of own) known.set(name, known.get(name) ?? resultOf(field, formula))
      }
      return known.get(name)
    }

    function valueOf(name: string): unknown {
      const field = byName.get(name)
      return entered(name) ?? (field && computed(field))
    }

    function resultOf(target: ImportField, { run, triggers, digits, takesBlanks }: Formula): unknown {
      if (!triggers.some((name) => valueOf(name) !== undefined)) return undefined
      const result = run((own) => {
        const field = byName.get(fieldPath(target.body ?? '', own))
        const value = field && (valueOf(field.name) ?? defaultOf(field))
        if (!isEmptyText(value)) return value
        return takesBlanks ? 0 : field && isNumber(field) ? undefined : ''
      })
      if (result === undefined) return undefined
      const value = digits === undefined || result === '' ? result : Number(result)
      if (typeof value !== 'number') return value
      // An amount without a price is empty, and what builds on it goes on with that.
      if (!Number.isFinite(value)) return takesBlanks ? undefined : null
      if (digits === undefined) return storedNumber(value)
      return Number(fixedText(value, digits === 'model' ? target.precision : digits))
    }

    return computed
  }
}

/**
 * The fields that the forms write by themselves when those change that are filled, and that stay empty in some records:
 * nobody runs the scripts of designers here. An amount that its formula leaves empty is so in the form, too.
 */
export function leftEmpty(
  importer: Importer<{ db: Db }>,
  model: DataModel,
  fields: readonly ImportField[],
  { filled, empty }: Record<'filled' | 'empty', ReadonlySet<string>>,
): ImportField[] {
  const bodies = new Set(fields.flatMap(({ name, body }) => (body && filled.has(name) ? body : [])))
  const changed = [...filled, ...Array.from(bodies, (body) => fieldPath(body, ''))]
  const formulas = formulasFor(importer, model)
  const links = speakingForms(importer.db, model.code, importer.formid).map(({ uses }) => uses.links)
  const isWritten = (name: string) => {
    const others = changed.filter((other) => other !== name)
    return links.some((own) => followingFields(own, others).has(name))
  }
  return fields.filter(
    ({ name, filled: reference }) =>
      empty.has(name) && !reference && name !== model.key && !formulas.has(name) && isWritten(name),
  )
}
