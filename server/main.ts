import type { FastifyInstance } from 'fastify'
import { createApp } from './app'
import { openCompany } from './company/company'
import type { Db } from './core/database'
import { timeOf } from './core/dates'
import { storedEncodingKey } from './core/encoding-key'
import { lockFolder } from './core/folder-lock'
import { readSettings } from './core/settings'
import { StartFailure } from './core/start-failure'
import { checkSources } from './setup/check-sources'
import { companyIn } from './setup/company-in'
import { prepareCompany } from './setup/prepare'
import { keepRemovingOrphans } from './files/orphans'
import { indexFileFields } from './files/record-files'
import { outboxFile } from './outside/outbox'
import { noteEarlierTasks } from './rights/task-access'

try {
  await start()
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException
  const reasons: Record<string, string> = {
    EADDRINUSE: '端口已被占用，请用 PORT 指定另一个端口',
    ERR_SOCKET_BAD_PORT: '设置 PORT 不是有效的端口',
    EACCES: '没有权限使用数据目录或端口',
  }
  const reason = error instanceof StartFailure ? message : reasons[code ?? '']
  console.error(reason ?? error)
  process.exitCode = 1
}

async function start(): Promise<void> {
  const settings = readSettings(process.env)
  const company = settings.companyFolder
    ? companyIn(settings.companyFolder)
    : (await import('./demo')).demoCompany
  // Before the first date: databases and the processes that read for this one take it over too.
  const timeZone = settings.timeZone || company.timeZone
  if (timeZone) process.env.TZ = timeZone
  lockFolder(settings.dataFolder, settings.port)
  const db = openCompany(settings.dataFolder, company)
  checkSources(db)
  noteEarlierTasks(db)
  const made = await prepareCompany(db, settings.demoPassword, new Date())
  indexFileFields(db)
  // Said at once: should the start fail further on, nobody could ever learn it.
  if (made) console.info(`${made.people.join('、')} 的密码：${made.password}（只显示这一次）`)
  for (const file of company.folder.unread()) console.warn(`Nothing reads ${file}: is its name right?`)
  await company.fillFolder?.(db, settings.dataFolder, new Date())
  const encodingKey = settings.encodingKey || storedEncodingKey(settings.dataFolder)
  const app = createApp({ ...settings, encodingKey }, db)
  app.addHook('onClose', keepRemovingOrphans(db, settings.dataFolder))
  app.addHook('onClose', () => {
    db.close()
  })
  endWith(app)
  await app.listen({ port: settings.port, host: settings.host, backlog: 4096 })
  db.queries.warmUp()

  const host = ['127.0.0.1', '0.0.0.0', '::', '::1'].includes(settings.host) ? 'localhost' : settings.host
  const password = settings.demoPassword
    ? '由 DEMO_PASSWORD 设定'
    : '见首次启动时的输出，可以用 DEMO_PASSWORD 重新设定'
  const address = `http://${host}:${settings.pagePort}`
  console.info(`打开 ${address}/zolva/go.htm#/login （手机请用 #/app）`)
  console.info(`手机应用 ${address}/shell/`)
  console.info(`演示用户：${somePeople(db)}${made ? '' : `；密码${password}`}`)
  console.info(`公司时区 ${Intl.DateTimeFormat().resolvedOptions().timeZone}，现在是 ${timeOf(new Date())}`)
  console.info(`短信验证码写入 ${outboxFile(settings, 'sms')}`)
}

/** Ends in order at the first signal. A terminal and the program that started this one may both send it. */
function endWith(app: FastifyInstance): void {
  let first = 0
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.on(signal, () => {
      if (first && Date.now() - first > 1000) process.exit(1)
      if (first) return
      first = Date.now()
      void app.close().finally(() => process.exit())
    })
  }
}

/** One person for each kind of rights. */
function somePeople(db: Db): string {
  return db
    .all<{ code: string; position: string }>(
      `select code, position_name as position, min(rowid) from people group by rights order by length(rights)`,
    )
    .map(({ code, position }) => `${code}（${position}）`)
    .join('、')
}
