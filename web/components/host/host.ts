import type { ComputedRef, EffectScope } from 'vue'
import type { FormDesign } from '@common/design'
import type { DataSetEntry, FormNames, FormParameter } from '@common/wire/form'
import type { LostFields } from '@common/wire/record'
import type { AjaxDataSet } from '@/lib/actions/host'
import type { Popup } from '@/lib/messages'
import type { Library } from '@/lib/scripts/library'
import type { LoginInfo } from '@/lib/login-info'
import type { OverlayAround } from '@/components/dialogs/overlay-around'
import type { ApprovalState } from './approval'
import type { BatchImport } from './imports/batch-import'
import type { Buttons } from './buttons'
import type { Commands } from './commands'
import type { DataSets } from './data-sets'
import type { HostDialogs } from './dialogs'
import type { Drafts } from './drafts'
import type { Edits } from './edits'
import type { ExcelImport } from './imports/excel-import'
import type { FormulaDialog } from './formula'
import type { ListExport } from './list-export'
import type { Lists } from './lists'
import type { FormLoad } from './load'
import type { Look } from './look'
import type { HostMembers } from './members'
import type { Previews } from './previews'
import type { Printing } from './printing'
import type { HasPending } from './pending'
import type { Readiness } from './readiness'
import type { VoucherRecord } from './record'
import type { OpenRecord, RecordMembers } from './record/open-record'
import type { Save } from './save'
import type { References } from './references'
import type { Registries } from './registries'
import type { Rows } from './rows'
import type { Rules } from './rules'
import type { Walks } from './walks'

/**
 * What controls, grids and widgets live in: it owns a record, data sets, dialogs and list loading. A plain reactive
 * object, put together from features (one file, one subject); scripts run as it and know its members by name, may add
 * some and may replace some. So callers always go through `host.member(…)`.
 *
 * Any host may be a form, so a form's members are optional here.
 */
export interface Host extends HostState, Registries, CommonMembers, Partial<FormMembers>, ScriptLibrary {}

/** The host of a business form. */
export type FormHost = Host & FormMembers

/** What every host has, because items and grids call it without asking. */
export interface CommonMembers
  extends HasPending, Readiness, Walks, Look, HostMembers, DataSets, Lists, HostDialogs {}

/** What a form has beyond that. */
export interface FormMembers
  extends
    FormLoad,
    Edits,
    VoucherRecord,
    Save,
    Rows,
    Rules,
    Buttons,
    References,
    Drafts,
    Commands,
    Printing,
    ListExport,
    FormulaDialog,
    Previews,
    ApprovalState,
    ExcelImport,
    BatchImport {}

/** What the host itself does not bring, its scripts find in the library: the prototype of every host. */
export type ScriptLibrary = Omit<
  Library,
  'pop' | 'getLoginInfo' | 'loadUserDefDataAnsyc' | 'getTimer' | 'showPanel'
>

/**
 * One feature: the members that it gives a host, and those of other features that it needs. It runs in the host's
 * effect scope: `onScopeDispose` releases what it holds when the host goes.
 */
export type HostFeature<Members, Needs = unknown> = (host: Host & Members & Needs) => Provided<Members>

/** A feature that works in a whole form only. */
export type FormFeature<Members> = HostFeature<Members, FormMembers>

/** Computed members are `computed()` values, which the reactive host unwraps. */
export type Provided<Members> = { [Name in keyof Members]: Members[Name] | ComputedRef<Members[Name]> }

/** Rows and records as they travel; scripts may put anything into them. */
export type Row = Record<string, unknown>

/** The record being shown: a value for each head field, a list of rows for each body and list. */
export interface FormRecord extends Row {
  keyid: string
  /** The key under which the record's attachments are filed. */
  vofileid: string
  zolva_approve_urgent: '0' | '1'
}

/** A row of a body. */
export interface BodyRow extends Row {
  /** "1": changed since the last load. */
  sys_zolvaflag?: string
  sys_zolvaguid?: string
}

/** What a form is opened with. */
export interface OpeningParameters extends Row {
  /** The record to open. */
  key?: string
  /** The approval task to work on: its kind, flow node and id. */
  type?: string
  node?: string
  detailid?: string
  /** What was typed into the reference field that opened this form. */
  inputval?: string
  /** Conditions and filter values by grid or data source. */
  filter?: Record<string, Row & { lock?: string; init?: string }>
  /** True for the reference of a head field. */
  bhead?: unknown
  /** 1 in a window of the phone app's own. */
  appwindow?: unknown
  urlquery?: Row
}

export interface HeadItem {
  field: string
  title: string
  /** "string" for one value; anything else holds a list of texts. */
  type: string
  /** "number" for numbers. */
  dbtype?: string
  /** The default, which may hold macros. */
  value?: unknown
  /** The most characters that the server takes, where that is less than of any text. */
  length?: number
  /** What its data model calls the codes in it. A form may offer others. */
  choices?: { code: string; name: string }[]
  precision?: unknown
  brefer?: string
  reftype?: string
  referfield?: string
  retfield?: string
}

