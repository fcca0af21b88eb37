import { randomUUID } from 'node:crypto'
import { isOn, type FormSettings } from '../../common/design'
import { parseRecord } from '../../common/record-text'
import type { DataSetDefinition, ParameterDefinition } from '../../common/wire/data-set'
import type { DataSetEntry } from '../../common/wire/form'
import { companyOf } from '../company/company'
import { dataSetEntry, targetOf } from '../company/data-sets'
import type { Db } from '../core/database'
import { insertRow } from '../core/rows'
import { guardedButtonsOf } from './button-rights'
import { usesOf, type DesignUses } from '../design-reading/design-uses'
import { limitingParameters, pageLimits, type Limits } from './limits'

/** A stored form with what the server has to know of it at every turn. Its design stays in the database. */
export interface Form {
  id: string
  /** "form", "data" for a portal page, "part", or "screen" */
  kind: string
  title: string
  rights: string
  buttonRights: Record<string, string>
  /** Buttons whose use somebody grants: see `button-rights.ts`. */
  guardedButtons: ReadonlyMap<string, string[]>
  parameters: ParameterDefinition[]
  definitions: DataSetDefinition[]
  /** The data sets as they are sent. */
  dataSets: DataSetEntry[]
  /** The data model whose records it edits, if it has one. */
  models: string[]
  /** The lists that it shows. */
  lists: string[]
  /** What its data sets show of these models and lists. */
  limits: Limits
  /** Counts the saves of the design. */
  stamp: number
  /** Nobody gets its data; designers go on working at it. */
  isSuspended: boolean
  uses: DesignUses
}

interface FormRow {
  id: string
  kind: string
  title: string
  rights: string
  button_rights: string
  filters: string
  button_states: string
  stamp: number
}

const known = new WeakMap<Db, Map<string, Form>>()

/** All stored forms by their ids. They are read from their tables once, and again after each change. */
export function formsOf(db: Db): Map<string, Form> {
  const forms = known.get(db) ?? new Map<string, Form>()
  if (!known.has(db)) {
    known.set(db, forms)
    for (const id of db.list('select id from forms order by rowid')) {
      try {
        rereadForm(db, id)
      } catch (error) {
        // One that can't be read is not there; the others are.
        console.error(`Form ${id} can't be read`, error)
      }
    }
  }
  return forms
}

/** After a change of the form, its data sets or its parameters has been committed. */
export function rereadForm(db: Db, id: string): void {
  const forms = formsOf(db)
  const row = db.one<FormRow>(
    'select id, kind, title, rights, button_rights, filters, button_states, stamp from forms where id = ?',
    id,
  )
  if (row) forms.set(id, formOf(db, row, forms.get(id)))
  else forms.delete(id)
}

function formOf(db: Db, row: FormRow, before: Form | undefined): Form {
  const { id, kind, title, rights, stamp } = row
  const company = companyOf(db)
  const isSame = before?.stamp === stamp
  const design = isSame ? undefined : designOf(db, id)
  const { definitions } = dataSetsInUse(db, id)
  const parameters = parametersOf(db, id)
  const targets = definitions.map((definition) => targetOf(company, definition))
  return {
    id,
    kind,
    title,
    rights,
    stamp,
    buttonRights: JSON.parse(row.button_rights) as Form['buttonRights'],
    guardedButtons: guardedButtonsOf(parseRecord(row.button_states || '[]')),
    parameters,
    definitions,
    dataSets: [
      ...definitions.map((definition) =>
        dataSetEntry(company, definition, limitingParameters(definition, parameters)),
      ),
      ...(JSON.parse(row.filters) as DataSetEntry[]),
    ],
    models: targets.flatMap(({ model }) => model?.code ?? []),
    lists: targets.flatMap(({ list }) => list?.name ?? []),
    limits: pageLimits(company, definitions, parameters),
    isSuspended: isSame ? before.isSuspended : isOn(design?.form?.stopuse),
    uses: isSame ? before.uses : usesOf(design?.list, design?.form, company.functions),
  }
}

export function designOf(db: Db, id: string): { form?: FormSettings; list?: unknown } | undefined {
  const design = db.value('select design from forms where id = ?', id)
  return design ? parseRecord(design) : undefined
}

export function dataSetsOf(db: Db, form: string): DataSetDefinition[] {
  return db
    .list('select definition from form_data_sets where form = ? order by rowid', form)
    .map((definition) => JSON.parse(definition) as DataSetDefinition)
}

/** A form has one record. Of several data models the first counts that is there, for clients as for this server. */
export function dataSetsInUse(
  db: Db,
  form: string,
): { definitions: DataSetDefinition[]; unused: DataSetDefinition[] } {
  const stored = dataSetsOf(db, form)
  const { models } = companyOf(db)
  const ofModels = stored.filter(({ ctype }) => ctype === 'datamodel')
  const own = ofModels.find(({ cvoucherno = '' }) => models.has(cvoucherno)) ?? ofModels[0]
  const unused = ofModels.filter((definition) => definition !== own)
  return { definitions: stored.filter((definition) => !unused.includes(definition)), unused }
}

export function parametersOf(db: Db, form: string): ParameterDefinition[] {
  return db
    .list('select definition from form_parameters where form = ? order by rowid', form)
    .map((definition) => JSON.parse(definition) as ParameterDefinition)
}

/** Stores a data set as a new one, whatever its id was. */
export function addDataSet(db: Db, definition: DataSetDefinition): void {
  const id = randomUUID()
  const { formid: form } = definition
  insertRow(db, 'form_data_sets', { id, form, definition: JSON.stringify({ ...definition, id }) })
}

/** Stores a parameter as a new one, whatever its id was. */
export function addParameter(db: Db, definition: ParameterDefinition): void {
  const id = randomUUID()
  const { formid: form, cparaname: name } = definition
  insertRow(db, 'form_parameters', { id, form, name, definition: JSON.stringify({ ...definition, id }) })
}
