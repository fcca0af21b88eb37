/*
 * Signs people in at test servers whose clock stands still until a test moves it, then asks which
 * business date, session cookie and company they work under. Two servers with databases of their
 * own share that clock, and the password they are prepared with. Most checks go through the same
 * operations that pages and the phone app call; a few write to the database directly to set up a
 * state. State carries over from test to test, so their order matters.
 */
import { afterAll, expect, test } from 'vitest'
import { inAppHeader } from '../../common/in-app'
import { startSession } from '../core/sessions'
import { prepareCompany } from '../setup/prepare'
import { startTestServer } from '../testing'
import { browsersOf, type Answer, type Browser } from './testing'

const password = 'plum-Tree-7'
/**
 * Months count from zero, so 11 is December. The time is local, like the strings without an offset
 * that the tests give to `Date`. The 87 hours of a session lead from here to 08:30 on 4 January,
 * the very minute at which the rows below reconnect.
 */
const evening = new Date(2026, 11, 31, 17, 30)
/**
 * Both servers read this through `clock` at each call, so an assignment moves their time at once.
 * A test that does not set it goes on at the time that the one before has left.
 */
let now = evening
const clock = () => now
// From New Year's Eve, a session runs out on Monday morning just before somebody reconnects.
const server = startTestServer({ SESSION_HOURS: '87' }, { clock })
/**
 * Browsers do not keep cookies apart by port, so a second server on the same host can show whether
 * the two get in each other's way.
 */
const neighbour = startTestServer({ PORT: '8090' }, { clock })
const { app, db, cipher } = server
for (const each of [server, neighbour]) await prepareCompany(each.db, password, now)
afterAll(server.stop)
afterAll(neighbour.stop)

const [person, pwd] = ['zhangwei', cipher.encode(password)]
const SomeBrowser = browsersOf(server, password)

/**
 * `info` stands for the session: reconnecting sends it as `flag`, and the cookie tests expect it
 * as the cookie's value.
 */
async function signIn(ddate: string): Promise<{ browser: Browser; info: string }> {
  const browser = new SomeBrowser()
  const { info } = await browser.signIn(person, { ddate })
  return { browser: browser.keep(person, info), info }
}

/** How somebody goes on with the session of an earlier hour or day. */
const ways = {
  'the page stays open': (browser) => browser.ask('sysrun_checkstate'),
  'the page reconnects': (browser, info) =>
    // With the date that browsers have stored, whichever that is.
    browser.ask('sysrun_relogin', { code: person, flag: info, date: '2026/12/30' }),
  'the phone app signs in': (browser) =>
    browser.ask('sysrun_login', { code: person, pwd, fromportal: '1', usrtype: 'all' }),
  'the phone app opens a page': (browser) =>
    browser.ask('sysrun_applogin', { userinfo: cipher.encode(`${person}&${pwd}&`), check: '1' }),
} satisfies Record<string, (browser: Browser, info: string) => Promise<Answer>>