export interface BodyItem {
  field: string
  title?: string
  /** "list" for a field that holds several of its choices, as a text; in lists "flag" for a yes or no. */
  type?: string
  value?: unknown
  /** "数字" for numbers. */
  dbtype?: string
  /** As of a field of the head. */
  choices?: HeadItem['choices']
  /** 1 for the field that names a row. */
  iskey?: unknown
  /** 1 for the field by which the rows are sorted. */
  issort?: unknown
  precision?: unknown
  brefer?: string
  reftype?: string
  referfield?: string
  retfield?: string
}

/** A body of the record, a list or a reference list: whatever has rows in the record. */
export interface RowSource {
  type: 'datamodel' | 'datalist' | 'refer'
  dscode: string
  /** The field of a list that no two rows share. Not every server tells it. */
  identity?: string
  items: Record<string, BodyItem>
  /** The own fields of a list or reference, with what they hold: a title, a reference or choices, as text. */
  items1?: unknown
  fields?: unknown
  precisionitems?: Record<string, BodyItem>
  /** "0": the body must have rows. */
  bempty?: string
  /** The body's caption. */
  desc?: string
  refertype?: string
  /** What forms call the codes in its fields today, where it doesn't say the same itself. */
  names?: FormNames
  /** Fields that hold one choice alone. */
  single?: string[]
  /** How forms write its times of day, months and years, by field. */
  times?: Record<string, string>
  /** Fields that forms show as dots. */
  secret?: string[]
}

export interface HostState extends RecordMembers {
  /** Scripts find the host of a control by this mark. */
  basenode?: string
  /** The mark of a portal part. One that stands alone is a host too and has both. */
  basepart?: string
  /** Told from outside; see there. */
  options: HostOptions
  /** As scripts know them, these of the options stand on the host too. */
  name: string
  dialog: unknown
  dialogid: string
  /** The host in whose dialog, drawer or page this one stands. */
  parent: Host | null
  /**
   * The host itself, and for a portal part the one around it: scripts of hosts and of controls say `this.form` alike. Its
   * record is edited, its filters hold and its user is signed in.
   */
  form: Host
  /** Ends with the host, and with it all its watches. */
  scope: EffectScope
  /** True in a designer's preview, where nothing reaches the server. */
  design: boolean

  formid: string
  controls: FormDesign
  /** The record on the page. */
  record: OpenRecord
  filterdata: Row
  remotedata: Row
  formpara: OpeningParameters
  urlquery: Row
  datapara: Row
  parainfo: Record<string, { info: FormParameter; value: unknown }>

  dsconfig: DataSetEntry[]
  voucherinfo: {
    voucherno: string
    bodys: string[]
    autocode: boolean
    /** The head field that names a record, where the server tells it. */
    keyfield?: string
  }
  headitems: Record<string, HeadItem>
  bodyitems: Record<string, RowSource>
  /** What its model has lost: the design may still ask for it, in vain. */
  lostfields: LostFields
  ajaxinfo: Record<string, AjaxDataSet>
  userdefinfo: Record<string, { params: unknown }>
  filterinfo: Row[]
  filterpara: Record<string, unknown>
  precisionData: { cname: string; iprecision: number }[]
  /** Column layouts of the user: "key_" and the grid's key. A grid that is missing here asks for its own. */
  griddefconfig: Record<string, unknown>
  formcss1: string

  loginInfo: LoginInfo
  /** Where the server keeps files: "local" or "ftp". */
  storetype: string

  refinputval: string
  /** A scratch record: rows picked in a reference grid, rows chosen for batch approval. */
  userdata: Row & { selection?: Row[]; verysel?: Row[] }
  /** The conditions of the last reference, by reference type and "_header" or "_header1". */
  beforereferdata: Row
  pop: Popup
  /** Which panels are open, by "v_" and their name. */
  drawvisibles: Row

  /** False lets the page close over unsaved data. */
  saveWarning: boolean
  vostate: 'browse' | 'add' | 'edit'
  /** True while the user may not edit. */
  formlock: boolean
  /** How many pastes, imports and fills are under way: what looks at all rows waits for their end. */
  massWrites: number

  /** The placeholder is shown. */
  formloading: boolean
  /** The record is built and the form can be drawn. */
  visible: boolean
  documentTitle: string
  /** Part of the page elements' ids. */
  mainid: string
}

/** What a host is told by the component that shows it. */
export interface HostOptions {
  /** The form, when an opener shows it; a page of its own reads it from its address. */
  name: string
  formpara: OpeningParameters
  dialogid: string
  dialog: unknown
  parent: Host | null
  /** The page's address behind the "#": its parameters and the whole path. */
  query: Row
  path: string
  /** Shows another page of the client in this one's place; tells right before the new page is drawn. */
  go(path: string, onArrived?: () => void): void
  /** What it is marked as: a host, unless something else is said. */
  marks?: Pick<HostState, 'basenode' | 'basepart'>
  /** For a portal part: the host around it. */
  form?: Host
  /** The host of a designer. */
  design?: boolean
  /** Preloads what the design's controls load on first use; hosts stand below the controls and can't. */
  preload?(host: Host): void
  /** The dialog or drawer around the form. */
  around?: OverlayAround
  /** False while it stands in a closed dialog, tab or panel. */
  isDisplayed(): boolean
}
