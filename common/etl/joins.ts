import { foldCase } from '../fold-case'
import { say, type Words } from '../sentence'
import { mergeInputs } from './field-lists'
import type { EtlMeta, EtlNode, FieldRecord, JoinEntry } from './process'
import {
  databaseInput,
  deliveredFields,
  getPreFieldNode,
  inputsOf,
  ownsFields,
  type NodesAndLinks,
} from './sources'

/** An input of a join, with the fields that conditions can name. */
interface JoinInput {
  entry: JoinEntry
  fields: readonly FieldRecord[]
}

/** What a join can take rows from. In the database that is a table or query, perhaps further up. */
export function joinInputs(graph: NodesAndLinks, join: EtlNode): JoinInput[] {
  return inputsOf(graph, join).flatMap((input) => {
    const inDatabase = join.meta.name === 'link'
    const named = (inDatabase && databaseInput(graph, input)) || input
    const owner = inDatabase || ownsFields(input) ? named : getPreFieldNode(graph, input)
    if (!owner) return []
    const { id, meta } = named
    const entry = { nodeid: id, nodename: meta.desc, tablename: meta.alias ?? '', linkfield: [] }
    return [{ entry, fields: deliveredFields(owner) }]
  })
}

const aliasesOf = (inputs: readonly JoinInput[]) => inputs.map(({ entry }) => entry.tablename)
const repeated = (aliases: readonly string[], names = aliases) =>
  aliases.find((_, at) => names.indexOf(names[at] ?? '') < at)

/** Why a join's settings can't be opened yet. */
export function joinInputFault({ name, linktype }: EtlMeta, inputs: readonly JoinInput[]): Words | undefined {
  if (inputs.length < 2) return name === 'link' ? say`请关联至少2个表` : say`请关联2个表`
  const unnamed = inputs.find(({ entry }) => !entry.tablename.trim())
  if (unnamed) return say`节点${unnamed.entry.nodename ?? ''}未设定别名`
  const aliases = aliasesOf(inputs)
  // What the designer writes in SQL names them in any case.
  const alias = repeated(aliases, linktype === 'userdef' ? aliases.map(foldCase) : aliases)
  return alias === undefined ? undefined : say`有两个输入节点的别名都是[${alias}]`
}

/** Why a join's settings may not be what the user expects of them. */
export function joinInputHint(
  { linklistori = [] }: EtlMeta,
  inputs: readonly JoinInput[],
): Words | undefined {
  const bare = inputs.find(({ fields }) => !fields.length)
  if (bare) return say`节点${bare.entry.nodename ?? ''}还没有字段，请先在该节点中刷新字段`
  const known = linklistori.map(({ tablename }) => tablename)
  const isSame = known.length === inputs.length && aliasesOf(inputs).every((alias) => known.includes(alias))
  return isSame ? undefined : say`输入节点已改变，请在“字段”中刷新字段`
}

/**
 * An input with a new alias is still the same input, so the join's settings take the alias over. The names of the
 * fields that the join delivers stay, since the nodes after it know them.
 */
export function followAliases(graph: NodesAndLinks, join: EtlNode): void {
  const inputs = joinInputs(graph, join)
  const { maintable, linklist = [], linklistori = [], fields = [], fieldsori = [] } = join.meta
  if (repeated(aliasesOf(inputs)) !== undefined) return
  const renamed = new Map(
    linklistori.flatMap(({ nodeid, tablename }): [string, string][] => {
      const now = inputs.find(({ entry }) => entry.nodeid === nodeid)?.entry.tablename ?? ''
      return now.trim() && now !== tablename ? [[tablename, now]] : []
    }),
  )
  if (!renamed.size) return
  const aliasNow = (alias: string) => renamed.get(alias) ?? alias
  const fieldNow = (name = '') => {
    const alias = [...renamed.keys()].find((each) => name.startsWith(`${each}.`))
    return alias === undefined ? name : aliasNow(alias) + name.slice(alias.length)
  }
  const following = (entry: JoinEntry) => ({ ...entry, tablename: aliasNow(entry.tablename) })
  Object.assign(join.meta, {
    maintable: maintable && aliasNow(maintable),
    linklist: linklist.map(following),
    linklistori: linklistori.map(following),
    fields: fields.map((field) => ({ ...field, orifieldname: fieldNow(field.orifieldname) })),
    fieldsori: fieldsori.map((field) => ({
      fieldname: fieldNow(field.fieldname),
      orifieldname: fieldNow(field.orifieldname),
    })),
  })
}

const fresh = ({ nodeid, nodename, tablename }: JoinEntry): JoinEntry => ({
  nodeid,
  nodename,
  tablename,
  linkfield: [],
})

const lackedBy = (list: readonly JoinEntry[]) => (entry: JoinEntry) =>
  !list.some(({ tablename }) => tablename === entry.tablename)

/** The join after its inputs: entries that stay keep their conditions, fields their names and numbers. */
export function setLinkFields(
  { maintable, linklist = [], fields = [] }: EtlMeta,
  inputs: readonly JoinInput[],
): Required<Pick<EtlMeta, 'maintable' | 'linklist' | 'linklistori' | 'fields'>> {
  const all = inputs.map(({ entry }) => entry)
  // An input that has got another alias can't stay the main one under its old.
  const main = all.find(({ tablename }) => tablename === maintable)?.tablename ?? ''
  const others = all.filter(({ tablename }) => tablename !== main)
  const isGone = lackedBy(others)
  return {
    maintable: main,
    linklist: [
      ...linklist.filter((entry) => !isGone(entry)),
      ...others.filter(lackedBy(linklist)).map(fresh),
    ],
    linklistori: all.map(fresh),
    fields: mergeInputs(
      fields,
      inputs.flatMap(({ entry: { tablename }, fields: offered }) =>
        offered.map(({ fieldname, fieldtitle, dbtype }) => ({
          orifieldname: `${tablename}.${fieldname}`,
          fieldname: `${tablename}_${fieldname}`,
          fieldtitle,
          dbtype,
        })),
      ),
    ),
  }
}

/** The entries beside a new main input. The former one becomes an entry without conditions. */
export function maintablechange({ maintable, linklist = [], linklistori = [] }: EtlMeta): JoinEntry[] {
  const others = ({ tablename }: JoinEntry) => tablename !== maintable
  const added = linklistori.filter(lackedBy(linklist)).map(fresh)
  return [...linklist, ...added].filter(others)
}
