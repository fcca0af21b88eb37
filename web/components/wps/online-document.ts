/*
 * Opens a document in an online editor, either a stored file or one that the server builds from a
 * template, and fills it with a record. Both ways ask the server first, start the editor in the
 * mounted area and then set isready, without which the methods that touch the document only warn.
 * A newer request makes the runs of earlier ones stale, and their results are dropped. Filling
 * goes from buildDoc, which writes the content controls, to fillTable, which fits the number of
 * rows and writes the cells. Members call each other through the script scope, where addHooks
 * later puts the hooks.
 */
import { markRaw } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { latest } from '@common/latest'
import type { KnownDocument } from '@common/operations/documents'
import type { OpReply } from '@common/reply'
import { decode } from '@/lib/encoding'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { scriptScope } from '@/lib/scripts/library'
import { tellFailure } from '@/lib/tell-failure'
import type { Host, Row } from '@/components/host'
import { scriptsOn } from '@/components/host/scripts'
import { onlineDocumentEvents } from './events'
import {
  openService,
  type ActiveDocument,
  type DocumentEditor,
  type TableRows,
  type Tables,
  type Watermark,
} from './service'

/** Which field of a body's rows stands in which column of which table; all count from 1. */
export interface TableField {
  itable: number
  /**
   * The record's field that holds the rows. The first entry of a table decides; later entries of
   * the same table add columns, not rows.
   */
  cbodytitle: string
  cfield: string
  icol: number
}

/** An online document as scripts know it. */
export interface OnlineDocument extends DocumentHooks {
  readonly form: Host | null
  readonly config: ControlDescriptor
  /** The service's own editor. */
  docinstance?: DocumentEditor
  /**
   * Falls back to false once the next editor has been made, so the former document still answers
   * while the server is being asked.
   */
  isready: boolean
  docdata?: Row
  /**
   * Set by buildDoc. A script that calls fillTable itself gets the columns of the last mapping.
   */
  bodyref: TableField[]

  initDocument(): Promise<void>
  createDocByTemplate(template: string, key: string): Promise<void>
  buildDoc(record?: Row, mapping?: TableField[]): Promise<void>
  fillTable(table: number, rows: Row[]): Promise<void>
  getTables(): Promise<Tables | undefined>
  deleteRows(rows: TableRows, count: number, wanted: number): Promise<void>
  addRows(rows: TableRows, count: number, wanted: number): Promise<void>
  AcceptAll(): Promise<void>
  RejectAll(): Promise<void>
  setReadOnly(isReadOnly: boolean): Promise<void>
  SetWatermark(options?: Partial<Pick<Watermark, 'Value' | 'FillStyle' | 'Font'>>): Promise<void>
}

interface DocumentHooks {
  /** May change the rights and which file is opened. */
  beforeLoad?(docpara: Row, docinfo: Row): unknown
  afterLoad?(docinstance: DocumentEditor): unknown
}

export interface DocumentSource {
  form: Host | null
  config: () => ControlDescriptor
  /** What is filled in when a script names nothing. */
  given: () => { data?: Row; bodyrefer?: TableField[] }
  mount: () => HTMLElement | null
  /** The user's code as the page's address tells it, encoded. */
  addressedUser: unknown
}

const rights = ['comment', 'copy', 'download', 'print', 'read', 'update']

