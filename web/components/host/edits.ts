import { onScopeDispose, toRaw } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { isWriting } from '@/kit/fields/hands'
import { uuid } from '@/lib/format/keys'
import { TransportError } from '@/lib/request/failure'
import { Refusal } from '@/lib/request/operation'
import type { newTries } from '@/lib/request/tries'
import { hasNotes } from '@/lib/unsaved'
import type { ApprovalTaskInfo } from './approval'
import { gridOf, keepsRows, recordDocuments, rowsOf } from './bodies'
import type { BodyRow, FormFeature, FormHost, FormRecord, Row } from './host'
import { onNewDay, renewDefaults } from './of-the-day'
import { beginLines, beginningRow, countUnchanged, isHeadChanged } from './record/changes'
import { classUploads } from './record/checks'
import { checkLateDefaults, keyOf, newHead } from './record/defaults'
import { mapItems, numbersRead } from './record/read'
import { areBodiesChanged } from './record/request'
import { callOffFailed, noFileEdits, type FileEdits } from './record/uploads'
import { followParts, headInputsOf } from './parts'
import { withoutLists } from './record-names'
import { rowDefaults } from './rows'
import {
  confirmLoss,
  isUnanswered,
  noUnanswered,
  withSave,
  type SentSave,
  type Unanswered,
} from './unanswered'

/** What belongs to one record or one edit of it. Scripts may set it; of the system's own code only this file does. Deleted rows are noted by who deletes them. */
interface EditState {
  /** The record shown before the user began to enter or change one. */
  oldkeyid: string
  /** Names the saves of what is being edited, so that the server knows one that comes again. */
  editkey: string
  /** What saves have sent that got no answer. */
  unanswered: Unanswered
  /** Rows deleted since the last load, by body. */
  bodydeldata: Record<string, BodyRow[]>
  /** What was done to the files since the last load. Upload controls note it, and begin anew with it. */
  fileedits: FileEdits
  /** The head and the rows of each body as they were when the edit began. */
  headbefore: Row
  rowsbefore: Record<string, BodyRow[]>
  /** The user lets go what was entered. */
  isgivenup: boolean
  /** The record was saved but could not be loaded again: it has to be before anybody edits it. */
  outdated: boolean
  /** When the page got what it shows from the server, in milliseconds. */
  storedsince: number
  /** The head as it came then. Scripts may have written into the record since. */
  storedhead: Row
  /** The loaded record has a flow version. */
  haveflow: boolean
}

/**
 * Where one record ends on the page and the next begins. The form's `vostate` and `formlock` change here too; without a
 * data model it is open from its start.
 */
export interface Edits extends Readonly<EditState> {
  /** The draft that the record came from or was last stored as. */
  mytmpkeyid: string
  /** Names what this edit stores as a draft; not there until it does. */
  drafttries: ReturnType<typeof newTries> | undefined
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
  deleted: EditState['bodydeldata']
  removedFiles: string[]
  unanswered: Unanswered
}

interface LoadedRecord {
  values: Row
  task: ApprovalTaskInfo | null | undefined
}

