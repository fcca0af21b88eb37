import { cpSync, existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import Database from 'libsql'
import { createCipher } from '../common/encoding'
import { createApp, type AppOptions } from './app'
import { openCompany, type Company } from './company/company'
import { databaseFile } from './core/database'
import { dayOf } from './core/dates'
import { startSession } from './core/sessions'
import { readSettings } from './core/settings'
import { demoCompany } from './demo'
import { operations } from './operations'
import { companyIn } from './setup/company-in'
import { takeCompany } from './setup/prepare'

/** How many rows are made up of each kind. */
const rowCount = 300

/** Where the test files of one run share what takes long to make. See `testing-setup.ts`. */
const { SHARED_TEST_FOLDER: shared } = process.env

/** The demo company as it is today, ready to be copied. The first test file that asks for it makes it. */
function demoFolder(shared: string): string {
  const ready = join(shared, `demo ${dayOf(new Date())}`)
  if (existsSync(ready)) return ready
  const folder = mkdtempSync(join(shared, 'making-'))
  const db = openCompany(folder, demoCompany)
  takeCompany(db, new Date(), rowCount)
  db.close()
  try {
    renameSync(folder, ready)
  } catch (error) {
    // Another file was faster.
    if (!existsSync(ready)) throw error
  }
  return ready
}

/** A server of its own for a test file, with the demo company in a temporary folder. */
export function startTestServer(
  env: NodeJS.ProcessEnv = {},
  options: AppOptions = {},
  company: Company = demoCompany,
) {
  const folder = mkdtempSync(join(tmpdir(), 'server-'))
  const settings = readSettings({
    DATA_DIR: folder,
    ENCODING_KEY: '0123456789abcdef0123456789abcdef',
    ...env,
  })
  if (shared && company === demoCompany) cpSync(demoFolder(shared), folder, { recursive: true })
  const db = openCompany(folder, company)
  takeCompany(db, new Date(), rowCount)
  const app = createApp(settings, db, options)
  const cipher = createCipher(settings.encodingKey)

  /** The header of a new session of this person. */
  function signIn(person: string): { token: string } {
    return { token: cipher.encode(`${person}&${startSession(db, person, new Date())}`) }
  }

  return {
    app,
    db,
    folder,
    cipher,
    signIn,

    /** Asks for an operation as its clients do. */
    async ask(name: string, values: object, headers: Record<string, string> = {}) {
      const plain = operations.find((operation) => operation.name === name)?.declaration.plain
      const sent = Object.entries(values).map(([key, value]: [string, unknown]) => {
        const text = typeof value === 'string' ? value : JSON.stringify(value)
        return [key, plain ? text : cipher.encode(text)]
      })
      return app.inject({
        method: 'POST',
        url: `/plat/${name}`,
        headers: { 'content-type': 'application/x-www-form-urlencoded', ...headers },
        payload: new URLSearchParams(Object.fromEntries(sent)).toString(),
      })
    },

    /** Does what another program does that works with the database, such as a backup. Gives what ends it. */
    holdDatabase(): () => void {
      // Nobody has to wait long for the lock.
      db.script('pragma busy_timeout = 10')
      const other = new Database(databaseFile(folder))
      other.exec('begin immediate')
      return () => other.close()
    },

    async stop() {
      await app.close()
      db.close()
      rmSync(folder, { recursive: true })
    },
  }
}

/** The same with a small company whose names and codes are unlike those of the demo. */
export const startOddServer = () =>
  startTestServer({}, {}, companyIn(fileURLToPath(new URL('odd-company', import.meta.url))))
