import { copyFile, mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { operation, refuse, reply, required, text } from '../core/operation'
import { readDemoFile } from '../demo/files'
import { allowedModel } from '../forms/forms'
import { readRecord } from '../records/store'
import { documentPath, findDocument, ownPlace } from './places'

/** Makes documents of records. */
interface Template {
  model: string
  file: string
  tables: { itable: number; cbodytitle: string; cfield: string; icol: number }[]
}

const templates = new Map(Object.entries(readDemoFile<Record<string, Template>>('documents/templates.json')))

const kinds: Record<string, string> = {
  xls: 'Spreadsheet',
  xlsx: 'Spreadsheet',
  ppt: 'Presentation',
  pptx: 'Presentation',
  pdf: 'Pdf',
}

/** How the document service is told about a document: the demo's stand-in reads it at its path. */
function known(path: string) {
  const [, basepath = '', filename = ''] = /^(.*\/)(.*)$/.exec(path) ?? []
  const doctype = kinds[filename.toLowerCase().split('.').at(-1) ?? ''] ?? 'Writer'
  return { appid: 'demo', docid: path, basepath, filename, doctype }
}

export const onlineDocumentOperations = [
  operation(
    'sysrun_getdocid',
    { fields: { path: text, filename: required }, right: 'user' },
    ({ path, filename }, { settings }) => {
      const found = documentPath(path, filename)
      return findDocument(settings, found) ? known(found) : refuse('文件不存在')
    },
  ),

  operation(
    'sysrun_builddoc',
    { fields: { keyid: required, tempid: required, path: text }, right: 'user' },
    async ({ keyid, tempid, path }, { db, settings, user }) => {
      const template = templates.get(tempid) ?? refuse(`文档模板[${tempid.slice(0, 100)}]不存在`)
      const model = allowedModel(template.model, user)
      const record = readRecord(db, model, keyid) ?? refuse(`这张${model.title}已被删除`)
      const built = documentPath(path || 'doc/built', `${tempid}-${keyid}.txt`)
      const source = findDocument(settings, template.file) ?? refuse('文档模板的文件不存在')
      const target = ownPlace(settings, built)
      await mkdir(dirname(target), { recursive: true })
      await copyFile(source, target)
      return reply({
        result: known(built),
        result1: { ...record.head, ...record.bodies },
        result2: template.tables,
      })
    },
  ),
]
