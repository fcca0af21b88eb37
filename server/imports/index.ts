import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { CallContext } from '../core/operation'
import { operation, RawReply, refuse, reply, required, text, type Field } from '../core/operation'
import { receiveFile } from '../files'
import { downloadHeaders } from '../files/download'
import { fileStore } from '../files/store'
import { allowedForm, allowedModel } from '../forms/forms'
import { createMemory } from '../lists/memory'
import { columnTypeOf } from '../records/model'
import { findModel } from '../records/models'
import type { SentRow } from '../records/store'
import { checkRows } from './check'
import { columnsOf, rowsOf } from './columns'
import { importFields } from './fields'
import { deleteMappings, listMappings, mappingsOf, saveMappings } from './column-mappings'
import { readTable } from './read'
import { saveRows } from './save'
import { writeTemplate } from './template'

const largestFile = 30 * 1024 * 1024
/** Twenty thousand rows at a time in one edition, all of them in the other. */
const bodyLimit = 128 * 1024 * 1024

const storeOf = ({ settings }: CallContext) => fileStore(join(settings.dataFolder, 'imports'))

/** Rows that were sent ahead of their save, a few imports at most. */
const sentAhead = createMemory<SentRow[]>(20)

const rowList: Field<SentRow[]> = (value, name) => {
  try {
    const rows: unknown = JSON.parse(value || '[]')
    if (Array.isArray(rows) && rows.every((row) => typeof row === 'object' && row !== null)) {
      return rows as SentRow[]
    }
  } catch {
    // Said below.
  }
  return refuse(`参数 ${name} 不是有效的数据`)
}

const template = [{ fields: { vo: required }, right: 'user', plain: true, page: true }, sendTemplate] as const

async function sendTemplate({ vo }: { vo: string }, { user }: CallContext): Promise<RawReply> {
  const model = allowedModel(vo, user)
  return new RawReply(
    await writeTemplate(model),
    downloadHeaders(`${model.title}导入模板.xlsx`, 'attachment'),
  )
}

export const importOperations = [
  operation('sysrun_vouchermeta', { fields: { formid: required }, right: 'user' }, ({ formid }, context) => {
    const bodies = allowedForm(formid, context).models.flatMap((code) => findModel(code).bodies ?? [])
    return reply({
      result: bodies.flatMap(({ name: calias, fields }) =>
        fields.map((field) => ({
          calias,
          cfieldname: field.name,
          cdescription: field.title,
          cdbtype: columnTypeOf(field),
        })),
      ),
      result1: bodies.map(({ name, title }) => ({ calias: name, ctabtitle: title })),
    })
  }),

  // The two editions ask for one template at two addresses.
  operation('Sysrun_UploadImportData', ...template),
  operation('download_voexcelimportall1', ...template),

  operation(
    'uploadimportdata1',
    { fields: { vo: required, class: text }, right: 'user', plain: true },
    async ({ vo, class: importClass }, context) => {
      const { db, user, now } = context
      const model = allowedModel(vo, user)
      const store = storeOf(context)
      await store.sweep(now)
      const { whole } = await receiveFile(context, store)
      if (whole === undefined) return reply({ result: [] })
      try {
        if ((await stat(whole)).size > largestFile) refuse('文件不能超过30M')
        const table = await readTable(whole)
        const columns = columnsOf(model, table.titles, mappingsOf(db, user, vo, importClass))
        return reply({
          comp: '1',
          result: checkRows({ db, user }, model, rowsOf(table, columns)),
          result1: columns,
          result2: importFields(model).map(({ name, title }) => ({ field: name, title })),
        })
      } finally {
        await store.drop(whole)
      }
    },
  ),

  operation(
    'uploadimportdatacheck',
    { fields: { vo: required, data: rowList, colref: text, class: text }, right: 'user', bodyLimit },
    ({ vo, data, colref, class: importClass }, { db, user }) => {
      const model = allowedModel(vo, user)
      saveMappings(db, user, { model, importClass, labels: colref.split(',') })
      return checkRows({ db, user }, model, data)
    },
  ),

  operation(
    'savebatchImportdatapre',
    { fields: { vo: required, data: rowList, guid: required, bfast: text }, right: 'user', bodyLimit },
    ({ vo, data, guid }, { user }) => {
      allowedModel(vo, user, 'button_add')
      const key = `${vo} ${guid}`
      sentAhead.keep(user.code, key, [...(sentAhead.find(user.code, key) ?? []), ...data])
    },
  ),

  operation(
    'savebatchimportdata',
    { fields: { vo: required, data: rowList, guid: text, bfast: text }, right: 'user', bodyLimit },
    async ({ vo, data, guid }, context) => {
      const model = allowedModel(vo, context.user, 'button_add')
      const key = `${vo} ${guid}`
      const rows = guid ? [...(sentAhead.find(context.user.code, key) ?? []), ...data] : data
      if (!rows.length) refuse('没有收到要导入的数据，请重新导入')
      // A second request for the same save finds nothing left to save.
      sentAhead.keep(context.user.code, key, [])
      return saveRows(context, model, rows)
    },
  ),

  operation(
    'sysrun_getbatchcolalias',
    { fields: { vo: required, flag: text }, right: 'user' },
    ({ vo, flag }, { db, user }) => listMappings(db, user, allowedModel(vo, user), flag),
  ),
  operation(
    'sysrun_delbatchcolalias',
    { fields: { ids: required }, right: 'user' },
    ({ ids }, { db, user }) => deleteMappings(db, user, ids.split(',').map(Number)),
  ),
]
