import { createReadStream } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { say } from '../../common/sentence'
import { companyOf, type DocumentTemplate } from '../company/company'
import type { DataModel, ModelField } from '../company/model'
import { plainParts } from '../company/value-words'
import type { Row } from '../core/database'
import { operation, refuse, refuseUnknown, reply, required, text } from '../core/operation'
import { storeOf } from '../files'
import { withoutHidden } from '../flows/record-task'
import { readRecord, type StoredRecord } from '../records/store'
import { allowedRecord, type Caller } from '../rights/forms'
import { withFormWords } from '../form-words/shown-fields'
import { checkDocumentPlace, checkDocumentReader, mayWriteDocument } from './access'
import { documentPath, findDocument, placeDocument } from './places'
import { builtFolder, builtName } from './templates'

const editorTypes: Record<string, string> = {
  xls: 'Spreadsheet',
  xlsx: 'Spreadsheet',
  ppt: 'Presentation',
  pptx: 'Presentation',
  pdf: 'Pdf',
}

/** How the document service is told about a document: the demo's stand-in reads it at its path. */
function known(path: string) {
  const basepath = path.slice(0, path.lastIndexOf('/') + 1)
  const filename = path.slice(basepath.length)
  const doctype = editorTypes[filename.toLowerCase().split('.').at(-1) ?? ''] ?? 'Writer'
  return { appid: 'demo', docid: path, basepath, filename, doctype }
}

/** The record as people read it: those of other companies, who get such documents, know no codes. */
async function written(
  caller: Caller,
  model: DataModel,
  { head, bodies }: StoredRecord,
  form: string,
): Promise<object> {
  const named = await withFormWords(caller, model, (body) => (body ? (bodies[body] ?? []) : [head]), { form })
  // Whoever writes a template names what it shows, also what forms hide from others in the room.
  const open = (field: ModelField) => (field.drawnAs === 'secret' ? { ...field, drawnAs: undefined } : field)
  const textOf = (field: ModelField, row: Row) =>
    String(say`${plainParts(open(field), row[field.name] ?? null)}`)
  const textsOf = (fields: ModelField[], row: Row) =>
    Object.fromEntries(fields.map((field) => [field.name, textOf(field, row)]))
  const result: Record<string, unknown> = { ...head, ...textsOf(named.fields, head) }
  for (const { name, fields } of named.bodies ?? [])
    result[name] = bodies[name]?.map((row) => ({ ...row, ...textsOf(fields, row) })) ?? []
  return result
}

/** Whether a template, as a text, names what `shown` lacks of the model. Of any other file nobody knows. */
function namesHidden(
  { tables = [] }: DocumentTemplate,
  content: string,
  { model, shown }: Record<'model' | 'shown', DataModel>,
): boolean {
  const hidden = (all: ModelField[], left: ModelField[] = []) =>
    all.filter((field) => !left.includes(field)).map(({ name }) => name)
  const isNamed = (name: string) => content.includes(`[${name}]`) || content.includes('\0')
  const bodies = model.bodies?.map(({ name, fields }) => {
    const left = shown.bodies?.find((body) => body.name === name)
    return [name, hidden(fields, left?.fields)] as const
  })
  const hiddenIn = new Map(bodies)
  return (
    hidden(model.fields, shown.fields).some(isNamed) ||
    tables.some(({ cbodytitle, cfield }) => hiddenIn.get(cbodytitle)?.includes(cfield))
  )
}

export const onlineDocumentOperations = [
  operation(
    'sysrun_getdocid',
    { fields: { path: text, filename: required }, right: 'user' },
    ({ path, filename }, context) => {
      const found = documentPath(path, filename)
      checkDocumentReader(found, context)
      return findDocument(context, found) ? known(found) : refuse('文件不存在')
    },
  ),

  // Whoever presses again gets a document of the record as it is now.
  operation(
    'sysrun_builddoc',
    {
      fields: { keyid: required, tempid: required, path: text, formid: text },
      right: 'user',
      changesUnnamed: true,
    },
    async ({ keyid, tempid, path, formid }, context) => {
      const { db, settings } = context
      const template = companyOf(db).documentTemplates.get(tempid) ?? refuseUnknown('文档模板', tempid)
      const model = allowedRecord(template.model, keyid, context)
      const record = readRecord(db, model, keyid) ?? refuse(say`这张${model.title}已被删除`)
      const built = documentPath(path || builtFolder, builtName(tempid, keyid))
      checkDocumentPlace(built, context)
      const source = findDocument(context, template.file) ?? refuse('文档模板的文件不存在')
      // All who read the record share its document: it can't lack what an approver's step hides.
      const shown = withoutHidden(db, context.user.code)(model, keyid)
      if (shown !== model && namesHidden(template, await readFile(source, 'utf8'), { model, shown }))
        refuse('这份文档含有本步审批看不到的内容，您不能生成它。已有的文档没有改变')
      const store = storeOf(context)
      const received = await store.receive(createReadStream(source))
      // Whoever reads a record may have its first document made. One that is there may have been worked on.
      if (findDocument(context, built) && !mayWriteDocument(built, context)) await store.drop(received)
      else await placeDocument(settings, received, built)
      return reply({
        result: known(built),
        result1: await written(context, model, record, formid),
        result2: template.tables,
      })
    },
  ),
]
