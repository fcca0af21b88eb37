/*
 * Turns the data sets of a design into the flat list of nodes that controls can be bound to. Each
 * entry is handled by its `modeltype`, and types without a case give no node. Entries are taken in
 * order, and each one sees the nodes made before it, since lists add their filter fields to one
 * common node. That node is changed in place, so it grows while later entries are read.
 */
import { asText } from '@common/heard'
import { say } from '@common/sentence'
import type { DataModelEntry, DataModelField, DataModelTable } from '@common/wire/data-model'
import type { DataSource, DataSourceField } from './data-source'

/** What controls can be bound to: a node for each data set, body and list of filter fields. */
export function dataSourceNodes(entries: readonly DataModelEntry[]): DataSource[] {
  const nodes: DataSource[] = []
  // `nodes` is handed over as it stands, so that a later list finds the shared filter node instead
  // of making a second one.
  for (const entry of entries) nodes.push(...nodesOf(entry, nodes))
  return nodes
}

function nodesOf(entry: DataModelEntry, before: readonly DataSource[]): DataSource[] {
  // An entry without a `sourcecode` is known by its `modelcode`.
  const { modelcode, sourcecode: source = modelcode } = entry
  const plain = (
    type: DataSource['type'],
    label: string,
    cols: readonly DataSourceField[] = [],
    sourcecode = source,
  ) => [{ type, sourcecode, dscode: modelcode, title: `${label}:${modelcode}`, cols }]
  switch (entry.modeltype) {
    case 'datalist':
      return listNodes(entry, before)
    case 'datamodel':
      return entry.list.flatMap((table) => recordNode(entry, table))
    case 'ajax':
      return plain('ajax', '异步请求')
    case 'script':
      return plain('ajax', '函数')
    case 'refer': {
      const [grid] = entry.list[0]?.fields ?? []
      // A grid without a `datasource` passes undefined, so the default, the code of the entry,
      // applies.
      return plain('refer', '参照', grid?.cols, grid?.datasource)
    }
    case 'userdef':
      return plain('userdef', '自定义查询')
    default:
      return []
  }
}

/** The list and its filter fields. All lists share one more node, which gathers the filter fields of the whole form. */
function listNodes(entry: DataModelEntry, before: readonly DataSource[]): DataSource[] {
  const { listcode = '', modelcode } = entry
  const grid = entry.list[0]?.fields[0]
  const filters = entry.list[1]?.fields ?? []
  const title = grid?.title ?? ''
  const binding = { sourcecode: listcode, dscode: modelcode }

  const nodes: DataSource[] = [
    { type: 'datalist', ...binding, title: asText(say`列表:${title}`), cols: columnsOf(grid) },
  ]
  if (filters.length) {
    // The type alone won't do, as each list also has a filter node of its own, under its list
    // code.
    let shared = before.find(({ sourcecode, type }) => type === 'filter' && sourcecode === 'filter')
    if (!shared) {
      shared = { type: 'filter', sourcecode: 'filter', dscode: 'filter', title: '过滤条件', cols: [] }
      nodes.push(shared)
    }
    // Writes into a node that may already be in the result, which is why the readonly type is cast
    // away.
    const fields = shared.cols as DataSourceField[]
    for (const { field, title: name = '' } of filters) {
      // Fields are compared by `field` only. With `x`, `y` in one list and `y`, `z` in the next,
      // the node holds `x`, `y`, `z`, and `y` is titled after the first list.
      if (!fields.some((known) => known.field === field)) fields.push({ field, title: `${title}.${name}` })
    }
  }
  nodes.push({ type: 'filter', ...binding, title: asText(say`过滤条件:${title}`), cols: filters })
  return nodes
}

function recordNode(
  { voucherno = '', modelcode }: DataModelEntry,
  { bhead, modelcode: table = '', fields }: DataModelTable,
): DataSource[] {
  const [first] = fields
  const common = {
    sourcecode: table,
    dscode: modelcode,
    title: asText(say`单据${voucherno}:${first?.title ?? ''}`),
  }
  // Compared as text, so a number and its text count alike. A table with any other mark gives no
  // node.
  if (String(bhead) === '-1') return [{ type: 'vobody', ...common, cols: columnsOf(first) }]
  if (String(bhead) === '1') return [{ type: 'vohead', ...common, cols: fields }]
  return []
}

/** The columns of a grid and the fields that it loads without showing them. */
function columnsOf({ cols = [], extendfields = [] }: DataModelField = {}): DataSourceField[] {
  // Hidden fields carry a title where columns carry a label, so it is moved over.
  const hidden = extendfields.map(({ field, title }) => ({ field, label: title, viewtype: 'text' }))
  return [...cols, ...hidden]
}
