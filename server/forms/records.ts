/*
 * Opens, saves, deletes and copies records, and walks from one to the next, each as an operation
 * that clients call by name. The functions at the top check the shape of what is sent before a
 * handler sees it; the handlers then settle what the caller may reach and leave reading and
 * writing to the record store. Opening and copying build their answer in the same way, so a copy
 * looks like an opened record with its identity removed. Saving and deleting each do their writing
 * in one transaction, so that notes, files and drafts change together with the record.
 */
import { awaitsNumber } from '../../common/awaits-number'
import { say } from '../../common/sentence'
import type { LostFields, RecordFromClient, RowFromClient, SaveRefusal } from '../../common/wire/record'
import { findModel } from '../company/company'
import { withLostFields } from '../company/lost-fields'
import { recordLimit, type DataModel, type ModelField } from '../company/model'
import { stateFieldsOf } from '../company/tables'
import { ifWritable, type Row } from '../core/database'
import {
  isRecord,
  operation,
  parseSent,
  record,
  refuse,
  reply,
  required,
  text,
  type Field,
} from '../core/operation'
import { mayUse } from '../core/rights'
import { noticeOf } from '../core/said'
import { hiddenRecords } from '../form-words/hidden-records'
import { withTitles } from '../form-words/titles'
import { claimFiles, dropFileKeys, letGoOfRecord, noteNames, removeFiles } from '../files/record-files'
import { approverShare, taskOnRecord } from '../flows/record-task'
import { endOfTask, isHeld, noteChange, tellDeletion } from '../flows/runs'
import { removeRecordData } from '../record-data/removal'
import { lastAction, noteAction, noteView } from '../records/log'
import { saveRecordOnce } from '../records/repeats'
import {
  checkRowCount,
  checkShown,
  deleteRecord,
  neighbourOf,
  readHead,
  readRecord,
  refuseLost,
  saveRecord,
} from '../records/store'
import { valueToClient } from '../records/values'
import {
  allowedForm,
  allowedModel,
  allowedRecord,
  linksOfChange,
  modelCodeOf,
  ownForm,
  refuseFormerNames,
  recordsInTurn,
  type Caller,
} from '../rights/forms'
import { withQueries } from '../rules/queries'
import { choiceOperations } from './choices'
import { addDisplayColumns } from './displays'
import { endDraft } from './drafts'

/** A list for each body, such as rows or names of columns. */
function listsOf<Item>(isItem: (value: unknown) => value is Item): Field<Record<string, Item[]>> {
  // One wrong entry refuses the whole parameter. For names, {"order_lines": ["iprice"]} passes and
  // {"order_lines": "iprice"} does not; a record without entries passes as well.
  return async (value, name) => {
    const lists = Object.entries(await record(value, name))
    if (lists.some(([, list]) => !Array.isArray(list) || !list.every(isItem)))
      refuse(say`参数 ${name} 不是有效的记录`)
    return Object.fromEntries(lists) as Record<string, Item[]>
  }
}

/**
 * Looks only at whether each row is a record. What its cells hold is not judged here.
 */
const rowLists = listsOf((value): value is RowFromClient => isRecord(value))
const nameLists = listsOf((value) => typeof value === 'string')

/**
 * Checks the three values that serve for looking up and comparing; the other fields pass through
 * as they came.
 */
const headFromClient: Field<RowFromClient> = async (value, name) => {
  // Texts of records hold nothing undefined.
  const head = (await record(value, name)) as RowFromClient
  // By these the record is looked up again and again.
  const { keyid, vofileid, zolva_timstamp } = head
  return [keyid, vofileid, zolva_timstamp].every(isKey) ? head : refuse(say`参数 ${name} 不是有效的记录`)
}

/**
 * Absent and null count as no key. Numbers pass, as their text is what gets compared, but objects
 * and lists do not. A text of 1000 characters still passes. Being a constant, this exists only
 * once the module has loaded, which suffices because requests come later.
 */
const isKey = (value: unknown) =>
  value === undefined || value === null || (typeof value !== 'object' && String(value).length <= 1000)

