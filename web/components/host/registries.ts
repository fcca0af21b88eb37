import { onScopeDispose, toRaw } from 'vue'
import type { ControlDescriptor, GridColumn } from '@common/design'
import type { PageTexts } from '@common/shown-fields'
import type { PageRows } from '@common/wire/print'
import type { BodyRow, Host, Row } from './host'
import type { SentFile } from './record/uploads'

export interface RowsForPaper extends PageRows {
  rows: readonly Row[]
}

/** A grid as its host and scripts know it. The grid itself can do much more. */
export interface GridHandle {
  /** The rows that a pivoted grid shows in place of the body's. */
  pivotData: BodyRow[]
  /** Fields that the host has hidden. */
  userhiddencols: string[]
  /** Whether the form of a row has a column. */
  isInRowForm(column: GridColumn): boolean
  /** Whether people see a column; and those of the design that they see, from left to right. */
  isColumnShown(column: GridColumn): boolean
  readonly shownColumns: GridColumn[]
  /** What no dialog may offer to this user. */
  readonly withheldFields: ReadonlySet<string>
  /**
   * All rows of a pivoted grid's body, with what was written into the pivoted ones: changed rows are copies, and new ones
   * come last. The body stays as it is.
   */
  col2row(body: string, keyField: string): BodyRow[]
  /** The same for sums, also while two pivoted rows are alike, which nobody could save. */
  linesNow(): readonly Row[]
  /** Takes over into the body what was changed in a pivoted grid's rows. */
  commitPivot(): boolean
  /** A row as it is now: pivoted ones are made anew when lines come or go. */
  rowNow(row: Row): Row
  setSelection(rows: Row[]): void
  clearSelection(): void
  /** Takes over what stands in a cell's open editor. */
  commitCell(): void
  /** Set while a cell has the editor. */
  readonly editedCell?: { row: Row } | undefined
  readonly openEditor?: { typedText(): string | undefined } | undefined
  /** Shows a column that only its user has hidden. */
  showAgain(field: string): void
  /** Brings a cell into sight, ready for typing. */
  leadTo(row: Row, field: string): void
  /** Saves the rows that the filters leave as a workbook. */
  doExport(all?: boolean): Promise<void>
  /** Nothing when the user has read why they can't be had. */
  rowsForPaper(most?: number): Promise<RowsForPaper | undefined>
  /** What a formula column shows for these rows. */
  textsForPaper(column: GridColumn, rows: readonly Row[]): PageTexts
  /** Before its user has other rows loaded: asks first when something was entered into these, which nobody has stored. */
  leaveRows(goOn: () => void, stay?: () => void): void
  /** Leads to lines that were just added. */
  showAdded(rows: readonly Row[]): void
  displayByGroup(fields: string[], expand: boolean): void
  showDetailRowForMobil(row: Row): void
  doFilter(filter: unknown): void
  clearFilter(): void
  /** Headers or a script keep rows out, or would if there were some. */
  readonly isFiltered: boolean
  /**
   * Works out what depends on the fields that a reference has written, which stay as they are, and on its own field where
   * somebody has entered that.
   */
  referWritten(row: Row, before: Row, written: readonly string[], entered?: string): void
  /** Takes rows from a workbook, by data source. */
  setPaseData(rows: Record<string, Row[]>): Promise<void>
  /** Scripts of its design. */
  beforrefer1?(refertype: string, row: Row, field: string): unknown
  afteraddrow1?(rows: Row[], grid: unknown): unknown
  cellvaluechanged?(row: Row, field: string, value: unknown): unknown
}

export interface UploadControl {
  readonly config: ControlDescriptor
  /** The line that it stands in. */
  readonly row?: Row
  /** Nothing for a single file. */
  readonly classCode?: string
  fileList: Row[]
  /** Files on their way to the server, and those that did not get there. */
  readonly sending?: readonly SentFile[]
  /** Whether the server was asked for the files of this key, and has none. */
  lacks?(key: unknown): boolean
  /** Whether the next change of its key reads the files again. */
  allowreload: boolean
  loadImageList(): void
}

/** A class of attachments, or a head field that holds files. */
export interface AttachmentRule {
  notempty: boolean
  title: string
  data?: unknown
}

export interface DocumentControl {
  config: ControlDescriptor
  dockeyid: string
  /** The document can be written. */
  readonly loadok: boolean
  newDocument(): void
  /** False, or a promise of it, when it could not be stored. */
  saveDocument(): unknown
  loadDocument(folder?: string, fileName?: string): unknown
  setEditable(editable: boolean): void
}

/** What hosts ask of the widgets that their scripts call by name. */
export interface CalendarWidget {
  /** First and last moment of the period on the screen. */
  getCurPeriod(): unknown[]
  setData(rows: unknown): void
}

export interface GraphWidget {
  addData(data: unknown): void
  removeNode(id: string): void
}

export interface VideoWidget {
  doPlay(address: unknown): void
}

/**
 * Live controls by their name. They enter themselves when they are there and stay until the host goes. Things that are
 * no data (editors, maps, players) are entered raw.
 */
export interface Registries {
  tbrefs: Record<string, GridHandle | undefined>
  /**
   * "upload_" and a class or a control's name: the control; "att_" and a class: its rule. Those of lines have no names,
   * and of several with one name scripts find the last: `record/uploads.ts` knows them all.
   */
  attachment: Record<string, UploadControl | AttachmentRule | undefined>
  headattachment: Record<string, AttachmentRule>
  docrefs: Record<string, DocumentControl | undefined>
  docinstance: Record<string, unknown>
  zolvatreerefs: Record<string, unknown>
  maps: Record<string, unknown>
  calendar: Record<string, CalendarWidget | undefined>
  videorefs: Record<string, VideoWidget | undefined>
  treerefs: Record<string, GraphWidget | undefined>
  comprefs: Record<string, unknown>
  iframerefs: Record<string, HTMLIFrameElement | undefined>
  usertmpobj: Record<string, { inner?: unknown } | undefined>
  bindcards: Record<string, ControlDescriptor | undefined>
  timerrefs: Record<string, unknown>
  /** The reference grid whose selection is confirmed. */
  refergrid?: { takenWith?(row: Row): Row[]; unpick?(row: Row): void }
}

/**
 * Lets scripts find a control that is being set up. On the canvas of a designer, whose host outlives many controls, it
 * leaves the registry with the control.
 */
export function enter<Name extends 'tbrefs' | 'maps'>(
  host: Pick<Host, Name | 'design'>,
  registry: Name,
  name: string,
  control: Registries[Name][string],
): void {
  const controls: Record<string, unknown> = host[registry]
  controls[name] = control
  if (!host.design) return
  onScopeDispose(() => {
    // Another control of that name may have come.
    if (toRaw(controls[name]) === toRaw(control)) Reflect.deleteProperty(controls, name)
  })
}
