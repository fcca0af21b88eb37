// What the commands of package.json share. It runs before anything is installed, so it uses Node.js alone.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  accessSync,
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import os from 'node:os'
import { basename, delimiter, dirname, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { inTurn } from './taking-turns.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
process.chdir(root)

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  stop(`Node.js 20.19 or newer is needed, this is ${process.versions.node}`)
}

/** Ends the command with one line that says why. */
export function stop(message) {
  console.error(message)
  process.exit(1)
}

/** Runs a command to its end and stops with it when it fails. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, {
    stdio: 'inherit',
    env: { ...process.env, ...env },
    shell: process.platform === 'win32',
  })
  if (error) stop(`${command}: ${error.message}`)
  if (status !== 0) process.exit(status ?? 1)
}

/**
 * Runs commands of package.json side by side. Each prints what it has to say at its end; when one fails, all stop. The
 * last one uses all cores and gives way to the others, which use one each: so they end together.
 */
export async function runTogether(names) {
  const children = new Set()
  const ended = names.map(
    (name) =>
      new Promise((resolve) => {
        const child = spawn('npm', ['run', '--silent', name], {
          stdio: ['ignore', 'pipe', 'pipe'],
          shell: process.platform === 'win32',
        })
        children.add(child)
        if (child.pid && name === names.at(-1))
          os.setPriority(child.pid, os.constants.priority.PRIORITY_BELOW_NORMAL)
        const told = []
        for (const stream of [child.stdout, child.stderr]) stream.on('data', (part) => told.push(part))
        child.on('error', ({ message }) => stop(`npm: ${message}`))
        child.on('close', (code) => {
          process.stdout.write(Buffer.concat(told))
          if (code !== 0) process.exit(code ?? 1)
          resolve()
        })
      }),
  )
  process.on('exit', () => children.forEach((child) => child.kill()))
  await Promise.all(ended)
}

/** Runs a Node.js program beside this one; all that run so end together. */
export function startNode(args, env = {}) {
  const child = spawn(process.execPath, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal))
  // npm passes a signal on to its shell alone, which tells nobody.
  const shell = process.ppid
  if (process.env.npm_lifecycle_event) {
    setInterval(() => process.ppid === shell || child.kill('SIGTERM'), 500).unref()
  }
  child.on('exit', (code) => process.exit(code ?? 0))
  process.on('exit', () => child.kill())
  return child
}

/** Where the server keeps its data (server/core/settings.ts). */
export const dataFolder = () => process.env.DATA_DIR || join(process.env.COMPANY_DIR ?? '', 'data')

/** Does work again only when its input has changed since it was last done, be it by another process meanwhile. */
function whenChanged(stampFile, fingerprint, work) {
  const isDone = () => existsSync(stampFile) && readFileSync(stampFile, 'utf8') === fingerprint
  if (isDone()) return
  inTurn('dist.lock', () => {
    if (isDone()) return
    work()
    mkdirSync(dirname(stampFile), { recursive: true })
    writeFileSync(stampFile, fingerprint)
  })
}

export function install() {
  const wanted = hash(['package.json', 'package-lock.json'].map((file) => readFileSync(file, 'utf8')))
  whenChanged('node_modules/.installed', wanted, () => {
    console.log('Installing packages…')
    run('npm', ['ci', '--include=dev', '--loglevel=error'])
  })
}

export function build() {
  const sources = ['common', 'web', 'shell', 'scripts', 'vite.config.ts', 'package-lock.json']
  const state = sources.flatMap(filesBelow).map((file) => `${file} ${statSync(file).mtimeMs}`)
  whenChanged('dist/.built', hash(state), () => {
    console.log('Building the web client and the phone app…')
    run('npm', ['run', '--silent', 'bundle'], { BUILD_DIR: 'dist.new' })
    keepFormerCode()
    // Another company's server may be running: it always has a whole client.
    rmSync('dist.old', { recursive: true, force: true })
    if (existsSync('dist')) renameSync('dist', 'dist.old')
    renameSync('dist.new', 'dist')
    rmSync('dist.old', { recursive: true, force: true })
  })
}

/** Open pages go on asking for the code of their version, whose names change with the content. It stays for a while. */
const keptDays = 28
/** Whoever develops builds often. */
const keptBytes = 500_000_000

function keepFormerCode() {
  mkdirSync('dist.former', { recursive: true })
  for (const file of existsSync('dist') ? filesBelow('dist') : []) {
    const path = relative('dist', file)
    if (basename(dirname(path)) !== 'assets' || existsSync(join('dist.new', path))) continue
    mkdirSync(join('dist.former', dirname(path)), { recursive: true })
    // A copy is as old as the version that took its place.
    copyFileSync(file, join('dist.former', path))
  }
  const kept = filesBelow('dist.former').map((file) => {
    const { mtimeMs, size } = statSync(file)
    return { file, mtimeMs, size }
  })
  let total = 0
  for (const { file, mtimeMs, size } of kept.sort((a, b) => b.mtimeMs - a.mtimeMs)) {
    total += size
    if (total > keptBytes || mtimeMs < Date.now() - keptDays * 86_400_000) rmSync(file)
  }
}

function filesBelow(path) {
  if (!statSync(path).isDirectory()) return [path]
  return readdirSync(path).flatMap((name) => filesBelow(join(path, name)))
}

function hash(texts) {
  return createHash('sha256').update(texts.join('\n')).digest('hex')
}

/** The one without windows takes half as much of the machine. */
const browserNames = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
]

/** The Chromium of the setting CHROMIUM or on PATH. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const folders = (process.env.PATH ?? '').split(delimiter)
  return browserNames.flatMap((name) => folders.map((folder) => join(folder, name))).find(isProgram)
}

function isProgram(file) {
  try {
    accessSync(file, constants.X_OK)
    return statSync(file).isFile()
  } catch {
    return false
  }
}

/** Where there is no browser, it is installed when that is possible here. */
export function needChromium() {
  const found = findChromium()
  if (found) return found
  const mayInstall = process.getuid?.() === 0 && spawnSync('apt-get', ['--version']).status === 0
  if (!mayInstall)
    stop('No Chromium was found: install chromium and fonts-noto-cjk, or name its path in CHROMIUM')
  console.log('Installing Chromium…')
  run('apt-get', ['update', '-qq'])
  const isLight = spawnSync('apt-cache', ['show', 'chromium-headless-shell']).status === 0
  run('apt-get', ['install', '-y', '-qq', isLight ? browserNames[0] : 'chromium', 'fonts-noto-cjk'], {
    DEBIAN_FRONTEND: 'noninteractive',
  })
  return findChromium() ?? stop('Chromium was installed, but is not found: name its path in CHROMIUM')
}
