import dayjs from 'dayjs'
import { isEmptyText } from '../../common/blank'
import { fieldPath } from '../../common/following-fields'
import { qrCode } from '../../common/qr-code'
import { storedNumber } from '../../common/rounding'
import { say } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { ShownField } from '../../common/shown-fields'
import { sumUp } from '../../common/sum'
import type { ColumnWords } from '../../common/wire/column-words'
import { mostPrintedRows, type PageRows } from '../../common/wire/print'
import { writtenDates } from '../../common/written'
import { companyOf, findModel } from '../company/company'
import { isNumber, withFields, type DataModel, type ModelField } from '../company/model'
import { choicesOf, figureText, withAffixes } from '../company/value-words'
import { shownStates } from '../company/tables'
import { knownField } from '../company/where'
import type { Row, SqlValue } from '../core/database'
import {
  isRecord,
  longText,
  operation,
  record,
  records,
  refuse,
  required,
  requiredLongText,
  text,
  type CallContext,
  type Field,
  type RawReply,
  type User,
} from '../core/operation'
import { markup, paragraph } from '../core/page'
import { createMemory } from '../core/memory'
import { eachInPieces, mapInPieces } from '../core/pace'
import { withoutHidden } from '../flows/record-task'
import { readRecord, type StoredRecord } from '../records/store'
import { allowedRecord, readingForms, speakingForms, type Caller } from '../rights/forms'
import { withFormWords } from '../form-words/shown-fields'
import { withTitles } from '../form-words/titles'
import { columnWords } from './column-words'
import { analysisKey, seenLists, shownFields, type SeenList } from './lists'
import { drawnValues, isPicture } from './printed-values'
import { amongKeys, countRows, storedRows, type Selection } from './selection'
import { paper, type Layout } from './paper'
import { between, shownText, shownTexts } from './workbook'

/** How a record or a list is laid out on paper. */
const templates = [
  { keyid: 'portrait', ccllname: '标准格式（纵向）' },
  { keyid: 'landscape', ccllname: '标准格式（横向）' },
]

/** Which records a print page shows, by the key in its address. */
const chosenRecords = createMemory<Chosen>(32_000_000)

interface Chosen {
  /** Joined by commas. */
  keys: string
  /** What the page calls values of the head whose names only its scripts know. */
  words: ColumnWords
  /** The form that they are printed from. */
  form: string
  /** What the page shows of its own record. */
  shown: ShownField[]
}

export const mostRecords = 200
/** Of all records together; the last one may go beyond it. */
export const mostBodyRows = 20_000
/** Of a text in a printed list; a record is printed whole. */
const longestCell = 10_000
export const mostCharacters = 5_000_000
/** Of pictures that are written into the texts. */
export const mostOfPictures = 50 * 1024 * 1024
/** Characters that have to be escaped, each of which takes far longer. */
const mostMarks = 300_000

const shownfields: Field<ShownField[]> = async (value, name) => {
  const fields = await records(value || '[]', name)
  const isShown = ({ field, title, computed = { keys: [], texts: [] } }: Record<string, unknown>) =>
    typeof field === 'string' &&
    typeof title === 'string' &&
    isRecord(computed) &&
    [computed.keys, computed.texts].every(Array.isArray)
  return fields.every(isShown)
    ? (fields as unknown as ShownField[])
    : refuse(say`参数 ${name} 不是有效的列表`)
}

/** Nothing where the server has all that is printed. */
const pageRows: Field<PageRows | undefined> = async (value, name) => {
  if (!value) return undefined
  const page = (await record(value, name)) as Partial<PageRows>
  const { total, filter, rows } = page
  return typeof total === 'number' && typeof filter === 'string' && Array.isArray(rows)
    ? { total, filter, rows }
    : refuse(say`参数 ${name} 不是有效的记录`)
}

