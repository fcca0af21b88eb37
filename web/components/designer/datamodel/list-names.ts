/*
 * Gives lists and queries distinct names where theirs clash with the record's. The record is read
 * from the first datamodel entry, then the other entries are renamed, and nameLists gets the
 * controls together with the former names. Entries and controls are changed in place.
 */
import type { ControlDescriptor } from '@common/design'
import type { DataModelEntry, DataModelField } from '@common/wire/data-model'
import {
  isQuery,
  listName,
  listSource,
  nameLists,
  querySource,
  type NamedRows,
  type Query,
  type RecordNames,
} from '@/components/host/record-names'

/**
 * Fields nested in Items count too, one level deep; a missing name becomes ''.
 */
const fieldsOf = (fields: readonly (ControlDescriptor & Pick<DataModelField, 'Items'>)[] = []) =>
  fields.flatMap(({ field = '', Items = [] }) => [field, ...Items.map((item) => item.field ?? '')])

/**
 * Without a datamodel entry the record is empty: no model, head or bodies.
 */
function recordOf(entries: readonly DataModelEntry[]): RecordNames {
  const model = entries.find(({ modeltype }) => modeltype === 'datamodel')
  const tables = (bhead: string) => model?.list.filter((table) => String(table.bhead) === bhead) ?? []
  return {
    model: model?.voucherno ?? '',
    head: tables('1').flatMap(({ fields }) => fieldsOf(fields)),
    bodies: tables('-1').map(({ modelcode: name = '', fields }) => ({
      name,
      fields: fieldsOf(fields[0]?.cols),
    })),
  }
}

/**
 * Gives the lists and queries that are called like something of the record the names that they have on the form, in the
 * data sets as in the controls of the design. Gives these names.
 */
export function keepListsApart(
  entries: readonly DataModelEntry[],
  controls: readonly ControlDescriptor[],
): string[] {
  const record = recordOf(entries)
  const lists: NamedRows[] = []
  for (const entry of entries) {
    const grid = entry.list[0]?.fields[0]
    if (!['datalist', 'refer'].includes(entry.modeltype) || !grid?.datasource) continue
    // Taken before datasource is overwritten, because the later steps need the former name.
    // Without a clash the datasource keeps its own upper and lower case.
    const name = grid.datasource.toLowerCase()
    lists.push({ name, fields: ['keyid', ...fieldsOf(grid.cols)] })
    const source = listSource(record, name)
    if (source === name) continue
    grid.datasource = source
    if (entry.listcode) entry.listcode = source
  }
  const queries: Query[] = []
  for (const entry of entries.filter(({ modeltype }) => isQuery(modeltype))) {
    const { modelcode: name } = entry
    queries.push({ name })
    entry.sourcecode = querySource(record, name)
  }
  nameLists(controls, record, [...lists, ...queries])
  const sources = [
    ...lists.map(({ name }) => listSource(record, name)),
    ...queries.map(({ name }) => querySource(record, name)),
  ]
  // A name that listName leaves as it is was not changed, so 'others' drops out while 'list:lines'
  // stays.
  return sources.filter((source) => listName(source) !== source)
}
