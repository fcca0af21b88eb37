import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { stop } from './tools.mjs'

// The keys stay: other programs share them. Nothing else in the folder is touched.
const database = ['platform.db', 'platform.db-wal', 'platform.db-shm']
const folders = ['connections', 'documents', 'files', 'imports', 'mailboxes', 'outbox']
const names = [...database, 'first-passwords.txt', ...folders]

const folder = process.env.DATA_DIR || join(process.env.COMPANY_DIR ?? '', 'data')
const server = runningServer()
if (server) {
  stop(`${folder} is in use by a server (${server}). Stop it first: nothing was changed.
Should that process be something else, delete ${join(folder, 'server.txt')}.`)
}

const found = names.filter((name) => existsSync(join(folder, name)))
if (!found.length) {
  console.log(`${folder} holds no data: the next start begins afresh anyway.`)
  process.exit()
}

const aside = freeName(`${resolve(folder)}-${timeStamp(new Date())}`)
try {
  mkdirSync(aside)
  for (const name of found) move(join(folder, name), join(aside, name))
} catch (error) {
  stop(`Not all data could be laid aside in ${aside}: ${error.message}`)
}
console.log(`The next start begins afresh. What was in ${folder} lies in
  ${aside}
To bring it back, stop the server, run "npm run reset" again, and move all that is in there into ${folder}.`)

/**
 * What the server says of itself that has the folder's lock open (server/core/folder-lock.ts). Its number alone proves
 * nothing: after a crash it may be another process's. Only Linux tells which files a process has open.
 */
function runningServer() {
  const [lock, holder] = ['server.lock', 'server.txt'].map((name) => join(folder, name))
  if (!existsSync(lock) || !existsSync(holder)) return undefined
  const server = readFileSync(holder, 'utf8')
  const id = Number(/\d+/.exec(server)?.[0])
  try {
    process.kill(id, 0)
    if (!existsSync('/proc/self/fd')) return server
    const { dev, ino } = statSync(lock)
    const isLock = (file) => file?.dev === dev && file.ino === ino
    const opened = readdirSync(`/proc/${id}/fd`).map((name) => `/proc/${id}/fd/${name}`)
    return opened.some((file) => isLock(statSync(file, { throwIfNoEntry: false }))) ? server : undefined
  } catch (error) {
    // A process of another user keeps its files to itself.
    return ['EPERM', 'EACCES'].includes(error.code) ? server : undefined
  }
}

/** "2026-12-28-2317" */
function timeStamp(time) {
  const two = (number) => String(number).padStart(2, '0')
  const day = [time.getFullYear(), two(time.getMonth() + 1), two(time.getDate())].join('-')
  return `${day}-${two(time.getHours())}${two(time.getMinutes())}`
}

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
    if (error.code !== 'EXDEV') throw error
    cpSync(from, to, { recursive: true, preserveTimestamps: true })
    rmSync(from, { recursive: true })
  }
}
