/*
 * Declares the operations behind importing records from workbooks, with the template, the column
 * mappings and the body fields of a form. An upload is read, joined into records and checked, and
 * its rows go to the client, which sends them back as JSON in `data` to be checked again or saved.
 * Rows can also go ahead in parts: the save that follows must carry the same `guid` to find them.
 * Upload and repeated check take their turns from `checkTurns`, as a save does while it prepares,
 * because the rows of an import are held in memory whole.
 */
import { stat } from 'node:fs/promises'
import { findModel } from '../company/company'
import { columnTypeOf } from '../company/model'
import type { CallContext } from '../core/operation'
import {
  commaList,
  isRecordList,
  longText,
  operation,
  parseSent,
  RawReply,
  rawText,
  record,
  refuse,
  reply,
  required,
  requiredLongText,
  text,
} from '../core/operation'
import { mapInPieces } from '../core/pace'
import { receiveFile } from '../files'
import { downloadHeaders } from '../files/download'
import { storeFor } from '../files/store'
import { withTitles } from '../form-words/titles'
import { allowedForm, allowedModel } from '../rights/forms'
import { checkRows, rowsToClient } from './check'
import { columnOf, columnsOf } from './columns'
import { fieldsOfFiles, importFields } from './fields'
import { deleteMappings, listMappings, mappingsOf, saveMappings } from './column-mappings'
import { joinRows } from './join-rows'
import { mostColumns, rowCounter, type SheetRow } from './limits'
import { multiplyCounted, readTable } from './read'
import { checkTurns, earlierImport, saveImport, sendAhead } from './save'
import { contentOf, noteSources } from './sources'
import { writeTemplate } from './template'
import { wordsOf } from './words'

export const largestFile = 30 * 1024 * 1024
/** Twenty thousand rows at a time in one edition, all of them in the other. */
const bodyLimit = 128 * 1024 * 1024

/** Labels such as "Name, first>联系人" are joined by commas. */
function readLabels(text: string): string[] {
  // Labels past `mostColumns` are dropped without a refusal.
  const labels: string[] = []
  for (let start = 0; start < text.length && labels.length < mostColumns;) {
    const arrow = text.indexOf('>', start)
    // The comma is looked for behind the arrow, as a title may hold commas itself. In "Name,
    // first>联系人,Code>编码" the arrow is at 11 and the comma found at 15, so the one at 4 splits
    // nothing. Without a further arrow the rest of the text is one label.
    const comma = arrow < 0 ? -1 : text.indexOf(',', arrow)
    const end = comma < 0 ? text.length : comma
    labels.push(text.slice(start, end))
    // Steps over the comma. After the last label this lies beyond the text, which ends the loop.
    start = end + 1
  }
  return labels
}

const storeOf = (context: CallContext) => storeFor(context, 'imports')

/** The rows in a field. They are read when it is known that the caller may import. */
async function readRows(data: string): Promise<SheetRow[]> {
  const rows = await parseSent(data || '[]')
  // Each call gets a counter of its own, so the limits hold for one request and not for several
  // sent ahead together.
  return isRecordList(rows) ? mapInPieces(rows, rowCounter()) : refuse('参数 data 不是有效的数据')
}

/**
 * The options and the handler that follow the name in `operation`, spread into both template
 * operations below so that they can't drift apart.
 */
const template = [
  { fields: { vo: required, formid: text, lang: text }, right: 'user', plain: true, page: true },
  sendTemplate,
] as const

async function sendTemplate(
  { vo, formid, lang }: { vo: string; formid: string; lang: string },
  context: CallContext,
): Promise<RawReply> {
  const model = allowedModel(vo, context)
  const fields = importFields({ ...context, formid }, model)
  const { title } = withTitles(context.db, model, formid)
  const words = wordsOf(context.db, fields, [title])
  const word = (text: string) => words.translate(text, lang)
  // Title and suffix are translated one by one. A given `lang` puts a space between them; without
  // one they run together, as Chinese is written.
  const name = [title, '导入模板'].map(word).join(lang && ' ')
  return new RawReply(
    writeTemplate({ ...model, title }, fields, word),
    downloadHeaders(`${name}.xlsx`, 'attachment'),
  )
}

