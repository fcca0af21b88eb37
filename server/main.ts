/*
 * Starts the server and ends it in order. Settings come first, then the lock on the data folder,
 * the database, the changes that older data needs, and only then the app that answers requests. An
 * error on the way is printed and gives exit code 1. Signals close the app, whose hooks close the
 * database.
 */
import type { FastifyInstance } from 'fastify'
import { createApp } from './app'
import { colleagues } from './company/colleagues'
import { openCompany } from './company/company'
import type { Db } from './core/database'
import { timeOf } from './core/dates'
import { storedEncodingKey } from './core/encoding-key'
import { lockFolder } from './core/folder-lock'
import { pageHosts } from './core/page-hosts'
import { readSettings } from './core/settings'
import { reasonOf } from './core/start-failure'
import { beginTimeZone, storeTimeZone } from './core/time-zone'
import { checkSources } from './setup/check-sources'
import { companyIn } from './setup/company-in'
import { prepareCompany } from './setup/prepare'
import { slipsIn } from './setup/slips'
import { keepRemovingOrphans } from './files/orphans'
import { noteEarlierNames } from './files/record-files'
import { settleTexts } from './mail/texts'
import { outboxFile } from './outside/outbox'
import { noteEarlierTasks } from './rights/task-access'

try {
  await start()
} catch (error) {
  // An error without a reason made for readers is printed whole, with its stack.
  console.error(reasonOf(error) ?? error)
  process.exitCode = 1
}

async function start(): Promise<void> {
  const settings = readSettings(process.env)
  // The demo is imported only when no company folder is set, so a real company never loads it.
  const company = settings.companyFolder
    ? companyIn(settings.companyFolder)
    : (await import('./demo')).demoCompany
  const { zone, note } = beginTimeZone(settings.dataFolder, settings.timeZone, company.timeZone)
  lockFolder(settings.dataFolder, settings.port)
  const db = openCompany(settings.dataFolder, company)
  // Waits until the folder is locked and the database open: a start that fails at either leaves
  // the stored zone as it was.
  storeTimeZone(settings.dataFolder, zone)
  checkSources(db)
  noteEarlierTasks(db)
  const { news, ...passwords } = await prepareCompany(db, settings.demoPassword, new Date())
  for (const line of news) console.info(line)
  if (passwords.note) console.info(passwords.note)
  noteEarlierNames(db)
  // Awaited before the app exists, so no request meets a mail whose text still stands in the old
  // column.
  await settleTexts(db)
  // Slips are only warned of; the start goes on.
  if (settings.companyFolder) for (const slip of slipsIn(db)) console.warn(slip)
  await company.fillFolder?.(db, settings.dataFolder, new Date())
  // With `||` an empty setting also falls back to the stored key.
  const encodingKey = settings.encodingKey || storedEncodingKey(settings.dataFolder)
  const app = createApp({ ...settings, encodingKey }, db)
  app.addHook('onClose', keepRemovingOrphans(db, settings.dataFolder))
  app.addHook('onClose', () => {
    db.close()
  })
  // Stands before listening, so that a signal during that step already closes in order.
  endWith(app)
  await app.listen({ port: settings.port, host: settings.host, backlog: 4096 })
  db.queries.warmUp()

  for (const host of pageHosts(settings.pageHost)) {
    const address = `http://${host}:${settings.pagePort}`
    console.info(`Open ${address}/zolva/go.htm#/login, the phone app at ${address}/shell/`)
  }
  console.info([`Sign in as ${somePeople(db)}`, passwords.hint].filter(Boolean).join('. '))
  console.info(`The company's time zone is ${zone}, where it is ${timeOf(new Date())}`)
  if (note) console.info(note)
  console.info(`Codes by text message are written to ${outboxFile(settings, 'sms')}`)
}

/** Ends in order at the first signal. A terminal and the program that started this one may both send it. */
function endWith(app: FastifyInstance): void {
  let first = 0
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.on(signal, () => {
      // A second signal within a second is taken for the same wish and ignored: after one at 0 ms,
      // another at 50 ms does nothing, but one at 1500 ms ends the process at once with code 1,
      // without waiting for the close.
      if (first && Date.now() - first > 1000) process.exit(1)
      if (first) return
      first = Date.now()
      void app.close().finally(() => process.exit())
    })
  }
}

/** One person for each kind of rights. */
function somePeople(db: Db): string {
  // SQLite takes `code` from the row that has the min(rowid), so each distinct list of rights
  // shows its earliest person. Shorter lists come first, and only the last right is printed: code
  // x with 'a,b' becomes "x (b)".
  return db
    .all<{ code: string; rights: string }>(
      `select code, rights, min(rowid) from people where code in (select code from ${colleagues})
       group by rights order by length(rights)`,
    )
    .map(({ code, rights }) => `${code} (${rights.split(',').at(-1)})`)
    .join(', ')
}
