import { taken } from './field-lists'
import { joinInputs } from './joins'
import type { EtlMeta, EtlNode, FieldRecord, JoinEntry } from './process'
import { deliveredFields, getPreFieldNode, inOrder, type NodesAndLinks } from './sources'
import { missingFields, ruleReading, washfields } from './wash'

/** What has become of the fields that enter a node since its settings were confirmed. */
export interface SourceChanges {
  added: string[]
  /** Settings still name them. */
  gone: string[]
  renamed: Map<string, string>
}

/** Gives the settings with other names for the fields that enter the node. */
type Naming = (meta: EtlMeta, nameOf: (name: string) => string) => Partial<EtlMeta>

const listNaming =
  (list: 'fields' | 'sortfields' | 'filterlist', key: 'fieldname' | 'orifieldname'): Naming =>
  (meta, nameOf) => ({
    [list]: meta[list]?.map((row: Partial<FieldRecord>) => ({ ...row, [key]: nameOf(row[key] ?? '') })),
  })

/** Joins name a field with the alias of its input before it, conditions only the field. */
const joinNaming: Naming = (meta, nameOf) => {
  const side = (alias: string, field: string) => field && nameOf(`${alias}.${field}`).slice(alias.length + 1)
  const following = (entry: JoinEntry): JoinEntry => ({
    ...entry,
    linkfield: entry.linkfield.map(({ leftfield, rightfield }) => ({
      leftfield: side(meta.maintable ?? '', leftfield),
      rightfield: side(entry.tablename, rightfield),
    })),
  })
  // An entry without an alias is the place of one that is still to come.
  const linklist = meta.linklist?.map((entry) => (entry.tablename ? following(entry) : entry))
  return { ...listNaming('fields', 'orifieldname')(meta, nameOf), linklist }
}

const washNaming: Naming = ({ washitems, fields1 }, nameOf) => ({
  washitems: washitems?.map((item) => ({ ...item, data: ruleReading(item.data, nameOf) })),
  fields1: fields1?.map((field) => ({ ...field, fieldname: nameOf(field.fieldname) })),
})

const taking = listNaming('fields', 'orifieldname')
const writing = listNaming('fields', 'fieldname')
const namings: Partial<Record<string, Naming>> = {
  wash: washNaming,
  link: joinNaming,
  link1: joinNaming,
  union: taking,
  union1: taking,
  sum: taking,
  sum1: taking,
  dataout: taking,
  tableout: writing,
  excelout: writing,
  csvout: writing,
  filter: listNaming('filterlist', 'fieldname'),
  sort: listNaming('sortfields', 'fieldname'),
  sort1: listNaming('sortfields', 'fieldname'),
}

/** Whatever enters them leaves them, so a new field asks for no setting. */
const passing = new Set(['filter', 'sort', 'sort1'])

/** The fields that reach a node, under the names that its settings have for them. */
function enteringFields(graph: NodesAndLinks, node: EtlNode): FieldRecord[] {
  if (!node.meta.name.startsWith('link')) {
    const source = getPreFieldNode(graph, node)
    return source ? inOrder(deliveredFields(source)) : []
  }
  return joinInputs(graph, node).flatMap(({ entry: { tablename }, fields }) =>
    fields.map(({ fieldname, orifieldname, dbtype }) => ({
      fieldname: `${tablename}.${fieldname}`,
      dbtype,
      ...(orifieldname && { orifieldname: `${tablename}.${orifieldname}` }),
    })),
  )
}

const namesIn = (fields: readonly FieldRecord[]) => new Set(fields.map(({ fieldname }) => fieldname))

function usedNames(meta: EtlMeta, naming: Naming): Set<string> {
  const names = new Set<string>()
  naming(meta, (name) => (names.add(name), name))
  names.delete('')
  return names
}

/** A field under a new name still comes from the same place. */
function renamedFields(before: readonly FieldRecord[], now: readonly FieldRecord[]): Map<string, string> {
  const stay = namesIn(now)
  const known = namesIn(before)
  const added = now.filter(({ fieldname }) => !known.has(fieldname))
  return new Map(
    before.flatMap(({ fieldname, orifieldname }): [string, string][] => {
      const same = added.filter((field) => orifieldname && field.orifieldname === orifieldname)
      return same[0] && same.length === 1 && !stay.has(fieldname) ? [[fieldname, same[0].fieldname]] : []
    }),
  )
}

/** Nothing, as long as no fields reach the node. */
export function sourceChanges(graph: NodesAndLinks, node: EtlNode): SourceChanges | undefined {
  const { meta } = node
  const naming = namings[meta.name]
  const entering = naming ? enteringFields(graph, node) : []
  if (!naming || !entering.length) return undefined
  const { fieldsori = [] } = meta
  const renamed = renamedFields(fieldsori, entering)
  const names = namesIn(entering)
  const used = usedNames(meta, naming)
  const known = new Set([...namesIn(fieldsori), ...used, ...renamed.values()])
  const missing =
    meta.name === 'wash'
      ? [
          ...[...namesIn(fieldsori)].filter((name) => !names.has(name)),
          ...(meta.washitems ?? []).flatMap((item) => missingFields({ ...meta, fieldsori: entering }, item)),
        ]
      : [...used].filter((name) => !names.has(name))
  return {
    added: fieldsori.length && !passing.has(meta.name) ? [...names].filter((name) => !known.has(name)) : [],
    gone: [...new Set(missing)].filter((name) => !renamed.has(name)),
    renamed,
  }
}

/** Lists that only show the types of other fields take them over. */
function followTypes(
  fields: readonly FieldRecord[] = [],
  key: 'fieldname' | 'orifieldname',
  others: readonly FieldRecord[],
): void {
  const types = new Map(others.map(({ fieldname, dbtype }) => [fieldname, dbtype]))
  for (const field of fields) field.dbtype = types.get(field[key] ?? '') ?? field.dbtype
}

/** Settings that are being opened follow fields that have got other names or types. */
export function followSource(graph: NodesAndLinks, node: EtlNode): void {
  const { meta } = node
  const { renamed } = sourceChanges(graph, node) ?? {}
  const nameNow = (name: string) => renamed?.get(name) ?? name
  if (renamed?.size) Object.assign(meta, namings[meta.name]?.(meta, nameNow))
  if (/^(link|union|sum)/.test(meta.name))
    followTypes(meta.fields, 'orifieldname', enteringFields(graph, node))
  if (meta.name.startsWith('sort')) followTypes(meta.sortfields, 'fieldname', enteringFields(graph, node))
}

/** The node knows what enters it now. */
export function takeSource(graph: NodesAndLinks, node: EtlNode): void {
  const entering = namings[node.meta.name] ? enteringFields(graph, node) : []
  if (entering.length) node.meta.fieldsori = entering.map(taken)
}

/** Most nodes were stored without what entered them. What changes from now on is told all the same. */
export function knowSources(graph: NodesAndLinks): void {
  for (const node of graph.nodeList) {
    // A washing node may have been stored with the types that its fields had before.
    if (node.meta.name === 'wash') followTypes(node.meta.fields, 'fieldname', washfields(node.meta))
    const naming = namings[node.meta.name]
    if (naming && !node.meta.fieldsori?.length && usedNames(node.meta, naming).size) takeSource(graph, node)
  }
}