export const edits: FormFeature<Edits> = (host: FormHost & EditState) => {
  const linesOf = (body: string) => rowsOf(toRaw(host.data), body)
  /** The edit whose start is noted. */
  let begun = ''
  let stopFollowing: (() => void) | undefined
  /** Nobody types the key: it numbers itself, or names a stored record. */
  let isKeyLocked: boolean | undefined

  function lockKey(locked: boolean): void {
    isKeyLocked = locked
    lockKeyIn(host, headInputsOf(host), locked)
  }
  followParts(host, ({ headInputs }) => {
    if (isKeyLocked !== undefined) lockKeyIn(host, headInputs, isKeyLocked)
  })

  /** Here one record ends and the next begins: what was kept for the save of the first must not reach the other's. */
  function replaceRecord(stored: Partial<StoredEdit> = {}): void {
    const { draft = '', deleted = {}, removedFiles = [], unanswered = noUnanswered() } = stored
    host.pending.letGo()
    host.loadFault = ''
    host.mytmpkeyid = draft
    host.drafttries = undefined
    host.unanswered = unanswered
    host.bodydeldata = deleted
    callOffFailed(host.fileedits.sending)
    host.fileedits = noFileEdits(removedFiles)
    host.editkey = uuid()
  }

  /** The next save sends what differs from here on. */
  function noteStart(): void {
    begun = host.editkey
    host.headbefore = { ...host.data }
    host.rowsbefore = Object.fromEntries(host.voucherinfo.bodys.map((body) => [body, [...linesOf(body)]]))
  }

  const bodyDefaults = () =>
    host.voucherinfo.bodys.map((body) => rowDefaults(host, host.bodyitems[body]?.items ?? {}))

  /** A new record that nobody has touched is of the day on which somebody begins it. */
  function followDay(head: Row): void {
    const { editkey } = host
    let before = { head, bodies: bodyDefaults() }
    stopFollowing?.()
    stopFollowing = onNewDay(host, () => {
      if (host.editkey !== editkey || host.vostate !== 'add' || host.mytmpkeyid || host.hasEntries()) return
      const now = { head: newHead(host), bodies: bodyDefaults() }
      for (const field of renewDefaults(host.data, before.head, now.head))
        host.headbefore[field] = host.data[field]
      for (const [place, body] of host.voucherinfo.bodys.entries())
        for (const row of rowsOf(host.data, body))
          renewDefaults(beginningRow(row), before.bodies[place] ?? {}, now.bodies[place] ?? {})
      before = now
    })
  }

  /** What is entered from here on becomes a record of its own. */
  function openNew(): void {
    if (host.vostate !== 'add') host.oldkeyid = host.data.keyid
    host.outdated = false
    host.haveflow = false
    host.vostate = 'add'
    host.formlock = false
    lockKey(host.voucherinfo.autocode)
  }

  function addRecord(): void {
    const { bodys } = host.voucherinfo
    openNew()
    replaceRecord()
    const head = newHead(host)
    Object.assign(host.data, head, Object.fromEntries(bodys.map((body) => [body, []])), {
      keyid: '',
      vofileid: '',
      zolva_timstamp: undefined,
    })
    noteStart()
    followDay(head)
    const { editkey } = host
    const inputs = host.headInputs.filter(({ isfilter }) => !isOn(isfilter))
    checkLateDefaults(host, inputs, host.data, () => host.editkey === editkey)
    for (const body of bodys) {
      const grid = gridOf(host, body)
      if (grid && keepsRows(host, grid)) host.tbrefs[grid.name]?.pivotData.splice(0)
    }
    for (const control of recordDocuments(host)) control.newDocument()
  }

  function openRecord(): void {
    host.setRules()
    if (host.isapproving) host.setapproveHeadEditable(true)
    else host.formlock = false
    host.vostate = 'edit'
    if (begun !== host.editkey) {
      host.oldkeyid = host.data.keyid
      // A load that comes now is too late for the record that is being changed.
      host.editkey = uuid()
      noteStart()
    }
    lockKey(true)
  }

  onScopeDispose(() => callOffFailed(host.fileedits.sending))

  return {
    oldkeyid: '',
    mytmpkeyid: '',
    editkey: uuid(),
    drafttries: undefined,
    unanswered: noUnanswered(),
    bodydeldata: {},
    fileedits: noFileEdits(),
    headbefore: {},
    rowsbefore: {},
    isgivenup: false,
    outdated: false,
    storedsince: Date.now(),
    storedhead: {},
    haveflow: false,

    beginEdit(what) {
      if (typeof what === 'object') {
        if (what.data.keyid) {
          host.vostate = 'edit'
          lockKey(true)
        } else openNew()
        replaceRecord(what)
        // Numbers that were empty are missing in the draft, and bodies that are newer than it.
        Object.assign(
          host.data,
          mapItems(host.headitems, () => undefined),
          Object.fromEntries(host.voucherinfo.bodys.map((body) => [body, []])),
          numbersRead(host, withoutLists(host, what.data)),
        )
        if (!host.isapproving) host.formlock = false
        noteStart()
        for (const body of host.voucherinfo.bodys) {
          const rows = linesOf(body)
          countUnchanged(rows)
          const isPrepared = ({ sys_zolvaflag }: BodyRow) => sys_zolvaflag === ''
          beginLines(host.bodyitems[body]?.items ?? {}, rows.filter(isPrepared))
        }
        for (const control of recordDocuments(host)) {
          control.dockeyid = ''
          control.loadDocument()
        }
        return
      }
      if (what === 'add') addRecord()
      else openRecord()
      for (const control of recordDocuments(host)) control.setEditable(true)
    },

    hasEntries(next = '', isAppAsking = false) {
      if (host.isgivenup) return false
      if (String(next) !== String(host.data.keyid) && hasNotes(host)) return true
      if (host.vostate === 'browse') return false
      // The app asks while its user types: what is written isn't finished by that.
      if (!isAppAsking) host.pending.takeTyped()
      const { headitems, data, headbefore, vostate } = host
      return (
        (isAppAsking && isWriting()) ||
        isUnanswered(host) ||
        isHeadChanged(headitems, data, headbefore) ||
        // What was typed may still be looked up.
        host.pending.isOpen([data, ...host.voucherinfo.bodys.flatMap(linesOf)]) ||
        // No field of the model: it goes with the submission.
        isUrgent(data) !== isUrgent(headbefore) ||
        // They don't tell what was typed into them.
        recordDocuments(host).some(({ loadok }) => loadok) ||
        host.fileedits.removed.length > 0 ||
        host.fileedits.sending.some(({ isWithApp, fault }) => !(isAppAsking && isWithApp) || fault) ||
        // Those of a stored record are kept as they come.
        ((vostate === 'add' || !data.keyid) && classUploads(host).some(({ fileList }) => fileList.length)) ||
        areBodiesChanged(host)
      )
    },

    showStored(key, loaded) {
      // After a save of this page its documents are on show.
      const stamp = host.outdated ? undefined : host.data.zolva_timstamp
      host.outdated = !loaded
      if (loaded) {
        Object.assign(host, { storedsince: Date.now(), storedhead: loaded.values })
        replaceRecord()
        Object.assign(host.data, loaded.values, { keyid: key, vofileid: key })
        countUnchanged(host.voucherinfo.bodys.flatMap(linesOf))
        host.setApproveInfo(loaded.task)
        // What was typed into documents goes with the rest, and others may have saved theirs: they are read again, even for the
        // same record.
        const isByOthers = stamp && stamp !== host.data.zolva_timstamp && !hasNotes(host)
        if (host.vostate === 'edit' || isByOthers)
          for (const control of recordDocuments(host)) control.dockeyid = ''
        host.haveflow = Boolean(key) && (host.data.cversion ?? null) !== null
      } else {
        if (host.approveediting) host.setapproveHeadEditable(false)
        host.unanswered = noUnanswered()
        host.data.keyid = key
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

const isUrgent = (head: Row) => head.zolva_approve_urgent === '1'

let question: Promise<boolean> | undefined

/** Whether the record may give way to another one. Commands that meet get the same answer. */
export function confirmLeaving(host: FormHost): Promise<boolean> {
  question ??= confirmLoss(host, '当前数据未保存,确认要离开吗', '离开').finally(() => (question = undefined))
  return question
}

/** A save has failed. Without an answer it may be stored all the same. A script may have begun the next record since. */
export function noteFailure(host: FormHost & EditState, sent: SentSave, error: unknown): void {
  if (host.editkey !== sent.editkey) return
  if (error instanceof TransportError) host.unanswered = withSave(host, sent)
  // Somebody else has changed what an earlier save had stored: whoever gives up is led there.
  const stored = error instanceof Refusal ? (error.reply.result as { KeyID?: string } | undefined) : undefined
  if (stored?.KeyID) host.oldkeyid = stored.KeyID
}

/**
 * Shows a stored record in place of the one being edited. When it can't be loaded, editing goes on: what has come for that
 * meanwhile is taken.
 */
export async function leaveFor(
  host: FormHost & EditState,
  key: string,
  onLoaded?: () => void,
): Promise<boolean> {
  if (host.vostate === 'browse') host.formlock = true
  host.isgivenup = true
  await host.loadVoucherData(key, onLoaded).finally(() => (host.isgivenup = false))
  return host.vostate === 'browse'
}
