import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'
import { timeOf } from './dates'
import { StartFailure } from './start-failure'

/** In milliseconds: a server that is started anew may still be ending. */
const patience = 2000

/**
 * Keeps a second server away from a data folder: each would overwrite what the other remembers. The lock is one of the
 * operating system's on an open file, so it ends with its process, however that ends. `scripts/reset.mjs` asks for it
 * too, by the names of both files.
 */
export function lockFolder(folder: string, port: number): void {
  const holder = join(folder, 'server.txt')
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const lock = new Database(join(folder, 'server.lock'), { timeout: patience })
    lock.exec('begin exclusive')
    held.add(lock)
    writeFileSync(holder, `process ${process.pid}, port ${port}, started ${timeOf(new Date())}`)
  } catch (error) {
    const { code, message } = error as { code?: string; message: string }
    throw new StartFailure(
      code === 'SQLITE_BUSY'
        ? `${folder} is in use by another server (${readFileSync(holder, 'utf8')}): stop that one, or choose another folder with DATA_DIR`
        : `${folder} can't be used: ${message}. Choose another folder with DATA_DIR`,
    )
  }
}

/** Open until the end of the process: without a reference the file would be closed some day. */
const held = new Set<Database.Database>()