/** What the page knows to be gone. Its inputs are closed there, so that only the page itself writes these fields. */
const lostFields: Field<LostFields> = async (value, name) => {
  // The defaults stand in for parts left out, but not for null, which therefore reaches the check
  // below.
  const { head = [], bodies = {} } = (await record(value, name)) as Partial<LostFields>
  // `isRecord` has to come first, since `Object.values` throws on null.
  const areNames = isRecord(bodies) && [head, ...Object.values(bodies)].every(Array.isArray)
  return areNames ? { head, bodies } : refuse(say`参数 ${name} 不是有效的记录`)
}

/** No record has been put aside more often. Each edit is looked up by itself. */
const mostEdits = 1000

/**
 * Counts the keys only: 1000 edits pass, 1001 are refused.
 */
const unansweredEdits: Field<Record<string, unknown>> = async (value, name) => {
  const edits = await record(value, name)
  return Object.keys(edits).length > mostEdits ? refuse('参数太多') : edits
}

/** Nobody removes more files in one edit. */
const mostRemoved = 1000

const removedFiles: Field<string[]> = async (value, name) => {
  // An absent parameter arrives empty and is read as an empty list.
  const ids = await parseSent(value || '[]')
  // The length is tested before the single ids, so an overlong list is refused without going
  // through it.
  const isList = Array.isArray(ids) && ids.length <= mostRemoved && ids.every((id) => typeof id === 'string')
  return isList ? (ids as string[]) : refuse(say`参数 ${name} 不是有效的记录`)
}

/**
 * `head` is a list although it has one row at most; it is empty when there is no such record.
 */
interface RecordToClient {
  head: Row[]
  [body: string]: Row[]
}

/** A record as forms take it. There is a list for each body even when there is no such record. */
function dataOf(
  { db, user }: Caller,
  model: DataModel,
  key: string,
  columns: Record<string, string[]> = {},
): RecordToClient {
  // An empty key stands for a new record and is not looked up.
  const found = key ? readRecord(db, model, key) : undefined
  // Older designs show what the model has lost, tell lines apart by it and compute from it.
  const { fields, bodies = [] } = withLostFields(db, model)
  const data: RecordToClient = {
    head: found ? [rowToClient([...ownOfHead, ...stateFieldsOf(model)], fields, found.head)] : [],
  }
  for (const body of bodies) {
    const rows = (found?.bodies[body.name] ?? []).map((row) => rowToClient(ownOfLines, body.fields, row))
    // Adds the columns asked for to the rows themselves, so it has to follow their conversion,
    // which would drop every name the model does not have.
    addDisplayColumns({ db, user }, body, rows, columns[body.name] ?? [])
    data[body.name] = rows
  }
  return data
}

/**
 * Columns that stand beside the fields of the model. The client sends them back when it saves: the
 * key finds the record, the stamp shows whether it has changed since.
 */
const ownOfHead = ['keyid', 'zolva_timstamp']
const ownOfLines = ['linekey', 'line_sortno']

/**
 * A column that the stored row lacks becomes null, so the client finds each name. Only fields of
 * the model are converted by type. Should a field share its name with one of `own`, the field
 * wins, because later entries replace earlier ones.
 */
function rowToClient(own: readonly string[], fields: readonly ModelField[], stored: Row): Row {
  return Object.fromEntries([
    ...own.map((name) => [name, stored[name] ?? null] as const),
    ...fields.map(({ name, type }) => [name, valueToClient(type, stored[name] ?? null)] as const),
  ])
}

