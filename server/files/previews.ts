import { companyOf } from '../company/company'
import {
  operation,
  refuse,
  required,
  requiredLongText,
  text,
  type CallContext,
  type RawReply,
} from '../core/operation'
import { markup, page } from '../core/page'
import { opened, sendFile } from './download'
import { storeOf } from './index'
import { fileNamed } from './holders'
import { checkReader, type FileRow } from './owners'

const byName = { path: text, name: required, atttype: text }

/** The kind of an office file, then its place: in a folder of this server, or on the file server. */
const officeSources = [
  /^\w+&sysplat\/dataget\/(?<atttype>[^/]+)\/(?<name>[^/]+)$/,
  /^\w+&sysrun_getfile&path=&name=(?<name>[^&]+)(?:&atttype=(?<atttype>.*))?$/,
]

interface Place {
  name: string
  atttype: string
}

/** Viewers ask for files by the names under which they are stored. */
export const previewOperations = [
  operation('storedfile', { ...opened, fields: byName }, showFile),
  operation('GetPDF', { ...opened, fields: byName }, showFile),
  operation('sysrun_getpdf', { ...opened, fields: byName }, showFile),
  operation('sysrun_getfile', { ...opened, fields: byName }, showFile),
  operation('showoffice', { ...opened, fields: byName }, officePage),
  operation('officeshow', { ...opened, fields: { para: requiredLongText } }, ({ para }, context) => {
    const source = context.cipher.decode(para)
    const { name = '', atttype = '' } =
      officeSources.map((form) => form.exec(source)).find(Boolean)?.groups ?? {}
    return officePage({ name, atttype }, context)
  }),
]

function showFile(place: Place, context: CallContext): Promise<RawReply> {
  const picture = place.atttype === 'files' && menuPicture(place.name, context)
  if (picture) return sendFile(picture, place.name, 'inline')
  const file = find(place, context)
  return sendFile(file && storeOf(context).pathOf(file.stored_name), file?.name ?? '', 'inline')
}

/** Where the picture of an image menu lies; nothing for any other name. */
function menuPicture(name: string, { db }: CallContext): string | undefined {
  const { folder, imageMenus } = companyOf(db)
  const isPicture = [...imageMenus.values()].some(({ picture }) => picture === name)
  return isPicture ? folder.find(`image-menus/${name}`) : undefined
}

/** Browsers don't show these files, so the page hands them to the programs that do. */
function officePage(place: Place, context: CallContext): RawReply {
  const { id, name, size } = find(place, context) ?? refuse('文件不存在')
  const download = `<a href="/plat/attachmentdownload?key=${markup(id)}" data-text>下载后查看</a>`
  return page(
    name,
    `<h1>${markup(name)}</h1><p>${Math.ceil(size / 1024).toLocaleString('en-US')} KB</p>${download}`,
  )
}

/** Names and folders are only looked up, they never become a path. Every file is found in the usual folder too. */
function find({ name, atttype }: Place, { db, user }: CallContext): FileRow | undefined {
  const file = fileNamed(db, name)
  if (!file || !['', 'files', file.kind].includes(atttype)) return undefined
  checkReader(db, user, file)
  return file
}
