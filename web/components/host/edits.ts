import { onScopeDispose, toRaw, watch } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import type { ApprovalTaskInfo } from '@common/wire/approval'
import type { SaveRefusal } from '@common/wire/record'
import { isWriting } from '@/kit/fields/hands'
import { isLine } from '@/lib/lines'
import { alertBox } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { Refusal } from '@/lib/request/operation'
import { renewUser } from '@/lib/session'
import { hasNotes } from '@/lib/unsaved'
import { gridOf, keepsRows, recordDocuments, rowsOf } from './bodies'
import type { FormFeature, FormHost, FormRecord, Row } from './host'
import { renewDefaults } from './of-the-day'
import { countUnchanged, isHeadChanged } from './record/changes'
import { classUploads } from './record/checks'
import { checkLateDefaults, closedUserFields, keyOf, newHead, userFields, whoEnters } from './record/defaults'
import { draftText } from './record/draft-text'
import { noFileEdits, noUnanswered, openRecord, type OpenRecord, type Unanswered } from './record/open-record'
import { mapItems, numbersRead } from './record/read'
import { areBodiesChanged, bodiesNow } from './record/request'
import { callOffFailed } from './record/uploads'
import { followParts, headInputsOf } from './parts'
import type { Reading } from './record'
import { withoutLists } from './record-names'
import { confirmLoss, hasUnansweredSave, withSave, type SentSave } from './unanswered'

/**
 * Where one record ends on the page and the next begins. The form's `vostate` and `formlock` change here too; without a
 * data model it is open from its start.
 */
export interface Edits {
  /** The user lets go what was entered. */
  isgivenup: boolean
  /** A record begins to be entered or changed: a new one, the one on the page, or a draft in its place. */
  beginEdit(what: 'add' | 'edit' | StoredEdit): void
  /**
   * Whether something that is not stored would be lost when the record of the key comes, or a new one. The phone app knows
   * by itself which files it is sending.
   */
  hasEntries(next?: string, isAppAsking?: boolean): boolean
  /** What the server has is on the page. Without `loaded` it is what was edited, now saved under the key. */
  showStored(key: string, loaded?: LoadedRecord): void
}

/** What somebody had entered when it became a draft. */
interface StoredEdit {
  draft: string
  data: FormRecord
  deleted: OpenRecord['bodydeldata']
  removedFiles: string[]
  unanswered: Unanswered
}

interface LoadedRecord {
  values: Row
  task: ApprovalTaskInfo | null | undefined
}

