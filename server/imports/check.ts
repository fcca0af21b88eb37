import { addTo } from '../../common/add-to'
import { isDash, isEmptyText } from '../../common/blank'
import {
  dateOfCell,
  hasLostDigits,
  isCellError,
  noResult,
  typedCell,
  type CellContent,
} from '../../common/cell-content'
import { faultIn } from '../../common/fault'
import { foldCase } from '../../common/fold-case'
import { plainCode } from '../../common/half-width'
import { withinBounds, type InputLimits } from '../../common/input-limits'
import { isPartOfDay, isTwoDates, keptDay, orderFinder } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { onceFor } from '../../common/read-once'
import { shownNumber, storedNumber } from '../../common/rounding'
import { readWords, say, Sentence, typed, type Part, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { ImportRemarks } from '../../common/wire/import-remarks'
import type { ImportMarks } from '../../common/wire/import-row'
import { isNumber, recordLimit, tableOf, type DataModel, type ModelField } from '../company/model'
import { choicesOf, plainParts } from '../company/value-words'
import { knownField } from '../company/where'
import type { Db, Row } from '../core/database'
import { timeOf } from '../core/dates'
import { refuse, Refused } from '../core/operation'
import { eachInPieces, mapInPieces, yieldToOthers } from '../core/pace'
import { quoteName } from '../core/quote-name'
import { refusedTexts } from '../core/refused-texts'
import { findSource, readPage, selectionOf, type ListQuestion } from '../lists/selection'
import { withTitles } from '../form-words/titles'
import { valueToClient, storedValue } from '../records/values'
import type { Caller } from '../rights/forms'
import { chosenIn, codeFinder, offeredIn } from './choices'
import { keysOf, linkField, type FilledField, type Importer, type ImportField } from './fields'
import { givenRow, isEmptied, noteFilled } from './filled'
import { leftEmpty, rowComputer } from './formulas'
import { alikeRows, linkOf, ownLink } from './join-rows'
import type { SheetRow } from './limits'

/** A row of an import, with values by the names of its fields. */
export interface ImportRow extends ImportMarks {
  link_id: string
  /** What is wrong with it, or an empty text. */
  cerror_msg: Words
  [field: string]: unknown
}

/** Rows as clients get them, each with its fault as a text, and beside them the pieces of these texts. */
export async function rowsToClient(
  rows: readonly ImportRow[],
): Promise<{ result: Record<string, unknown>[]; said: Sentence[] }> {
  const said = new Map<string, Sentence>()
  const result = await mapInPieces(rows, (row) => {
    const fault = readWords(row.cerror_msg)
    const text = String(fault)
    if (fault instanceof Sentence) said.set(text, fault)
    return { ...row, cerror_msg: text }
  })
  return { result, said: [...said.values()] }
}

/** More of the same tell nothing new. */
const mostNamed = 50

/** The rows in the form in which they are saved, each with what keeps it from being saved. */
export async function checkRows(
  caller: Importer,
  model: DataModel,
  known: readonly ImportField[],
  sent: readonly Record<string, unknown>[],
): Promise<{ rows: ImportRow[]; remarks: ImportRemarks }> {
  const { db, user } = caller
  const given = await mapInPieces(sent, (row) => withoutDashes(givenRow(row), known))
  const fields: ImportField[] = []
  for (const field of known) fields.push(isDay(field) ? await withDateOrder(field, given) : field)
  const links = new Set(given.map(linkOf))
  const rows = await mapInPieces(given.entries(), ([index, row]): ImportRow => ({
    ...row,
    link_id: linkOf(row) || ownLink(index, links),
    cerror_msg: cellFault(linkField, row.link_id) ?? '',
  }))
  await fillReferences({ db, user }, rows, fields)
  const bodies = new Map(
    (model.bodies ?? []).map(({ name }) => [name, fields.filter(({ body }) => body === name)]),
  )
  const hasBody = (row: ImportRow, body: string) =>
    bodies.get(body)?.some(({ name }) => !isEmptyText(row[name]))
  /** By the field of a reference: what no form lets anybody write without it, and doesn't tell which row is meant. */
  const dependents = new Map(
    fields.map(({ name }) => [
      name,
      fields.filter(({ filled }) => filled?.by === name && filled.isFixed && !filled.isKey),
    ]),
  )
  const heads = new Map<string, ImportRow>()
  const computedIn = rowComputer(caller, model, fields)
  const filled = new Set<string>()
  /** Fields that are empty in some record or line at least. */
  const empty = new Set<string>()
  const rounded: ImportRemarks['rounded'] = []
  const completed: ImportRemarks['rounded'] = []
  const differing: ImportRemarks['rounded'] = []
  const unnamed = new Set<string>()
  await eachInPieces(rows.entries(), ([place, row]) => {
    const first = heads.get(row.link_id) ?? row
    heads.set(row.link_id, first)
    const written = given[place] ?? {}
    // What a later row leaves empty is what the first one says, whatever its reference has.
    for (const { name, body } of first === row ? [] : fields)
      if (!body && isEmptyText(written[name]) && !isEmptyText(row[name])) row[name] = first[name] ?? ''
    const held = fields.filter(({ name }) => !isEmptyText(row[name]))
    for (const field of held) if (field.isDependent && !isOffered(field, row)) unnamed.add(field.title)
    const faults = new Map(held.map((field) => [field, takeValue(row, field)]))
    for (const field of held) {
      const { name, title } = field
      const changed = isDay(field) ? completed : rounded
      if (changed.length < mostNamed && !faults.get(field) && isChanged(field, written[name], row[name]))
        changed.push({
          row: place + 1,
          title,
          given: String(written[name]),
          kept: isDay(field) ? String(row[name]).replaceAll('/', '-') : String(row[name]),
        })
    }
    // Formulas need the values of all columns.
    const computed = computedIn(row, ({ value }) => value)
    for (const field of fields) {
      const { name, title, required, body } = field
      if (faults.has(field)) {
        const fault = faults.get(field)
        const [given, kept] = [row[name], computed(field)]
        if (fault) addFault(row, fault)
        // Formulas make 0 of an amount whose price the file doesn't have.
        else if (isNumber(field) && Number(kept) && Number(given) !== Number(kept))
          differing.push({ row: place + 1, title, given: String(given), kept: String(kept) })
        if (!body && first !== row && String(first[name] ?? '') !== String(row[name]))
          addFault(row, say`“${title}”与同一单据的第一行不同`)
      } else if (isEmptyText(computed(field))) {
        const isMissing = required || dependents.get(name)?.some((other) => !isEmptyText(row[other.name]))
        if (!(body ? hasBody(row, body) : first === row)) continue
        if (isMissing) addFault(row, say`“${title}”不能为空`)
        empty.add(name)
        continue
      }
      filled.add(name)
    }
  })
  for (const { name, title, required } of withTitles(db, model, caller.formid).bodies ?? []) {
    if (!required) continue
    const lacking = new Set(heads.values())
    await eachInPieces(rows, (row) => hasBody(row, name) && lacking.delete(heads.get(row.link_id) ?? row))
    await eachInPieces(lacking, (row) => addFault(row, say`“${title}”不能为空`))
  }
  await checkPatterns(rows, fields)
  await checkTwins(db, model, fields, heads.values())
  const left = leftEmpty(caller, model, fields, { filled, empty }).map(({ title }) => title)
  const unasked = fields.flatMap(({ name, title, isAskedSometimes }) =>
    isAskedSometimes && empty.has(name) && !left.includes(title) ? title : [],
  )
  await eachInPieces(rows.entries(), ([place, row]) => noteFilled(row, given[place] ?? {}, fields))
  const doubts = { left, unasked, unnamed: [...unnamed], alike: await alikeRows(rows, model, fields) }
  return { rows, remarks: { rounded, completed, differing: widest(differing), ...doubts } }
}

/** A wrong amount would be lost among cents that were rounded otherwise. */
function widest(differing: ImportRemarks['rounded']): ImportRemarks['rounded'] {
  const gap = ({ given, kept }: ImportRemarks['rounded'][number]) => Math.abs(Number(given) - Number(kept))
  return differing.sort((one, other) => gap(other) - gap(one)).slice(0, mostNamed)
}

const isDay = ({ type }: ImportField) => type === 'date' || type === 'datetime'

/** The field with word of the order in which a file writes its dates, and of when, as far as they tell it. */
async function withDateOrder(field: ImportField, rows: readonly SheetRow[]): Promise<ImportField> {
  const { name } = field
  const order = orderFinder()
  await eachInPieces(
    rows,
    ({ [name]: value }) => typeof value === 'string' && value.length <= longestFigure && order.see(value),
  )
  return { ...field, datePattern: field.datePattern ?? order.pattern(), writtenOn: order.writtenOn }
}

/** Puts a value into the form in which it is saved, or tells what is wrong with it. */
function takeValue(row: ImportRow, field: ImportField): Words | undefined {
  const { name, title, unread } = field
  const fault = cellFault(field, row[name])
  if (fault) return fault
  if (unread) return say`“${title}”的选项无法读取：${unread}`
  return faultIn(() => (row[name] = readValue(field, row[name]))) ?? limitFault(field, row[name])
}

/** Why a cell stands for no value. */
function cellFault({ title }: Pick<ImportField, 'title'>, value: unknown): Words | undefined {
  if (hasLostDigits(value))
    return say`“${title}”的单元格是超过 15 位的数字，表格软件没有保留末尾几位，请把单元格设为文本后重新填写`
  if (!isCellError(value)) return undefined
  return value === noResult
    ? say`“${title}”单元格的公式没有计算结果，请用表格软件打开并保存后再导入`
    : say`“${title}”的单元格是错误值[${typed(String(value))}]`
}

function withoutDashes(row: SheetRow, fields: readonly ImportField[]): SheetRow {
  const takesDash = (field: ImportField) => {
    const choices = choicesOf(field)
    if (!choices) return !isNumber(field) && !isDay(field)
    return field.takesOthers || finderOf(choices)(String(row[field.name])) !== undefined
  }
  const dashes = fields.filter((field) => isDash(row[field.name]) && !takesDash(field))
  return dashes.length ? { ...row, ...Object.fromEntries(dashes.map(({ name }) => [name, ''])) } : row
}

/** People who fill in 2.5 don't expect to find 3, nor a year that they haven't written. */
function isChanged(field: ImportField, given: unknown, kept: unknown): boolean {
  if (isDay(field))
    return typeof given === 'string' && given.length <= longestFigure && isPartOfDay(given, field.datePattern)
  const number = isNumber(field) && !field.choices ? readNumber(given) : undefined
  return number !== undefined && storedNumber(number) !== Number(kept)
}

function addFault(row: ImportRow, fault: Words): void {
  row.cerror_msg = row.cerror_msg ? say`${row.cerror_msg}；${fault}` : fault
}

/** The rows that have something in a column, as many at a time as one query can look up without keeping others waiting. */
async function* batchesOf(rows: Iterable<ImportRow>, name: string): AsyncGenerator<ImportRow[]> {
  let batch: ImportRow[] = []
  let length = 0
  for (const row of rows) {
    if (isEmptyText(row[name])) continue
    length += String(row[name]).length
    if (batch.push(row) < 2000 && length < 100_000) continue
    yield batch
    await yieldToOthers()
    batch = []
    length = 0
  }
  if (batch.length) yield batch
}

/** What the file leaves empty comes from references, and what it says must belong to one row of each. */
async function fillReferences(caller: Caller, rows: ImportRow[], fields: ImportField[]): Promise<void> {
  const named = new Map<string, RowsByKey>()
  for (const { name, filled } of fields)
    if (filled?.by === name) named.set(name, await rowsNamedBy(keysOf(fields, name), rows))
  // A salesperson whom only the customer brings along isn't looked up.
  for (const [reference, rowsBy] of named) await fillFrom(caller, reference, rowsBy, fields)
}

/** Rows by the field that tells which row of a reference they mean. */
type RowsByKey = Map<FilledField, ImportRow[]>

/** Each row is looked up once. A town or a unit alone names none. */
async function rowsNamedBy(keys: FilledField[], rows: readonly ImportRow[]): Promise<RowsByKey> {
  const rowsBy: RowsByKey = new Map(keys.map((field) => [field, []]))
  await eachInPieces(rows, (row) => {
    const key = keys.find((field) => isGiven(row, field))
    if (key) rowsBy.get(key)?.push(row)
  })
  return rowsBy
}

const isGiven = (row: ImportRow, { name, title }: ImportField) =>
  !isEmptyText(row[name]) && !cellFault({ title }, row[name])

/** A field that takes a column of a reference's rows. */
interface Target {
  name: string
  from: string
  /** The keys of another reference, where it only takes the column while all of them are empty. */
  owners: string[]
}

async function fillFrom(
  caller: Caller,
  reference: string,
  rowsBy: RowsByKey,
  fields: ImportField[],
): Promise<void> {
  const taking = fields.flatMap(({ name, filled, lent }): Target[] => {
    if (filled?.by === reference) return [{ name, from: filled.from, owners: [] }]
    const { from } = lent.find(({ by }) => by === reference) ?? {}
    return from && filled ? [{ name, from, owners: keysOf(fields, filled.by).map((key) => key.name) }] : []
  })
  const fixed = fields.filter(
    (field): field is FilledField => field.filled?.by === reference && field.filled.isFixed,
  )
  for (const [field, meant] of rowsBy) {
    const others = fixed.filter((other) => other !== field)
    for await (const batch of batchesOf(meant, field.name)) {
      const found = await offeredRows(caller, field, taking, batch)
      for (const row of batch) {
        if (!(found instanceof Map)) addFault(row, say`“${field.title}”：${found}`)
        else
          fillRow(row, found.get(textIn(row, field)) ?? [], {
            field,
            others: others.filter((other) => isGiven(row, other)),
            taking,
          })
      }
    }
  }
}

const textIn = (row: Record<string, unknown>, { name }: Pick<ImportField, 'name'>) =>
  String(row[name] ?? '').trim()

const mostQuoted = 40

/** What somebody has written or picked, as they know it. */
function quoted(row: ImportRow, field: ImportField): Part {
  const text = textIn(row, field)
  const choices = choicesOf(field) ?? field.offered
  return choices ? plainParts({ ...field, choices }, text, mostQuoted) : typed(shortened(text, mostQuoted))
}

function fillRow(
  row: ImportRow,
  found: readonly Row[],
  { field, others, taking }: { field: FilledField; others: FilledField[]; taking: readonly Target[] },
): void {
  if (!found.length) {
    const isFreeText = field.filled.by === field.name && field.filled.takesOthers && !others.length
    if (!isFreeText && isDash(row[field.name])) row[field.name] = ''
    else if (!isFreeText) addFault(row, say`“${field.title}”[${quoted(row, field)}]不存在`)
    return
  }
  const isFitting = (other: FilledField, match: Row) => isSame(other, row[other.name], match[other.name])
  const [match, ...more] = found.filter((one) => others.every((other) => isFitting(other, one)))
  if (!match) {
    const other = others.find((each) => !found.some((one) => isFitting(each, one))) ?? others[0] ?? field
    addFault(row, say`“${other.title}”[${quoted(row, other)}]与“${field.title}”[${quoted(row, field)}]不符`)
  } else if (more.length) {
    addFault(row, say`“${field.title}”[${quoted(row, field)}]不唯一`)
  } else {
    const isOpen = (name: string) => isEmptyText(row[name]) && !isEmptied(row, name)
    // The list may write the code in other letters.
    if (textIn(row, field) !== textIn(match, field)) row[field.name] = match[field.name]
    const open = taking.filter(({ owners }) => owners.every(isOpen))
    for (const { name } of open) if (isOpen(name)) row[name] = match[name] ?? ''
  }
}

/** The rows that the reference offers for the values of a field, by field names; a fault when it can't be asked. */
async function offeredRows(
  caller: Caller,
  { name, filled }: FilledField,
  taking: readonly Target[],
  rows: readonly ImportRow[],
): Promise<Map<string, Row[]> | Words> {
  try {
    const source = findSource('refers', filled.type, caller)
    const columns = taking.map((target) => [target.name, knownField(source.fields, target.from)] as const)
    const key = knownField(source.fields, filled.from)
    const read = (asked: Pick<ListQuestion, 'conditions' | 'named'>) =>
      readPage(caller, selectionOf(source, caller.user, asked), {
        fields: [...new Set(columns.map(([, column]) => column))],
        limit: Infinity,
        room: recordLimit,
      })
    const found = new Map<string, Map<string, Row>>()
    function add(value: string, one: Row): void {
      const row = Object.fromEntries(columns.map(([target, column]) => [target, one[column.name] ?? '']))
      // Rows of which the reference takes the same are one.
      found.set(value, (found.get(value) ?? new Map<string, Row>()).set(JSON.stringify(row), row))
    }
    const values = [...new Set(rows.map((row) => textIn(row, { name })))]
    for (const one of await read({ conditions: [{ kind: 'in', field: filled.from, values }] }))
      add(textIn(one, key), one)
    const left = key.type === 'text' ? values.filter((value) => !found.has(value)) : []
    if (left.length) {
      const alike = new Map<string, Row[]>()
      for (const one of await read({ named: { field: key, texts: left } }))
        addTo(alike, foldCase(textIn(one, key)), one)
      for (const value of left)
        for (const text of new Set([value, plainCode(value)].map(foldCase)))
          for (const one of alike.get(text) ?? []) add(value, one)
    }
    return new Map([...found].map(([value, same]) => [value, [...same.values()]]))
  } catch (error) {
    if (error instanceof Refused) return error.reason
    throw error
  }
}

/** What can't be read is told by its own check. Several choices are the same in any order. */
function isSame(field: ImportField, given: unknown, held: unknown): boolean {
  const isChosen = choicesOf(field) ?? field.offered
  const read = (value: unknown) => {
    const text = String(readValue(field, value))
    return isChosen ? text.split(',').sort().join() : text
  }
  let isEqual = true
  faultIn(() => (isEqual = read(given) === (isEmptyText(held) ? '' : read(held))))
  return isEqual
}

/** A value is fine when one of the forms takes it. */
function limitFault({ title, limits }: ImportField, value: unknown): Words | undefined {
  const faults = limits.map((limit) => limit && faultOf(title, limit, value))
  return faults.every(Boolean) ? faults[0] : undefined
}

function faultOf(title: string, limits: InputLimits, value: unknown): Words | undefined {
  if (limits.kind === 'text') {
    const { length = Infinity } = limits
    return String(value).length > length ? say`“${title}”不能超过 ${length} 个字` : undefined
  }
  const number = Number(value)
  const kept = withinBounds(number, limits)
  if (Number.isNaN(number) || kept === number) return undefined
  return kept > number ? say`“${title}”不能小于 ${kept}` : say`“${title}”不能大于 ${kept}`
}

/** No number or date is longer. */
const longestFigure = 100

/** What a cell says in words or in a form of its own, as records are sent. */
function plainValue(field: ImportField, content: unknown): unknown {
  const { textForm, title } = field
  const value = isDay(field) ? typedCell(content as CellContent, field.datePattern) : content
  if (textForm) return textForm.read(value as CellContent) ?? refuse(say`“${title}”：${textForm.fault}`)
  // Texts say what the sheet shows: 0.3, not 0.30000000000000004.
  const text = String(isNumber(field) ? value : shownNumber(value)).trim()
  if (text.length > longestFigure) return text
  if (isNumber(field)) {
    const number = readNumber(text, field.precision)
    // Rounded as if it had been typed: the remarks name it.
    return number === undefined ? text : storedNumber(number, field.precision)
  }
  if (!isDay(field)) return text
  const { type, dateKind, datePattern: pattern } = field
  const writtenOn = field.writtenOn?.(text)
  const date = dateOfCell(value as CellContent, { pattern, writtenOn, hasTime: type === 'datetime' })
  if (!date && isTwoDates(text)) refuse(say`“${title}”可能是两个不同的日期，请先写四位数的年份`)
  return date ? timeOf(keptDay(date, dateKind)) : text
}

const finderOf = onceFor((choices: NonNullable<ModelField['choices']>) => codeFinder(choices))

const isOffered = ({ name, offered }: ImportField, row: ImportRow): boolean =>
  !!offered && offeredIn(offered, String(row[name]), finderOf(offered)) !== undefined

/** Records keep the codes of choices. Whoever corrects a row may also write their names. */
function readValue(field: ImportField, value: unknown): unknown {
  const { type, title } = field
  const choices = choicesOf(field)
  if (!choices) {
    const offered = field.offered && offeredIn(field.offered, String(value), finderOf(field.offered))
    return valueToClient(type, storedValue(field, offered ?? plainValue(field, value)))
  }
  const codeOf = finderOf(choices)
  const codes = chosenIn(field, String(value).trim(), codeOf).map((text) => {
    const part = text.trim()
    const own = field.takesOthers ? part : undefined
    return codeOf(part) ?? own ?? refuse(say`“${title}”没有选项[${typed(shortened(part))}]`)
  })
  const placeOf = (code: string) => choices.findIndex((choice) => choice.code === code)
  if (field.isInOrder) codes.sort((one, next) => placeOf(one) - placeOf(next))
  return field.takesOthers ? storedValue(field, codes.join(',')) : codes.join(',')
}

/** What the form refuses when it is saved there. */
async function checkPatterns(rows: readonly ImportRow[], fields: readonly ImportField[]): Promise<void> {
  for (const { name, title, patterns } of fields) {
    const asked = patterns.filter((pattern) => pattern !== undefined)
    if (!asked.length || asked.length < patterns.length) continue
    for await (const batch of batchesOf(rows, name)) {
      const refused = refusedTexts(
        asked,
        batch.map((row) => String(row[name])),
      )
      if (!refused) break
      for (const row of batch)
        if (refused.has(String(row[name])) && !cellFault({ title }, row[name]))
          addFault(row, say`“${title}”格式不正确`)
    }
  }
}

/** Records whose own name is taken: by a stored one, or by another record of the file. */
async function checkTwins(
  db: Db,
  { key, code }: DataModel,
  fields: readonly ImportField[],
  heads: Iterable<ImportRow>,
): Promise<void> {
  const title = fields.find(({ name }) => name === key)?.title ?? key
  const inFile = new Set<string>()
  // As it will be saved.
  const nameOf = ({ [key]: name }: ImportRow) => (typeof name === 'string' ? plainCode(name) : name)
  for await (const batch of batchesOf(heads, key)) {
    const found = db.list(
      `select ${quoteName(key)} from ${tableOf({ code })} where ${quoteName(key)} in (select value from json_each(?))`,
      JSON.stringify(batch.map(nameOf)),
    )
    const stored = new Set(found)
    for (const row of batch) {
      const name = String(nameOf(row))
      if (stored.has(name)) addFault(row, say`${title}“${typed(shortened(name))}”已经存在`)
      else if (inFile.has(name)) addFault(row, say`${title}“${typed(shortened(name))}”在文件中重复`)
      inFile.add(name)
    }
  }
}