// A chosen date holds until the day changes. With 2026/11/30 sent on 31 December, the answer is
// still 2026-11-30 at 23:50, but 2027-01-01 at ten past midnight. Dates are sent with slashes and
// come back with hyphens. The 2026/12/30 that a reconnecting page sends turns up in no expected
// result. On 9 January the 87 hours are long over, and the phone app gets in with the name and
// password it sends.
test.each<[sent: string, way: keyof typeof ways, time: string, businessDate: string]>([
  ['', 'the page stays open', '2026-12-31 23:50', '2026-12-31'],
  ['', 'the page stays open', '2027-01-01 00:10', '2027-01-01'],
  ['', 'the page reconnects', '2027-01-04 08:30', '2027-01-04'],
  // As pages of earlier versions send it, whose user has chosen nothing.
  ['2026/12/31', 'the page reconnects', '2027-01-04 08:30', '2027-01-04'],
  ['2026/11/30', 'the page stays open', '2026-12-31 23:50', '2026-11-30'],
  ['2026/11/30', 'the page stays open', '2027-01-01 00:10', '2027-01-01'],
  ['2026/11/30', 'the page reconnects', '2026-12-31 23:50', '2026-11-30'],
  ['2026/11/30', 'the page reconnects', '2027-01-04 08:30', '2027-01-04'],
  ['2026/11/30', 'the phone app signs in', '2026-12-31 23:50', '2026-11-30'],
  ['2026/11/30', 'the phone app signs in', '2027-01-09 08:30', '2027-01-09'],
  ['2026/11/30', 'the phone app opens a page', '2026-12-31 23:50', '2026-11-30'],
  ['2026/11/30', 'the phone app opens a page', '2027-01-09 08:30', '2027-01-09'],
])('signed in on 31 December with "%s", %s at %s: %s', async (sent, way, time, businessDate) => {
  // The row before may have left the clock in January.
  now = evening
  const { browser, info } = await signIn(sent)
  now = new Date(time)
  expect(await ways[way](browser, info)).toMatchObject({ bsuc: true })
  // Asked separately, since the date has to last in the session beyond the answer to `way`.
  // `sysdate` is the server's own day, the first ten characters of `time`.
  expect(await browser.ask('sysrun_logininfo')).toMatchObject({
    result: { logindate: businessDate, sysdate: time.slice(0, 10) },
  })
})

test('the phone app works under today, and leaves its date to the main frame that shares its session', async () => {
  now = evening
  const { browser } = await signIn('2026/11/30')
  // Same cookie and token as the browser's, so the header alone marks the call as the app's.
  const asApp = async (name: string, values = {}) =>
    (
      await server.ask(name, values, { cookie: browser.cookie, token: browser.token, [inAppHeader]: '1' })
    ).json<Answer>()
  const dateOf = ({ result }: Answer) => (result as unknown as { logindate: string }).logindate
  const dates = async () =>
    [await asApp('sysrun_logininfo'), await browser.ask('sysrun_logininfo')].map(dateOf)
  // The app's date comes first, the main frame's second: one session, two dates at the same
  // moment.
  expect(await dates()).toEqual(['2026-12-31', '2026-11-30'])
  // In the form over a page that has lost its session.
  await asApp('sysrun_login', { code: person, pwd, ddate: '2026/10/01' })
  // The October date shows up on neither side.
  expect(await dates()).toEqual(['2026-12-31', '2026-11-30'])
})

test('a date chosen before midnight is over when the sign-in ends after it, and so is one of unknown age', async () => {
  now = new Date('2026-12-31 23:55')
  // Not through `signIn`, which would keep the session at once: here the sign-in is complete only
  // with the new password, ten minutes later and on the next day.
  const browser = new SomeBrowser()
  await browser.signIn('lina', { ddate: '2026/11/30' })
  now = new Date('2027-01-01 00:05')
  const change = { user: 'lina', oldpwd: password, pwd: 'green-River-3' }
  // The result of `savepwd` takes the place that `info` has after an ordinary sign-in.
  browser.keep('lina', (await browser.ask('savepwd', change)).result)
  const today = { result: { logindate: '2027-01-01' } }
  expect(await browser.ask('sysrun_logininfo')).toMatchObject(today)

  // As an earlier version has left it.
  db.run("update sessions set business_date = '2026-12-22', date_chosen_on = '' where person = 'lina'")
  expect(await browser.ask('sysrun_logininfo')).toMatchObject(today)
})

/**
 * Sends the cookie without the token, as a frame loading a page does; status 200 means that the
 * cookie alone was enough.
 */
const printsAt = async ({ cookie }: Browser, at = app) => {
  const headers = { cookie, 'sec-fetch-dest': 'iframe' }
  return (await at.inject({ url: '/me/profile.html', headers })).statusCode === 200
}

