import { Readable } from 'node:stream'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { operation, RawReply, refuse, required, text, unread, type CallContext } from '../core/operation'
import { callOff } from '../core/kept-answers'
import { eachInPieces } from '../core/pace'
import { translationsOf } from '../core/translations'
import { downloadHeaders, opened } from './download'
import { dropStored, inTurn, requestOf, sentFile, storeOf, uploaded } from './index'
import { fileNamed } from './holders'
import { checkReader, checkRemover, currentKey, hasOwnRule, isReader, ownFiles, type FileRow } from './owners'
import { letGo } from './record-files'
import { folderNames, zip, zipSize } from './zip'

/** The files of a record, of one of its fields or of an approver's task. */
export const attachmentOperations = [
  operation(
    'sysrun_getfiles',
    {
      fields: { vo: text, key: required, field: text, attclass: text, atttype: unread, route: unread },
      right: 'user',
    },
    ({ vo, key, field, attclass }, { db, user }) => {
      const owner = { model: vo, record_key: key, field }
      // A form whose save was not answered still has the key that it made up.
      const current = currentKey(db, owner, user.code)
      // A field may name what its reader can't see, such as the picture that a reference has brought.
      if (!field) checkReader(db, user, { ...owner, record_key: current })
      const filed = db.all<FileRow>(
        `select * from files where model = ?1 and (record_key = ?2 or stored_name = ?2) and field = ?3 and class = ?4
         order by created`,
        vo,
        current,
        field,
        attclass,
      )
      const listed = filed.length || !field ? filed : fileOfOther(db, key)
      // Of one owner, those that no record has yet are their makers'.
      const makers = new Map(listed.map((file) => [file.maker, file]))
      for (const [maker, file] of makers) if (!isReader(db, user, file)) makers.delete(maker)
      const files = listed.filter(({ maker }) => makers.has(maker))
      return files.map((file) => ({
        ...sentFile(file),
        filename: file.name,
        filename1: file.stored_name,
        maker: db.value('select name from people where code = ?', file.maker) ?? '',
        size: file.size,
      }))
    },
  ),

  operation(
    'sysrun_deletefile',
    { fields: { fileid: required, withsave: text, atttype: unread }, right: 'user', changes: 'once' },
    async ({ fileid, withsave }, context) => {
      const { db, user } = context
      const file = fileNamed(db, fileid)
      // A field can be emptied whatever it names, also a file that is gone or that of another record.
      if (!file) return
      // It goes when no field names it any more: copies and drafts may name it too.
      if (file.field && companyOf(db).models.has(file.model)) return
      checkRemover(db, user, file)
      // The user may still give up the edit, whose save names the file.
      if (!withsave) await removeFile(file, context)
    },
  ),

  // For senders who give up a file without having heard whether it arrived.
  operation(
    'sysrun_calloffupload',
    { fields: { uploadid: required }, right: 'user', changes: 'once' },
    ({ uploadid }, context) =>
      inTurn(context, uploadid, async () => {
        const { db, user } = context
        const file = uploaded(context, uploadid)
        if (file) checkRemover(db, user, file)
        callOff(db, requestOf(context, uploadid))
        if (file) await removeFile(file, context)
      }),
  ),

  operation(
    'batchattachmentdownload',
    { ...opened, fields: { keyid: required, classcode: text, class: text, lang: text } },
    ({ keyid, classcode, class: other, lang }, context) =>
      sendAll(recordOf(keyid, context), { attachmentClass: classcode || other, lang }, context),
  ),
]

async function removeFile(file: FileRow, context: CallContext): Promise<void> {
  const { db } = context
  if (file.model && !hasOwnRule(file)) return letGo(db, [file])
  db.run('delete from files where id = ?', file.id)
  await dropStored(context, [file])
}

/** A reference may bring the file of the record that it found, such as the picture of a product. */
function fileOfOther(db: Db, key: string): FileRow[] {
  const file = fileNamed(db, key)
  return file?.field ? [file] : []
}

/** A form whose save was not answered still has the key that it made up. The address names no model. */
function recordOf(key: string, { db, user }: CallContext): string {
  const models = [...companyOf(db).models.keys()]
  const keys = models.map((model) => currentKey(db, { model, record_key: key, field: '' }, user.code))
  return keys.find((current) => current !== key) ?? key
}

async function sendAll(
  key: string,
  { attachmentClass, lang }: { attachmentClass: string; lang: string },
  context: CallContext,
): Promise<RawReply> {
  const { db, user } = context
  const filed = db.all<FileRow>(
    'select * from files where record_key = ? and class = ? order by created',
    key,
    attachmentClass,
  )
  const files = ownFiles(db, key, filed)
  await eachInPieces(files, (file) => checkReader(db, user, file))
  if (!files.length) return refuse('没有可下载的附件')
  const names = folderNames(files.map(({ name }) => name))
  const store = storeOf(context)
  const entries = files.map(({ stored_name, size, created }, place) => ({
    name: names[place] ?? stored_name,
    path: store.pathOf(stored_name) ?? refuse('文件不存在'),
    size,
    changed: new Date(created),
  }))
  const title = '附件.zip'
  const named = translationsOf(db, [title]).get(title)?.get(lang) || title
  const size = zipSize(entries) ?? refuse('附件太大，请逐个下载')
  return new RawReply(Readable.from(zip(entries)), {
    ...downloadHeaders(named, 'attachment'),
    'content-length': size,
  })
}
