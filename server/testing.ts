import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { createCipher } from '../common/encoding'
import { createApp, type AppOptions } from './app'
import { openCompany, type Company } from './company/company'
import { startSession } from './core/sessions'
import { readSettings } from './core/settings'
import { demoCompany } from './demo'
import { operations } from './operations'
import { companyIn } from './setup/company-in'
import { takeCompany } from './setup/prepare'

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
  const db = openCompany(folder, company)
  takeCompany(db, new Date(), 300)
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
    async ask(name: string, values: Record<string, string>, headers: Record<string, string> = {}) {
      const plain = operations.find((operation) => operation.name === name)?.declaration.plain
      const sent = Object.entries(values).map(([key, value]) => [key, plain ? value : cipher.encode(value)])
      return app.inject({
        method: 'POST',
        url: `/plat/${name}`,
        headers: { 'content-type': 'application/x-www-form-urlencoded', ...headers },
        payload: new URLSearchParams(Object.fromEntries(sent)).toString(),
      })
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
