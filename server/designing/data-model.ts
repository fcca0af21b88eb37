/*
 * Answers the designer's question of what a form's data sets offer: each definition in use becomes
 * an entry whose fields come as ready input or grid controls. The operation checks the reader,
 * collects the names of the form's existing filters, then turns the definitions into entries side
 * by side. `entryOf` looks up what a definition points to and branches on its type, so a model,
 * list, reference, test reply and query each take their own path. Codes of data sets not in use go
 * out separately.
 */
import type { DataModelEntry } from '../../common/wire/data-model'
import type { DataSetDefinition } from '../../common/wire/data-set'
import { companyOf, type Company } from '../company/company'
import { isQuery, targetOf } from '../company/data-sets'
import type { DataModel, ModelField } from '../company/model'
import type { Source } from '../company/source'
import { shownStates } from '../company/tables'
import type { Db } from '../core/database'
import { operation, text } from '../core/operation'
import { checkDesignReader } from '../forms/designs'
import { columnsOf, storedQuery } from '../rights/designer-sql'
import type { Caller } from '../rights/forms'
import { sourceAsShown } from '../form-words/shown-fields'
import { dataSetsInUse, formsOf } from '../rights/stored-forms'
import { gridFor, inputFor, inputsFor, shownByReference } from './field-controls'

/** A data set with its fields; where its model, list or reference is gone, without any. */
async function entryOf(
  definition: DataSetDefinition,
  filters: ReadonlySet<string>,
  caller: Caller,
): Promise<DataModelEntry> {
  const { db } = caller
  const company = companyOf(db)
  const { ctype, cdscode } = definition
  const { code, model, list, refer } = targetOf(company, definition)
  const entry = { modeltype: ctype, modelcode: cdscode }
  switch (ctype) {
    case 'datamodel':
      return { ...entry, voucherno: code, list: model ? modelTables(company, model) : [] }
    case 'datalist':
      return {
        ...entry,
        listcode: list?.name ?? code,
        list: [
          { fields: [rowsOf(list && sourceAsShown(db, list), code)] },
          { label: '过滤条件', fields: filtersOf(list, cdscode, filters) },
        ],
      }
    // The spread comes first so that `datasource` ends up as the data set's code; `rowsOf` alone
    // would put the name of the reference there.
    case 'refer': {
      const grid = { ...rowsOf(refer && sourceAsShown(db, refer), code), datasource: cdscode }
      return { ...entry, refertype: refer?.name ?? code, list: [{ fields: [grid] }] }
    }
    case 'ajax':
      return { ...entry, list: [{ fields: replyFields(definition) }] }
    default:
      // Where `columnsOf` rejects, `columnsIn` gives undefined, and spreading undefined or false
      // adds no property. One broken query so costs its own `columns` and not the whole reply.
      return { ...entry, list: [], ...(isQuery(definition) && (await columnsIn(definition, caller))) }
  }
}

/** A query that can't run any more has none. */
const columnsIn = (definition: DataSetDefinition, caller: Caller) =>
  columnsOf(caller, storedQuery(definition)).then(
    (columns) => ({ columns }),
    () => undefined,
  )

/**
 * Counts any value but undefined as given, null included: of `{ name: 'a', value: null }` and `{
 * name: 'b' }` it gives ['a'].
 */
const withValue = (fields: readonly ModelField[]) =>
  fields.flatMap(({ name, value }) => (value === undefined ? [] : [name]))

/**
 * The head comes first, marked '1', and each body follows, marked '-1'. `given` lists the fields
 * that have a value without being typed in; a numbered model adds its key. A model without bodies
 * gives the head alone.
 */
function modelTables({ refers }: Company, model: DataModel): DataModelEntry['list'] {
  return [
    {
      bhead: '1',
      modelcode: model.code,
      label: model.title,
      given: [...withValue(model.fields), ...(model.numbering ? [model.key] : [])],
      fields: [...inputsFor(model.fields, model.code), ...stateInputs(model)],
    },
    ...(model.bodies ?? []).map(({ name, title, fields, required = false }) => ({
      bhead: '-1',
      modelcode: name,
      label: title,
      required,
      given: withValue(fields),
      fields: [
        gridFor({
          title,
          datasource: name,
          fields,
          model: model.code,
          extendfields: shownByReference(refers, fields),
        }),
      ],
    })),
  ]
}

