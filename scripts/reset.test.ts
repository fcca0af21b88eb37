/*
 * Runs the reset script as a process of its own on throwaway data folders, and judges it by its
 * exit code, its words and the files it leaves. In the first test this very process holds the
 * folder as a server would; in the second, files written by hand look like those of a server that
 * was killed.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { lockFolder } from '../server/core/folder-lock'

const home = mkdtempSync(join(tmpdir(), 'reset-'))
afterAll(() => rmSync(home, { recursive: true }))

function reset(folder: string) {
  // Points the script at the test's folder instead of the data folder of whoever runs the tests.
  const env = { ...process.env, DATA_DIR: folder }
  const { status, stdout, stderr } = spawnSync(process.execPath, ['scripts/reset.mjs'], {
    env,
    encoding: 'utf8',
  })
  return { status, said: stdout + stderr }
}

it('touches nothing while a server holds the folder', () => {
  const folder = join(home, 'held')
  lockFolder(folder, 8080)
  writeFileSync(join(folder, 'platform.db'), 'orders')
  expect(reset(folder)).toEqual({ status: 1, said: expect.stringContaining(`process ${process.pid}`) })
  expect(readFileSync(join(folder, 'platform.db'), 'utf8')).toBe('orders')
})

it('lays the data aside whole, also after a server that was killed, and keeps the key', () => {
  const folder = join(home, 'left')
  mkdirSync(folder)
  const files = {
    'encoding.key': 'key',
    'first-passwords.txt': 'their owners have no others',
    'platform.db': 'orders',
    'platform.db-wal': 'more',
    'server.lock': '',
  }
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  // Its number may belong to another process by now, which only Linux can tell.
  const number = process.platform === 'linux' ? process.pid : spawnSync(process.execPath, ['--version']).pid
  // On Linux the file names this living process, which doesn't hold the folder; elsewhere one that
  // has already ended, since `spawnSync` returns after the end.
  writeFileSync(join(folder, 'server.txt'), `process ${number}, port 8080`)

  const { status, said } = reset(folder)
  // The script prints the new path at the end of a line, where `m` lets `$` match.
  const aside = /\S+left-\d{4}-\d\d-\d\d-\d{4}$/m.exec(said)?.[0] ?? ''
  expect(status).toBe(0)
  expect(readdirSync(aside)).toEqual(['first-passwords.txt', 'platform.db', 'platform.db-wal'])
  // The key and the lock's files are not on the script's list, so they stay.
  expect(readdirSync(folder)).toEqual(['encoding.key', 'server.lock', 'server.txt'])
})
