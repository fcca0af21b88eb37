// Runs before anything is installed, so it uses Node.js alone.
import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'

/**
 * What the process that holds a lock says of itself in the file `holder`: it has the file `lock` open. Its number alone
 * proves nothing, since after a crash it may be another process's. Only Linux tells which files a process has open, and
 * of another user's process not even that: `ofAnyUser` believes those.
 */
export function holderOf(lock, holder, { ofAnyUser = false } = {}) {
  if (!existsSync(lock) || !existsSync(holder)) return undefined
  try {
    const said = readFileSync(holder, 'utf8')
    const id = Number(/\d+/.exec(said)?.[0])
    process.kill(id, 0)
    if (!existsSync('/proc/self/fd')) return said
    const { dev, ino } = statSync(lock)
    const isLock = (file) => file?.dev === dev && file.ino === ino
    const opened = readdirSync(`/proc/${id}/fd`).map((name) => `/proc/${id}/fd/${name}`)
    return opened.some((file) => isLock(statSync(file, { throwIfNoEntry: false }))) ? said : undefined
  } catch (error) {
    return ofAnyUser && ['EPERM', 'EACCES'].includes(error.code) ? 'a process of another user' : undefined
  }
}

/** In milliseconds; longer than a process takes from looking at the holder to naming itself. */
const pause = 300

/**
 * Does work that only one process at a time may do; `folder` keeps the lock. Whoever finds it free names itself, and has
 * it when nobody else has done so a moment later. So it needs no clearing up after a process that was killed.
 */
export function inTurn(folder, work) {
  mkdirSync(folder, { recursive: true })
  const [lock, holder] = ['lock', 'holder.txt'].map((name) => join(folder, name))
  const own = `process ${process.pid}, ${new Date().toISOString()}`
  let opened
  let told
  for (let current = holderOf(lock, holder); current !== own; current = holderOf(lock, holder)) {
    if (!current) {
      opened ??= openSync(lock, 'a')
      writeFileSync(holder, own)
    } else if (current !== told) {
      told = current
      console.log(`Waiting for another start, which installs or builds (${current})…`)
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause)
  }
  try {
    return work()
  } finally {
    rmSync(holder)
    closeSync(opened)
  }
}