/** What approval and audit write is there to be read. */
function stateInputs(model: DataModel) {
  // Spreads the options that `inputFor` made, so that `breadonly` is added to them and the others
  // stay.
  return shownStates(model).map((field) => {
    const input = inputFor(field, model.code)
    return { ...input, options: { ...input.options, breadonly: true } }
  })
}

/**
 * Without a source this still gives a grid, with no columns and with the code as its title and
 * datasource. 'keyid' is no column here; the source's key is handed over on its own.
 */
function rowsOf(source: Source | undefined, name: string) {
  const fields = [...(source?.fields.values() ?? [])].filter((field) => field.name !== 'keyid')
  return gridFor({ title: source?.title ?? name, datasource: source?.name ?? name, fields, key: source?.key })
}

/**
 * Inputs that filter a list, by its fields and what its query asks for. Their fields end with the code of its data set; those
 * that the form has come first.
 */
function filtersOf(list: Source | undefined, code: string, known: ReadonlySet<string>) {
  // With the fields keyid, name and date, the params name and region, and the code 'ds1',
  // `columns` is name and date, and `asked` is region, as name is there already. If the form has
  // 'date_ds1', the result is date_ds1, name_ds1, region_ds1: both halves keep their order.
  const columns = [...(list?.fields.values() ?? [])].filter(({ name }) => name !== 'keyid')
  const asked = Object.keys(list?.params ?? {}).filter((name) => !list?.fields.has(name))
  const fields = [...columns, ...asked.map((name): ModelField => ({ name, title: name, type: 'text' }))]
  const isKnown = ({ name }: ModelField) => known.has(`${name}_${code}`)
  return [...fields.filter(isKnown), ...fields.filter((field) => !isKnown(field))].map((field) => {
    const input = inputFor({ ...field, refer: undefined }, '')
    return { ...input, field: `${field.name}_${code}`, isfilter: true }
  })
}

/** The fields of a reply that a test run has brought. */
function replyFields({ testresult }: DataSetDefinition) {
  // The rows are the reply itself or the first array among its properties: `{ total: 1, rows: [{
  // a: 1, b: 2 }] }` gives a and b. A reply that is neither an array nor an object has none.
  const rows = Array.isArray(testresult)
    ? (testresult as unknown[])
    : Object.values(typeof testresult === 'object' && testresult ? testresult : {}).find(Array.isArray)
  // The first row speaks for the rest, so a name that first turns up in a later row is not listed.
  // An empty array ends here with no fields.
  const row: unknown = rows?.[0]
  if (typeof row !== 'object' || row === null) return []
  return Object.keys(row).map((name) => inputFor({ name, title: name, type: 'text' }, ''))
}

/**
 * The keys have the form `name_code`, which `filtersOf` compares with. A form that isn't stored
 * gives an empty set, and then no filter is moved to the front.
 */
function filterNames(db: Db, form: string): Set<string> {
  const filters = formsOf(db)
    .get(form)
    ?.dataSets.filter(({ DataType }) => DataType === 'filter')
  return new Set(filters?.flatMap(({ Items }) => Object.keys(Items as object)))
}

export const dataModelOperations = [
  operation(
    'design_datamodel',
    { fields: { formid: text }, right: 'designer' },
    async ({ formid }, { db, user }) => {
      // Comes before anything about the form is read. Its result isn't used, so it can stop the
      // request only by throwing.
      checkDesignReader(formid, { db, user })
      const filters = filterNames(db, formid)
      const { definitions, unused } = dataSetsInUse(db, formid)
      // The entries are made at the same time, yet `Promise.all` keeps them in the order of the
      // definitions.
      const entries = definitions.map((definition) => entryOf(definition, filters, { db, user }))
      return JSON.stringify({
        list: await Promise.all(entries),
        unused: unused.map(({ cdscode }) => cdscode),
      })
    },
  ),
]
