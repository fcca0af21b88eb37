import { createHash } from 'node:crypto'
import type { RecordFromClient, RowFromClient } from '../../common/wire/record'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { checkStamp, readHead, rowKeysOf, type Saver } from './store'

/** A form names all its saves from 新增 or 修改 until one is answered by one key, and counts them. */
interface Attempt {
  editkey: string
  attempt: number
  /** The record was put aside as a draft: earlier edits of it, each with the last save that the draft knows of. */
  unanswered?: Record<string, unknown>
  /** Files that the save removes. */
  removed?: readonly string[]
}

interface EarlierSave {
  attempt: number
  record_key: string
  /** Empty for a window that has not seen what is stored. */
  stamp: string
  added: string
  content: string
}

type RowsByBody = Record<string, RowFromClient[]>

const keptDays = 30

/**
 * Saves so that a form which never got its answer may send its record again, changed or not: the repeat takes the
 * place of what the earlier attempt stored. Gives the record's key.
 */
export function saveRecordOnce(
  db: Db,
  model: DataModel,
  received: RecordFromClient,
  { editkey, attempt, unanswered = {}, removed = [], person, now }: Attempt & Saver,
  save: (received: RecordFromClient) => string,
): string {
  if (!editkey) return save(received)
  const asked = String(received.head.keyid ?? '')
  const saveOf = (edit: string) =>
    db.one<EarlierSave>(
      'select * from saves where editkey = ? and person = ? and model = ? and asked_key = ?',
      ...[edit, person, model.code, asked],
    )
  const storedBy = (save?: EarlierSave) =>
    save && readHead(db, model, save.record_key, ['keyid', 'zolva_timstamp'])
  const note = (edit: string, { attempt, record_key, stamp, added, content }: EarlierSave) =>
    db.run(
      'insert or replace into saves values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)',
      ...[edit, person, model.code, asked],
      ...[attempt, record_key, stamp, added, now.toISOString(), content],
    )

  const own = saveOf(editkey)
  // An attempt that was held up on its way must not undo a later one.
  if (own && own.attempt >= attempt) return own.record_key
  const content = createHash('sha256')
    .update(JSON.stringify([received, removed]))
    .digest('base64')
  const repeated = own?.content === content && storedBy(own)
  if (repeated) {
    checkStamp(db, repeated, own.stamp)
    note(editkey, { ...own, attempt })
    return own.record_key
  }
  const former = Object.entries(unanswered)
    .filter(([edit]) => edit !== editkey)
    .map(([edit, last]) => ({ edit, last: Number(last) || 0, save: saveOf(edit) }))
  const known = former.map(({ last, save }) => save && (save.attempt > last ? { ...save, stamp: '' } : save))
  // Whoever has deleted what was stored wants it anew.
  const earlier = [own, ...known.reverse()].find(storedBy)

  const before = (model.bodies ?? []).map(
    (body) => [body, new Set(rowKeysOf(db, body, earlier?.record_key ?? asked))] as const,
  )
  const key = save(earlier ? inPlaceOf(earlier, received) : received)
  const head = readHead(db, model, key, ['zolva_timstamp'])
  const added = before.map(([body, known]) => [
    body.name,
    rowKeysOf(db, body, key).flatMap((linekey) => (known.has(linekey) ? [] : { linekey })),
  ])
  db.run(
    `delete from saves where saved < ?
     and editkey not in (
       select edit.key from drafts, json_each(iif(json_valid(unanswered), unanswered, '{}')) as edit
     )`,
    new Date(now.getTime() - keptDays * 86_400_000).toISOString(),
  )
  const stored = { record_key: key, stamp: String(head?.zolva_timstamp), content }
  note(editkey, { ...stored, attempt, added: JSON.stringify(Object.fromEntries(added)) })
  // What is still on its way comes too late, and a window that is still open has not seen this content.
  for (const { edit, last } of former)
    note(edit, { ...stored, attempt: last, stamp: '', added: '{}', content: '' })
  return key
}

/** The form still holds its new rows as new, so those made of them go. What others saved since is still protected. */
function inPlaceOf({ record_key, stamp, added }: EarlierSave, received: RecordFromClient): RecordFromClient {
  const deleted = { ...received.deleted }
  for (const [body, rows] of Object.entries(JSON.parse(added) as RowsByBody)) {
    deleted[body] = [...(deleted[body] ?? []), ...rows]
  }
  return { ...received, head: { ...received.head, keyid: record_key, zolva_timstamp: stamp }, deleted }
}
