import type { FlowGraph, FlowLink, FlowNode } from '../flow/graph'

/** A data-processing process: nodes that read, change and write rows, joined by the ways that the rows take. */
export type EtlGraph = FlowGraph<EtlMeta, LinkMeta>
export type EtlNode = FlowNode<EtlMeta>
export type EtlLink = FlowLink<LinkMeta>

export interface LinkMeta {
  /** Drawn on the link; "1" marks it red and dotted. */
  desc?: string
}

export interface ProcessHeader {
  code: string
  name: string
  memo: string
}

export interface ProcessParameter {
  paracode: string
  paraname: string
  /** A date pattern or a fixed text. */
  defvalue: string
  paramemo: string
}

/** Its role: reads rows, writes them, changes them, sends a notice, runs a process, or only says something. */
export type NodeRole = 'in' | 'out' | 'comp' | 'msg' | 'task' | 'desc'

/** Whatever a node says of itself. Each kind has a subset of the settings; unknown keys stay. */
export interface EtlMeta extends JoinSettings, FilterSettings, WashSettings, NoticeSettings {
  name: string
  prop: NodeRole
  label: string
  desc: string
  /** Trials and the settings drawer name the node by it; links use the canvas's own `id`. */
  id: string
  icon?: string
  /** The name under which later nodes refer to its rows. */
  alias?: string
  fields?: FieldRecord[]
  /** Both are empty in whatever is stored. */
  error?: string
  sqlstr?: string

  conncode?: string
  tablename?: string
  where?: string
  sql?: string
  addtype?: string
  prodname?: string
  curname?: string
  paramlist?: { paraname: string; paravalue: string }[]
  apiurl?: string
  method?: string
  posttype?: string
  jsondata?: string
  apidatatype?: string
  jsonpath?: string
  sourcetype?: string
  fclasscode?: string
  fexcelname?: string
  freadtype?: string
  startrow?: number | string
  startcol?: number | string
  filename?: string
  sheetname?: string
  uniontype?: string
  sortfields?: FieldRecord[]
  /** Of a task flow: the process that it runs. */
  proid?: string
}

/** A column of a node's rows, or one that it sorts by. Which keys it has depends on the kind of node. */
export interface FieldRecord {
  sortno?: number | string
  /** The column that it comes from, or the field of the node before. */
  orifieldname?: string
  fieldname: string
  fieldtitle?: string
  /** "text", "number" or "date", or what the server calls it. */
  dbtype?: string
  digital?: number | string
  width?: number | string
  tofieldname?: string
  bkey?: string
  /** Column names in a sheet, several with commas between them. */
  fieldtitle1?: string
  bgroup?: string
  sumtype?: string
  sorttype?: string
}

export interface JoinSettings {
  /** "userdef": `deflink` says how; anything else: the lists do. */
  linktype?: string
  /** An alias. */
  maintable?: string
  /** One entry for each input beside the main one. */
  linklist?: JoinEntry[]
  /** One for each input. */
  linklistori?: JoinEntry[]
  deflink?: string
}

export interface JoinEntry {
  nodeid?: string
  nodename?: string
  /** The input's alias. */
  tablename: string
  linktype?: string
  /** Each equates a field of the main input with one of this. */
  linkfield: { leftfield: string; rightfield: string }[]
}

export interface FilterSettings {
  /** "userdef": `deffilter` says what stays; anything else: the rows of `filterlist` do. */
  filtertype?: string
  filterlist?: FilterRow[]
  deffilter?: string
}

export interface FilterRow {
  fieldname: string
  fieldtitle?: string
  left: string
  compare: string
  value: string
  right: string
  /** How it is joined to the next. */
  linkkey: string
  /** Ticked for removal. */
  del?: boolean
}

export interface WashSettings {
  washitems?: WashItem[]
  /** The fields that entered the node when its settings were confirmed, whatever its kind. */
  fieldsori?: FieldRecord[]
  fields1?: FieldRecord[]
}

export interface WashItem {
  rulename: string
  sortno: number
  data: WashRule
}

/** A rule with its settings, which differ by `name`. */
export interface WashRule {
  name: string
  title?: string
  des?: string
  desc?: string
  id?: string
  fieldname?: string
  fieldtitle?: string
  newcols?: WashColumn[]
  cols?: WashField[]
  newfieldname?: string
  newfieldtitle?: string
  [setting: string]: unknown
}

export interface WashColumn {
  sortno: number
  fieldname: string
  fieldtitle?: string
  linkchar?: string
}

export interface WashField {
  fieldname: string
  fieldtitle: string
  newvalue?: string
  formatstr?: string
  defscript?: string
}

export interface NoticeSettings {
  titletmp?: string
  msgtmp?: string
  /** "1" persons, "2" positions, "3" a condition. */
  pertype?: string
  personlist?: Recipient[]
  rolelist?: Recipient[]
  cond?: string
}

/** A row as a picker has given it. */
export interface Recipient {
  copercode?: string
  copername?: string
  cposcode?: string
  cposname?: string
  cond?: string
  [column: string]: unknown
}

/** How many rows of a node a trial keeps to be shown. Later nodes read all of them. */
export const mostShown = 1000

/** What a trial tells of one node. */
export interface NodeTrial {
  meta: { id: string }
  ret_querysql: string
  have_ret_data: number | string
  /** Why it didn't run, or what else is wrong with it: then there are rows all the same. */
  ret_error?: string
}

export interface ProcessTrial {
  ret_version: string
  nodeList: NodeTrial[]
}
