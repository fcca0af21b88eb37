import { createHash } from 'node:crypto'
import { appendFileSync, createReadStream } from 'node:fs'
import { mkdir, readFile, stat, truncate, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { addTo } from '../../common/add-to'
import { isEmptyText } from '../../common/blank'
import { faultIn } from '../../common/fault'
import type { Sentence } from '../../common/sentence'
import { lostFieldsOf } from '../company/lost-fields'
import type { DataModel } from '../company/model'
import { whenFree, type Db } from '../core/database'
import { timeOf } from '../core/dates'
import { refuse, type CallContext } from '../core/operation'
import { eachInPieces, yieldToOthers } from '../core/pace'
import { insertRow } from '../core/rows'
import { createTurns } from '../core/turns'
import { fromJsonLines, toJsonLines } from '../files/json-lines'
import { noteNames } from '../files/record-files'
import { hiddenRecords } from '../form-words/hidden-records'
import { withTitles } from '../form-words/titles'
import { noteAction } from '../records/log'
import { checkRowCount, refuseLostField, saveRecord } from '../records/store'
import { checkAnswers, mustEnd, withQueries, type Answers } from '../rules/queries'
import { checkRows, type ImportRow } from './check'
import { fieldsOfFiles, type Importer } from './fields'
import { wholeRow } from './filled'
import { checkCopies, type SheetRow } from './limits'
import { recordMaker } from './record'
import { sourceOf, storedBefore } from './sources'
import {
  digest,
  drop,
  dropStaged,
  importFolder,
  ownerOf,
  readStaged,
  refuseForGood,
  stageRows,
  sweepImports,
} from './staged-rows'

/** How long one transaction goes on, in milliseconds: others are served between two. */
const timeSlice = 25
/** How many rows are read at a time. */
const batchSize = 500
const keptDays = 30
const noRows = '[]'

/** Rows are checked together, in memory. */
export const checkTurns = createTurns({ atOnce: 3, forOne: 1, mostWaiting: 5 }, () =>
  refuse('您的其他导入还没有结束，请稍后再试'),
)

interface SentImport {
  /** Names the import; without it, only the same rows go on with one that broke off. */
  guid: string
  /** The digest of the workbook that the rows came from. */
  file: string
  data: string
  readRows: () => Promise<SheetRow[]>
  /** What a new record and its rows begin with on the form, by "head" and body. */
  defaults: Record<string, unknown>
  /** What restricts the records of the open form. */
  limits: Record<string, unknown>
}

interface ImportResult {
  /** Which of the records its form doesn't show. */
  hidden?: Sentence | undefined
  /** The rows that could not be saved. */
  failed: ImportRow[]
  /** How many records are stored. */
  saved: number
}

interface Progress {
  sent: string
  defaults: string
  records: number
  tried: number
  saved: number
  failed_size: number
  begun: string
  name: string
  file: string
}

/** What a user has imported before of what a file holds. */
interface EarlierImport {
  /** Names the last import of the whole file, when its save can go on or has rows to give back. */
  key?: string
  time: string
  /** How many of its records are stored, and which: by `link_id`. */
  saved: number
  links: string[]
}

const running = new Map<string, { sent: string; result: Promise<ImportResult> }>()

const progressOf = (db: Db, folder: string) =>
  db.one<Progress>('select * from imports where folder = ?', basename(folder))

const fileOf = ({ user }: CallContext, model: DataModel, file: string) =>
  file && digest([user.code, model.code, file])

/**
 * Who uploads a file again may not know that its records are stored: the answer can have got lost. Others correct or add
 * rows, and forget that the rest is stored.
 */
export async function earlierImport(
  context: Importer<CallContext>,
  model: DataModel,
  { file, rows }: { file: string; rows: readonly ImportRow[] },
): Promise<EarlierImport | undefined> {
  const { time, links } = await storedBefore(context, model, rows)
  const last = context.db.one<Progress>(
    'select * from imports where folder glob ? and file = ? order by begun desc, rowid desc limit 1',
    `${ownerOf(importFolder(context))}*`,
    fileOf(context, model, file),
  )
  const isTried = !last || last.tried === last.records
  if (isTried && !links.length) return undefined
  const { failed } = filesOf(importFolder(context, model.code, last?.name ?? ''))
  const goesOn = last && (!isTried || last.failed_size > 0) && (await stat(failed).catch(() => undefined))
  return {
    ...(goesOn && { key: last.name }),
    time: time || timeOf(last?.begun ?? context.now),
    saved: links.length,
    links,
  }
}

/** Keeps rows for the save that will name them. */
export async function sendAhead(
  context: Importer<CallContext>,
  model: DataModel,
  { guid, readRows }: Pick<SentImport, 'guid' | 'readRows'>,
): Promise<void> {
  const folder = importFolder(context, model.code, guid)
  if (running.has(folder) || progressOf(context.db, folder)) refuseChanged()
  await stageRows(folder, readRows)
  await sweepImports(folder, context.now, (other) => running.has(other))
}

/**
 * Saves each record of an import, or none of its rows. A save that comes again goes on where the earlier one stopped,
 * waits for it while it still runs, and gets the same answer when it was over.
 */
export async function saveImport(
  context: Importer<CallContext>,
  model: DataModel,
  asked: SentImport,
): Promise<ImportResult> {
  const { guid, data } = asked
  const sent = await digestOf(data)
  const folder = importFolder(context, model.code, ...(guid ? [guid] : ['', sent]))
  const other = running.get(folder)
  const earlier = other ?? progressOf(context.db, folder)
  // Who has lost the rows meanwhile goes on without them.
  if (earlier && earlier.sent !== sent && data !== noRows) refuseChanged()
  if (other) return other.result
  const result = run(context, model, { ...asked, sent, folder }).finally(() => running.delete(folder))
  running.set(folder, { sent, result })
  return result
}

const refuseChanged = () => refuseForGood('这次导入已经开始保存，不能再改变数据。请核对已有数据后重新导入')

async function digestOf(text: string): Promise<string> {
  const hash = createHash('sha256')
  for (let start = 0; start < text.length; start += 100_000) {
    hash.update(text.slice(start, start + 100_000))
    await yieldToOthers()
  }
  return hash.digest('hex')
}

type Run = SentImport & { sent: string; folder: string }

/** The rows of the records that are to be saved, a record a line, and those that can't be; and the keys of the saved ones. */
const filesOf = (folder: string) => ({
  sound: join(folder, 'sound'),
  failed: join(folder, 'failed'),
  saved: join(folder, 'saved'),
})

async function run(context: Importer<CallContext>, model: DataModel, asked: Run): Promise<ImportResult> {
  const { db, user, now } = context
  const { folder, guid, limits } = asked
  const files = filesOf(folder)
  if (!progressOf(db, folder)) await checkTurns.during(user.code, () => prepare(context, model, asked))
  const begun = progressOf(db, folder)
  if (!begun || !(await stat(files.failed).catch(() => undefined)))
    return refuseForGood('这次导入的数据已经过期，请核对已有数据后重新导入')
  if (begun.tried < begun.records) await saveRecords(context, model, folder, begun)
  await drop(files.sound)

  const failed: ImportRow[] = []
  for await (const row of fromJsonLines<ImportRow>(createReadStream(files.failed))) failed.push(row)
  const saved = progressOf(db, folder)?.saved ?? 0
  const keys = (await readFile(files.saved, 'utf8').catch(() => '')).split('\n')
  const { formid } = context
  const hidden = hiddenRecords({ formid, given: limits }, withTitles(db, model, formid), keys, context)
  if (!guid) {
    // The same rows without a name may well be meant to be imported twice.
    db.run('delete from imports where folder = ?', basename(folder))
    await drop(folder)
  }
  await sweepImports(folder, now, (other) => running.has(other))
  return { failed, saved, hidden }
}

/** Checks all rows before the first is stored: later they would find each other taken. */
async function prepare(
  context: Importer<CallContext>,
  model: DataModel,
  { guid, file, readRows, defaults, sent, folder }: Run,
): Promise<void> {
  const { db, now } = context
  const rows = (await readStaged(folder)).concat(await readRows())
  if (!rows.length) refuseForGood('没有收到要导入的数据，请核对已有数据后重新导入')
  const begun = JSON.stringify(defaults)
  checkCopies(rows.length, begun)
  const sound: ImportRow[][] = []
  const failed: ImportRow[] = []
  const checked = await checkRows(context, model, await fieldsOfFiles(context, model), rows)
  await eachInPieces(await groupRows(checked.rows), (group) => {
    const fault = faultIn(() => checkRowCount(group.length))
    if (fault === undefined && !group.some((row) => row.cerror_msg)) sound.push(group.map(wholeRow))
    else
      for (const row of group)
        failed.push(Object.assign(row, { cerror_msg: row.cerror_msg || (fault ?? '') }))
  })
  const files = filesOf(folder)
  await mkdir(folder, { recursive: true })
  await writeFile(files.sound, toJsonLines(sound), { flush: true })
  await writeFile(files.failed, toJsonLines(failed), { flush: true })
  const { size } = await stat(files.failed)
  const oldest = new Date(now.getTime() - keptDays * 86_400_000)
  db.run('delete from imports where begun < ?', oldest.toISOString())
  insertRow(db, 'imports', {
    folder: basename(folder),
    sent,
    defaults: begun,
    records: sound.length,
    failed_size: size,
    begun: now.toISOString(),
    name: guid,
    file: guid && fileOf(context, model, file),
  })
  await dropStaged(folder)
}

/** What has been tried is noted together with the records, so that nothing is stored twice or left out. */
async function saveRecords(
  context: Importer<CallContext>,
  model: DataModel,
  folder: string,
  { defaults, tried, failed_size }: Progress,
): Promise<void> {
  const { db, user, now, businessDate } = context
  const files = filesOf(folder)
  const recordOf = recordMaker(context, model, JSON.parse(defaults) as Record<string, unknown>)
  const saver = { person: user.code, company: user.company, now, businessDate }
  const lost = lostColumns(db, model)
  const worded = withTitles(db, model, context.formid)
  // Rows may have been written whose transaction never ended.
  await truncate(files.failed, failed_size)

  const saveSome = (groups: ImportRow[][], start: number): number => {
    const end = performance.now() + timeSlice
    let next = start
    let saved = 0
    let failed = ''
    let keys = ''
    do {
      const rows = groups[next++] ?? []
      const source = rows[0] && sourceOf(rows[0])
      const fault = faultIn(() => {
        const held = lost.find((name) => rows.some((row) => !isEmptyText(row[name])))
        if (held !== undefined) refuseLostField(held)
        const record = recordOf(rows)
        const key = saveRecord(db, worded, record, saver)
        keys += `${key}\n`
        noteNames(db, user, { model, key }, record)
        noteAction(db, {
          model: model.code,
          key,
          kind: 'add',
          text: '批量导入',
          person: user.code,
          now,
          source,
        })
      })
      if (fault === undefined) saved++
      else for (const row of rows) failed += `${JSON.stringify({ ...row, cerror_msg: fault })}\n`
    } while (next < groups.length && !mustEnd() && performance.now() < end)
    checkAnswers()
    if (failed) appendFileSync(files.failed, failed, { flush: true })
    appendFileSync(files.saved, keys)
    db.run(
      'update imports set tried = tried + ?, saved = saved + ?, failed_size = failed_size + ? where folder = ?',
      next - start,
      saved,
      Buffer.byteLength(failed),
      basename(folder),
    )
    return next
  }

  for await (const groups of batchesOf(fromJsonLines<ImportRow[]>(createReadStream(files.sound)), tried)) {
    const answers: Answers = new Map()
    for (let next = 0; next < groups.length; await yieldToOthers())
      await withQueries(context, () => whenFree(db, () => (next = saveSome(groups, next)), true), answers)
  }
  // Puts all of it on the disk, before anybody hears that it is stored: only what changes something does.
  db.run("update imports set defaults = '' where folder = ?", basename(folder))
}

/** The model may have lost them since the rows were read. */
function lostColumns(db: Db, model: DataModel): string[] {
  const { head, bodies } = lostFieldsOf(db, model)
  return [
    ...head,
    ...Object.entries(bodies).flatMap(([body, fields]) => fields.map((field) => `${body}.${field}`)),
  ]
}

async function* batchesOf(
  groups: AsyncIterable<ImportRow[]>,
  skipped: number,
): AsyncGenerator<ImportRow[][]> {
  let batch: ImportRow[][] = []
  let size = 0
  let place = 0
  for await (const group of groups) {
    if (place++ < skipped) continue
    batch.push(group)
    size += group.length
    if (size < batchSize) continue
    yield batch
    batch = []
    size = 0
  }
  if (batch.length) yield batch
}

async function groupRows(rows: readonly ImportRow[]): Promise<ImportRow[][]> {
  const groups = new Map<string, ImportRow[]>()
  await eachInPieces(rows, (row) => addTo(groups, row.link_id, row))
  return [...groups.values()]
}
