import { spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { lockFolder } from '../server/core/folder-lock'

/** A program folder whose build takes a moment, notes each run, and copies one source. */
const home = mkdtempSync(join(tmpdir(), 'start-'))
const inHome = (path: string) => join(home, path)
const read = (path: string) => readFileSync(inHome(path), 'utf8')

const build = `
  import { appendFileSync, cpSync, mkdirSync, rmSync } from 'node:fs'
  appendFileSync('builds.txt', 'begun ')
  rmSync('dist', { recursive: true, force: true })
  mkdirSync('dist')
  setTimeout(() => {
    cpSync('web/page.txt', 'dist/page.txt')
    appendFileSync('builds.txt', 'done ')
  }, 500)`

beforeAll(() => {
  for (const name of ['common', 'web', 'shell']) mkdirSync(inHome(name))
  cpSync('scripts', inHome('scripts'), { recursive: true })
  mkdirSync(inHome('node_modules/former'), { recursive: true })
  mkdirSync(inHome('tool'))
  writeFileSync(inHome('tool/package.json'), JSON.stringify({ name: 'tool', version: '1.0.0' }))
  spawnSync('npm', ['pack', './tool'], { cwd: home })
  const resolved = `file:${inHome('tool-1.0.0.tgz')}`
  const program = { name: 'program', version: '1.0.0', dependencies: { tool: resolved } }
  const packages = { '': program, 'node_modules/tool': { version: '1.0.0', resolved } }
  const files = {
    'package.json': { ...program, type: 'module', scripts: { build: 'node build.js' } },
    'package-lock.json': { ...program, lockfileVersion: 3, packages },
  }
  for (const [name, content] of Object.entries(files)) writeFileSync(inHome(name), JSON.stringify(content))
  for (const [name, text] of Object.entries({ 'build.js': build, 'vite.config.ts': '', '.npmrc': '' }))
    writeFileSync(inHome(name), text)
  writeFileSync(inHome('web/page.txt'), 'first')
})
afterAll(() => rmSync(home, { recursive: true }))

/** All that comes before the server of a company. */
function prepare(company: string): ChildProcess {
  const steps = `install(); build(); copyClient('${company}')`
  const script = `import { install, build, copyClient } from './scripts/tools.mjs'; ${steps}`
  return spawn(process.execPath, ['--input-type=module', '-e', script], { cwd: home, detached: true })
}

async function prepared(...companies: string[]): Promise<void> {
  const codes = await Promise.all(companies.map((company) => once(prepare(company), 'exit')))
  expect(codes.map(([code]) => code as number)).toEqual(companies.map(() => 0))
}

it('builds once for companies that start together, and leaves each what it serves', async () => {
  await prepared('north', 'south')
  expect(read('builds.txt')).toBe('begun done ')
  expect(readdirSync(inHome('node_modules')).filter((name) => !name.startsWith('.'))).toEqual(['tool'])
  appendFileSync(inHome('web/page.txt'), ', second')
  await prepared('south')
  const served = ['north', 'south', 'south.former'].map((folder) => read(`${folder}/page.txt`))
  expect(served).toEqual(['first', 'first, second', 'first'])
})

it('goes on after a build that was killed', async () => {
  appendFileSync(inHome('web/page.txt'), ', third')
  const killed = prepare('north')
  await expect.poll(() => read('builds.txt'), { timeout: 10_000 }).toMatch(/begun $/)
  // With what it has started.
  process.kill(-(killed.pid ?? 0), 'SIGKILL')
  await once(killed, 'exit')
  expect(existsSync(inHome('dist/page.txt'))).toBe(false)
  await prepared('north')
  expect(read('north/page.txt')).toBe('first, second, third')
})

it('looks for what is in the way before anything is installed or built', async () => {
  const check = (DATA_DIR: string, port = 0) =>
    spawnSync(process.execPath, ['--import', 'tsx', 'server/core/check-start.ts'], {
      env: { ...process.env, DATA_DIR, PORT: String(port) },
      encoding: 'utf8',
    }).stdout
  const folder = inHome('held')
  lockFolder(folder, 8080)
  expect(check(folder)).toContain(`is in use by another server (process ${process.pid}`)

  const other = createServer().listen(0, '127.0.0.1')
  await once(other, 'listening')
  expect(check(inHome('free'), (other.address() as AddressInfo).port)).toContain('The port is in use')
  other.close()
  expect(check(inHome('free'))).toBe('')
})
