// @vitest-environment node
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createCipher } from '@common/encoding'
import { isRefused } from '@common/reply'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openCompany } from '../server/company/company'
import { startSession } from '../server/core/sessions'
import { demoCompany } from '../server/demo'
import { operations } from '../server/operations'
import { takeCompany } from '../server/setup/prepare'
import { differences, readContents, type Contents } from './lost-answers/contents'
import { askInPage, type Values } from './lost-answers/pages'
import { LossyProxy, ways, type Loss, type Way } from './lost-answers/proxy'
import { requests, type Given } from './lost-answers/requests'
import { prepareWalks } from './walks'

/** Another server, which the platform asks for people. */
const heard: string[] = []
const outside = createServer((request, response) => {
  heard.push(`${request.method ?? ''} ${request.url ?? ''}`)
  response.end('{}')
}).listen(0, '127.0.0.1')
await once(outside, 'listening')
const outsideHost = `127.0.0.1:${(outside.address() as AddressInfo).port}`

const { server, openAs } = prepareWalks({ RELAY_HOSTS: outsideHost })
// Few records, so that all tables can be compared again and again.
const db = openCompany(server.file(''), demoCompany)
takeCompany(db, new Date(), 20)
db.run('delete from stock_moves')
const look = (): Contents => readContents(server.file('platform.db')).set('outside', [...heard])
const proxy = new LossyProxy(look)
const sessions = new Map<string, string>()
let page: Page

beforeAll(async () => {
  await proxy.start(server.origin)
  // What nobody here changes need not be compared.
  page = await openAs('sunyue', '/show?formid=customer', proxy)
  await page.waitForFunction('window.activehost')
})
afterAll(() => {
  proxy.stop()
  db.close()
  outside.close()
})

/** One page serves them all, who each have a session of their own. */
async function askAs(person: string, operation: string, values: Values): Promise<unknown> {
  const session = sessions.get(person) ?? startSession(db, person, new Date())
  sessions.set(person, session)
  await page.evaluate(`activehost.$store.set('username', '${person}'); activehost.$store.set('info', '${session}')`)
  return askInPage(page, operation, values)
}

async function ask(person: string, operation: string, values: Values): Promise<never> {
  const reply = await askAs(person, operation, values)
  if (typeof reply === 'string' || isRefused(reply))
    throw new Error(`${person} can't prepare by ${operation}: ${JSON.stringify(reply)}`)
  return reply as never
}

const find = (sql: string, ...values: string[]) => String(Object.values(db.one(sql, ...values) ?? {})[0])

const short = (text: string) => text.slice(0, 200)
const isDenied = (body: string) => {
  try {
    return isRefused(JSON.parse(body))
  } catch {
    return false
  }
}

/** What is wrong with the way in which a lost answer was made up for. */
function faultsOf({ lost, repeated }: Loss<Contents>, before: Contents, told: string): string[] {
  if (!lost) return ['no answer was lost']
  if (isDenied(lost.body)) return [`the first request was refused: ${short(lost.body)}`]
  if (!repeated) return [`nothing was repeated; the page was told ${short(told)}`]
  return [
    ...(isDenied(repeated.body) ? [`the repeat was refused: ${short(repeated.body)}`] : []),
    ...differences(lost.state, repeated.state).map((line) => `the repeat changed ${line}`),
    ...(differences(before, lost.state).length ? [] : ['the first request changed nothing']),
  ]
}

test('whatever changes something does it once when its answer is lost', async () => {
  const cipher = createCipher(readFileSync(server.file('encoding.key'), 'utf8'))
  const given: Given = { ask, find, encode: (text) => cipher.encode(text), outside: `http://${outsideHost}/` }
  const faults: string[] = []
  async function tryOut(operation: string, way: Way, time: string): Promise<void> {
    const [person, valuesOf] = requests[operation] ?? []
    if (!person || !valuesOf) return
    const t = Date.now()
    const values = await valuesOf(given, time)
    const before = look()
    const loss = proxy.lose(operation, way)
    let told = await askAs(person, operation, values)
    if (way === 'gateway error') told = await askAs(person, operation, values)
    for (const fault of faultsOf(loss, before, JSON.stringify(told)))
      faults.push(`${operation}, ${way}: ${fault}`)
    if (Date.now() - t > 500) console.log(operation, way, Date.now() - t)
  }
  for (const { name } of operations.filter(({ declaration }) => declaration.changes)) {
    for (const [time, way] of ways.entries())
      await tryOut(name, way, String(time + 1)).catch((error: unknown) =>
        faults.push(`${name}, ${way}: ${short(String(error))}`),
      )
  }
  expect(faults.join('\n')).toBe('')
}, 300_000)
