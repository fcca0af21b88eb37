/*
 * Stores and hands out two kinds of documents: those of a record's field, kept as rows in `files`,
 * and those at a path in a folder. Reading notes which version the caller's editor holds, and
 * saving compares that with what is stored. A save is checked before its upload is read, to refuse
 * early, and once more when the file is put in place, since a colleague may have saved during the
 * upload.
 */
import { whenFree } from '../core/database'
import { operation, refuse, required, text, type CallContext } from '../core/operation'
import { dropStored, keepFile, storeOf } from '../files'
import { sendFile } from '../files/download'
import { readUpload } from '../files/form'
import { checkReader, checkReplacer, documentClass, type FileRow } from '../files/owners'
import { checkDocumentReader, checkDocumentWriter, rememberMaker } from './access'
import { documentPath, findDocument, placeDocument } from './places'
import { checkSeen, inFolder, noteSaved, noteSeen, type Editor, type StoredDocument } from './seen-versions'

interface RecordField {
  key: string
  vo: string
  f: string
}

const recordField = { key: required, vo: required, f: required, editor: text }
const classOf = (field: string) => documentClass + field
const ownerAt = ({ vo, key }: RecordField) => ({ model: vo, record_key: key, field: '' })

function documentsOf({ db }: CallContext, { key, vo, f }: RecordField): FileRow[] {
  return db.all<FileRow>(
    'select * from files where model = ? and record_key = ? and class = ? order by created desc',
    vo,
    key,
    classOf(f),
  )
}

/**
 * The id of the newest file serves as the version. Without a file it is empty, and an empty
 * version is compared like any other.
 */
const ofRecord = (place: RecordField, context: CallContext): StoredDocument => ({
  name: [place.vo, place.key, place.f].join(' '),
  version: documentsOf(context, place)[0]?.id ?? '',
})

/** Takes the document of a record's field in place of the one before. */
async function keepForRecord(place: RecordField & Editor, context: CallContext): Promise<void> {
  const { db, user, parts } = context
  const owner = ownerAt(place)
  const check = () => {
    checkReplacer(db, user, owner)
    checkSeen(ofRecord(place, context), place, context)
  }
  check()
  const { received, partName } = await readUpload(parts, storeOf(context))
  // Read before the new file has its row, which would otherwise be deleted with the former ones
  // below.
  const former = documentsOf(context, place)
  await keepFile(context, {
    owner: { ...owner, class: classOf(place.f) },
    received,
    name: partName || 'document',
    kind: '',
    check,
  })
  for (const { id } of former) db.run('delete from files where id = ?', id)
  await noteSaved(ofRecord(place, context), place, context)
  await dropStored(context, former)
}

async function keepInFolder(path: string, editor: Editor, context: CallContext): Promise<void> {
  const check = () => {
    checkDocumentWriter(path, context)
    checkSeen(inFolder(path, context), editor, context)
  }
  check()
  const { received } = await readUpload(context.parts, storeOf(context))
  await placeDocument(context.settings, received, path, check)
  // Taken before the wait for the database: a colleague's save during that wait would otherwise be
  // noted as the version this editor holds.
  const saved = inFolder(path, context)
  await whenFree(context.db, () => rememberMaker(path, context))
  await noteSaved(saved, editor, context)
}

/** Office documents of records, and those in folders. */
export const storageOperations = [
  operation('sysrun_checkvodocument', { fields: recordField, right: 'user' }, async (place, context) => {
    checkReader(context.db, context.user, ownerAt(place))
    const document = ofRecord(place, context)
    if (document.version) return '1'
    // The one that its reader may begin takes no colleague's place.
    await noteSeen(document, place, context)
    return '0'
  }),

  ...['loadvodocument', 'sysrun_loadvodocument'].map((name) =>
    operation(
      name,
      { fields: recordField, right: 'user', plain: true, page: true },
      async (place, context) => {
        checkReader(context.db, context.user, ownerAt(place))
        // The version is noted before the file is looked up. If a colleague saves in between, the
        // reader holds the older version and the next save is refused, rather than overwriting
        // unseen work.
        await noteSeen(ofRecord(place, context), place, context)
        const [file] = documentsOf(context, place)
        return sendFile(file && storeOf(context).pathOf(file.stored_name), file?.name ?? '', 'attachment')
      },
    ),
  ),

  ...['savevodocument', 'sysrun_savevodocument'].map((name) =>
    operation(
      name,
      {
        fields: { key: text, vo: text, f: text, mode: text, folder: text, fname: text, editor: text },
        right: 'user',
        changes: 'again',
        plain: true,
      },
      async ({ key, vo, f, mode, folder, fname, editor }, context) => {
        // An empty mode also means a folder.
        if (mode !== 'blob') return keepInFolder(documentPath(folder, fname), { editor }, context)
        if (!key || !vo || !f) return refuse('没有指明文档所属的单据')
        return keepForRecord({ key, vo, f, editor }, context)
      },
    ),
  ),

  operation(
    'documentfile',
    { fields: { path: required, editor: text }, right: 'user', plain: true, page: true },
    async (asked, context) => {
      // The whole path goes in as the name, and the empty folder in front of it is dropped.
      const path = documentPath('', asked.path)
      checkDocumentReader(path, context)
      // Also done when there is no file: the empty version lets this editor begin the document,
      // but not replace one that a colleague has begun since.
      await noteSeen(inFolder(path, context), asked, context)
      return sendFile(findDocument(context, path), path.split('/').at(-1) ?? '', 'inline')
    },
  ),
]
