/*
 * Compares the references of a design with the sources they draw on and puts what doesn't fit into
 * sentences for its designer. The inputs are walked once to collect the references in use, each
 * with its source; three checks then run over that collection. The fourth check needs the stored
 * records as well, since they alone tell whether a field holds codes, so it starts from the form's
 * model and queries the database. A check that finds nothing is meant to add nothing to the
 * result.
 */
import { isOn, walkStored } from '../../common/design'
import { fieldOf } from '../../common/fields/field'
import { namesIn } from '../../common/formula-fields'
import { say, type Sentence } from '../../common/sentence'
import { companyOf } from '../company/company'
import { targetOf } from '../company/data-sets'
import { sectionsOf } from '../company/model'
import type { Source } from '../company/source'
import { findField } from '../company/where'
import { quoteName } from '../core/quote-name'
import { sayOf } from '../core/said'
import { referRows } from '../lists/refers'
import type { Caller } from '../rights/forms'
import { formsOf } from '../rights/stored-forms'
import { nameOf } from './opened-forms'

/**
 * For whoever has stored a design: references that look up or bring what their rows don't have, and those whose window lists
 * other rows. What people type there is checked by nothing, or stands beside names that aren't its own.
 */
export function referenceGaps(caller: Caller, form: string, list: unknown): Sentence[] {
  const { db } = caller
  const company = companyOf(db)
  const references = [...walkStored(list)].flatMap((input) => {
    const { holds, isOpen, isOpenToApprovers, settings } = fieldOf(input)
    // A reference that is switched off, or open to neither its users nor approvers, ends here as
    // false and is dropped below, as is one whose type has no source.
    const isUsed = holds === 'reference' && isOn(settings.autorefer) && (isOpen || isOpenToApprovers)
    const source = isUsed && company.refers.get(String(settings.refertype ?? '').toLowerCase())
    return source ? { name: nameOf(input), settings, source } : []
  })
  const lacked = references.flatMap(({ name, settings: { keyfield, referfield }, source }) =>
    [...namesIn(keyfield), ...namesIn(referfield)]
      .filter((column) => !findField(source.fields, column))
      .map((column) => `${name}.${column}`),
  )
  // With the names a, b, a, the last one has indexOf 0 at position 2, so a is told. The first
  // occurrence has its own position as index and passes.
  const doubled = references.flatMap(({ name, settings }) => {
    const filled = namesIn(settings.retfield)
    return filled.filter((field, at) => filled.indexOf(field) < at).map((field) => `${name}.${field}`)
  })
  const misled = references.filter(({ settings, source }) => {
    const { definitions = [] } = formsOf(db).get(String(settings.referformid)) ?? {}
    const listed = definitions.flatMap((one) => targetOf(company, one).refer ?? [])
    // Two sources over one model count as the same. The test of `other.model` keeps two sources
    // that both have no model from being equal through undefined.
    const isSame = (other: typeof source) => other === source || (other.model && other.model === source.model)
    // A window without a form or without reference targets gives an empty list, and nothing is
    // claimed about it.
    return listed.length > 0 && !listed.some(isSame)
  })
  return [
    ...sayOf(lacked, (names) => say`参照对象没有字段 ${names}，请检查“参照检查字段”和“对应字段”`),
    ...sayOf(doubled, (names) => say`几个“对应字段”填入同一字段 ${names}，只会保留其中一个`),
    ...sayOf(
      lostCodes(caller, form),
      (names) => say`${names} 中存的是编码，参照的“对应字段”却填入名称等其他内容`,
    ),
    ...sayOf(
      misled.map(({ name }) => name),
      (names) => say`${names} 的“参照窗体”列出的不是其参照对象的数据`,
    ),
  ]
}

/** The titles of fields in which records hold the codes of a reference's rows, and which it fills with something else. */
function lostCodes(caller: Caller, form: string): string[] {
  const { models, refers } = companyOf(caller.db)
  // The form's first model decides; a form without one gets the empty code and, finding no model,
  // no titles.
  const { uses, models: [code = ''] = [] } = formsOf(caller.db).get(form) ?? {}
  const model = models.get(code)
  if (!model || !uses) return []
  return sectionsOf(model).flatMap(({ body, table, fields }) => {
    const inputs = body
      ? uses.columns.filter(({ datasource }) => datasource.toLowerCase() === body)
      : uses.inputs
    return inputs.flatMap(({ reference }) => {
      const source = reference && refers.get(reference.type.toLowerCase())
      // Without its key among the fields, a source has no code that stored values could be
      // compared with.
      if (!source || !source.fields.has(source.key)) return []
      // The two lists belong together by position: with from "code,name" and to "cust,custname",
      // the field custname is at 1 and so is filled from name.
      const [from = [], to = []] = [reference.from, reference.to].map((names) => names.split(/\s*,\s*/))
      return fields.flatMap(({ name, title, type }) => {
        const column = findField(source.fields, from[to.indexOf(name)] ?? '')?.name
        const isOther = type === 'text' && column && column !== source.key
        // The database is asked last, when a text field is known to be filled from a column other
        // than the key.
        return isOther && holdsCodes(caller, { table, name }, source, column) ? title : []
      })
    })
  })
}

const mostRows = 200

/** Whether the first records hold nothing but codes there, and none that the column would have brought. */
function holdsCodes(
  caller: Caller,
  { table, name }: { table: string; name: string },
  source: Source,
  column: string,
): boolean {
  const field = quoteName(name)
  // The limit stands inside the subquery, so it bounds the records read, and `distinct` then works
  // on at most that many.
  const stored = `select ${field} as code from ${table} where ${field} <> '' limit ${mostRows}`
  const values = caller.db
    .all<{ code: string }>(`select distinct code from (${stored})`)
    .map(({ code }) => code)
  const rows = referRows(caller, source.name, source.key, { values, shown: [column] })
  // A stored C01 counts as a code if a row has that key and its column shows something else. Where
  // both are equal nothing can be told apart, so that value speaks against a notice.
  const isCode = (code: string) => rows.has(code) && String(rows.get(code)?.[column]) !== code
  // `every` is true for an empty list, so a field without stored values has to be ruled out first.
  return values.length > 0 && values.every(isCode)
}
