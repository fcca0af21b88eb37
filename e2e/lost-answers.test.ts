/*
 * Loses the answers of operations on their way from the server to a browser page, and checks that
 * asking again does the work only once. A proxy between the two takes a picture of database, files
 * and outside requests through `look`; `judge` compares the pictures and gathers `faults` and
 * `covered`. The first tests walk through pages by hand, the next asks operations directly from
 * `requests`. The last one reads what both have left in `covered`, so it has to run after them in
 * the same process.
 */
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
import { readContents, type Contents } from './lost-answers/contents'
import { courses, type Lose } from './lost-answers/courses'
import { faultsOf } from './lost-answers/faults'
import { askInPage, type Values } from './lost-answers/pages'
import { LossyProxy, ways, type Loss, type Way } from './lost-answers/proxy'
import { requests, type Given } from './lost-answers/requests'
import { prepareWalks } from './walks'

/** Another server, which the platform asks for people. */
const heard: string[] = []
const outside = createServer((_request, response) => {
  // The number makes each line differ, so a second request shows up as a new row when contents are
  // compared.
  heard.push(`request ${heard.length + 1}`)
  response.end('{}')
}).listen(0, '127.0.0.1')
// Port 0 lets the system choose, so the address is known only once the server listens, and
// `prepareWalks` needs it.
await once(outside, 'listening')
const outsideHost = `127.0.0.1:${(outside.address() as AddressInfo).port}`

const { server, openAs } = prepareWalks({ RELAY_HOSTS: outsideHost })
// All tables are compared again and again, so they are short.
const db = openCompany(server.file(''), demoCompany)
takeCompany(db, new Date(), 20)
/**
 * `heard` is copied, as it goes on growing while earlier contents are still to be compared.
 */
const look = (): Contents => readContents(server.file('')).set('outside', [...heard])
const proxy = new LossyProxy(look)

let page: Page
beforeAll(async () => {
  for (const table of ['stock_moves', 'translations', 'letter_places']) db.run(`delete from ${table}`)
  await proxy.start(server.origin)
  page = await openAs('sunyue', '/show?formid=customer', proxy)
  await page.waitForFunction('window.activehost')
  // Set on the context, this holds for the pages that the walks open later, too.
  page.context().setDefaultTimeout(10_000)
})
afterAll(() => {
  proxy.stop()
  db.close()
  outside.close()
})

/** One browser serves them all: the session is that of whoever asks next. */
async function becomePerson(person: string): Promise<void> {
  // A session that has not ended is taken up again. Local storage is shared by the pages of one
  // context and origin, so a page opened afterwards belongs to this person as well.
  const alive = db.one<{ info: string }>('select info from sessions where person = ? and ended = 0', person)
  const info = alive?.info ?? startSession(db, person, new Date())
  await page.evaluate(`Object.assign(localStorage, ${JSON.stringify({ username: person, info })})`)
}

/** Of the test that runs. */
const faults: string[] = []
/** What has come again, by operation and way. */
const covered = new Set<string>()
function judge(loss: Loss<Contents>, before: Contents): void {
  // A loss after which nothing was asked again is not covered, and the last test will list it.
  if (loss.repeated) covered.add(`${loss.operation}, ${loss.way}`)
  faults.push(...faultsOf(loss, before).map((fault) => `${loss.operation}, ${loss.way}: ${fault}`))
}
const tell = (place: string) => (error: unknown) => {
  // What a page was waiting for; the log of all tries follows.
  faults.push(`${place}: ${String(error).split('\n').slice(0, 3).join(' ')}`)
}

/**
 * Running out of time is no error here: the caller goes on, and `judge` works with what the loss
 * holds by then.
 */
async function until(isThere: () => unknown, longest = 4000): Promise<void> {
  const end = Date.now() + longest
  while (!isThere() && Date.now() < end) await new Promise((goOn) => setTimeout(goOn, 20))
}