test.each<[string, (stored: Record<string, string>) => [string, Record<string, string>]]>([
  ['the sign-in page finds the session', (stored) => ['sysrun_checkstate', stored]],
  ['the frame asks for its state', () => ['sysrun_checkstate', {}]],
  ['a page asks for its user', () => ['sysrun_logininfo', {}]],
  ['the page reconnects', (stored) => ['sysrun_relogin', stored]],
])('who comes back without the cookie, or with another, can print and export: %s', async (_, request) => {
  const { browser, info } = await signIn('')
  const stored = { code: person, flag: info, date: '2026/12/31' }
  // One round without a cookie, one with that of a session of `admin`. Clearing comes first in
  // both, since the first round ends with the right cookie restored.
  for (const left of ['', startSession(db, 'admin', now)]) {
    browser.cookies.clear()
    if (left) browser.cookies.set('zolva_session_8080', left)
    await browser.ask(...request(stored))
    expect(await printsAt(browser)).toBe(true)
    // `printsAt` would also succeed with the session of `admin`, so the value itself is compared.
    expect(browser.cookies.get('zolva_session_8080')).toBe(info)
  }
  // Anybody can write an address with a session of their own into a page: it must not become the reader's.
  for (const headers of [undefined, { 'sec-fetch-dest': 'image' }])
    expect((await server.ask('sysrun_checkstate', stored, headers)).cookies).toEqual([])
})

test('two servers on one machine leave each other their cookies, and know that of an earlier version', async () => {
  const { browser, info } = await signIn('')
  const NextBrowser = browsersOf(neighbour, password)
  // Starts with the cookies of the first browser, as if both servers were open in one.
  const next = new NextBrowser(browser.cookies)
  next.keep(person, (await next.signIn(person)).info)
  expect([await printsAt(browser), await printsAt(next, neighbour.app)]).toEqual([true, true])
  await next.ask('sysrun_loginout')
  // Signing out at the neighbour ends its own session and leaves the other server's usable.
  expect([await printsAt(browser), await printsAt(next, neighbour.app)]).toEqual([true, false])
  expect(await printsAt(new SomeBrowser(new Map([['zolva_session', info]])))).toBe(true)
})

test('a session is in the company that its person chose while they may work there, else in that of their department', async () => {
  const { browser } = await signIn('')
  const choose = (corpcode: string) => browser.ask('sysrun_savemycorp', { corpcode })
  const department = (company: string) => db.one('select code from departments where company = ?', company)
  const move = (company: string) =>
    db.run('update people set department = ? where code = ?', String(department(company)?.code), person)
  // Replaces what was there, so a person has at most one other company here.
  const mayAlso = (company: string) => {
    db.run('delete from other_companies where person = ?', person)
    if (company) db.run('insert into other_companies (person, company) values (?, ?)', person, company)
  }
  const close = (closed: number) => db.run("update companies set closed = ? where code = '02'", closed)

  // The rows build on each other and must stay in this order. The choice of 02 outlives the loss
  // of the right to it: `mayAlso('')` leads back to 01, and `mayAlso('02')` to 02 without another
  // choice. Closing and reopening the company does the same. In the last row 01 is both the
  // department's company and the other one, and is offered once.
  for (const [change, company, offered] of [
    [() => mayAlso('02'), '01', 2],
    [() => choose('02'), '02', 2],
    [() => mayAlso(''), '01', 1],
    [() => mayAlso('02'), '02', 2],
    [() => close(1), '01', 1],
    [() => close(0), '02', 2],
    [() => choose('01'), '01', 2],
    // Whoever has chosen none but their own goes with it.
    [() => [move('02'), mayAlso('01')], '02', 2],
    [() => move('01'), '01', 1],
  ] as const) {
    await change()
    const name = db.one<{ name: string }>('select name from companies where code = ?', company)?.name
    // The source text of `change` is the message, so a failure names its row.
    expect(await browser.ask('sysrun_logininfo'), String(change)).toMatchObject({
      result: { corpcode: company, usercorp: name },
    })
    expect(await browser.ask('sysrun_checkstate')).toMatchObject({ result: { corpcode: company } })
    const { result } = (await browser.ask('sysrun_getmycorp')) as unknown as {
      result: Record<string, string>[]
    }
    expect(result).toHaveLength(offered)
    // Exactly one of the companies offered is marked as the current one.
    expect(result.filter(({ bck }) => bck === '1')).toEqual([
      { ccorpcode: company, ccorpname: name, bck: '1' },
    ])
  }
})
