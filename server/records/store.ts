import { randomUUID } from 'node:crypto'
import { awaitsNumber } from '../../common/awaits-number'
import { isEmptyText } from '../../common/blank'
import { plainCode } from '../../common/half-width'
import { say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { RecordFromClient, RowFromClient } from '../../common/wire/record'
import { departmentOf } from '../company/colleagues'
import { lostFieldsOf } from '../company/lost-fields'
import { bodyTableOf, tableOf } from '../company/model'
import type { DataModel, ModelBody, ModelField } from '../company/model'
import { stateFieldsOf } from '../company/tables'
import type { Db, Row, Sql, SqlValue } from '../core/database'
import { timeOf } from '../core/dates'
import { refuse } from '../core/operation'
import { personName } from '../core/person-name'
import { quoteName } from '../core/quote-name'
import { insertRow, updateRow } from '../core/rows'
import { checkRules } from '../rules/rules'
import { nextNumber } from './numbers'
import { renewNames } from './renew-names'
import { changedValue } from './values'

export interface Saver {
  person: string
  /** In which they work now: new records belong to it. */
  company: string
  now: Date
  businessDate: string
  /** Changes a record on its way through approval, as far as its step allows. */
  isApprover?: boolean
}

export interface StoredRecord {
  head: Row
  bodies: Record<string, Row[]>
}

/** A record is saved and read in one go, while everybody else waits. */
export const mostRecordLines = 10_000

export function checkRowCount(count: number): void {
  if (count > mostRecordLines) refuse(say`一张单据最多 ${mostRecordLines} 行明细，请分成几张单据`)
}

export function readRecord(db: Db, model: DataModel, key: string): StoredRecord | undefined {
  const head = readHead(db, model, key)
  if (!head) return undefined
  // A model that has lost its approval or audit keeps the columns.
  for (const name of ['cversion', 'cstate', 'cvery'] as const)
    if (!stateFieldsOf(model).includes(name)) delete head[name]
  const bodies = (model.bodies ?? []).map((body) => [
    body.name,
    db.all(`select * from ${bodyTableOf(body)} where headid = ? order by line_sortno, linekey`, key),
  ])
  return { head, bodies: Object.fromEntries(bodies) as StoredRecord['bodies'] }
}

/** Texts can be long, so who needs a few columns names them. */
export function readHead(
  db: Db,
  model: DataModel,
  key: string,
  columns?: readonly string[],
): Row | undefined {
  const selected = columns?.map(quoteName).join(', ') ?? '*'
  return db.one(`select ${selected} from ${tableOf(model)} where keyid = ?`, key)
}

/** Writes what the approval flow or the audit says about a record; its content and change stamp stay. */
export function setState(
  db: Db,
  model: DataModel,
  key: string,
  state: { cversion?: string; cstate?: string; cvery?: string },
): void {
  updateRow(db, tableOf(model), { keyid: key }, state)
}

/** Stores a new or changed record, all of it or nothing, and returns its key. */
export function saveRecord(db: Db, model: DataModel, received: RecordFromClient, saver: Saver): string {
  return db.transaction(() => {
    const asked = String(received.head.keyid ?? '')
    const stored = asked
      ? (readHead(db, model, asked) ??
        refuse(say`这张${model.title}已被删除，不能保存。您填写的内容还在本页，如仍需要，请另开一页新增`))
      : undefined
    if (stored) {
      checkStamp(db, stored, received.head.zolva_timstamp)
      if (!saver.isApprover) checkOpen(model, stored)
    }
    const changed = changedValues(model.fields, received.head, stored)
    const values = {
      ...changed,
      [model.key]: keyValue(db, model, changed[model.key], stored, saver),
      zolva_timstamp: nextStamp(stored, saver),
    }
    const key = asked || randomUUID()
    if (stored) updateRow(db, tableOf(model), { keyid: key }, values)
    else
      insertRow(db, tableOf(model), {
        ...values,
        keyid: key,
        zolva_maker: saver.person,
        zolva_company: saver.company,
        zolva_department: departmentOf(db, saver.person),
      })
    let count = 0
    for (const body of model.bodies ?? []) {
      dropRows(db, body, key, received.deleted[body.name] ?? [])
      mergeRows(db, body, key, received.bodies[body.name] ?? [])
      const { length } = rowKeysOf(db, body, key)
      if (body.required && !length) refuse(say`“${body.title}”不能为空`)
      count += length
    }
    checkRowCount(count)
    renewNames(db, model, key, received)
    checkRules(db, model, key)
    return key
  })
}

/**
 * A form may still ask for a field that its model has lost. The table keeps the column, but nobody would read what is
 * entered there. What comes back as it is stored was read there, and nobody has touched it.
 */
export function refuseLost(db: Db, model: DataModel, { head, bodies }: RecordFromClient): void {
  const lost = lostFieldsOf(db, model)
  const keyid = String(head.keyid ?? '')
  refuseEntries(lost.head, [head], () => readHead(db, model, keyid))
  for (const [name, fields] of Object.entries(lost.bodies))
    refuseEntries(fields, bodies[name] ?? [], ({ linekey }) =>
      db.one(
        `select * from ${bodyTableOf({ name })} where linekey = ? and headid = ?`,
        lineKey(linekey),
        keyid,
      ),
    )
}

function refuseEntries(
  lost: readonly string[],
  rows: readonly RowFromClient[],
  storedOf: (row: RowFromClient) => Row | undefined,
): void {
  for (const row of rows) {
    const filled = lost.filter((name) => !isEmptyText(row[name]))
    const stored = filled.length ? storedOf(row) : undefined
    const entered = filled.find((name) => !stored || plainText(row[name]) !== plainText(stored[name]))
    if (entered !== undefined) refuseLostField(entered)
  }
}

export const refuseLostField = (name: string): never =>
  refuse(
    say`字段“${name}”已不在数据模型中，填写的内容无法保存。请重新打开表单，仍有这个字段时请联系表单的设计人员`,
  )

/** Nobody knows the type of a lost field any more, and clients write days with "/". */
const plainText = (value: unknown): string => String(value).replaceAll('/', '-')

export function deleteRecord(db: Db, model: DataModel, key: string): void {
  const stored =
    readHead(db, model, key, ['keyid', ...stateFieldsOf(model)]) ?? refuse(say`这张${model.title}已被删除`)
  checkOpen(model, stored)
  db.run(`delete from ${tableOf(model)} where keyid = ?`, key)
}

/** Where the neighbour's name lies from the current one, and in which order it is the first. */
const directions: ReadonlyMap<string, readonly [side: string, order: string]> = new Map([
  ['first', ['', 'asc']],
  ['prev', ['<', 'desc']],
  ['next', ['>', 'asc']],
  ['last', ['', 'desc']],
])

/** The key of the record that is first, before, behind or last in the order of their names. */
export function neighbourOf(
  db: Db,
  model: DataModel,
  { key, direction, visible = { text: '1', values: [] } }: { key: string; direction: string; visible?: Sql },
): string | undefined {
  const name = quoteName(model.key)
  const [side, order] = directions.get(direction) ?? refuse('翻页方向无效')
  const table = tableOf(model)
  // Without a record on the page, "next" begins at the first one and "prev" at the last.
  const current = side
    ? db.one<{ name: SqlValue }>(`select ${name} as name from ${table} where keyid = ?`, key)
    : undefined
  return db.value(
    `select keyid from ${table} where ${visible.text} ${current ? `and ${name} ${side} ?` : ''}
     order by ${name} ${order} limit 1`,
    ...visible.values,
    ...(current ? [current.name] : []),
  )
}

/** Two people edit one record: the second to save would undo what the first one wrote. */
export function checkStamp(db: Db, stored: Row, received: unknown): void {
  const change = changeSince(db, stored, received)
  if (!change) return
  const fault = say`${change}，不能覆盖。您填写的内容还在本页：请记下改动，放弃后在最新的内容上重新修改`
  // The form of a new record whose save was not answered doesn't know where it is.
  refuse(received === '' ? say`这份暂存数据已经保存为单据，${fault}` : fault, {
    result: { KeyID: stored.keyid },
  })
}

/** Nobody decides on content that they haven't seen. A decision that was held up may come after their own changes. */
export function checkShown(db: Db, stored: Row, received: string): void {
  const change = received && changeSince(db, stored, received)
  if (change) refuse(say`${change}，操作没有进行。请核对最新的内容后再操作`)
}

/** Who has changed the record since it had the stamp that was sent. */
function changeSince(db: Db, stored: Row, received: unknown): Words | undefined {
  // Scripts that save without a stamp mean to write in any case.
  if (received === undefined || received === null || String(received) === stored.zolva_timstamp)
    return undefined
  const [, time] = String(stored.zolva_timstamp).split(' ')
  return time
    ? say`数据已由${typed(personName(db, personIn(stored)))}于 ${timeOf(time)} 修改`
    : say`数据已被修改`
}

const personIn = ({ zolva_timstamp: stamp }: Row): string => String(stamp).split(' ')[2] ?? ''

/** The count tells two changes within one moment apart; time and person are for the message. */
function nextStamp(stored: Row | undefined, { now, person }: Saver): string {
  return `${parseInt(String(stored?.zolva_timstamp ?? 0), 10) + 1} ${now.toISOString()} ${person}`
}

/** The approval states in which a record is out of its writer's hands. */
export const settledStates = ['提交', '审批中', '通过']

/** What others approve, have approved or have audited is not changed under their hands. */
export function checkOpen(model: DataModel, stored: Row): void {
  if (model.audit && stored.cvery) refuse(say`这张${model.title}已审核，不能修改或删除`)
  if (model.flow && settledStates.includes(String(stored.cstate))) {
    refuse(
      stored.cstate === '通过'
        ? say`这张${model.title}已通过审批，不能修改或删除`
        : say`这张${model.title}正在审批，不能修改或删除。请提交人撤销后再试`,
    )
  }
}

/** What is no field of the model is left aside. */
const changedValues = (fields: readonly ModelField[], received: RowFromClient, stored: Row = {}): Row =>
  Object.fromEntries(
    fields.flatMap((field) => {
      const { [field.name]: value } = received
      const { [field.name]: before } = stored
      return value === undefined ? [] : [[field.name, changedValue(field, value, before)]]
    }),
  )

/** The value that names the record to people: always there, and never twice. */
function keyValue(
  db: Db,
  model: DataModel,
  received: SqlValue | undefined,
  stored: Row | undefined,
  saver: Saver,
) {
  // Nobody sees blanks around a code or the width of its letters, and would find the record without them.
  const isTyped = typeof received === 'string' && received !== stored?.[model.key]
  const given = isTyped ? plainCode(received.trim()) : received
  const isOpen = given === undefined || given === '' || given === awaitsNumber
  const value = isOpen ? stored?.[model.key] : given
  const { title = '' } = model.fields.find((field) => field.name === model.key) ?? {}
  if (value === undefined || value === null) {
    return model.numbering
      ? nextNumber(db, model, model.numbering, saver.businessDate)
      : refuse(say`“${title}”不能为空`)
  }
  const isNew = value !== stored?.[model.key]
  return isNew && hasTwin(db, model, value, stored?.keyid ?? '')
    ? refuse(say`${title}“${typed(shortened(String(value).trim()))}”已经存在`)
    : value
}

/** Blanks of keyboards, of Chinese input methods and of pasted cells. */
const blanks = [' ', '\u3000', '\u00a0', '\t', '\n', '\r']

const nextCharacter = (character: string) => String.fromCharCode(character.charCodeAt(0) + 1)

/** Whether another record has the name, or one that differs only in the blanks around it, which nobody sees. */
function hasTwin(db: Db, model: DataModel, value: SqlValue, keyid: SqlValue): boolean {
  const key = quoteName(model.key)
  const bare = typeof value === 'string' ? value.trim() : value
  // Each beginning finds its few rows by the index, where "C ", " C" and "C" lie apart.
  const beginnings = typeof bare === 'string' ? ['', bare] : []
  const ranges = beginnings.flatMap((before) =>
    blanks.map((blank) => [before + blank, before + nextCharacter(blank)]),
  )
  const tests = [
    `${key} in (?, ?)`,
    ...ranges.map(() => `(${key} >= ? and ${key} < ? and trim(${key}, ?) = ?)`),
  ]
  return db.has(
    `select 1 from ${tableOf(model)} where keyid <> ? and (${tests.join(' or ')})`,
    ...[keyid, value, bare, ...ranges.flatMap((range) => [...range, blanks.join(''), bare])],
  )
}

function dropRows(db: Db, body: ModelBody, headid: string, rows: RowFromClient[]): void {
  if (!rows.length) return
  db.run(
    `delete from ${bodyTableOf(body)} where linekey in (select value from json_each(?)) and headid = ?`,
    JSON.stringify(rows.map(({ linekey }) => lineKey(linekey))),
    headid,
  )
}

/** Rows that the record has are changed where the client says something; all others are new. */
function mergeRows(db: Db, body: ModelBody, headid: string, rows: RowFromClient[]): void {
  const table = bodyTableOf(body)
  const kept = new Set(rowKeysOf(db, body, headid))
  let last = lastPlace(db, table, headid)
  for (const row of rows) {
    const key = lineKey(row.linekey)
    const stored = kept.has(key) ? db.one(`select * from ${table} where linekey = ?`, key) : undefined
    const values = changedValues(body.fields, row, stored)
    const place = isEmptyText(row.line_sortno) ? NaN : Number(row.line_sortno)
    if (Number.isFinite(place)) {
      values.line_sortno = place
      last = Math.max(last, place)
    }
    if (kept.has(key)) updateRow(db, table, { linekey: key }, values)
    else insertRow(db, table, { line_sortno: values.line_sortno ?? (last += 5), ...values, headid })
  }
}

export function rowKeysOf(db: Db, body: Pick<ModelBody, 'name'>, headid: string): number[] {
  return db.list<number>(`select linekey from ${bodyTableOf(body)} where headid = ?`, headid)
}

const lineKey = (value: unknown) => Number(value || 0) || 0

function lastPlace(db: Db, table: string, headid: string): number {
  return (
    db.value<number | null>(`select max(line_sortno) as last from ${table} where headid = ?`, headid) ?? 0
  )
}
