import { spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import {
  appendFileSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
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

/**
 * The half second between "begun" and "done" leaves time to kill a build midway. The page's size
 * names the script in `assets`, so that versions differ: "first" gives `5.js`, and "first, second"
 * gives `13.js`.
 */
const build = `
  import { appendFileSync, cpSync, mkdirSync, statSync } from 'node:fs'
  appendFileSync('builds.txt', 'begun ')
  const folder = process.env.BUILD_DIR
  mkdirSync(folder, { recursive: true })
  setTimeout(() => {
    cpSync('web/page.txt', folder + '/page.txt')
    mkdirSync(folder + '/assets')
    cpSync('web/page.txt', folder + '/assets/' + statSync('web/page.txt').size + '.js')
    appendFileSync('builds.txt', 'done ')
  }, 500)`

beforeAll(() => {
  for (const name of ['common', 'web', 'shell']) mkdirSync(inHome(name))
  cpSync('scripts', inHome('scripts'), { recursive: true })
  mkdirSync(inHome('tool'))
  writeFileSync(inHome('tool/package.json'), JSON.stringify({ name: 'tool', version: '1.0.0' }))
  // Makes the archive that the project depends on, so that its one package comes from the disk.
  spawnSync('npm', ['pack', './tool'], { cwd: home })
  const resolved = `file:${inHome('tool-1.0.0.tgz')}`
  const program = { name: 'program', version: '1.0.0', dependencies: { tool: resolved } }
  const packages = { '': program, 'node_modules/tool': { version: '1.0.0', resolved } }
  const files = {
    'package.json': { ...program, type: 'module', scripts: { bundle: 'node build.js' } },
    'package-lock.json': { ...program, lockfileVersion: 3, packages },
  }
  for (const [name, content] of Object.entries(files)) writeFileSync(inHome(name), JSON.stringify(content))
  for (const [name, text] of Object.entries({ 'build.js': build, 'vite.config.ts': '', '.npmrc': '' }))
    writeFileSync(inHome(name), text)
  writeFileSync(inHome('web/page.txt'), 'first')
})
afterAll(() => rmSync(home, { recursive: true }))

/** All that comes before the server of a company. */
function prepare(): ChildProcess {
  const script = "import { install, build } from './scripts/tools.mjs'; install(); build()"
  // `detached` gives the process a group of its own, so that a test can kill it together with its
  // children.
  return spawn(process.execPath, ['--input-type=module', '-e', script], { cwd: home, detached: true })
}

async function prepared(companies: number): Promise<void> {
  // Starts them all before waiting for any, since they are meant to get in each other's way.
  const ends = await Promise.all(Array.from({ length: companies }, () => once(prepare(), 'exit')))
  for (const [code] of ends) expect(code).toBe(0)
}

it('builds once for companies that start together, and running servers always have a whole client', async () => {
  await prepared(2)
  expect(read('builds.txt')).toBe('begun done ')
  appendFileSync(inHome('web/page.txt'), ', second')
  const killed = prepare()
  // Waits until the second build is under way; killed any earlier, it would show nothing about a
  // client that is half made.
  await expect.poll(() => read('builds.txt')).toMatch(/begun $/)
  // With what it has started.
  process.kill(-(killed.pid ?? 0), 'SIGKILL')
  await once(killed, 'exit')
  expect(read('dist/page.txt')).toBe('first')
  // The next start has to get past whatever the killed one left behind, and build the second
  // version.
  await prepared(1)
  expect(read('dist/page.txt')).toBe('first, second')
})

it('keeps the code of former versions for pages that are open, and of those alone that may still be', async () => {
  const kept = () => readdirSync(inHome('dist.former'), { recursive: true }).sort()
  // `5.js` comes from the first version. `13.js` belongs to the present one and is not former yet.
  expect(kept()).toEqual(['assets', 'assets/5.js'])
  const lastMonth = new Date(Date.now() - 30 * 86_400_000)
  // Both files now look thirty days old. The third build drops `5.js`, which was former already,
  // but keeps `13.js`: despite its age it was in use until this build, and open pages may still
  // ask for it.
  utimesSync(inHome('dist.former/assets/5.js'), lastMonth, lastMonth)
  utimesSync(inHome('dist/assets/13.js'), lastMonth, lastMonth)
  appendFileSync(inHome('web/page.txt'), ', third')
  await prepared(1)
  expect(kept()).toEqual(['assets', 'assets/13.js'])
})

it('looks for what is in the way before anything is installed or built', async () => {
  // Port 0 stands for any free port, so a busy one can't disturb the checks of the folder.
  const check = (DATA_DIR: string, port = 0) =>
    spawnSync(process.execPath, ['--import', 'tsx', 'server/core/check-start.ts'], {
      env: { ...process.env, DATA_DIR, PORT: String(port) },
      encoding: 'utf8',
    }).stdout
  const folder = inHome('held')
  lockFolder(folder, 8080)
  expect(check(folder)).toContain(`is in use by another server (process ${process.pid}`)

  // Takes whichever port the system gives and then asks the check about that one, so no fixed
  // number has to be free.
  const other = createServer().listen(0, '127.0.0.1')
  await once(other, 'listening')
  expect(check(inHome('free'), (other.address() as AddressInfo).port)).toContain('The port is in use')
  other.close()
  // No output means that the server may start: `start.mjs` stops at any text from this check.
  expect(check(inHome('free'))).toBe('')
})
