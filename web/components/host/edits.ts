import { isOn } from '@common/design'
import { uuid } from '@/lib/format/keys'
import type { ApprovalTaskInfo } from './approval'
import { gridOf, keepsRows, recordDocuments } from './bodies'
import type { BodyRow, FormFeature, FormHost, FormRecord, Row } from './host'
import { checkLateDefaults, newHead } from './record/defaults'
import { numbersRead } from './record/read'

/** What belongs to one record or one edit of it. Scripts may set it; of the system's own code only this file does. Deleted rows are noted by who deletes them. */
interface EditState {
  /** The record shown before the last add or edit. */
  oldkeyid: string
  /** Names the saves of what is being edited, so that the server knows one that comes again. */
  editkey: string
  /** Rows deleted since the last load, by body. */
  bodydeldata: Record<string, BodyRow[]>
  /** The record was saved but could not be loaded again: it has to be before anybody edits it. */
  outdated: boolean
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
  /** A record begins to be entered or changed: a new one, the one on the page, or a draft in its place. */
  beginEdit(what: 'add' | 'edit' | StoredEdit): void
  /** What the server has is on the page. Without `loaded` it is what was edited, now saved under the key. */
  showStored(key: string, loaded?: LoadedRecord): void
}

/** What somebody had entered when it became a draft. */
interface StoredEdit {
  draft: string
  data: FormRecord
  deleted: EditState['bodydeldata']
}

interface LoadedRecord {
  values: Row
  task: ApprovalTaskInfo | null | undefined
}

export const edits: FormFeature<Edits> = (host: FormHost & EditState) => {
  /** Here one record ends and the next begins: what was kept for the save of the first must not reach the other's. */
  function replaceRecord(draft = '', deleted: EditState['bodydeldata'] = {}): void {
    host.mytmpkeyid = draft
    host.editkey = uuid()
    host.bodydeldata = deleted
  }

  function addRecord(): void {
    const { bodys, autocode } = host.voucherinfo
    replaceRecord()
    host.outdated = false
    host.haveflow = false
    host.vostate = 'add'
    host.formlock = false
    lockCode(host, autocode)
    Object.assign(host.data, newHead(host), Object.fromEntries(bodys.map((body) => [body, []])), {
      keyid: '',
      vofileid: '',
      zolva_timstamp: undefined,
    })
    const { editkey } = host
    const inputs = host.inputControls.filter(({ isfilter }) => !isOn(isfilter))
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
    lockCode(host, true)
  }

  return {
    oldkeyid: '',
    mytmpkeyid: '',
    editkey: uuid(),
    bodydeldata: {},
    outdated: false,
    haveflow: false,

    beginEdit(what) {
      if (typeof what === 'object') {
        host.data = numbersRead(host, what.data)
        replaceRecord(what.draft, what.deleted)
        return
      }
      host.oldkeyid = host.data.keyid
      if (what === 'add') addRecord()
      else openRecord()
      for (const control of recordDocuments(host)) control.setEditable(true)
    },

    showStored(key, loaded) {
      replaceRecord()
      host.outdated = !loaded
      if (loaded) {
        Object.assign(host.data, loaded.values, { keyid: key, vofileid: key })
        host.setApproveInfo(loaded.task)
        // What was typed into documents goes with the rest: they are read again, even for the same record.
        if (host.vostate === 'edit') for (const control of recordDocuments(host)) control.dockeyid = ''
        host.haveflow = Boolean(key) && (host.data.cversion ?? null) !== null
      } else {
        if (host.approveediting) host.setapproveHeadEditable(false)
        host.formlock = true
        host.data.keyid = key
        for (const control of Object.values(host.docrefs)) if (control) control.dockeyid = key
      }
      host.vostate = 'browse'
      host.setButtonStatus()
    },
  }
}

function lockCode({ inputControls }: FormHost, locked: boolean): void {
  for (const control of inputControls) {
    if (control.field === 'ccode') control.options = { ...control.options, locked }
  }
}

export const isEditing = ({ formlock, vostate }: FormHost) => !formlock || vostate !== 'browse'

/** Shows a stored record in place of the one being edited. When it can't be loaded, editing goes on. */
export async function leaveFor(host: FormHost, key: string): Promise<boolean> {
  const { formlock } = host
  host.formlock = true
  await host.loadVoucherData(key)
  if (host.vostate === 'browse') return true
  host.formlock = formlock
  return false
}
