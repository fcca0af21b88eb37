/** Uploads for records that nobody saved: no page shows them any more, so nobody could delete them. */
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import type { Db } from '../core/database'
import { yieldToOthers } from '../core/pace'
import type { FileRow } from './owners'
import { fileStore } from './store'

const day = 24 * 3600_000
/** Phones send what they kept for 30 days, and a form may stay open for as long. */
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
  const begun = lastChange(db)
  await store.sweep(now)
  for (const id of await findOrphans(db, before, signal)) {
    signal?.throwIfAborted()
    const file = db.one<FileRow>('select * from files where id = ?', id)
    // A page that was open all the time may just have saved what names it: next time tells.
    if (!file || hasSaved(db, file.maker, begun)) continue
    db.run('delete from files where id = ?', id)
    const path = store.pathOf(file.stored_name)
    if (path) await store.drop(path)
    await yieldToOthers()
  }
  await store.dropUnknown((names) => unknownOf(db, names), before, signal)
}

async function findOrphans(db: Db, before: Date, signal?: AbortSignal): Promise<string[]> {
  const file =
    db.one<{ file: string }>("select file from pragma_database_list where name = 'main'")?.file ?? ''
  const { stdout } = await promisify(execFile)(process.execPath, [script, file, before.toISOString()], {
    signal,
  })
  return JSON.parse(stdout) as string[]
}

interface Change {
  entry: number
  time: string
}

const lastChange = (db: Db): Change => ({
  entry: db.one<{ id: number | null }>('select max(id) as id from record_log')?.id ?? 0,
  time: new Date().toISOString(),
})

const hasSaved = (db: Db, person: string, { entry, time }: Change): boolean =>
  (db.one('select 1 from record_log where id > ? and person = ?', entry, person) ??
    db.one('select 1 from drafts where person = ? and changed >= ?', person, time)) !== undefined

function unknownOf(db: Db, names: readonly string[]): string[] {
  return db
    .all<{ name: string }>(
      'select value as name from json_each(?) where value not in (select stored_name from files)',
      JSON.stringify(names),
    )
    .map(({ name }) => name)
}
