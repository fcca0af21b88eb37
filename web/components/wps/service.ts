import { loadLate } from '@/lib/lazy-view'
import { loadScript } from '@/lib/page/load-script'
import { settings } from '@/lib/settings'

/** Every read of a document asks the editor and may take its time. */
type Answer<Value> = Value | Promise<Value>

/** Things of a document, counted from 1. */
interface Collection<Item> {
  readonly Count: Answer<number>
  Item(place: number): Answer<Item>
}

export interface ContentControl {
  readonly Tag: Answer<string>
  SetPlaceholderText(text: { Text: string }): Answer<unknown>
}

export interface TableRow {
  readonly Cells: Answer<Pick<Collection<TableCell>, 'Item'>>
  Delete(): Answer<unknown>
}

export interface TableCell {
  readonly Range: Answer<{ Text: string }>
}

export interface TableRows extends Collection<TableRow> {
  Add(place: number): Answer<unknown>
}

export type Tables = Collection<{ readonly Rows: Answer<TableRows> }>

export interface Watermark {
  Type: number
  Value: string
  FillStyle: string
  Font: string
  /** In radians. */
  Rotate: number
  Horizontal: number
  Vertical: number
}

export interface ActiveDocument {
  TrackRevisions: boolean
  readonly Revisions: Answer<{ AcceptAll(): Answer<unknown>; RejectAll(): Answer<unknown> }>
  readonly ContentControls: Answer<Collection<ContentControl>>
  readonly Tables: Answer<Tables>
  SetReadOnly(state: { Value: boolean }): Answer<unknown>
  SetWatermark(watermark: Watermark): Answer<unknown>
}

export interface DocumentEditor {
  ready(): Promise<unknown>
  Application: { ActiveDocument: Answer<ActiveDocument> }
}

/** What the online document service's page library offers. */
export interface DocumentService {
  /** The kinds of documents by name. */
  OfficeType: Readonly<Record<string, unknown>>
  init(options: {
    officeType: unknown
    appId: string
    fileId: string
    token: string
    customArgs: Record<string, unknown>
    mount: HTMLElement
  }): DocumentEditor
}

declare global {
  interface Window {
    WebOfficeSDK?: DocumentService
  }
}

/** The service, or the stand-in where the deployment names none. */
export async function openService(): Promise<DocumentService> {
  const { documentScriptUrl } = settings()
  if (!documentScriptUrl) return (await loadLate(() => import('./plain-service'))).plainService
  if (!window.WebOfficeSDK) await loadScript(documentScriptUrl)
  if (!window.WebOfficeSDK) throw new Error('文档服务不可用')
  return window.WebOfficeSDK
}