export const printOperations = [
  operation(
    'sysrun_printmodeldata',
    { fields: { vo: required, listkey: text, printkey: longText }, right: 'user' },
    ({ vo }, { db }) => {
      const { models, lists } = companyOf(db)
      return models.has(vo) || lists.has(vo.toLowerCase()) ? templates : refuse(say`没有[${vo}]的打印模板`)
    },
  ),
  operation(
    'sysrun_saveprintvoucherkey',
    {
      fields: {
        listkey: required,
        printkey: requiredLongText,
        columnwords: columnWords,
        formid: text,
        shownfields,
        pagerows: pageRows,
      },
      right: 'user',
      bodyLimit: 64 * 1024 * 1024,
    },
    ({ listkey, printkey, columnwords, formid, shownfields, pagerows }, { user, requestSize }) => {
      if (pagerows) {
        const key = printkey === 'analysis' ? analysisKey(listkey) : listkey
        const page = { ...pagerows, shown: shownfields, size: requestSize }
        seenLists.keep(user.code, key, { ...seenList(user, key), page }, requestSize)
        return 'rows'
      }
      const chosen = { keys: printkey, words: columnwords, form: formid, shown: shownfields }
      chosenRecords.keep(user.code, listkey, chosen, requestSize)
    },
  ),
  operation(
    'doprint',
    {
      fields: { type: required, vo: text, listcode: text, cellid: text, listkey: required, pdf: text },
      right: 'user',
      plain: true,
      page: true,
    },
    async ({ type, vo, cellid, listkey, pdf }, context) => {
      await context.takeTurn()
      const sheets = type === 'listprint' ? listSheet(listkey, context) : recordSheets(vo, listkey, context)
      return printPage(await sheets, cellid === 'landscape' ? cellid : 'portrait', pdf === '1', context)
    },
  ),
]

interface Sheets {
  title: string
  content: string
}

