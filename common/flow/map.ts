import type { FlowGraph, FlowLink, FlowNode } from './graph'

/** How the records of several models belong together: a node for each model, and what ties its records to others. */
export type FlowMap = FlowGraph<MapMeta, MapLinkMeta>
export type MapNode = FlowNode<MapMeta>
export type MapLink = FlowLink<MapLinkMeta>

export interface MapMeta {
  /** "bill". Maps from elsewhere may hold "start" and "end" too. */
  prop: string
  name?: string
  desc?: string
  /** The server's answers and link scripts name the node by it; links use the node's own `id`. */
  id: string
  title?: string
  titlecolor?: string
  /** How a record is listed; "{field}" stands for a value of its head. */
  viewtmp?: string
  popwidth?: number | string
  /** "a=1&b=2": goes into the address that opens a record. */
  urlpara?: string
  linkscript?: string
  onway?: string
  data?: MapNodeData
}

export interface MapNodeData {
  voucherno?: string
  fields?: ListedField[]
  formid?: string
  /** "modal" or "win". */
  opentype?: string
  /** `linkscript` opens the records. Flags are true or 1. */
  defscript?: unknown
  /** Records are shown to those only who may open the function `menucode` and meet `authsql`. */
  bauth?: unknown
  menucode?: string
  authsql?: string
}

export interface MapLinkMeta {
  title?: string
  condition?: FieldPair[]
  key1?: string
  id?: string
}

/** A field of the model where the link starts equals one of the model where it ends. Either may be a 'constant'. */
export interface FieldPair {
  from?: string
  to?: string
}

/** A field of a data model as servers list it. */
export interface ListedField {
  cfieldname: string
  cdescription: string
  ctabtext: string
  /** "是" for a field of the head. */
  bhead: string
  /** "数字" for numbers. */
  cdbtype: string
  /** "是" for the field that names a record. */
  bkey?: string
}

/** How a node lists the records of its model until a designer says otherwise. Many servers know the number as `ccode`. */
export function usualTemplate(fields: readonly ListedField[] = []): string {
  const key = fields.find(({ bkey }) => bkey === '是')?.cfieldname ?? 'ccode'
  if (key === 'ccode') return '单据编号:{ccode}'
  const name = fields.find(
    ({ cfieldname, bhead, cdbtype }) => bhead === '是' && cdbtype === '文本' && cfieldname !== key,
  )
  return name ? `{${key}} {${name.cfieldname}}` : `{${key}}`
}

/** What stands at a node, as the server has found it. */
export interface NodeRecords {
  nodeid: string
  keys: string[]
  viewdata: { key: string; data: string }[]
  linknode: { linknodeid: string; blink: boolean }[]
}

/** The text of a 'constant'; nothing for the name of a field. */
export function constantOf(text: string): string | undefined {
  const [, constant] = /^'([^]*)'$/.exec(text.trim()) ?? []
  return constant?.replaceAll("''", "'")
}
