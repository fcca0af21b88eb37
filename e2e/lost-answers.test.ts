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
import { courses } from './lost-answers/courses'
import { requests, type Given } from './lost-answers/requests'
import { prepareWalks } from './walks'

/** Another server, which the platform asks for people. */
const heard: string[] = []
const outside = createServer((_request, response) => {
  heard.push(`request ${heard.length + 1}`)
  response.end('{}')
}).listen(0, '127.0.0.1')
await once(outside, 'listening')
const outsideHost = `127.0.0.1:${(outside.address() as AddressInfo).port}`

const { server, openAs } = prepareWalks({ RELAY_HOSTS: outsideHost })
// Few records, so that all tables can be compared again and again.
const db = openCompany(server.file(''), demoCompany)
takeCompany(db, new Date(), 20)
db.run('delete from stock_moves')
const look = (): Contents => readContents(server.file('')).set('outside', [...heard])
const proxy = new LossyProxy(look)
const sessions = new Map<string, string>()
let page: Page

beforeAll(async () => {
  await proxy.start(server.origin)
  // What nobody here changes need not be compared.
  page = await openAs('sunyue', '/show?formid=customer', proxy)
  await page.waitForFunction('window.activehost')
  page.context().setDefaultTimeout(6000)
})
afterAll(() => {
  proxy.stop()
  db.close()
  outside.close()
})

/** One browser serves them all, who each have a session of their own. */
async function becomePerson(person: string): Promise<void> {
  const session = sessions.get(person) ?? startSession(db, person, new Date())
  sessions.set(person, session)
  await page.evaluate(`activehost.$store.set('username', '${person}'); activehost.$store.set('info', '${session}')`)
}

async function askAs(person: string, operation: string, values: Values): Promise<unknown> {
  await becomePerson(person)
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

/** What is kept for repeats alone. */
const notes = ['answers', 'made']
/** The demo company has none of these that would change something. */
const idle = ['execrespone', 'execrespone1', 'docompute', 'exreflection']

const changes = (before: Contents, after: Contents, left: readonly string[]) =>
  differences(
    before,
    new Map([...after].filter(([table]) => !left.includes(table))),
  )

/** What is wrong with the way in which a lost answer was made up for. */
function faultsOf(
  { operation, lost, repeated }: Loss<Contents>,
  before: Contents,
  told: string,
): string[] {
  const isIdle = idle.includes(operation)
  if (!lost) return ['no answer was lost']
  if (isDenied(lost.body)) return [`the first request was refused: ${short(lost.body)}`]
  if (!repeated) return [`nothing was repeated; the page was told ${short(told)}`]
  return [
    ...(isDenied(repeated.body) ? [`the repeat was refused: ${short(repeated.body)}`] : []),
    ...changes(lost.state, repeated.state, isIdle ? [] : notes).map((line) => `the repeat changed ${line}`),
    ...(changes(before, lost.state, isIdle ? [] : notes).length ? [] : ['the first request changed nothing']),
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

const until = async (isThere: () => unknown) => {
  for (let tries = 0; !isThere() && tries < 100; tries++) await new Promise((goOn) => setTimeout(goOn, 30))
}

test.each(courses)('people who lose answers at $route do what they want once', async ({ person, route, walk }) => {
  const faults: string[] = []
  for (const [time, way] of ways.entries()) {
    await becomePerson(person)
    const own = await page.context().newPage()
    await own.goto(proxy.page(route))
    const done: string[] = []
    async function lose(operation: string, press: () => Promise<unknown>, again = press): Promise<void> {
      done.push(operation)
      const t = Date.now()
      const before = look()
      const loss = proxy.lose(operation, way)
      await press()
      await until(() => loss.lost)
      if (way === 'gateway error') {
        // A second press within half a second counts as a double click.
        await own.waitForTimeout(600)
        await again()
      }
      await until(() => loss.repeated)
      for (const fault of faultsOf(loss, before, (await own.getByRole('alert').allInnerTexts()).join()))
        faults.push(`${operation}, ${way}: ${fault}`)
      console.log(operation, way, Date.now() - t)
    }
    await walk(own, lose, String(time + 1)).catch((error: unknown) =>
      faults.push(`${way}, after ${done.join(', ')}: ${String(error).slice(0, 600)}`),
    )
    await own.screenshot({ path: `/tmp/f-shot-${route.replace(/\W/g, '')}-${time}.png` })
    await own.close()
  }
  expect(faults.join('\n')).toBe('')
}, 100_000)
