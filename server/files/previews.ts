import { operation, refuse, required, text, type CallContext, type RawReply } from '../core/operation'
import { markup, page } from '../core/page'
import { sendFile } from './download'
import { storeOf } from './index'
import { checkReader, type FileRow } from './owners'

const opened = { right: 'user', plain: true, page: true } as const
const byName = { path: text, name: required, atttype: text }

/** Viewers ask for files by the names under which they are stored. */
export const previewOperations = [
  operation('storedfile', { ...opened, fields: byName }, showFile),
  operation('GetPDF', { ...opened, fields: byName }, showFile),
  operation('sysrun_getpdf', { ...opened, fields: byName }, showFile),
  operation('showoffice', { ...opened, fields: byName }, ({ name }, context) => officePage(name, context)),
  operation('officeshow', { ...opened, fields: { para: required } }, ({ para }, context) => {
    // The kind of the file and its address, which ends with the name or holds it as a parameter.
    const [, name = ''] = /(?:[&?]name=|\/)([^&/]+)(?:&atttype=)?$/.exec(context.cipher.decode(para)) ?? []
    return officePage(name, context)
  }),
]

function showFile({ name }: { name: string }, context: CallContext): Promise<RawReply> {
  const file = find(name, context)
  return sendFile(file && storeOf(context).pathOf(name), file?.name ?? '', 'inline')
}

/** Browsers don't show these files, so the page hands them to the programs that do. */
function officePage(storedName: string, context: CallContext): RawReply {
  const { id, name } = find(storedName, context) ?? refuse('文件不存在')
  const download = `<a href="/plat/attachmentdownload?key=${markup(id)}" data-text>下载后查看</a>`
  return page(name, `<h1>${markup(name)}</h1>${download}`)
}

function find(storedName: string, { db, user }: CallContext): FileRow | undefined {
  const file = db.one<FileRow>('select * from files where stored_name = ?', storedName)
  if (file) checkReader(db, user, file)
  return file
}