export function createOnlineDocument(source: DocumentSource): OnlineDocument {
  const { form, config, given, mount, addressedUser } = source
  const user = () => form?.loginInfo.loginCode || 'guest'
  const rightsOf = (): Row =>
    Object.fromEntries(rights.map((right) => [right, Number(isOn(config()[right]))]))
  /** What an earlier opening still brings is dropped. */
  const openings = latest()

  // Begins a new run, which makes earlier ones stale. A failure is told and gives undefined, as
  // does an overtaken reply, so callers simply stop.
  async function ask(asked: Promise<OpReply<KnownDocument>>): Promise<OpReply<KnownDocument> | undefined> {
    const run = openings.start()
    try {
      const reply = accepted(await asked)
      return run.isStale() ? undefined : reply
    } catch (error) {
      tellFailure(error)
      return undefined
    }
  }

  /** Starts the service's editor; false when it did not come or another document is wanted by now. */
  async function start({ appid, docid }: KnownDocument, kind: unknown, customArgs: Row): Promise<boolean> {
    // Joins the run that ask began; starting another here would hide that a newer request has
    // overtaken this one.
    const run = openings.current()
    try {
      const service = await openService()
      const area = mount()
      // While the service was loading, the area may have gone or a newer opening may have begun,
      // which must not find this editor in its place.
      if (!area || run.isStale()) return false
      const editor = service.init({
        officeType: service.OfficeType[String(kind || 'Writer')],
        appId: appid,
        fileId: docid,
        token: '',
        customArgs,
        mount: area,
      })
      // Without this, the readiness of the former document would let calls through to an editor
      // that is still loading.
      document.isready = false
      // markRaw keeps Vue from wrapping the service's object in a reactive proxy.
      document.docinstance = markRaw(editor)
      await editor.ready()
      return !run.isStale()
    } catch (error) {
      tellFailure(error)
      return false
    }
  }

  // Gives undefined instead of throwing when nothing is ready, so a caller that needs the result
  // has to check it, as fillTable does. Errors of the work itself reach the caller.
  async function whenReady<Result>(
    work: (active: ActiveDocument) => Result | Promise<Result>,
  ): Promise<Result | undefined> {
    if (document.isready && document.docinstance) {
      return work(await document.docinstance.Application.ActiveDocument)
    }
    console.warn('请等待加载完成')
    return undefined
  }

  const members: OnlineDocument = {
    form,
    get config() {
      return config()
    },
    isready: false,
    bodyref: [],

    async initDocument() {
      const { docpath = '', filename = '' } = config()
      const info: Row = {
        zolva_usercode: addressedUser ? decode(textOf(addressedUser)) : user(),
        zolva_path: docpath,
        zolva_filename: filename,
      }
      const para = rightsOf()
      // Not awaited: the file name is read right after the call, so a script must set it before
      // its first await.
      void document.beforeLoad?.(para, info)
      if (!textOf(info.zolva_filename).trim()) return toast.warning('在线文档未设置文件名称')
      const reply = await ask(
        callOperation('sysrun_getdocid', { path: info.zolva_path, filename: info.zolva_filename }),
      )
      if (!reply) return
      const found = reply.result
      if (!found?.appid) return toast.warning('请先配置文档应用ID')
      Object.assign(info, { zolva_path: found.basepath, fileid: found.docid })
      // Copied only now, from the object that the hook could change, not from the config.
      for (const right of rights) info[right] = para[right]
      // Kept in the config for later openings too; an empty type leaves the configured one, and
      // start falls back to Writer.
      if (found.doctype) config().doctype = found.doctype
      if (!(await start(found, config().doctype, info)) || !document.docinstance) return
      const active = await document.docinstance.Application.ActiveDocument
      active.TrackRevisions = isOn(config().revision)
      // Must come before setReadOnly and the hook, since whenReady turns calls away until then.
      document.isready = true
      if (isOn(config().readonly)) await document.setReadOnly(true)
      void document.afterLoad?.(document.docinstance)
    },

    async createDocByTemplate(tempid, keyid) {
      const reply = await ask(
        callOperation('sysrun_builddoc', {
          keyid,
          tempid,
          path: config().docpath ?? '',
          formid: form?.formid,
        }),
      )
      if (!reply?.result) return
      const { docid, basepath, filename, doctype } = reply.result
      const info = { zolva_usercode: user(), fileid: docid, zolva_path: basepath, zolva_filename: filename }
      if (!(await start(reply.result, doctype, { ...info, ...rightsOf() }))) return
      // buildDoc refuses to work before this is set. The load hooks do not run on this path.
      document.isready = true
      await document.buildDoc(reply.result1 as Row, reply.result2 as TableField[])
    },

    // The defaults apply to undefined only, so a reply without a record or mapping falls back to
    // what the source gives.
    async buildDoc(record = given().data, mapping = given().bodyrefer) {
      if (!document.isready) return console.warn('请等待加载完成')
      document.docdata = record
      document.bodyref = mapping ?? []
      if (!record) return
      // Remembered before the first await, to notice below that another editor has taken its
      // place.
      const editor = document.docinstance
      await whenReady(async (active) => {
        const controls = await active.ContentControls
        const count = await controls.Count
        for (let place = 1; place <= count; place++) {
          const control = await controls.Item(place)
          // The tag of a control is the name of the record's field; a field that is missing leaves
          // the text empty.
          await control.SetPlaceholderText({ Text: textOf(record[await control.Tag]) })
        }
      })
      // Each table is filled once, from the body named first: with entries (1, lines), (1, other)
      // and (3, lines), tables 1 and 3 both take lines.
      const firsts = new Map<number, string>()
      for (const { itable, cbodytitle } of mapping ?? []) {
        if (!firsts.has(itable)) firsts.set(itable, cbodytitle)
      }
      for (const [table, body] of firsts) {
        const rows = record[body]
        if (!Array.isArray(rows)) continue
        // The next record's document may have been opened meanwhile.
        if (document.docinstance !== editor) return
        // Not awaited, so buildDoc resolves before the tables are complete; the catch is what
        // tells their failures.
        document.fillTable(table, rows as Row[]).catch(tellFailure)
      }
    },

    async fillTable(number, records) {
      const tables = await document.getTables()
      if (!tables) return
      const count = await tables.Count
      if (count < number) return console.warn(`文档表格个数:${count}小于当前序号${number}`)
      const rows = await (await tables.Item(number)).Rows
      const present = await rows.Count
      // The first row holds the titles.
      const wanted = records.length + 1
      // With four rows present, two records want three, so row 4 is deleted; four records would
      // want five, so one is added. Equal numbers change nothing.
      if (present > wanted) await document.deleteRows(rows, present, wanted)
      else await document.addRows(rows, present, wanted)
      const fields = document.bodyref.filter(({ itable }) => itable === number)
      for (const [index, record] of records.entries()) {
        // Records count from 0 and rows from 1, and the titles take row 1, so the first record
        // goes into row 2.
        const cells = await (await rows.Item(index + 2)).Cells
        for (const { cfield, icol } of fields) {
          const range = await (await cells.Item(icol)).Range
          range.Text = textOf(record[cfield])
        }
      }
    },

    getTables: () => whenReady((active) => active.Tables),
    async deleteRows(rows, count, wanted) {
      // Goes from the last row upwards, so that a deletion does not shift the places still to be
      // deleted.
      for (let place = count; place > wanted; place--) await (await rows.Item(place)).Delete()
    },
    async addRows(rows, count, wanted) {
      // From three rows to five, it passes 4 and then 5.
      for (let place = count; place < wanted; place++) await rows.Add(place + 1)
    },
    async AcceptAll() {
      await whenReady(async (active) => (await active.Revisions).AcceptAll())
    },
    async RejectAll() {
      await whenReady(async (active) => (await active.Revisions).RejectAll())
    },
    async setReadOnly(Value) {
      await whenReady((active) => active.SetReadOnly({ Value }))
    },
    // Empty strings get the defaults as well as missing options; the angle and the spacing cannot
    // be chosen.
    async SetWatermark({ Value, FillStyle, Font } = {}) {
      const watermark = {
        Type: 1,
        Value: Value || '内部资料',
        FillStyle: FillStyle || 'rgba(192, 192, 192, 0.6)',
        Font: Font || 'bold 20px Serif',
        Rotate: -Math.PI / 4,
        Horizontal: 50,
        Vertical: 100,
      }
      await whenReady((active) => active.SetWatermark(watermark))
    },
  }
  // The members use this name only when called, by which time it is set. Within this function it
  // hides the page's own document.
  const document = scriptScope(members) as OnlineDocument
  return document
}

/**
 * Has to be called once the control exists, because the scripts run with it as their this; until
 * then an opening runs no hooks.
 */
export function addHooks(document: OnlineDocument): void {
  const { form, config } = document
  const owner = config.name ?? 'wpsdoc'
  Object.assign(document, scriptsOn(form, onlineDocumentEvents, config, { owner, host: document }))
}
