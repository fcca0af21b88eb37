import { say, typed } from '../../common/sentence'
import { companyFiles, type LaterSave } from '../../common/wire/stamp'
import type { Db, Row } from './database'
import { timeOf } from './dates'
import { making, madeOnce } from './made-once'
import { refuse, text, type CallContext, type ValuesOf } from './operation'
import { personName } from './person-name'
import { equations, insertRow, updateRow } from './rows'

/** Something that designers share: a row that counts its saves in the columns `stamp`, `saved` and `saver`. */
export interface SharedRow {
  table: string
  key: Record<string, string>
  /** What these columns begin with, where a part of the row is saved by itself. */
  part?: string
}

/** What a save takes along; see `common/wire/stamp.ts`. */
export const stamped = { stamp: text, ...making }
export type SentSave = ValuesOf<typeof stamped>

const findRow = (db: Db, { table, key }: SharedRow, columns = '*') =>
  db.one(`select ${columns} from ${table} where ${equations(key).join(' and ')}`, ...Object.values(key))

/** What the designer's page sends back with the next save; see `common/wire/stamp.ts`. */
export function stampOf(db: Db, row: SharedRow): string {
  return String(findRow(db, row, `${row.part ?? ''}stamp as stamp`)?.stamp ?? 0)
}

/** Nobody has saved what is not there, or not any more. */
function lastSave(stored: Row | undefined, { part = '' }: SharedRow) {
  const textOf = (column: string) => String(stored?.[part + column] ?? '')
  return { stamp: textOf('stamp') || '0', saved: textOf('saved'), saver: textOf('saver') }
}

/** For a designer who has not seen what was saved last. */
function refuseUnseen(db: Db, { stamp, saved, saver }: ReturnType<typeof lastSave>): never {
  const time = saved && timeOf(saved)
  // Nobody saves what follows its file.
  const changed: LaterSave = { stamp, person: personName(db, saver || (saved && companyFiles)), time }
  const event = changed.person
    ? say`打开后，该内容已由${typed(changed.person)}于 ${time} 保存过。您的修改还在本页`
    : say`打开后，该内容已被删除。您的修改还在本页`
  return refuse(event, { changed })
}

/** Before something is deleted or published as it is stored: another page may have saved since the stamp that was sent. */
export function checkSeen(db: Db, row: SharedRow, sent: string): void {
  const stored = findRow(db, row)
  const last = lastSave(stored, row)
  if (stored && sent && sent !== last.stamp) refuseUnseen(db, last)
}

type Saver = Pick<CallContext, 'db' | 'user' | 'now'>

/** What a try has stored. */
interface OwnSave {
  key: SharedRow['key']
  stamp: string
  isNew: boolean
}

/** Stores these columns, unless somebody else has done so since the stamp that was sent. Gives the next stamp. */
export const saveShared = (
  row: SharedRow,
  columns: Row,
  { stamp, ...tries }: SentSave,
  context: Saver,
): string =>
  saveSharedOnce(row, tries, context, (former) => storeSeen(row, columns, [stamp, former?.stamp], context))

/** Stores something new under a key that nobody has taken. */
export const addShared = (
  row: SharedRow,
  columns: Row,
  tries: ValuesOf<typeof making>,
  context: Saver,
): string =>
  saveSharedOnce(row, tries, context, (former) => {
    if (!former && findRow(context.db, row)) refuse('该编号已被使用，请换一个编号')
    return storeSeen(row, columns, [former?.stamp], context)
  })

/** A page that got no answer doesn't know its own save: the next try hears of the former one. */
function saveSharedOnce(
  row: SharedRow,
  tries: ValuesOf<typeof making>,
  context: Saver,
  store: (former?: OwnSave) => string,
): string {
  // Each table has its own, so that a key never means a row of another one.
  const newid = tries.newid && `${row.table} ${tries.newid}`
  const saved = madeOnce({ ...tries, newid }, context, (made) => {
    const former = made ? (JSON.parse(made) as OwnSave) : undefined
    const isFollowed = former && (hasKey(row, former) || rename(context.db, row, former))
    const isNew = isFollowed ? former.isNew : !findRow(context.db, row)
    const stamp = store(isFollowed ? former : undefined)
    return JSON.stringify({ key: row.key, stamp, isNew } satisfies OwnSave)
  })
  return (JSON.parse(saved) as OwnSave).stamp
}

const hasKey = ({ key }: SharedRow, save: OwnSave) =>
  Object.entries(key).every(([name, value]) => save.key[name] === value)

/** Gives what a try has made the key that its designer has chosen since, if that is free and nobody has gone on with it. */
function rename(db: Db, row: SharedRow, { key, stamp, isNew }: OwnSave): boolean {
  const made = findRow(db, { ...row, key })
  if (!isNew || !made || savesOf(made) !== Number(stamp) || findRow(db, row)) return false
  updateRow(db, row.table, key, row.key)
  return true
}

/** Those of all its parts. */
const savesOf = (stored: Row): number =>
  Object.entries(stored).reduce(
    (sum, [name, value]) => (name.endsWith('stamp') ? sum + Number(value) : sum),
    0,
  )

/** Without any known stamp the columns are stored in any case. */
function storeSeen(
  row: SharedRow,
  columns: Row,
  seen: (string | undefined)[],
  { db, user, now }: Saver,
): string {
  const { table, key, part = '' } = row
  const stored = findRow(db, row)
  const last = lastSave(stored, row)
  const isSame = Object.entries(columns).every(([name, value]) => stored?.[name] === value)
  // Whoever got no answer saves it again.
  if (isSame && last.saver === user.code) return last.stamp
  if (seen.some(Boolean) && !seen.includes(last.stamp)) refuseUnseen(db, last)

  const next = Number(last.stamp) + 1
  const count = { [`${part}stamp`]: next, [`${part}saved`]: timeOf(now), [`${part}saver`]: user.code }
  if (stored) updateRow(db, table, key, { ...columns, ...count })
  else insertRow(db, table, { ...key, ...columns, ...count })
  return String(next)
}
