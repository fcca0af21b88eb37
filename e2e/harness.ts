import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, existsSync, mkdtempSync, rmSync } from 'node:fs'
import { get } from 'node:http'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type BrowserContext, type Page } from 'playwright-core'
import { findChromium } from '../scripts/tools.mjs'
import { write } from './hands'

export const password = 'walk-Through-1'

/** A platform server of its own, with a fresh demo company that goes when the walk is over. */
export class TestServer {
  private readonly folder = mkdtempSync(join(tmpdir(), 'platform-'))
  private process: ChildProcess | undefined
  private port = 0

  get origin(): string {
    return `http://127.0.0.1:${this.port}`
  }

  page(route = ''): string {
    return `${this.origin}/zolva/go.htm${route && '#' + route}`
  }

  /** A file of its data folder. */
  file(name: string): string {
    return join(this.folder, name)
  }

  async start(settings: NodeJS.ProcessEnv = {}): Promise<void> {
    this.port ||= await freePort()
    const env: NodeJS.ProcessEnv = {
      ...process.env,
      PORT: String(this.port),
      DATA_DIR: this.folder,
      DEMO_PASSWORD: password,
      // The company works where the browser does.
      TZ: Intl.DateTimeFormat().resolvedOptions().timeZone,
      ...settings,
    }
    // What `prepare-servers.ts` has made for a run of walks. Other programs do without.
    const { BUILT_SERVER, DEMO_DATA } = process.env
    if (DEMO_DATA && !env.COMPANY_DIR && !existsSync(this.file('platform.db')))
      cpSync(DEMO_DATA, this.folder, { recursive: true })
    const program = BUILT_SERVER ? [BUILT_SERVER] : ['--import', 'tsx', 'server/main.ts']
    this.process = spawn(process.execPath, program, {
      env,
      stdio: ['ignore', 'ignore', 'inherit'],
    })
    for (let tries = 0; tries < 450; tries++) {
      if (await this.answers()) return
      await new Promise((later) => setTimeout(later, 100))
    }
    await this.stop()
    throw new Error('The server did not start')
  }

  private answers(): Promise<boolean> {
    return new Promise((tell) => {
      get(this.page(), (reply) => {
        reply.resume()
        tell(reply.statusCode === 200)
      }).on('error', () => tell(false))
    })
  }

  /** Ends the server; its data stays, so that it can start again. */
  async stop(signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
    if (!this.process || this.process.exitCode !== null) return
    const ended = once(this.process, 'exit')
    this.process.kill(signal)
    await ended
  }

  async remove(): Promise<void> {
    await this.stop()
    rmSync(this.folder, { recursive: true, force: true })
  }
}

const options = {
  // People's browsers have it.
  ignoreDefaultArgs: ['--disable-popup-blocking'],
  executablePath: findChromium() ?? '/usr/bin/chromium',
  args: [
    '--disable-gpu',
    '--disable-quic',
    '--no-first-run',
    // The phone app begins in the language of its browser.
    '--accept-lang=zh-CN',
    '--disable-background-networking',
    // A camera, for pages that may use one.
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
  ],
}

export function startBrowser(): Promise<Browser> {
  return chromium.launch(options)
}

let browser: Promise<Browser> | undefined

/** The browser of all walks that run one after the other. It ends with their process. */
export const sharedBrowser = (): Promise<Browser> => (browser ??= startBrowser())

/**
 * A browser for measuring: it keeps its caches on disk, as people's browsers do, and draws at once instead of with
 * the next beat of the screen, which would hide what takes less than a beat.
 */
export function startProfile(): Promise<BrowserContext> {
  const args = [...options.args, '--disable-frame-rate-limit', '--disable-gpu-vsync']
  return chromium.launchPersistentContext('', { ...options, args, viewport: { width: 1366, height: 768 } })
}

/** Sends the sign-in form, which the browser has filled in. By keys it would take each walk some time. */
export async function signIn(page: Page, user: string, typed = password): Promise<void> {
  await page.fill('[name=username]', user)
  await page.fill('[name=password]', typed)
  await page.keyboard.press('Enter')
}

/** Over a page that has lost its session: nobody but the user whose work it holds can do so. */
export async function signInAgain(page: Page): Promise<void> {
  await write(page.locator('[name=password]'), password)
  await page.keyboard.press('Enter')
}

async function freePort(): Promise<number> {
  const probe = createServer().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const { port } = probe.address() as AddressInfo
  probe.close()
  return port
}