/** For somebody on a page. `done` takes down what they do. */
const loseIn =
  (own: Page, way: Way, done: string[]): Lose =>
  async (operation, press, again: typeof press | null = press) => {
    // Noted before the press, so that a walk that breaks off names the operation it was stuck in.
    done.push(operation)
    const before = look()
    const loss = proxy.lose(operation, way)
    // Listening starts before the press, or the answer could pass unnoticed. For the other ways
    // this is false, and no second press is made below: the repeat has to come by itself.
    const failure = way === 'gateway error' && own.waitForResponse((answer) => answer.status() === 502)
    await press()
    await until(() => loss.lost)
    if (way === 'gateway error') {
      await failure
      // The page tells it, or finds out what has become of it: then nothing is left to be pressed.
      await until(() => loss.repeated, 1000)
      if (again && !loss.repeated) await again()
      // With `again` null and no repeat, the lost request stands in as its own repeat with the
      // contents of now, so `judge` can compare them. A repeat that did come is kept.
      if (!again && loss.lost) loss.repeated ??= { ...loss.lost, state: look() }
    }
    await until(() => loss.repeated)
    judge(loss, before)
  }

test.each(courses)('whoever loses answers at $route gets all done once', async ({ person, route, walk }) => {
  await becomePerson(person)
  const own = await page.context().newPage()
  // New designs open in tabs of their own.
  own.on('popup', (tab) => void tab.close())
  const failure = own.getByRole('dialog').filter({ hasText: '(502)' })
  // Whenever a dialog telling of a 502 is in the way of an action, its button is clicked and the
  // action goes on.
  await own.addLocatorHandler(failure, () => failure.getByRole('button').click())
  await own.goto(proxy.page(route))
  for (const [time, way] of ways.entries()) {
    const done: string[] = []
    await walk(own, loseIn(own, way, done), String(time + 1)).catch(async (error: unknown) => {
      tell(`${way}, after ${done.join(', ')}`)(error)
      // A fresh page lets the next way start anew after a walk that broke off.
      await own.reload()
    })
  }
  await own.close()
  // `splice(0)` also empties the list, so no test answers for the faults of another.
  expect(faults.splice(0).join('\n')).toBe('')
})

test('each operation that changes something does it once when its answer is lost', async () => {
  const ask = async (person: string, operation: string, values: Values): Promise<never> => {
    await becomePerson(person)
    const reply = await askInPage(page, operation, values)
    if (typeof reply !== 'string' && !isRefused(reply)) return reply as never
    throw new Error(`${person} can't prepare it by ${operation}: ${JSON.stringify(reply)}`)
  }
  const cipher = createCipher(readFileSync(server.file('encoding.key'), 'utf8'))
  const given: Given = {
    ask,
    // The first column of the first row as text; without a row this is the text 'undefined'.
    find: (sql, ...values) => String(Object.values(db.one(sql, ...values) ?? {})[0]),
    encode: (text) => cipher.encode(text),
    outside: `http://${outsideHost}/`,
  }
  for (const [operation, [person, valuesOf]] of Object.entries(requests)) {
    for (const [time, way] of ways.entries()) {
      const tryOut = async () => {
        const values = await valuesOf(given, String(time + 1))
        // Preparing the values may have signed in somebody else. This can also start a session,
        // which writes to the database, so it comes before `look`.
        await becomePerson(person)
        const before = look()
        const loss = proxy.lose(operation, way)
        await askInPage(page, operation, values)
        // The same values go out once more, as a person would press again. In the other ways one
        // call has to do.
        if (way === 'gateway error') await askInPage(page, operation, values)
        judge(loss, before)
      }
      await tryOut().catch(tell(`${operation}, ${way}`))
    }
  }
  expect(faults.splice(0).join('\n')).toBe('')
})

// What is missing gets a line in `requests.ts`, or is pressed in a walk of `courses.ts`.
test('no operation that changes something is left out', () => {
  const changing = operations.filter(({ declaration }) => declaration.changes)
  const missing = changing.flatMap(({ name }) =>
    ways.map((way) => `${name}, ${way}`).filter((one) => !covered.has(one)),
  )
  expect(missing).toEqual([])
})