export const edits: FormFeature<Edits> = (host) => {
  const linesOf = (body: string) => rowsOf(toRaw(host.data), body)
  /** Nobody types the key: it numbers itself, or names a stored record. */
  let isKeyLocked: boolean | undefined

  function lockKey(locked: boolean): void {
    isKeyLocked = locked
    lockKeyIn(host, headInputsOf(host), locked)
  }
  followParts(host, ({ headInputs }) => {
    if (isKeyLocked !== undefined) lockKeyIn(host, headInputs, isKeyLocked)
  })

  /**
   * Here one record ends and the next begins. Lists, and what else stands beside a record, stay with the page; whoever
   * keeps something that follows from the record watches `host.record`.
   */
  function show(values: Row, start: Partial<OpenRecord> = {}): void {
    const { record } = host
    const { oldkeyid, taskid, approvetype, nodeid, approveset } = record
    callOffFailed(record.fileedits.sending)
    host.loadFault = ''
    const data = { ...toRaw(record.data), ...values }
    const haveflow = Boolean(data.keyid) && (data.cversion ?? null) !== null
    const isReadAgain =
      host.vostate === 'browse' && data.keyid && String(data.keyid) === String(record.data.keyid)
    const identity = isReadAgain ? record.identity : Symbol()
    const handedOn = { identity, oldkeyid, taskid, approvetype, nodeid, approveset }
    host.record = openRecord({ ...handedOn, ...start, data, haveflow })
    record.scope.stop()
  }

  /** The next save sends what differs from here on. */
  function noteStart(): void {
    const { record } = host
    record.isEdited = true
    record.headbefore = { ...record.data }
    record.rowsbefore = Object.fromEntries(host.voucherinfo.bodys.map((body) => [body, [...linesOf(body)]]))
  }

  /**
   * A new record names its user as the server knows them, who may move or marry meanwhile. One that nobody has touched is
   * also of the day on which somebody begins it.
   */
  function followDefaults(head: Row): void {
    const { record } = host
    let before = head
    let company = host.loginInfo.corpCode
    const renew = () => {
      if (host.vostate !== 'add') return
      const isUntouched = !record.mytmpkeyid && !host.hasEntries()
      const { corpCode } = host.loginInfo
      if (company && company !== corpCode && !isUntouched)
        void alertBox('您所在的组织已变更，本窗口新增的内容属于新的组织')
      company = corpCode
      const all = newHead(host)
      const now = isUntouched ? all : Object.fromEntries(userFields(host).map((field) => [field, all[field]]))
      for (const field of renewDefaults(record.data, before, now))
        record.headbefore[field] = record.data[field]
      before = { ...before, ...now }
    }
    record.scope.run(() => watch(() => host.form.loginInfo.curDate + whoEnters(host), renew))
  }

  /** What is entered from here on becomes a record of its own. Gives the one that its user comes back to. */
  function openNew(): string {
    const { vostate, record } = host
    host.vostate = 'add'
    host.formlock = false
    lockKey(host.voucherinfo.autocode)
    return vostate === 'add' ? record.oldkeyid : record.data.keyid
  }

  function addRecord(): void {
    const { bodys } = host.voucherinfo
    const oldkeyid = openNew()
    const head = newHead(host)
    const isNew = { keyid: '', vofileid: '', zolva_timstamp: undefined }
    show({ ...head, ...Object.fromEntries(bodys.map((body) => [body, []])), ...isNew }, { oldkeyid })
    noteStart()
    followDefaults(head)
    const inputs = host.headInputs.filter(({ isfilter }) => !isOn(isfilter))
    checkLateDefaults(host, inputs, host.data, host.record.scope)
    for (const body of bodys) {
      const grid = gridOf(host, body)
      if (grid && keepsRows(host, grid)) host.tbrefs[grid.name]?.pivotData.splice(0)
    }
    for (const control of recordDocuments(host)) control.newDocument()
  }

  function openInputs(): void {
    host.formlock = host.isapproving
    if (host.isapproving) host.setapproveHeadEditable(true)
  }

  function beginChange(): void {
    const { record } = host
    openInputs()
    host.vostate = 'edit'
    if (!record.isEdited) {
      record.oldkeyid = record.data.keyid
      noteStart()
    }
    lockKey(true)
  }

  function takeDraft({ draft, data, deleted, removedFiles, unanswered }: StoredEdit): void {
    let { oldkeyid } = host
    let head: Row | undefined
    if (data.keyid) {
      host.vostate = 'edit'
      lockKey(true)
    } else {
      oldkeyid = openNew()
      head = newHead(host)
    }
    // Its user may have moved or married since, and couldn't correct that.
    const ofUser = head ? closedUserFields(host).map((field) => [field, head[field]]) : []
    // Numbers that were empty are missing in the draft, and bodies that are newer than it.
    const values = {
      ...mapItems(host.headitems, () => undefined),
      ...Object.fromEntries(host.voucherinfo.bodys.map((body) => [body, []])),
      ...numbersRead(host, withoutLists(host, data)),
      ...Object.fromEntries(ofUser),
    }
    const fileedits = noFileEdits(removedFiles)
    // It may be old.
    const stored = { storedsince: 0, storedhead: { ...data } }
    show(values, { ...stored, oldkeyid, mytmpkeyid: draft, bodydeldata: deleted, fileedits, unanswered })
    openInputs()
    noteStart()
    if (head) followDefaults(head)
    countUnchanged(host.voucherinfo.bodys.flatMap(linesOf))
    for (const control of recordDocuments(host)) {
      control.dockeyid = ''
      control.loadDocument()
    }
    host.record.drafttext = draftText(host, bodiesNow(host))
  }

  onScopeDispose(() => callOffFailed(host.fileedits.sending))

  return {
    isgivenup: false,

    beginEdit(what) {
      if (what === 'add') addRecord()
      else if (what === 'edit') beginChange()
      else takeDraft(what)
      // Only now: the approver of the record before had to fill in less.
      host.setRules()
      if (typeof what === 'string') for (const control of recordDocuments(host)) control.setEditable(true)
    },

    hasEntries(next = '', isAppAsking = false) {
      if (host.isgivenup) return false
      if (String(next) !== String(host.data.keyid) && hasNotes(host)) return true
      if (host.vostate === 'browse') return false
      // The app asks while its user types: what is written isn't finished by that.
      if (!isAppAsking) host.pending.takeTyped()
      const { headitems, data, headbefore, vostate } = host
      const isOpen =
        (isAppAsking && isWriting()) ||
        hasUnansweredSave(host) ||
        // What was typed may still be looked up.
        host.pending.isOpen([data, ...host.voucherinfo.bodys.flatMap(linesOf)]) ||
        // They don't tell what was typed into them.
        recordDocuments(host).some(({ loadok }) => loadok) ||
        host.fileedits.sending.some(({ isWithApp, fault }) => !(isAppAsking && isWithApp) || fault)
      const isChanged = () =>
        isHeadChanged(headitems, data, headbefore) ||
        // No field of the model: it goes with the submission.
        isUrgent(data) !== isUrgent(headbefore) ||
        host.fileedits.removed.length > 0 ||
        // Those of a stored record are kept as they come.
        ((vostate === 'add' || !data.keyid) && classUploads(host).some(({ fileList }) => fileList.length)) ||
        areBodiesChanged(host)
      return isOpen || (isChanged() && !isInDraft(host))
    },

    showStored(key, loaded) {
      // After a save of this page its documents are on show.
      const stamp = host.outdated ? undefined : host.data.zolva_timstamp
      if (loaded) {
        show({ ...loaded.values, keyid: key, vofileid: key }, { storedhead: loaded.values })
        const lines = host.voucherinfo.bodys.flatMap(linesOf)
        // By an empty flag, which servers may have kept, they would pass for rows that stand ready.
        for (const line of lines) if (!isLine(line)) delete line.sys_zolvaflag
        countUnchanged(lines)
        host.setApproveInfo(loaded.task)
        // What was typed into documents goes with the rest, and others may have saved theirs: they are read again, even for the
        // same record.
        const isByOthers = stamp && stamp !== host.data.zolva_timstamp && !hasNotes(host)
        if (host.vostate === 'edit' || isByOthers)
          for (const control of recordDocuments(host)) control.dockeyid = ''
      } else {
        if (host.approveediting) host.setapproveHeadEditable(false)
        const { record } = host
        Object.assign(record, { outdated: true, unanswered: noUnanswered() })
        record.data.keyid = key
        for (const control of Object.values(host.docrefs)) if (control) control.dockeyid = key
      }
      if (host.vostate !== 'browse') host.formlock = true
      host.vostate = 'browse'
      host.setButtonStatus()
    },
  }
}

