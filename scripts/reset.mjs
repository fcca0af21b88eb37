/*
 * Moves a server's data into a new folder beside the old one, named by the time, so that the next
 * start begins without any. It first asks whether a server holds the folder, and only then touches
 * the names on a fixed list. What it finds is moved, not thrown away, and the last message tells
 * how to bring it back.
 */
import { cpSync, existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { holderOf } from './taking-turns.mjs'
import { dataFolder, stop } from './tools.mjs'

// The keys stay: other programs share them. Nothing else in the folder is touched.
const database = ['platform.db', 'platform.db-wal', 'platform.db-shm']
const folders = ['connections', 'documents', 'files', 'imports', 'mailboxes', 'outbox']
/**
 * The `-wal` file may hold changes that the database file lacks, so the three must move together.
 */
const names = [...database, 'time-zone.txt', 'first-passwords.txt', ...folders]

const folder = dataFolder()
// By the files of server/core/folder-lock.ts.
const [lock, holder] = ['server.lock', 'server.txt'].map((name) => join(folder, name))
const server = holderOf(lock, holder, { ofAnyUser: true })
if (server) {
  stop(`${folder} is in use by a server (${server}). Stop it first: nothing was changed.
Should that process be something else, delete ${holder}.`)
}

const found = names.filter((name) => existsSync(join(folder, name)))
if (!found.length) {
  console.log(`${folder} holds no data: the next start begins afresh anyway.`)
  process.exit()
}

/**
 * `resolve` drops a closing slash, which would otherwise put the new folder inside the data
 * folder.
 */
const aside = freeName(`${resolve(folder)}-${timeStamp(new Date())}`)
try {
  // For the owner's eyes alone, as first passwords may be among the data.
  mkdirSync(aside, { mode: 0o700 })
  for (const name of found) move(join(folder, name), join(aside, name))
} catch (error) {
  // What was moved before the failure stays in the new folder, hence its path in the message.
  stop(`Not all data could be laid aside in ${aside}: ${error.message}`)
}
console.log(`The next start begins afresh. What was in ${folder} lies in
  ${aside}
To bring it back, stop the server, run "npm run reset" again, and move all that is in there into ${folder}.`)

/** "2026-12-28-2317" */
function timeStamp(time) {
  const two = (number) => String(number).padStart(2, '0')
  const day = [time.getFullYear(), two(time.getMonth() + 1), two(time.getDate())].join('-')
  return `${day}-${two(time.getHours())}${two(time.getMinutes())}`
}

/**
 * If `data-2026-12-28-2317` is taken, tries the same name with `-2`, then `-3`.
 */
function freeName(name) {
  let free = name
  for (let number = 2; existsSync(free); number++) free = `${name}-${number}`
  return free
}

/** A data folder may be a disk of its own. */
function move(from, to) {
  try {
    renameSync(from, to)
  } catch (error) {
    // EXDEV means that the target lies on another disk, where renaming can't work. The source goes
    // after the copy is complete, so a failed copy loses nothing.
    if (error.code !== 'EXDEV') throw error
    cpSync(from, to, { recursive: true, preserveTimestamps: true })
    rmSync(from, { recursive: true })
  }
}
