/*
 * Carries a new data set code or a new parameter name into what is stored under the old one. For a
 * data set, one renaming is worked out and then applied to the form's filters, the conditions
 * people kept, the queries of the form's data sets and last the design. For a parameter, the
 * limits of the form's data sets are rewritten. Definitions and designs are saved through
 * saveShared, filters and kept conditions by plain updates. No transaction is opened here, so a
 * caller that needs all or nothing must open one.
 */
import { renamedFilter, renameDataSet, renamingOf, type Renaming } from '../../common/data-set-names'
import { recordsIn } from '../../common/design'
import { parseRecord } from '../../common/record-text'
import type { DataSetDefinition } from '../../common/wire/data-set'
import type { DataSetEntry } from '../../common/wire/form'
import type { FollowedDesign } from '../../common/wire/stored-design'
import { companyOf } from '../company/company'
import { targetOf } from '../company/data-sets'
import { parameterNames } from '../company/parameters'
import type { Db } from '../core/database'
import type { CallContext } from '../core/operation'
import { saveShared, stampOf, type SharedRow } from '../core/stamps'
import { limitWithParameter } from '../rights/limits'
import { dataSetsOf } from '../rights/stored-forms'

type Saver = Pick<CallContext, 'db' | 'user' | 'now'>

/**
 * These saves follow from another change, so there is no client's stamp or attempt to pass on.
 */
const save = (row: SharedRow, columns: Record<string, string>, context: Saver) =>
  saveShared(row, columns, { stamp: '', newid: '', attempt: '' }, context)

/**
 * After a data set has got another code, which counts for open forms at once: the stored design names it by that, and so do
 * the conditions that people keep for its lists. Tells designers' pages how the design counts now.
 */
export function followDataSet(
  former: DataSetDefinition,
  to: string,
  context: Saver,
): FollowedDesign | undefined {
  const { db } = context
  const form = former.formid
  const stored = db.one<{ design: string; filters: string }>(
    'select design, filters from forms where id = ?',
    form,
  )
  if (!stored) return undefined
  const filters = JSON.parse(stored.filters) as DataSetEntry[]
  const definitions = dataSetsOf(db, form)
  const renaming = renamingOf(former, to, definitions, bodiesOf(db, definitions))
  // Codes that the filters are filed under count as well. They must be added before the steps
  // below, which all share this one renaming.
  renaming.codes = [...renaming.codes, ...filters.map(({ DsCode }) => DsCode)]

  // Items are changed in place, so the update below writes the new names.
  for (const { Items } of filters) renameKeys(Items, renaming)
  db.run('update forms set filters = ? where id = ?', JSON.stringify(filters), form)
  followSets(db, form, renaming)
  for (const definition of definitions) followQuery(definition, renaming, context)

  const design = parseRecord(stored.design || '{}')
  // The design is changed in place too. If nothing in it had to change, it isn't saved and there
  // is no new stamp to tell.
  if (!renameDataSet(design, renaming)) return undefined
  const row = { table: 'forms', key: { id: form } }
  // Has to be read before the save, which changes the row that the stamp belongs to.
  const before = stampOf(db, row)
  return { before, stamp: save(row, { design: JSON.stringify(design) }, context) }
}

const bodiesOf = (db: Db, definitions: DataSetDefinition[]): string[] =>
  definitions.flatMap((one) => targetOf(companyOf(db), one).model?.bodies ?? []).map(({ name }) => name)

function renameKeys(items: unknown, renaming: Renaming): void {
  const record = (items ?? {}) as Record<string, unknown>
  const entries = Object.entries(record)
  // All keys are taken out before any is put back, so a renamed one keeps its place: a, old, b
  // becomes a, new, b. Replacing just the one key would move it to the end.
  for (const [key] of entries) Reflect.deleteProperty(record, key)
  for (const [key, value] of entries) record[renamedFilter(key, renaming)] = value
}

/** Queries take the values of filters as parameters of the same names. */
function followQuery(definition: DataSetDefinition, renaming: Renaming, context: Saver): void {
  const { id } = definition
  let { csql = '', cparams = '' } = definition
  for (const name of new Set(parameterNames(csql))) {
    const next = renamedFilter(name, renaming)
    if (next === name) continue
    // A name counts only right after {, : or @ and up to its end. Renaming "no" changes :no and
    // {no}, but neither :no2 nor a column that is called no.
    csql = csql.replace(new RegExp(String.raw`(?<=[{:@])${name}(?![\p{L}\p{N}_])`, 'gu'), next)
    // In cparams the name is a key, with or without quotes, so it is matched by the colon after
    // it; the same word as a value stays.
    cparams = cparams.replace(new RegExp(String.raw`(?<![\p{L}\p{N}_])${name}(?=['"]?\s*:)`, 'gu'), next)
  }
  // Comparing csql is enough, since cparams changes only for names that were found in csql.
  // Unchanged definitions are not saved.
  if (csql === (definition.csql ?? '')) return
  const followed = JSON.stringify({ ...definition, csql, cparams })
  save({ table: 'form_data_sets', key: { id } }, { definition: followed }, context)
}

/** The conditions that people have put aside go by the filters' names. */
function followSets(db: Db, form: string, renaming: Renaming): void {
  const kept = db.all<{ id: number; sets: string }>(
    'select rowid as id, sets from filter_sets where form = ?',
    form,
  )
  for (const { id, sets } of kept) {
    const list = JSON.parse(sets) as { data?: unknown }[]
    // Each stored entry can hold several named conditions in its data. They are renamed in place,
    // and the whole list is written back.
    for (const entry of list.flatMap(({ data }) => recordsIn<{ name?: unknown }>(data)))
      if (typeof entry.name === 'string') entry.name = renamedFilter(entry.name, renaming)
    db.run('update filter_sets set sets = ? where rowid = ?', JSON.stringify(list), id)
  }
}

/** After a parameter has got another name: what it restricts goes on asking for it. */
export function followParameter(form: string, from: string, to: string, context: Saver): void {
  for (const definition of dataSetsOf(context.db, form)) {
    const { id, clocksql } = definition
    const next = limitWithParameter(clocksql ?? '', from, to)
    // A data set without a limit, or with one that the new name leaves as it was, is not saved.
    if (clocksql && next !== clocksql)
      save(
        { table: 'form_data_sets', key: { id } },
        { definition: JSON.stringify({ ...definition, clocksql: next }) },
        context,
      )
  }
}
