/*
 * Sends the record being edited to the server as text and brings it back, and gives the page its
 * commands for uploads and documents. Saving waits for pending work, stops at files that aren't
 * sent, and notes the returned key on the record, so the next save goes to the same draft. Loading
 * opens a single draft at once and offers several as a list; either way loadTempData1 parses the
 * text and host.beginEdit puts it in place of the record on the page.
 */
import type { Sends } from '@common/operations'
import { say } from '@common/sentence'
import { draftGone, type Draft } from '@common/wire/form'
import { asMarkup } from '@/kit/escape'
import { withBusy } from '@/lib/busy'
import { downloadAddress } from '@/lib/files/addresses'
import { uuid } from '@/lib/format/keys'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { accepted, callOperation, resultRows } from '@/lib/request/operation'
import { newTries } from '@/lib/request/tries'
import { getLang } from '@/lib/translation'
import { recordDocuments, uploadOf } from './bodies'
import { orAlert } from './busy-or-alert'
import { confirmLeaving } from './edits'
import { tellLostEntries } from './load/lost-fields'
import { draftText, readDraft } from './record/draft-text'
import type { OpenRecord } from './record/open-record'
import { bodiesNow, bodiesToSave } from './record/request'
import { unsentFiles, uploadFaults } from './record/uploads'
import type { FormFeature, Row } from './host'
import { withParts } from './parts'
import type { DocumentControl } from './registries'
import { unansweredInDraft } from './unanswered'

export interface StoredFile {
  name: string
  fileid: string
  title?: string
}

/** Unfinished records kept on the server, attachments and documents. */
export interface Drafts {
  mytmpdata: Draft[]
  mytmpdatavisible: boolean
  saveTempData(onSaved?: () => void): Promise<void>
  loadTempData(): Promise<void>
  loadTempData1(draft: Draft): Promise<void>
  deleteTempData1(draft: Draft): Promise<void>
  getVoucherAttachment(): { attclass: string; filelist: Row[] }[]
  reloadAttachment(classCode: string): void
  download(file: StoredFile): void
  getDocElement(name: string): DocumentControl | null
  saveDocument(name: string): void
  loadDocument(name: string, folder?: string, fileName?: string): void
  editForm(row: Row): Promise<void>
}

/**
 * The key is left out because sendDraft reads it from the record at each sending; the second
 * attempt in storeDraft needs a different one.
 */
type DraftContent = Omit<Sends<'sysrun_savetempdata'>, 'keyid'>

