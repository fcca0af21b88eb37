import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { readHead, rowKeysOf, type Saver, type SentRecord, type SentRow } from './store'

/** A form names all its saves from 新增 or 修改 until one is answered by one key, and counts them. */
export interface Attempt {
  editkey: string
  attempt: number
}

interface EarlierSave {
  attempt: number
  record_key: string
  stamp: string
  added: string
}

type RowsByBody = Record<string, SentRow[]>

const keptDays = 30

/**
 * Saves so that a form which never got its answer may send its record again, changed or not: the repeat takes the
 * place of what the earlier attempt stored. Gives the record's key.
 */
export function saveOnce(
  db: Db,
  model: DataModel,
  sent: SentRecord,
  { editkey, attempt, person, now }: Attempt & Saver,
  save: (sent: SentRecord) => string,
): string {
  if (!editkey) return save(sent)
  const asked = String(sent.head.keyid ?? '')
  const editing = [editkey, person, model.code, asked]
  const earlier = db.one<EarlierSave>(
    'select * from saves where editkey = ? and person = ? and model = ? and asked_key = ?',
    ...editing,
  )
  // An attempt that was held up on its way must not undo a later one.
  if (earlier && earlier.attempt >= attempt) return earlier.record_key

  const before = (model.bodies ?? []).map(
    (body) => [body, new Set(rowKeysOf(db, body, earlier?.record_key ?? asked))] as const,
  )
  const key = save(earlier ? inPlaceOf(earlier, sent) : sent)
  const head = readHead(db, model, key, ['zolva_timstamp'])
  const added = before.map(([body, known]) => [
    body.name,
    rowKeysOf(db, body, key).flatMap((linekey) => (known.has(linekey) ? [] : { linekey })),
  ])
  db.run('delete from saves where saved < ?', new Date(now.getTime() - keptDays * 86_400_000).toISOString())
  db.run(
    'insert or replace into saves values (?, ?, ?, ?, ?, ?, ?, ?, ?)',
    ...editing,
    attempt,
    key,
    String(head?.zolva_timstamp),
    JSON.stringify(Object.fromEntries(added)),
    now.toISOString(),
  )
  return key
}

/** The form still holds its new rows as new, so those made of them go. What others saved since is still protected. */
function inPlaceOf({ record_key, stamp, added }: EarlierSave, sent: SentRecord): SentRecord {
  const deleted = { ...sent.deleted }
  for (const [body, rows] of Object.entries(JSON.parse(added) as RowsByBody)) {
    deleted[body] = [...(deleted[body] ?? []), ...rows]
  }
  return { ...sent, head: { ...sent.head, keyid: record_key, zolva_timstamp: stamp }, deleted }
}
