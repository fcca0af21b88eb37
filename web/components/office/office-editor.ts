import { shallowRef } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { latest } from '@common/latest'
import { recordIn } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import { asMarkup } from '@/kit/escape'
import { uuid } from '@/lib/format/keys'
import { toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { scriptScope } from '@/lib/scripts/library'
import { tellFailure } from '@/lib/tell-failure'
import type { Host } from '@/components/host'
import type { DocumentControl } from '@/components/host/registries'
import { scriptsOn } from '@/components/host/scripts'
import { asEditor, fileAddress, recordAddress, uploadAddress } from './addresses'
import {
  after,
  isAwaited,
  isOnShow,
  isUnstored,
  type DocumentEvent,
  type DocumentState,
} from './document-state'
import { officeEvents } from './events'
import { isPlugIn, type PlugInElement } from './plug-in'

/** An office document in a form, as its host and scripts know it. */
export interface OfficeEditor extends DocumentControl {
  readonly form: Host
  /** The plug-in's element, when the browser has the plug-in. */
  readonly myDoc: PlugInElement | null
  /** The plug-in is there and set up. */
  loadok: boolean
  /** The last upload has been answered, and well. */
  saved: boolean
  saveok: boolean
  /** Goes up with every try that found no plug-in. */
  count: number

  init(): void
  open(): void
  openDocument(address: string): void
  afterLoad?(name: string): unknown
}

const newKinds: Record<string, string> = { excel: 'Excel.Sheet', ppt: 'PowerPoint.Show' }
const mostTries = 5
const wait = 500
/** Large documents take their time. Some plug-ins never say that theirs has failed. */
const longestUpload = 60_000

interface OfficeSource {
  form: Host
  config: () => ControlDescriptor
  element: () => Element | null
}

/** Makes the editor. `leave` is for the control's end. */
export function createOfficeEditor({ form, config, element }: OfficeSource) {
  const newest = latest()
  /** The server's name for this editor. */
  const id = uuid()
  let start: ReturnType<typeof setTimeout>
  let retry: ReturnType<typeof setTimeout>
  const state = shallowRef<DocumentState>('none')
  /** Of which record it is: it is never sent to another. A new one has no key yet. */
  let owner = { key: '', record: form.record }
  /** Uploads without an answer, by their records. */
  const uploads = new Map<string, (isStored: boolean) => void>()
  /** Of the last one. */
  let endUpload: ((isStored: boolean) => void) | undefined
  const isOfRecord = () => config().savemode === 'blob'
  const password = () => String(config().revisionpwd ?? '')
  const recordKey = () => String(form.data.keyid ?? '')
  const isOwn = () => owner.key === recordKey() || (!owner.key && owner.record === form.record)
  const note = (event: DocumentEvent) => void (state.value = after(state.value, event))

  /** For what the plug-in is asked to do: a page that is kept beside this one may have an editor of the same name. */
  function listen(): PlugInElement | null {
    for (const [event, callback] of Object.entries(callbacks(endUpload)))
      Reflect.set(window, `${event}_${config().name ?? ''}`, callback)
    return editor.myDoc
  }

  /** The plug-in may come after its page. */
  function tryAgain(work: () => void): void {
    if (editor.count > mostTries) return
    editor.count++
    retry = setTimeout(work, wait)
  }

  /** Ends when it is known whether the document is stored. */
  const send = (plugIn: PlugInElement) =>
    new Promise<boolean>((resolve) => {
      const sent = owner
      // The last copy takes the place of those before it.
      const endEarlier = uploads.get(sent.key)
      const end = (isStored: boolean) => {
        clearTimeout(patience)
        if (uploads.get(sent.key) === end) uploads.delete(sent.key)
        if (sent === owner) note(isStored ? 'stored' : 'refused')
        endEarlier?.(isStored)
        resolve(isStored)
      }
      const patience = setTimeout(() => {
        toast.warning('文档保存失败')
        end(false)
      }, longestUpload)
      uploads.set(sent.key, end)
      endUpload = end
      listen()
      const field = String(config().docfield ?? '')
      plugIn.SaveToURL(asEditor(id, uploadAddress(form, config())), 'docfile', '', field, '', true)
    })

  async function openStored(plugIn: PlugInElement): Promise<void> {
    const key = recordKey()
    editor.dockeyid = key
    owner = { key, record: form.record }
    note('asked')
    plugIn.close()
    const question = { key, vo: form.voucherinfo.voucherno, f: config().docfield, editor: id }
    try {
      const reply = await newest(callOperation('sysrun_checkvodocument', question).then(accepted))
      if (!reply) return
      const isThere = String(reply.result) === '1'
      note(isThere ? 'isThere' : 'isMissing')
      if (isThere) listen()?.OpenFromURL(asEditor(id, recordAddress(form, config())))
      // A document that was still on its way is not this record's.
      else plugIn.close()
    } catch (error) {
      editor.dockeyid = ''
      note('lost')
      tellFailure(error)
    }
  }

  const members: OfficeEditor = {
    form,
    get config() {
      return config()
    },
    get myDoc() {
      const found = element()
      return isPlugIn(found) ? found : null
    },
    dockeyid: '',
    loadok: false,
    saved: false,
    saveok: false,
    count: 1,

    init() {
      const plugIn = editor.myDoc
      if (!plugIn) return
      const { name = '', hidtoolbar, hidmenubar, savedisable } = config()
      if (isOn(hidtoolbar)) plugIn.ToolBars = false
      if (isOn(hidmenubar)) plugIn.Menubar = false
      if (isOn(savedisable)) plugIn.FileSave = false
      const address = fileAddress(config())
      if (address) editor.openDocument(address)
      editor.loadok = true
      // The record may have been there before this control.
      if (isOfRecord() && config().docfield) {
        if (form.data.keyid) editor.loadDocument()
        else if (form.vostate === 'add') editor.newDocument()
      }
      editor.afterLoad?.(name)
    },
    open: () => listen()?.CreateNew('Word.Document'),
    openDocument(address) {
      note('fetched')
      listen()?.OpenFromURL(asEditor(id, address))
    },
    newDocument() {
      clearTimeout(retry)
      const { record } = form
      if (!editor.loadok || !editor.myDoc)
        return tryAgain(() => form.record === record && editor.newDocument())
      // An answer about the record before is of no use any more.
      newest.cancel()
      editor.dockeyid = ''
      owner = { key: recordKey(), record }
      note('begun')
      listen()?.CreateNew(newKinds[String(config().defmode)] ?? 'Word.Document')
      editor.myDoc.SetReadOnly(false)
    },
    loadDocument(folder, fileName) {
      clearTimeout(retry)
      const plugIn = editor.myDoc
      if (!plugIn) return tryAgain(() => editor.loadDocument(folder, fileName))
      if (isOfRecord()) {
        if (!form.data.keyid) return editor.newDocument()
        // The host says `dockeyid` of documents that never came, too.
        const isHere = [editor.dockeyid, owner.key].every((key) => key === recordKey())
        return isHere && state.value !== 'unknown' ? undefined : openStored(plugIn)
      }
      if (!fileName) return toast.warning('文件名称不能为空')
      Object.assign(config(), { docpath: folder, filename: fileName })
      editor.openDocument(fileAddress(config()))
    },
    saveDocument() {
      const plugIn = editor.myDoc
      if (!plugIn || (isOfRecord() && !(isOnShow(state.value) && isOwn()))) return undefined
      owner = { key: recordKey(), record: form.record }
      // It stays open when the new record is loaded: a copy that is refused would be the only one.
      if (isOfRecord()) editor.dockeyid = owner.key
      // Whoever closes the page while it is on its way is asked.
      note('sent')
      editor.saved = false
      editor.saveok = false
      return send(plugIn)
    },
    setEditable: (editable) => editor.myDoc?.SetReadOnly(!editable, password()),
  }

  /** What the plug-in calls by its name in the page. */
  const callbacks = (endSent: typeof endUpload) => ({
    documentopened() {
      const plugIn = editor.myDoc
      if (!plugIn) return
      note('opened')
      const { revision, readonly, nocopy } = config()
      if (isOn(revision)) plugIn.EnterRevisionMode(password())
      if (isOn(readonly)) plugIn.SetReadOnly(true, password())
      if (isOn(nocopy)) plugIn.IsNoCopy = true
      if (isOfRecord() && form.vostate === 'browse') plugIn.SetReadOnly(true)
      const application = plugIn.activedocument?.Application
      const { loginName } = form.loginInfo
      if (application) Object.assign(application, { UserName: loginName, UserInitials: loginName })
    },
    /** Only the plain editor says it. */
    documentlost: (isMissing: unknown) => (isMissing ? note('isMissing') : isOfRecord() && note('lost')),
    savetourl(_kind: unknown, _code: unknown, reply: unknown) {
      editor.saved = true
      const answer = recordIn<OpReply | null>(String(reply)) ?? {}
      editor.saveok = Boolean(answer.bsuc) && !isRefused(answer)
      endSent?.(editor.saveok)
      if (!editor.saveok) return toast.warning(asMarkup(answer.msg || '文档保存失败'))
      if (!isOfRecord()) return toast.done('保存成功')
      if (form.vostate === 'browse') editor.myDoc?.SetReadOnly(true)
    },
  })

  const editor = scriptScope(members) as OfficeEditor

  return {
    editor,
    isAwaited: () => isAwaited(state.value),
    isUnstored: () => isUnstored(state.value),
    /** A record asks by itself while it is edited. */
    noteTyped: () => isOfRecord() || note('typed'),
    enter() {
      const { name = '' } = config()
      form.docrefs[name] = editor
      Object.assign(editor, scriptsOn(form, officeEvents, config(), { owner: name, host: editor }))
      listen()
      start = setTimeout(() => editor.init(), 300)
    },
    leave() {
      clearTimeout(start)
      clearTimeout(retry)
      for (const end of uploads.values()) end(false)
      editor.myDoc?.Close?.()
    },
  }
}
