import { frameworkHandler } from '../../common/addresses'
import { say } from '../../common/sentence'
import { timeOf } from '../core/dates'
import { decodeField } from '../core/fields'
import { isCalledOff, type NamedRequest } from '../core/kept-answers'
import type { CallContext, ValuesOf } from '../core/operation'
import { operation, refuse, reply, required, text } from '../core/operation'
import { insertRow } from '../core/rows'
import { checkSelf } from '../core/self'
import { createTurns } from '../core/turns'
import { recognise } from '../outside/recognition'
import { acceptsFile, isKeyOfFiles } from './accepted'
import { opened, sendFile } from './download'
import { readUpload, type UploadForm } from './form'
import { checkHeld, checkReader, checkWriter, currentKey, documentClass } from './owners'
import type { FileOwner, FileRow } from './owners'
import { fileNamed } from './holders'
import { storeFor, type FileStore } from './store'

export const largestCount = 1600

export const storeOf = (context: CallContext): FileStore => storeFor(context, 'files')

export const uploadFields = { key: text, vo: text, field: text, attclass: text, atttype: text }

export const fileOperations = [
  operation(
    'sysrun_savefile',
    { fields: { ...uploadFields, ocrtype: text }, right: 'user', changes: 'once', plain: true },
    async (address, context) => {
      const ocrtype = decodeField(context, 'ocrtype', address.ocrtype)
      const store = storeOf(context)
      await store.sweep(context.now)
      const form = await readUpload(context.parts, store)
      const file = await inTurn(context, form.values.get('uploadid'), () => takeFile(address, form, context))
      return reply(file ? { result: [file], result1: recognise(ocrtype) } : { result: [] })
    },
  ),
  operation('GetAttFile', { ...opened, fields: { fileid: required } }, ({ fileid }, context) =>
    send(fileid, context, 'inline'),
  ),
  operation('DwonAttFile', { ...opened, fields: { fileid: required } }, ({ fileid }, context) =>
    send(fileid, context, 'attachment'),
  ),
  operation('attachmentdownload', { ...opened, fields: { key: required } }, ({ key }, context) =>
    send(key, context, 'attachment'),
  ),
]

const turns = createTurns({ atOnce: Infinity, forOne: 1 })

/** What is sent again, or called off, waits until the earlier request has stored the file. */
export const inTurn = <Result>({ user }: CallContext, upload = '', work: () => Promise<Result>) =>
  turns.during(`${user.code} ${upload}`, work)

/** How the answers to a person's requests name an upload that was called off. */
export const requestOf = ({ user, now }: CallContext, upload: string): NamedRequest => ({
  ...{ person: user.code, name: `upload ${upload}`, attempt: 1, now },
})

/** Stores an upload, or a piece of one. There is no file yet while pieces are missing. */
async function takeFile(
  address: ValuesOf<typeof uploadFields>,
  form: UploadForm,
  context: CallContext,
): Promise<SentFile | undefined> {
  const { db, user } = context
  const { values, received, partName } = form
  const upload = values.get('uploadid') ?? ''
  const store = storeOf(context)
  const name = values.get('filename') || partName || '未命名'
  let owner: UploadOwner
  try {
    if (isCalledOff(db, requestOf(context, upload))) refuse('这个文件已被移除，请重新添加')
    const earlier = uploaded(context, upload)
    if (earlier) {
      await store.drop(received)
      return toSender(earlier, context)
    }
    owner = ownerOf(withForm(address, values, context), context)
    checkWriter(db, user, owner)
    if (!acceptsFile(db, owner, name)) refuse('不允许上传这种类型的文件')
    if (values.get('late')) checkHeld(db, user, owner)
  } catch (error) {
    await store.drop(received)
    throw error
  }
  const whole = await wholeOf(form, user.code, store)
  // The phone app sends nothing but the file.
  const kind = values.get('atttype') || address.atttype
  return whole === undefined ? undefined : keepFile(context, { owner, received: whole, name, kind, upload })
}

/** What the address leaves out may stand in the form. */
function withForm(
  address: ValuesOf<typeof uploadFields>,
  values: ReadonlyMap<string, string>,
  context: CallContext,
): ValuesOf<typeof uploadFields> {
  const sent = (name: string) => text(values.get(name) ?? '', name)
  checkSelf(context.user, decodeField(context, 'usercode', sent('usercode')))
  return { ...address, key: address.key || sent('key'), attclass: address.attclass || sent('attclass') }
}

