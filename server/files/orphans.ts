/** Uploads that nothing names: their record was never saved, or has been saved without them or deleted since. */
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import type { Db } from '../core/database'
import { yieldToOthers } from '../core/pace'
import { holdersOf } from './holders'
import type { FileRow } from './owners'
import { fileStore } from './store'

const day = 24 * 3600_000
/** Phones send what they kept for 30 days, and a form that still names a file may stay open for as long. */
const keptFor = 35 * day
const firstPause = 3600_000
const pause = 7 * day

const script = fileURLToPath(new URL('find-orphans.mjs', import.meta.url))

/** From now on removes them once a week. Gives what ends that. */
export function keepRemovingOrphans(db: Db, dataFolder: string): () => void {
  const ending = new AbortController()
  let timer = waitFor(firstPause)

  function waitFor(time: number): NodeJS.Timeout {
    return setTimeout(() => void remove(), time).unref()
  }

  async function remove(): Promise<void> {
    await removeOrphans(db, dataFolder, new Date(), ending.signal).catch((error: unknown) => {
      if (!ending.signal.aborted) console.error('Uploads without a record could not be removed', error)
    })
    if (!ending.signal.aborted) timer = waitFor(pause)
  }

  return () => {
    ending.abort()
    clearTimeout(timer)
  }
}

export async function removeOrphans(
  db: Db,
  dataFolder: string,
  now: Date,
  signal?: AbortSignal,
): Promise<void> {
  const before = new Date(now.getTime() - keptFor)
  const store = fileStore(join(dataFolder, 'files'))
  await store.sweep(now)
  noteUnnamed(db, await findUnnamed(db, signal), now)
  const due = db.list("select id from files where unnamed <> '' and unnamed < ?", before.toISOString())
  for (const id of due) {
    signal?.throwIfAborted()
    const file = db.one<FileRow>('select * from files where id = ?', id)
    // A page that was open all the time may just have saved what names it.
    if (!file || holdersOf(db, file).length || isInDraft(db, file)) continue
    db.run('delete from files where id = ?', id)
    db.run('delete from record_files where name in (?, ?)', id, file.record_key)
    const path = store.pathOf(file.stored_name)
    if (path) await store.drop(path)
    await yieldToOthers()
  }
  await store.dropUnknown((names) => unknownOf(db, names), before, signal)
}

async function findUnnamed(db: Db, signal?: AbortSignal): Promise<string[]> {
  const file = db.value("select file from pragma_database_list where name = 'main'") ?? ''
  const { stdout } = await promisify(execFile)(process.execPath, [script, file], {
    signal,
    maxBuffer: Infinity,
  })
  return JSON.parse(stdout) as string[]
}

/** From the first time that nothing names a file, until something does again. */
function noteUnnamed(db: Db, ids: readonly string[], now: Date): void {
  const found = JSON.stringify(ids)
  db.run(
    "update files set unnamed = '' where unnamed <> '' and id not in (select value from json_each(?))",
    found,
  )
  db.run(
    "update files set unnamed = ? where unnamed = '' and id in (select value from json_each(?))",
    now.toISOString(),
    found,
  )
}

const isInDraft = (db: Db, { id, record_key }: Pick<FileRow, 'id' | 'record_key'>): boolean =>
  db.has('select 1 from drafts where instr(content, ?) or instr(content, ?)', id, record_key)

function unknownOf(db: Db, names: readonly string[]): string[] {
  return db.list(
    'select value as name from json_each(?) where value not in (select stored_name from files)',
    JSON.stringify(names),
  )
}