export const drafts: FormFeature<Drafts> = (host) => {
  // Also tells the user, so a command should call it just once.
  function isBrowsing(): boolean {
    if (host.vostate === 'browse') toast.failure('浏览状态,不能操作')
    return host.vostate === 'browse'
  }

  // The counter from newTries is made at the first sending and stays on the record, so later
  // sendings of the same draft share it.
  const sendDraft = (record: OpenRecord, request: DraftContent) =>
    callOperation('sysrun_savetempdata', {
      ...request,
      keyid: record.mytmpkeyid,
      ...(record.drafttries ??= newTries())(),
    })

  // Takes the record as an argument, since the page may show another one by the time the reply
  // comes.
  async function storeDraft(record: OpenRecord, request: DraftContent): Promise<void> {
    let reply = await sendDraft(record, request)
    // In another window it has become a record, was deleted or goes on: this one makes its own.
    if (reply.result === draftGone) {
      // Key and tries are reset together: the second sending is the first one of a new draft.
      Object.assign(record, { mytmpkeyid: '', drafttries: undefined })
      reply = await sendDraft(record, request)
    }
    record.mytmpkeyid = accepted(reply).result ?? ''
  }

  return {
    mytmpdata: [],
    mytmpdatavisible: false,

    async saveTempData(onSaved) {
      // Unless the pending work settles as 'whole', nothing is stored and no message is given
      // here.
      if (isBrowsing() || (await host.pending.settled()) !== 'whole') return
      // Read after the waiting and kept from then on, so the key and the text below land on the
      // record that was sent.
      const { record } = host
      const bodies = bodiesToSave(host)
      // A draft that is read again has only what the server has.
      const [fault] = uploadFaults(unsentFiles(host, bodies))
      if (fault !== undefined) return toast.warning(asMarkup(fault))
      const request = {
        vo: host.voucherinfo.voucherno,
        formid: host.formid,
        data: draftText(host, bodies),
        unanswered: JSON.stringify(unansweredInDraft(host).edits),
      }
      // Taken before the request. What is typed while the server answers then differs from this
      // text, and hasEntries goes on reporting it as unsaved.
      const drafttext = draftText(host, bodiesNow(host))
      await withBusy('努力处理中...', async () => {
        await storeDraft(record, request)
        // Reached only when storing has succeeded. After a failure the old text stays, and the
        // entries still count as unsaved.
        record.drafttext = drafttext
        if (recordDocuments(host).length) toast.warning('暂存完成，但文档没有暂存，保存单据时才会保存')
        else toast.done('暂存完成')
        onSaved?.()
      })
    },
    async loadTempData() {
      if (isBrowsing()) return
      const request = { vo: host.voucherinfo.voucherno, formid: host.formid }
      await withBusy('努力加载中...', async () => {
        const [draft, ...others] = resultRows(await callOperation('sysrun_loadtempdata', request))
        if (!draft) return toast.note('无暂存数据')
        // Not awaited: loadTempData1 may ask the user a question, and the busy callback ends
        // without waiting for the answer.
        if (!others.length) return void host.loadTempData1(draft)
        host.mytmpdata = [draft, ...others]
        host.mytmpdatavisible = true
      })
    },
    async loadTempData1(draft) {
      // If the user declines, the record and a list that is open stay as they are.
      if (host.hasEntries() && !(await confirmLeaving(host))) return
      try {
        const stored = readDraft(draft.cdata)
        tellLostEntries(host, stored.data)
        // The id becomes the record's mytmpkeyid, so saving again updates this draft.
        host.beginEdit({ draft: draft.id, ...stored })
      } catch (error) {
        console.error('暂存数据无法读取', error)
        return toast.failure('暂存数据无法读取')
      }
      // A draft that can't be read returns earlier and leaves the list open, so another one can be
      // chosen.
      host.mytmpdatavisible = false
      toast.done('读取完毕')
    },
    async deleteTempData1({ id }) {
      await withBusy('努力处理中...', async () => {
        const reply = accepted(await callOperation('sysrun_deletetempdata', { keyid: id }))
        // Without a list in the reply, the one on the page is used, less the deleted draft.
        host.mytmpdata = reply.result ?? host.mytmpdata.filter((draft) => draft.id !== id)
        // The record on the page becomes a new draft when it is stored again.
        if (host.mytmpkeyid === id) host.record.mytmpkeyid = ''
      })
    },

    getVoucherAttachment() {
      const names = withParts(host).flatMap(({ attachment }) => Object.keys(attachment))
      // The set keeps a class that occurs in several parts from being listed twice.
      const classes = new Set(names.filter((name) => name.startsWith('att_')))
      return Array.from(classes, (name) => {
        const attclass = name.slice('att_'.length)
        // The entry att_file gives the class file. A class whose upload control isn't found gets
        // an empty list.
        return { attclass, filelist: uploadOf(host, attclass)?.fileList ?? [] }
      })
    },
    reloadAttachment(classCode) {
      const control = uploadOf(host, classCode)
      if (!control)
        return toast.warning(asMarkup(`${getLang('附件上传组件')}${classCode}${getLang('不存在')}`))
      control.config.key = uuid()
      control.loadImageList()
    },
    download({ fileid }) {
      window.open(downloadAddress(fileid))
    },

    // Warns about an unknown name and gives null, so saveDocument and loadDocument do nothing more
    // then.
    getDocElement(name) {
      const control = host.docrefs[name]
      if (!control) toast.warning(say`文档对象为空，名称:${name}`)
      return control ?? null
    },
    saveDocument(name) {
      void host.getDocElement(name)?.saveDocument()
    },
    loadDocument(name, folder, fileName) {
      void host.getDocElement(name)?.loadDocument(folder, fileName)
    },

    async editForm(row) {
      const reply = await orAlert(callOperation('sysrun_editform', { formid: textOf(row.keyid) }))
      // The row shows the current user only after a reply; otherwise it is left unchanged.
      if (reply) row.cusercode = host.loginInfo.loginCode
    },
  }
}