interface UploadOwner extends FileOwner {
  class: string
}

/** The address of an upload says what the file belongs to. */
export function ownerOf(
  { key, vo, field, attclass }: ValuesOf<typeof uploadFields>,
  context: CallContext,
): UploadOwner {
  const attachmentClass = decodeField(context, 'attclass', attclass)
  // An attachment of this class would pass for the record's document, which has stricter rules.
  if (attachmentClass.startsWith(documentClass)) refuse('附件分类无效')
  const owner = {
    record_key: decodeField(context, 'key', key),
    model: decodeField(context, 'vo', vo),
    field: decodeField(context, 'field', field),
  }
  if (!isKeyOfFiles(context.db, owner)) refuse(say`字段“${owner.field}”不能用这个编号保存文件`)
  return { ...owner, class: attachmentClass }
}

interface Upload {
  owner: UploadOwner
  received: string
  name: string
  kind: string
  /** Made up by the sender for this file alone. What comes again under it is stored once, also if it was compressed anew. */
  upload?: string
  /** Refuses who may not file it there, where that takes more than `checkWriter`. */
  check?: () => void
}

/** Makes a received file a stored one and tells the client about it. */
export async function keepFile(context: CallContext, upload: Upload): Promise<SentFile> {
  const { db, user, now } = context
  const { owner, received, name, kind, check = () => checkWriter(db, user, owner) } = upload
  const { id, storedName, size } = await storeOf(context).keep(received, name)
  try {
    // The record may have been submitted while the file was on its way.
    check()
  } catch (error) {
    await dropStored(context, [{ stored_name: storedName }])
    throw error
  }
  const created = now.toISOString()
  const file = { id, stored_name: storedName, name, created }
  insertRow(db, 'files', {
    ...file,
    size,
    model: owner.model,
    record_key: currentKey(db, owner, user.code),
    field: owner.field,
    class: owner.class,
    kind,
    maker: user.code,
    upload: upload.upload ?? '',
  })
  return toSender(file, context)
}

/** A file by the name that its sender has made up for it. */
export const uploaded = ({ db, user }: CallContext, upload: string): FileRow | undefined =>
  upload ? db.one('select * from files where maker = ? and upload = ?', user.code, upload) : undefined

const toSender = (
  file: Pick<FileRow, 'id' | 'stored_name' | 'name' | 'created'>,
  { user }: CallContext,
): SentFile => ({
  ...{ filename: file.stored_name, name: file.name, makername: user.name },
  ...sentFile(file),
})

/** Removes files from the store of which the database knows nothing any more. */
export async function dropStored(
  context: CallContext,
  files: readonly Pick<FileRow, 'stored_name'>[],
): Promise<void> {
  const store = storeOf(context)
  for (const { stored_name } of files) {
    const path = store.pathOf(stored_name)
    if (path) await store.drop(path)
  }
}

interface SentFile {
  filename: string
  name: string
  fileid: string
  url: string
  downloadurl: string
  makername: string
  ddate: string
}

/** What clients are told about every file. */
export function sentFile({ id, created }: Pick<FileRow, 'id' | 'created'>) {
  return {
    fileid: id,
    url: `${frameworkHandler}?type=GetAttFile&fileid=${id}`,
    downloadurl: `${frameworkHandler}?type=attachmentdownload&key=${id}`,
    ddate: timeOf(created),
  }
}

/** Takes an upload, whole or in pieces. There is no file yet while pieces are missing. */
export async function receiveFile({ parts, user }: CallContext, store: FileStore) {
  return wholeOf(await readUpload(parts, store), user.code, store)
}

async function wholeOf({ received, values }: UploadForm, person: string, store: FileStore) {
  if (!values.has('chunks')) return received
  const count = Number(values.get('chunks'))
  const index = Number(values.get('chunk') || NaN)
  const upload = values.get('guid')
  const counted = Number.isInteger(count) && count <= largestCount && Number.isInteger(index)
  if (!upload || !counted || index < 0 || index >= count) {
    await store.drop(received)
    return refuse('分块信息无效')
  }
  // Nobody adds to somebody else's file.
  return store.join({ received, upload: `${person} ${upload}`, index, count })
}

function send(id: string, context: CallContext, disposition: 'inline' | 'attachment') {
  const file = fileNamed(context.db, id)
  if (file) checkReader(context.db, context.user, file)
  return sendFile(file && storeOf(context).pathOf(file.stored_name), file?.name ?? '', disposition)
}