/** Their characters go onto the page as they are. */
const writtenPicture = /data:image\/[^"'<>&\s]*/gi

/** Counts the texts of all rows that it is given: the page is put together in one go. */
function lengthCheck(): (row: Row | readonly string[]) => void {
  let [length, marks, pictures] = [0, 0, 0]
  return (row) => {
    for (const value of Object.values(row)) {
      if (typeof value !== 'string') continue
      const text = value.replace(writtenPicture, '')
      length += text.length
      pictures += value.length - text.length
      marks += text.split(/[&<>"']/, mostMarks + 2).length - 1
      if (length > mostCharacters || marks > mostMarks || pictures > mostOfPictures)
        refuse('打印内容太多，请分几次打印')
    }
  }
}

const seenList = (user: User, listkey: string): SeenList =>
  seenLists.find(user.code, listkey) ?? refuse('列表已过期，请重新查询后再打印')

interface ListRows {
  fields: ModelField[]
  rows: Row[]
}

/** The rows of a list as its page shows them, with all its fields or these alone. */
export async function rowsOf(
  seen: SeenList,
  caller: Caller,
  {
    limit = mostPrintedRows,
    fields: wanted = shownFields(seen),
  }: { limit?: number; fields?: ModelField[] } = {},
): Promise<ListRows> {
  const { selection, page } = seen
  const { identity, fields: known } = selection.source
  const own = wanted.map((field) => ({
    ...field,
    isSummed: seen.summed.includes(field),
    ...(field.isSecret && { drawnAs: 'secret' as const }),
  }))
  const read = async (chosen: Selection, fields: ModelField[]) => ({
    fields: own,
    rows: await storedRows(caller, chosen, { fields, limit, longest: longestCell + 1 }),
  })
  if (!page) return read(selection, own)
  const found = await read(amongKeys(selection, page.rows), [...own, knownField(known, identity)])
  const byKey = new Map(found.rows.map((row) => [String(row[identity]), row]))
  const rows = page.rows.flatMap<Row>((key) => byKey.get(String(key)) ?? [])
  const fields = page.shown.flatMap(
    (shown, at) =>
      pageField(shown, at, { rows, key: identity }) ?? own.find(({ name }) => name === shown.field) ?? [],
  )
  return { fields: [...new Set(fields)], rows }
}

/** A column that only the page can work out. Its texts are written into the rows, which have this key. */
export function pageField(
  { title, computed }: ShownField,
  at: number,
  { rows, key }: { rows: readonly Row[]; key: string } = { rows: [], key: '' },
): ModelField | undefined {
  if (!computed) return undefined
  const { keys, texts, isNumber } = computed
  const name = `page ${at}`
  const byKey = new Map(keys.map((own, place) => [String(own), texts[place]]))
  for (const row of rows) row[name] = String(byKey.get(String(row[key])) ?? '')
  return { name, title, type: isNumber ? 'number' : 'text' }
}

async function listSheet(listkey: string, context: CallContext): Promise<Sheets> {
  const seen = seenList(context.user, listkey)
  const { selection, page } = seen
  const filter = [seen.filter, page?.filter].filter(Boolean).join('  ')
  const { fields, rows } = await rowsOf(seen, context)
  const checkLength = lengthCheck()
  await eachInPieces(rows, (row) => {
    for (const { name } of fields) {
      const value = row[name]
      if (typeof value !== 'string') continue
      const isBegun = isPicture(value) && value.length > longestCell
      row[name] = isBegun ? '' : shortened(value, longestCell)
    }
    checkLength(row)
  })
  const total =
    rows.length < mostPrintedRows ? rows.length : (page?.total ?? (await countRows(context, selection)))
  const part = fields.some(({ isSummed }) => isSummed)
    ? say`共 ${total} 行，只打印前 ${rows.length} 行，合计也只包括这些行`
    : say`共 ${total} 行，只打印前 ${rows.length} 行`
  const left = total > rows.length ? paragraph(part) : ''
  const { title } = selection.source
  const head = `<h1 data-text>${markup(title)}</h1>${filter && `<p class="filter">${markup(filter)}</p>`}`
  const drawn = drawnValues(context)
  return { title, content: `<article>${head}${await table(fields, rows, drawn)}${left}</article>` }
}

async function recordSheets(code: string, listkey: string, { db, user }: CallContext): Promise<Sheets> {
  const model = findModel(db, code)
  const chosen = chosenRecords.find(user.code, listkey) ?? refuse('打印内容已过期，请重新打印')
  const keys = chosen.keys.split(',')
  if (keys.length > mostRecords) refuse(say`一次最多打印 ${mostRecords} 张单据`)
  for (const key of keys) allowedRecord(code, key, { db, user })
  let rowCount = 0
  const checkLength = lengthCheck()
  for (const { computed } of chosen.shown) checkLength(computed?.texts ?? [])
  const stored = await mapInPieces(keys, (key) => {
    if (rowCount > mostBodyRows) refuse('打印内容太多，请分几次打印')
    const record = readRecord(db, model, key) ?? refuse(say`这张${model.title}已被删除`)
    for (const rows of Object.values(record.bodies)) rowCount += rows.length
    for (const row of [record.head, ...Object.values(record.bodies).flat()]) checkLength(row)
    return record
  })
  const forms = readingForms(code, { db, user })
  const speaking = speakingForms(db, code, chosen.form)
  const [speaker, ...others] = forms.filter((one) => speaking.includes(one))
  const form = speaker ?? forms[0]
  const shown = chosen.shown.length ? chosen.shown : (form?.uses.shown ?? [])
  const worded = withTitles(db, model, others.length ? chosen.form : speaker?.id)
  const named = await withFormWords(
    { db, user },
    asShown(worded, shown, stored),
    (body) => stored.flatMap(({ head, bodies }) => (body ? (bodies[body] ?? []) : [head])),
    { form: chosen.form },
  )
  const designed = {
    ...named,
    fields: named.fields.map((field) => withPageWords(field, chosen.words)),
  }
  const drawn = drawnValues({ db, user })
  const shownOf = withoutHidden(db, user.code)
  let content = ''
  for (const record of stored) {
    content += await recordSheet(shownOf(designed, String(record.head.keyid)), record, drawn)
  }
  return { title: worded.title, content }
}

/** The model with what a form shows of it, in its order and words; all of it where the form shows none of its fields. */
function asShown(model: DataModel, shown: readonly ShownField[], stored: readonly StoredRecord[]): DataModel {
  const all = { ...model, fields: [...model.fields, ...shownStates(model)] }
  const chosen = withFields(all, ({ body, fields }) => {
    const known = new Map(fields.map((field) => [fieldPath(body, field.name), field]))
    // Some stand there twice.
    const taken = new Set<string>()
    const rows = stored.flatMap(({ bodies }) => bodies[body] ?? [])
    return shown.flatMap((one, at) => {
      const { field: path, title, isSummed, isCode = false } = one
      if (body && path === fieldPath(body, '')) return pageField(one, at, { rows, key: 'linekey' }) ?? []
      const field = known.get(path)
      const use = `${path} ${isCode}`
      if (!field || taken.has(use)) return []
      taken.add(use)
      return { ...field, title: title || field.title, isSummed, isCode }
    })
  })
  return chosen.fields.length || chosen.bodies?.length ? chosen : all
}

/** A value that the page has put into words stands there so, others as the forms of their model say. */
function withPageWords(field: ModelField, words: ColumnWords): ModelField {
  const { choices = [] } = (Object.hasOwn(words, field.name) && words[field.name]) || {}
  return choices.length ? { ...field, choices: [...(choicesOf(field) ?? []), ...choices] } : field
}

/** Long texts get room and break anywhere, so that all columns stay on the paper; codes and numbers stay whole. */
const longMark = (text: string) => (text.length > 30 ? ' class="long"' : '')

/**
 * What stands in the element of a value. The names of choices are translated, each by itself, and what is between them
 * too; other values are what they are.
 */
export function textsMarkup(texts: readonly string[], field?: ModelField): string {
  if (!field || !choicesOf(field)) return markup(texts.join(between))
  const word = (text: string) => `<span data-text>${markup(text)}</span>`
  return texts.map(word).join(word(between))
}

type Drawn = ReturnType<typeof drawnValues>

/** Nothing for a text that is too long for a code. */
function codeMarkup(value: SqlValue): string {
  const code = isEmptyText(value) ? undefined : qrCode(String(value))
  return code
    ? `<svg class="code" viewBox="0 0 ${code.side} ${code.side}"><path d="${code.path}"/></svg>`
    : ''
}

const valueMarkup = (field: ModelField, value: SqlValue, drawn: Drawn) =>
  (field.isCode ? codeMarkup(value) : undefined) ??
  drawn(field, value) ??
  textsMarkup(
    shownTexts(field, value).map((text) => withAffixes(field, text)),
    field,
  )

/** Never broken: dates, and what is no longer than most titles. */
const whole = ' class="whole"'

async function recordSheet(model: DataModel, { head, bodies }: StoredRecord, drawn: Drawn): Promise<string> {
  const values = model.fields.map((field) => {
    const value = head[field.name] ?? null
    return `<div><dt data-text>${markup(field.title)}</dt><dd${longMark(shownText(field, value))}>${valueMarkup(field, value, drawn)}</dd></div>`
  })
  let tables = ''
  for (const { title, name, fields } of model.bodies ?? []) {
    tables += `<h2 data-text>${markup(title)}</h2>${await table(fields, bodies[name] ?? [], drawn)}`
  }
  return `<article><h1 data-text>${markup(model.title)}</h1><dl>${values.join('')}</dl>${tables}</article>`
}

async function table(fields: ModelField[], rows: Row[], drawn: Drawn): Promise<string> {
  const classes = fields.map((field) => {
    if (field.type === 'date' || field.type === 'datetime') return whole
    return isNumber(field) && !field.choices ? ' class="number"' : ''
  })
  const titles = fields.map((field, at) => `<th${classes[at]} data-text>${markup(field.title)}</th>`)
  const lines = await mapInPieces(rows, (row) => {
    const cells = fields.map((field, at) => {
      const value = row[field.name] ?? null
      const text = shownText(field, value)
      const mark = longMark(text) || classes[at] || (text.length <= 4 ? whole : '')
      return `<td${mark}>${valueMarkup(field, value, drawn)}</td>`
    })
    return `<tr>${cells.join('')}</tr>`
  })
  const last = rows.length && fields.some(({ isSummed }) => isSummed) ? sumLine(fields, rows, classes) : ''
  return `<div class="rows"><table><thead><tr>${titles.join('')}</tr></thead><tbody>${lines.join('')}${last}</tbody></table></div>`
}

/** The last line, as on the screen: it sums up what stands above it. */
function sumLine(fields: ModelField[], rows: Row[], classes: string[]): string {
  const cells = fields.map((field, at) => {
    if (!field.isSummed || !isNumber(field)) return at ? `<td${classes[at]}></td>` : '<td data-text>合计</td>'
    const { precision: digits = field.shownDigits, name } = field
    const sum = storedNumber(sumUp(rows.map((row) => Number(row[name]) || 0)), digits ?? 6)
    return `<td${classes[at]}>${figureText(field, sum)}</td>`
  })
  return `<tr>${cells.join('')}</tr>`
}

/** A PDF is printed by the browser, which knows the fonts. */
function printPage(
  { title, content }: Sheets,
  layout: Layout,
  asPdf: boolean,
  { user, now }: CallContext,
): RawReply {
  const hint = asPdf ? '<span data-text>在打印窗口中选择“另存为 PDF”</span>' : ''
  const start = asPdf ? '<script>addEventListener("load", () => print())</script>' : ''
  return paper(
    title,
    `<div class="tools">${hint}<button type="button" onclick="print()" data-text>打印</button></div>
    ${content}
    <footer>${markup(user.name)} ${dayjs(now).format(writtenDates.datetime)}</footer>${start}`,
    layout,
  )
}