function lockKeyIn(host: FormHost, inputs: readonly ControlDescriptor[], locked: boolean): void {
  for (const control of inputs) {
    if (control.field === keyOf(host) && !isOn(control.isfilter))
      control.options = { ...control.options, locked }
  }
}

export const isEditing = ({ formlock, vostate }: FormHost) => !formlock || vostate !== 'browse'

/** Whether its draft holds the record as it is now. */
const isInDraft = (host: FormHost): boolean =>
  Boolean(host.mytmpkeyid) && host.record.drafttext === draftText(host, bodiesNow(host))

const isUrgent = (head: Row) => head.zolva_approve_urgent === '1'

const questions = new WeakMap<OpenRecord, Promise<boolean>>()

/** Whether the record may give way to another one. Commands that meet get the same answer. */
export function confirmLeaving(host: FormHost): Promise<boolean> {
  const record = toRaw(host.record)
  const ask = () =>
    confirmLoss(host, '当前数据未保存,确认要离开吗', '离开').finally(() => questions.delete(record))
  const question = questions.get(record) ?? ask()
  questions.set(record, question)
  return question
}

/** The save of a record has failed. Without an answer it may be stored all the same. */
export function noteFailure(host: FormHost, record: OpenRecord, sent: SentSave, error: unknown): void {
  if (error instanceof TransportError) record.unanswered = withSave(host, record, sent)
  // Somebody else has changed what an earlier save had stored: whoever gives up is led there.
  const found = error instanceof Refusal ? (error.reply.result as SaveRefusal | undefined) : undefined
  if (found?.KeyID) record.oldkeyid = found.KeyID
  if (found?.company) void renewUser()
}

/**
 * Shows a stored record in place of the one being edited. When it can't be loaded, editing goes on: what has come for that
 * meanwhile is taken.
 */
export async function leaveFor(
  host: FormHost,
  key: string,
  ...how: [onLoaded?: () => void, reading?: Reading]
): Promise<boolean> {
  if (host.vostate === 'browse') host.formlock = true
  host.isgivenup = true
  await host.loadVoucherData(key, ...how).finally(() => (host.isgivenup = false))
  return host.vostate === 'browse'
}