export const importOperations = [
  operation('sysrun_vouchermeta', { fields: { formid: required }, right: 'user' }, ({ formid }, context) => {
    // A form may have several models. Those without bodies add nothing to either list.
    const bodies = allowedForm(formid, context).models.flatMap(
      (code) => withTitles(context.db, findModel(context.db, code), formid).bodies ?? [],
    )
    // `calias` ties the two lists together: each field in `result` repeats the name of its body,
    // whose title stands once in `result1`.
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
    {
      // The fields whose numbers are multiplied, where the file leaves out zeros.
      fields: { vo: required, formid: text, class: text, multiplied: text },
      right: 'user',
      plain: true,
    },
    async ({ vo, formid, class: importClass, multiplied }, context) => {
      const { db, user, now } = context
      // The right to the model is settled before the file is received.
      const model = allowedModel(vo, context)
      await context.takeTurn()
      const importer = { ...context, formid }
      const fields = await fieldsOfFiles(importer, model)
      const store = storeOf(context)
      await store.sweep(now)
      const whole = await receiveFile(context, store)
      if (whole === undefined) return reply({ result: [] })
      // From here on a stored file exists, and whatever is refused or thrown below must still pass
      // through `finally` to remove it.
      try {
        if ((await stat(whole)).size > largestFile) refuse('文件不能超过30M')
        const mappings = mappingsOf(db, user, vo, importClass)
        const words = wordsOf(db, fields)
        // Reading belongs inside the turn as well as checking, since the table fills memory from
        // its first row.
        const { columns, rows, remarks, file } = await checkTurns.during(user.code, async () => {
          // `readTable` calls this several times while it looks for the row of titles, so it must
          // do no more than answer for the titles it is given.
          const table = await readTable(whole, context, (titles) =>
            columnsOf(fields, titles, mappings, words),
          )
          const { columns, file, sheets, omitted, counted } = table
          // Taken before the next two steps, which change the rows in place: one writes multiplied
          // numbers, the other links.
          const contents = await mapInPieces(table.rows, (row) => contentOf(row, columns))
          // Must come before the check, which has to see the final numbers: 12.5 in a column
          // counted in thousands becomes 12500. Fields that the file doesn't count in such a unit
          // stay as they are, even when named in `multiplied`.
          await multiplyCounted(table, commaList(multiplied))
          // Gives rows of one record a common link. It does nothing if any row brings a link from
          // the file.
          const joined = await joinRows(table.rows, model, fields)
          await words.readChoices(table.rows)
          const { rows, remarks } = await checkRows(importer, model, fields, table.rows)
          await noteSources(rows, contents)
          return { columns, file, rows, remarks: { ...remarks, sheets, omitted, counted, joined } }
        })
        // `file` is the digest that the client hands back on saving. By it `earlierImport` finds a
        // former import of the same cells, and names it if its save can go on or has rows to give
        // back.
        return reply({
          ...(await rowsToClient(rows)),
          remarks,
          comp: '1',
          // Its save may come again.
          goeson: true,
          file,
          earlier: await earlierImport(context, model, { file, rows }),
          result1: columns,
          result2: fields.map(columnOf),
        })
      } finally {
        await store.drop(whole)
      }
    },
  ),

  operation(
    'uploadimportdatacheck',
    {
      fields: { vo: required, formid: text, data: rawText, colref: longText, class: text },
      right: 'user',
      // A repeat checks once more: the whole answer is too long to be kept.
      changesUnnamed: true,
      bodyLimit,
    },
    async ({ vo, formid, data, colref, class: importClass }, { db, user }) => {
      const model = allowedModel(vo, { db, user })
      saveMappings(db, user, { model, formid, importClass, labels: readLabels(colref) })
      const importer = { db, user, formid }
      // Parsing waits for the turn too, so that the rows of waiting requests aren't yet unpacked
      // in memory.
      const { rows, remarks } = await checkTurns.during(user.code, async () => {
        const sent = await readRows(data)
        const fields = await fieldsOfFiles(importer, model)
        await wordsOf(db, fields).readChoices(sent, true)
        return checkRows(importer, model, fields, sent)
      })
      return reply({ ...(await rowsToClient(rows)), remarks })
    },
  ),

  operation(
    'savebatchImportdatapre',
    {
      fields: { vo: required, data: rawText, guid: required, bfast: text },
      right: 'user',
      changes: 'once',
      bodyLimit,
    },
    async ({ vo, data, guid }, context) => {
      // Rows sent ahead are meant for saving, so this already asks for the right to add.
      const model = allowedModel(vo, context, 'button_add')
      // The rows go in as a function: `sendAhead` first refuses a `guid` whose save has begun, and
      // parses nothing for it.
      await sendAhead(context, model, { guid, readRows: () => readRows(data) })
    },
  ),

  operation(
    'savebatchimportdata',
    {
      // Who sends no rows ahead names the import by its "savekey".
      fields: {
        vo: required,
        formid: text,
        data: rawText,
        guid: text,
        savekey: text,
        file: text,
        bfast: text,
        defaults: record,
        limitvalues: record,
      },
      right: 'user',
      // An import with a name knows by itself what has become of it.
      changes: ({ guid, savekey }: { guid: string; savekey: string }) =>
        guid || savekey ? undefined : 'again',
      bodyLimit,
    },
    async ({ vo, formid, data, guid, savekey, file, defaults, limitvalues: limits }, context) => {
      const model = allowedModel(vo, context, 'button_add', '', formid)
      // `guid` goes before `savekey`. With neither, the import is known by the digest of `data`,
      // so the same rows resume one that broke off. Records that fail don't end the import; their
      // rows come back in `failed`.
      const { failed, saved, hidden } = await saveImport({ ...context, formid }, model, {
        guid: guid || savekey,
        file,
        data,
        // Called when the import is first prepared. A repeat works from the rows already written
        // to its folder.
        readRows: () => readRows(data),
        defaults,
        limits,
      })
      const { result, said } = await rowsToClient(failed)
      // `result` holds rows and `saved` counts records, over all attempts: if one record of three
      // rows fails and another is stored, that gives three rows and a 1.
      return reply({
        result,
        said: [...said, ...(hidden ? [hidden] : [])],
        ...(hidden && { notice: String(hidden) }),
        result1: { saved },
      })
    },
  ),

  operation(
    'sysrun_getbatchcolalias',
    { fields: { vo: required, flag: text }, right: 'user' },
    ({ vo, flag }, { db, user }) => listMappings(db, user, allowedModel(vo, { db, user }), flag),
  ),
  operation(
    'sysrun_delbatchcolalias',
    { fields: { ids: requiredLongText }, right: 'user', changes: 'again' },
    ({ ids }, { db, user }) => deleteMappings(db, user, commaList(ids).map(Number)),
  ),
]