export const recordOperations = [
  ...choiceOperations,
  operation(
    'sysrun_voucherdata',
    {
      fields: {
        formid: required,
        key: text,
        node: text,
        approvetype: text,
        bodyf: nameLists,
        limitvalues: record,
      },
      right: 'user',
    },
    ({ formid, key, node, approvetype: type, bodyf, limitvalues: given }, { db, user, now }) => {
      const form = allowedForm(formid, { db, user })
      refuseFormerNames(db, formid, given)
      // The model comes from the form and not from the request, so a form cannot be used to open
      // records of another model.
      const model = allowedRecord(modelCodeOf(form), key, { db, user }, { form, given })
      const opened = { person: user.code, node, type, now }
      const { task, ended, ...approval } = taskOnRecord(db, model, key, opened)
      const data = dataOf({ db, user }, model, key, bodyf)
      // An unknown key is answered with empty lists and leaves no note of a view.
      if (data.head.length) ifWritable(db, () => noteView(db, model.code, key, user.code, now))
      // Nobody is offered what the submitter alone may do.
      if (isHeld(db, model, key, user.code, mayUse(user, 'admin'))) approval.approveset.bwithdraw = '0'
      return reply({
        result: { data, ...approval, ended: ended && String(ended) },
        result1: task,
        said: ended,
      })
    },
  ),

  operation(
    'sysrun_savevodata',
    {
      fields: {
        savekey: text,
        editkey: text,
        attempt: text,
        vo: required,
        formid: text,
        company: text,
        task: text,
        unanswered: unansweredEdits,
        tempkeyid: text,
        tempnewid: text,
        tempattempt: text,
        head: headFromClient,
        body: rowLists,
        bodydel: rowLists,
        filedel: removedFiles,
        lostfields: lostFields,
        limitvalues: record,
      },
      right: 'user',
      changes: 'again',
      bodyLimit: recordLimit,
    },
    async (values, context) => {
      const {
        vo,
        formid,
        company,
        task,
        editkey,
        attempt,
        unanswered,
        head,
        body,
        bodydel,
        filedel,
        lostfields,
      } = values
      const { db, user, now, businessDate } = context
      const model = findModel(db, vo)
      // The model as the page knew it, with lost fields and the titles of its form. Checking and
      // storing go by this one, while `model` serves for repeats, files and notes.
      const onPage = withTitles(db, withLostFields(db, model, lostfields), formid)
      // Rows are counted over all bodies together, but saved and deleted ones apart: bodies with
      // 6000 and 5000 rows are checked as 11000.
      for (const lists of [body, bodydel]) {
        checkRowCount(Object.values(lists).reduce((sum, { length }) => sum + length, 0))
      }
      const received = { head, bodies: body, deleted: bodydel }
      const saver = { person: user.code, company: user.company, now, businessDate }
      // Files of a record not yet stored stand under its temporary key, so that one is used when
      // `keyid` is empty.
      const owner = { model, key: String(head.keyid || (head.vofileid ?? '')) }
      // Handed to `saveRecordOnce`, which decides about repeats. Its order matters: rights, lost
      // fields, company and task are checked before the first write. The button right is settled
      // only after files have been removed, so a refusal there relies on the surrounding
      // transaction to undo that.
      const save = (whole: RecordFromClient) => {
        // A save may hand the record to somebody else: only who repeats it needs no right to it any more.
        allowedRecord(vo, String(head.keyid ?? ''), context)
        refuseLost(db, onPage, whole)
        // Only a new record is held to the company it was entered for. A client that sends none is
        // not checked.
        if (!whole.head.keyid && company && company !== user.company) {
          const result: SaveRefusal = { company: user.company }
          refuse('没有保存：您所在的组织已变更，请核对后再次保存', { result })
        }
        // Approvers change what their step allows, and nothing behind it.
        const end = endOfTask(db, String(head.keyid ?? ''), task, user.code)
        if (end) refuse(say`没有保存：${end}`)
        removeFiles(db, user, owner, filedel)
        // With a share, the save is confined to the model and values in it, and no button right is
        // asked for. Without one, the person needs the right to edit or to add.
        const share = approverShare(db, onPage, whole, {
          person: user.code,
          linksOf: (submitted) => linksOfChange(submitted, formid, vo, context),
        })
        if (!share)
          allowedModel(
            vo,
            context,
            head.keyid ? 'button_edit' : 'button_add',
            String(head.keyid ?? ''),
            formid,
          )
        const saved = share
          ? saveRecord(db, share.model, share.received, { ...saver, isApprover: true })
          : saveRecord(db, onPage, whole, saver)
        if (share) noteChange(db, model, saved, { person: user.code, now })
        // Needs the key that saving returned, because a new record has none before.
        claimFiles(db, model, String(head.vofileid ?? ''), saved, user.code)
        noteNames(db, user, { model, key: saved }, share?.received ?? whole)
        const [kind, text] = whole.head.keyid ? (['edit', '修改'] as const) : (['add', '新增'] as const)
        noteAction(db, { model: vo, key: saved, kind, text, person: user.code, now })
        return saved
      }
      // An attempt that is missing or not a number counts as 0.
      const edit = { editkey, attempt: Number(attempt) || 0, unanswered, removed: filedel }
      // `withQueries` wraps the transaction from outside, and the transaction itself runs without
      // waiting for anything.
      const key = await withQueries(context, () =>
        db.transaction(() => {
          const key = saveRecordOnce(db, model, received, { ...saver, ...edit }, save)
          // Ends the draft in the same transaction, so a refused save leaves the draft in place.
          endDraft(values.tempkeyid, { newid: values.tempnewid, attempt: values.tempattempt }, context)
          return key
        }),
      )
      // Looked up after the transaction, when the record is already stored. It can add a notice to
      // the answer but is not part of the save.
      const hidden = hiddenRecords({ formid, given: values.limitvalues }, onPage, [key], context)
      return reply({ result: { KeyID: key }, ...(hidden && noticeOf(hidden)) })
    },
  ),

  operation(
    'sysrun_deletevo',
    { fields: { vo: required, key: required, zolva_timstamp: text }, right: 'user', changes: 'again' },
    ({ vo, key, zolva_timstamp: stamp }, context) => {
      const { db, user, now } = context
      const model = allowedModel(vo, context, 'button_del', key)
      db.transaction(() => {
        // Comes before all checks of the record itself, which would refuse one that is gone. It
        // goes by the last note on the key, so another person's deletion does not count.
        const last = lastAction(db, key)
        // Whoever has deleted it in another window has what they want.
        if (last?.text === '删除' && last.person === user.code) return
        const stored = readHead(db, model, key)
        // A record that is gone has no stamp to compare, so this is skipped and `deleteRecord`
        // meets the missing record.
        if (stored) checkShown(db, stored, stamp)
        letGoOfRecord(db, model, key)
        deleteRecord(db, model, key)
        removeRecordData(db, key)
        tellDeletion(db, model, key, { person: user.code, now })
        // The next call for the same key recognises a repeated deletion by this very text and
        // person. Changing the text here means changing it in the comparison above.
        noteAction(db, { model: vo, key, kind: 'edit', text: '删除', person: user.code, now })
      })
    },
  ),

  operation(
    'sysrun_copyvouher',
    { fields: { vo: required, key: required, bodyf: nameLists }, right: 'user' },
    ({ vo, key, bodyf }, { db, user }) => {
      // No button is named, so copying asks for access to the record but for no right to a button.
      const model = allowedModel(vo, { db, user }, undefined, key)
      const data = dataOf({ db, user }, model, key, bodyf)
      const [head] = data.head
      if (!head) return refuse(say`这张${model.title}已被删除`)
      // The copy is a new record: with a number, rows, files and an approval of its own.
      delete head.zolva_timstamp
      // The empty key makes the next save store a new record.
      for (const name of ['keyid', ...stateFieldsOf(model)]) head[name] = ''
      const lines = (model.bodies ?? []).flatMap(({ name }) => data[name] ?? [])
      // These are the row objects inside `data`, changed in place. Without a key of their own they
      // are saved as new lines and leave those of the original alone.
      for (const line of lines) line.linekey = ''
      // `dropFileKeys` has to stand first: it also empties the fields that name files, and would
      // be skipped if the query before it were already true.
      const hadFiles =
        dropFileKeys(db, model, [head, ...lines]) ||
        db.has('select 1 from files where model = ? and record_key = ?', model.code, key)
      // A model with numbering gets the placeholder that the save replaces with a number;
      // otherwise the field is left for the user to fill.
      head[model.key] = model.numbering ? awaitsNumber : ''
      return reply({
        result: { data },
        notice: hadFiles ? '原单据的附件和图片没有复制，需要时请重新上传' : '',
      })
    },
  ),

  operation(
    'sysrun_tovouher',
    {
      fields: { formid: required, key: text, direction: required, limitvalues: record },
      right: 'user',
    },
    ({ formid, key, direction, limitvalues }, { db, user }) => {
      const form = ownForm(formid, { db, user })
      refuseFormerNames(db, formid, limitvalues)
      const model = allowedModel(modelCodeOf(form), { db, user })
      const isBack = direction === 'first' || direction === 'prev'
      // Narrows the walk to what the form and the lists that open it show to this person, so the
      // next record can skip some: with C0002 and C0005 visible, customer-5 follows customer-2.
      const visible = recordsInTurn(model, form, { db, user }, limitvalues)
      // No neighbour means that the walk has reached an end, and the direction picks which end the
      // message names.
      return (
        neighbourOf(db, model, { key, direction, visible }) ??
        refuse(isBack ? '已经是第一张' : '已经是最后一张')
      )
    },
  ),
]
