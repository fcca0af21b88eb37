import { reactive, ref } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { latest } from '@common/latest'
import { parseRecord } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { accepted, callOperation } from '@/lib/request/operation'
import { library } from '@/lib/scripts/library'
import { tellFailure } from '@/lib/tell-failure'
import type { Host } from '@/components/host'
import type { DocumentControl } from '@/components/host/registries'
import { scriptsOn } from '@/components/host/scripts'
import { fileAddress, recordAddress, uploadAddress } from './addresses'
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
  let start: ReturnType<typeof setTimeout>
  let retry: ReturnType<typeof setTimeout>
  /** Of which record the document on show is, "" for a new one: it is never sent to another. */
  let owner: string | undefined
  /** The record whose document was asked for or sent last. The host says `dockeyid` of documents that never came, too. */
  let known = ''
  /** Nobody knows yet whether it has one: a new one would take its place. */
  const isAwaited = ref(false)
  /** Those who wait until it is stored. */
  const waiting = new Set<(isStored: boolean) => void>()
  let patience: ReturnType<typeof setTimeout>
  /** What was written into it is nowhere but here. */
  let isUnstored = false
  /** Something was typed into a file that no save has taken yet. */
  let isTyped = false
  const isOfRecord = () => config().savemode === 'blob'
  const password = () => String(config().revisionpwd ?? '')

  /** The plug-in may come after its page. */
  function tryAgain(work: () => void): void {
    if (editor.count > mostTries) return
    editor.count++
    retry = setTimeout(work, wait)
  }

  function endUpload(isStored: boolean): void {
    clearTimeout(patience)
    isUnstored = !isStored
    for (const go of waiting) go(isStored)
    waiting.clear()
  }

  async function openStored(plugIn: PlugInElement): Promise<void> {
    const key = String(form.data.keyid)
    editor.dockeyid = known = key
    owner = undefined
    isUnstored = false
    isAwaited.value = true
    plugIn.close()
    const question = { key, vo: form.voucherinfo.voucherno, f: config().docfield }
    try {
      const reply = await newest(
        callOperation<OpReply<string>>('sysrun_checkvodocument', question).then(accepted),
      )
      if (!reply) return
      isAwaited.value = false
      if (String(reply.result) === '1') editor.openDocument(recordAddress(form, config()))
      // A document that was still on its way is not this record's.
      else plugIn.close()
    } catch (error) {
      editor.dockeyid = known = ''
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
    open: () => editor.myDoc?.CreateNew('Word.Document'),
    openDocument(address) {
      isUnstored = isTyped = false
      editor.myDoc?.OpenFromURL(address)
    },
    newDocument() {
      clearTimeout(retry)
      if (!editor.loadok || !editor.myDoc) return tryAgain(() => editor.newDocument())
      // An answer about the record before is of no use any more.
      newest.cancel()
      isAwaited.value = false
      editor.dockeyid = known = ''
      editor.myDoc.CreateNew(newKinds[String(config().defmode)] ?? 'Word.Document')
      editor.myDoc.SetReadOnly(false)
      owner = ''
      isUnstored = false
    },
    loadDocument(folder, fileName) {
      clearTimeout(retry)
      const plugIn = editor.myDoc
      if (!plugIn) return tryAgain(() => editor.loadDocument(folder, fileName))
      if (isOfRecord()) {
        if (!form.data.keyid) return editor.newDocument()
        const isThere = [editor.dockeyid, known].every((key) => key === String(form.data.keyid))
        return isThere ? undefined : openStored(plugIn)
      }
      if (!fileName) return toast.warning('文件名称不能为空')
      Object.assign(config(), { docpath: folder, filename: fileName })
      editor.openDocument(fileAddress(config()))
    },
    saveDocument() {
      const plugIn = editor.myDoc
      const key = String(form.data.keyid ?? '')
      if (!plugIn || (isOfRecord() && owner !== '' && owner !== key)) return undefined
      owner = known = key
      // It stays open when the new record is loaded: a copy that is refused would be the only one.
      if (isOfRecord()) editor.dockeyid = key
      // Whoever closes the page while it is on its way is asked.
      isUnstored = true
      isTyped = false
      editor.saved = false
      editor.saveok = false
      const field = String(config().docfield ?? '')
      return new Promise((resolve) => {
        waiting.add(resolve)
        clearTimeout(patience)
        patience = setTimeout(() => {
          toast.warning('文档保存失败')
          endUpload(false)
        }, longestUpload)
        plugIn.SaveToURL(uploadAddress(form, config()), 'docfile', '', field, '', true)
      })
    },
    setEditable: (editable) => editor.myDoc?.SetReadOnly(!editable, password()),
  }

  /** What the plug-in calls by its name in the page. */
  const callbacks = {
    documentopened() {
      const plugIn = editor.myDoc
      if (!plugIn) return
      if (!isAwaited.value) owner = known
      const { revision, readonly, nocopy } = config()
      if (isOn(revision)) plugIn.EnterRevisionMode(password())
      if (isOn(readonly)) plugIn.SetReadOnly(true, password())
      if (isOn(nocopy)) plugIn.IsNoCopy = true
      if (isOfRecord() && form.vostate === 'browse') plugIn.SetReadOnly(true)
      const application = plugIn.activedocument?.Application
      const { loginName } = form.loginInfo
      if (application) Object.assign(application, { UserName: loginName, UserInitials: loginName })
    },
    savetourl(_kind: unknown, _code: unknown, reply: unknown) {
      editor.saved = true
      const answer = readReply(reply)
      editor.saveok = Boolean(answer.bsuc) && !isRefused(answer)
      endUpload(editor.saveok)
      if (!editor.saveok) return toast.warning(asMarkup(answer.msg || '文档保存失败'))
      if (!isOfRecord()) return toast.done('保存成功')
      if (form.vostate === 'browse') editor.myDoc?.SetReadOnly(true)
    },
  }

  const plain = Object.create(library, Object.getOwnPropertyDescriptors(members)) as OfficeEditor
  const editor = reactive<object>(plain) as OfficeEditor

  return {
    editor,
    isAwaited,
    isUnstored: () => isUnstored || isTyped,
    /** A record asks by itself while it is edited. */
    noteTyped: () => void (isTyped = !isOfRecord()),
    enter() {
      const { name = '' } = config()
      form.docrefs[name] = editor
      Object.assign(editor, scriptsOn(form, officeEvents, config(), { owner: name, host: editor }))
      for (const [event, callback] of Object.entries(callbacks))
        Reflect.set(window, `${event}_${name}`, callback)
      start = setTimeout(() => editor.init(), 300)
    },
    leave() {
      clearTimeout(start)
      clearTimeout(retry)
      endUpload(false)
      editor.myDoc?.Close?.()
    },
  }
}

function readReply(reply: unknown): OpReply {
  try {
    return (parseRecord(String(reply)) ?? {}) as OpReply
  } catch {
    return {}
  }
}
