import { createHash, randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { refuse, type CallContext } from '../core/operation'
import { megabyte } from '../core/quota'
import { fromJsonLines, toJsonLines } from '../files/json-lines'
import { rowCounter, tooMuch, type SheetRow } from './limits'

const staleAfter = 7 * 86_400_000
/** Of one person, on the disk. */
const mostStaged = 1024 * megabyte
const unfinished = '.begun'

export const digest = (value: unknown) => createHash('sha256').update(JSON.stringify(value)).digest('hex')
const ownerLength = 16

/**
 * Where an import keeps its rows until its save is over, and after that those that failed: on the disk, where they
 * outlast a restart. The name begins with whose it is.
 */
export function importFolder({ settings, user }: CallContext, ...names: string[]): string {
  const name = `${digest(user.code).slice(0, ownerLength)}-${digest(names)}`
  return join(settings.dataFolder, 'imports', 'staged', name)
}

/** What the folders of one person's imports begin with. */
export const ownerOf = (folder: string) => basename(folder).slice(0, ownerLength)

const filesIn = (folder: string) => readdir(folder).catch((): string[] => [])

async function sizeOf(folder: string): Promise<number> {
  let size = 0
  for (const file of await filesIn(folder))
    size += (await stat(join(folder, file)).catch(() => undefined))?.size ?? 0
  return size
}

/**
 * Keeps rows that come before their save. No request says how many there are, so none may get lost unnoticed: the file
 * is there before its rows are read, and when they are refused, it stays unfinished.
 */
export async function stageRows(folder: string, readRows: () => Promise<SheetRow[]>): Promise<void> {
  await mkdir(folder, { recursive: true })
  const place = String((await filesIn(folder)).length).padStart(6, '0')
  const path = join(folder, `${place} ${randomUUID()}`)
  await writeFile(path + unfinished, '')
  if ((await sizeOf(folder)) > mostStaged) tooMuch()
  await writeFile(path + unfinished, toJsonLines(await readRows()), { flush: true })
  await rename(path + unfinished, path)
}

const isStaged = (file: string) => /^\d/.test(file)

/** All rows or a refusal. */
export async function readStaged(folder: string): Promise<SheetRow[]> {
  const files = (await filesIn(folder)).filter(isStaged).sort()
  if (files.some((file) => file.endsWith(unfinished)))
    refuseForGood('部分数据没有收到，未导入任何数据，请重新导入')
  const count = rowCounter()
  const rows: SheetRow[] = []
  for (const file of files) {
    for await (const row of fromJsonLines<SheetRow>(createReadStream(join(folder, file))))
      rows.push(count(row))
  }
  return rows
}

/** Tells the client that no repeat will be served. */
export const refuseForGood = (message: string) => refuse(message, { isover: true })

export async function dropStaged(folder: string): Promise<void> {
  for (const file of (await filesIn(folder)).filter(isStaged)) await drop(join(folder, file))
}

/** Drops what is old, and the oldest imports of those who have too much. */
export async function sweepImports(
  folder: string,
  now: Date,
  isRunning: (folder: string) => boolean,
): Promise<void> {
  const all = dirname(folder)
  const found: { path: string; changed: number }[] = []
  for (const name of await filesIn(all)) {
    const path = join(all, name)
    const changed = (await stat(path).catch(() => undefined))?.mtimeMs
    if (changed !== undefined && path !== folder && !isRunning(path)) found.push({ path, changed })
  }
  let size = await sizeOf(folder)
  for (const { path, changed } of found.sort((one, other) => other.changed - one.changed)) {
    if (now.getTime() - changed > staleAfter) await drop(path)
    else if (ownerOf(path) === ownerOf(folder) && (size += await sizeOf(path)) > mostStaged) await empty(path)
  }
}

/** More of its rows may be on their way, and must not pass for all of them. */
async function empty(folder: string): Promise<void> {
  const lost = `0${unfinished}`
  await writeFile(join(folder, lost), '')
  for (const file of await filesIn(folder)) if (file !== lost) await drop(join(folder, file))
}

export const drop = (path: string) => rm(path, { recursive: true, force: true })
