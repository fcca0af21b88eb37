/*
 * Drives sign-in, password changes, session revival and the WeChat entry through a test server,
 * with simulated browsers that each hold their own cookies and stored session. The tests share one
 * database and one clock and run in order, so a password changed in one stays changed for those
 * below it, unless the test puts it back. Time passes only when a test or the hook before it moves
 * the clock. A few checks call the password functions directly, to choose the address a guess
 * comes from.
 */
import { readFileSync } from 'node:fs'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { countStored, megabyte, storedDaily } from '../core/quota'
import { handOut } from '../setup/first-passwords'
import { prepareCompany } from '../setup/prepare'
import { outboxFile } from '../outside/outbox'
import { startTestServer } from '../testing'
import { countFailure, mostFailures, mostFailuresOfName, passwordFault, trustPlace } from './password-check'
import { browsersOf } from './testing'

/**
 * Months count from 0, so this is 2 March 2026, nine in the morning.
 */
const day = new Date(2026, 2, 2, 9)
let now = day
const playsWeChat = { CLIENT_SETTINGS: '{"wxAuthorizeUrl":"/demo/authorize"}' }
/**
 * The clock is a function over `now`, so assigning a later time moves the server along too.
 */
const server = startTestServer(playsWeChat, { clock: () => now })
const { app, db, cipher, folder } = server
const password = 'plum-Tree-7'
await prepareCompany(db, password, now)
afterAll(server.stop)

/**
 * Assigns a new Date instead of changing the old one, so whatever has kept the earlier time still
 * has it.
 */
const minutesLater = (minutes: number) => (now = new Date(now.getTime() + minutes * 60_000))
// An hour outlasts the 15 minutes of a pending sign-in and the minute between two codes, and lets
// the locks of one test run out before the next.
beforeEach(() => minutesLater(60))

const Browser = browsersOf(server, password)

/**
 * `keep` stores the person and flag as a client would and hands the browser back, ready to ask as
 * that person.
 */
const signedIn = async (code: string) => {
  const browser = new Browser()
  return browser.keep(code, (await browser.signIn(code)).info)
}
const lastSms = () => {
  // The outbox holds one JSON object a line. Without the trim, the line break at the end would
  // leave an empty last entry, which doesn't parse.
  const lines = readFileSync(outboxFile({ dataFolder: folder }, 'sms'), 'utf8')
    .trim()
    .split('\n')
  const { to, text } = JSON.parse(lines.at(-1) ?? '') as { to: string; text: string }
  // The code is the first run of six digits; the 5 of the five minutes comes after it and is too
  // short to match.
  return { to, code: /\d{6}/.exec(text)?.[0] ?? '' }
}
/**
 * A code that is sure to be wrong, even if the random one happens to be 000000.
 */
const other = (code: string) => (code === '000000' ? '000001' : '000000')

test('a session has the business date and the company that its person chose', async () => {
  const browser = await signedIn('zhangwei')
  expect(await browser.ask('sysrun_getmycorp')).toMatchObject({
    result: [
      { ccorpcode: '01', bck: '1' },
      { ccorpcode: '02', bck: '0' },
    ],
  })
  await browser.ask('sysrun_savemycorp', { corpcode: '02' })
  // The expected date is not the day of the server's clock, so a session that took today's date
  // instead of the chosen one would fail here.
  expect(await browser.ask('sysrun_logininfo')).toMatchObject({
    result: { logindate: '2026-02-28', corpcode: '02', usercorp: '禾屿川（南岭）供应链有限公司' },
  })
  expect((await (await signedIn('hejun')).ask('sysrun_savemycorp', { corpcode: '02' })).bsuc).toBe(false)
})

// zhangwei is an inner user and hezuo an outer one. Only `inner` and `outer` restrict who may
// enter; any other value, or none, lets both in.
test.each([
  ['zhangwei', { usrtype: 'inner' }, '1'],
  ['zhangwei', { usrtype: 'outer' }, '0'],
  ['hezuo', { usrtype: 'inner' }, '0'],
  ['hezuo', { usrtype: 'all' }, '1'],
  ['hezuo', {}, '1'],
])('%s signs in with %o: %s', async (code, more, result) => {
  expect(await new Browser().signIn(code, more)).toMatchObject({ bsuc: true, result })
})

test('wrong passwords are answered attempts, which the client counts, and lock the name', async () => {
  const browser = new Browser()
  // The tenth wrong try still gets the ordinary answer. The lock shows on the next one, which is
  // turned down although its password is right.
  for (let tries = 0; tries < 10; tries++) {
    expect(await browser.signIn('hejun', {}, 'wrong')).toMatchObject({
      bsuc: true,
      result: '0',
      msg: '用户名或密码错误',
    })
  }
  expect(await browser.signIn('hejun')).toMatchObject({ result: '0', msg: '登录失败次数过多，请稍后再试' })
  minutesLater(11)
  expect((await browser.signIn('hejun')).result).toBe('1')
})

// The typed code is brought to its stored spelling before anything is looked up or counted.
test('people sign in whatever letters they write their code in, which gives nobody more tries', async () => {
  const browser = new Browser()
  const { info, data } = await browser.signIn('HeJun')
  expect([data, await browser.keep('HeJun', info).user()]).toEqual([
    expect.objectContaining({ userCode: 'hejun' }),
    'hejun',
  ])
  const other = new Browser()
  // Half the failures go to each spelling. If they were counted apart, neither would reach the
  // limit and the next sign-in would succeed.
  for (let tries = 0; tries < mostFailures; tries++)
    await other.signIn(tries % 2 ? 'hejun' : 'HEJUN', {}, 'wrong')
  expect(await other.signIn('Hejun')).toMatchObject({ result: '0', msg: '登录失败次数过多，请稍后再试' })
})

test('who guesses at a name from one address locks it there alone, from many addresses everywhere', async () => {
  // Just enough of a call context for the password functions. Its `cookie` gives the same value
  // whatever name is asked for.
  const at = (ip: string, browser = '') => ({
    ...{ db, now, ip },
    cookie: () => browser,
    setCookie: () => undefined,
  })
  const guess = (...place: [ip: string, browser?: string]) => {
    for (let tries = 0; tries < mostFailures; tries++) countFailure(at(...place), 'hejun')
  }
  // The password given is the right one, so a fault can only come from the lock.
  const isLocked = async (ip: string) => (await passwordFault(at(ip), 'hejun', password)) !== ''
  guess('10.0.0.1')
  expect([await isLocked('10.0.0.1'), await isLocked('10.0.0.9')]).toEqual([true, false])
  // A household has many networks.
  guess('2001:db8::1')
  // The fourth group decides: 0 and 99 share their upper byte 00, while 100 has 01. The addresses
  // are thus counted by their first 56 bits.
  expect([await isLocked('2001:db8:0:99::9'), await isLocked('2001:db8:0:100::1')]).toEqual([true, false])
  // Two places have guessed already, so counting from 3 up to the quotient brings the total to
  // mostFailuresOfName exactly, with no address going over its own limit.
  for (let last = 3; last <= mostFailuresOfName / mostFailures; last++) guess(`10.0.0.${last}`)
  // Nobody has guessed from this address: it is the name itself that is locked now.
  expect(await isLocked('10.0.0.99')).toBe(true)
  trustPlace(at('10.0.0.50'), 'hejun')
  // Who calls their browser by that address doesn't count for it.
  guess('10.0.0.1', '10.0.0.50')
  // The trusted address is spared the lock on the name, and the guesses made with its address as a
  // cookie value were not held against it.
  expect([await isLocked('10.0.0.50'), await isLocked('10.0.0.99')]).toEqual([false, true])
})

// A completed sign-in makes a browser trusted for that person, which gives it a count of failures
// of its own and a place ahead of unknown browsers.
test('strangers in the same building neither lock people out of their own browser nor keep them waiting there', async () => {
  const own = new Browser()
  await own.signIn('hejun')
  // The default is evaluated once a call, so all guesses of one call come from the same browser, a
  // new one unless it is given.
  const guess = (browser = new Browser()) =>
    Promise.all(Array.from({ length: mostFailures }, () => browser.signIn('hejun', {}, 'wrong')))
  await guess()
  expect([(await new Browser().signIn('hejun')).result, (await own.signIn('hejun')).result]).toEqual([
    '0',
    '1',
  ])

  let answered = 0
  const strangers = Array.from({ length: 30 }, async (_, at) => {
    // Counts every answer, also that of a request that fails, so the number tells how many
    // strangers were served.
    await new Browser().signIn(`nobody${at}`).finally(() => answered++)
  })
  await own.signIn('hejun')
  // The owner asked after all 30 strangers. Served in order of arrival, they would have been
  // answered first.
  expect(answered).toBeLessThan(10)
  // Waits for the rest, so that they don't run on into the guesses below.
  await Promise.all(strangers)

  // Trust is no free pass: the same number of failures in the person's own browser locks that
  // browser too.
  await guess(own)
  expect((await own.signIn('hejun')).result).toBe('0')
})

// Follows one SMS sign-in from the password to the session, trying at each step what must not
// work: another browser, another number, an old, guessed or used code, and other operations.
test('a code sent to the registered number confirms the sign-in, and nothing goes around it', async () => {
  const browser = new Browser()
  const first = await browser.signIn('xumei')
  const phone = String(first.phone)
  expect(first).toMatchObject({
    result: '1',
    loginmobile: '1',
    phone: expect.stringMatching(/^\d{11}$/) as string,
  })
  // The flag of the first step is only that of a pending sign-in, so it opens no session.
  expect(await new Browser().keep('xumei', first.info).user()).toBeUndefined()

  const send = (from = browser, mobile = phone) =>
    from.ask('sysrun_phonevalidate', { usercode: 'xumei', mobile })
  const confirm = (validatecode: string, from = browser) =>
    from.signIn('xumei', { dovalidate: '1', bmobile: '1', validatecode })
  // A new browser has no pending cookie, so there is no sign-in to send a code for.
  expect((await send(new Browser())).bsuc).toBe(false)
  expect((await send(browser, '13900000000')).bsuc).toBe(false)
  // No code has been made yet, and an empty stored code must not match an empty typed one.
  expect((await confirm('')).result).toBe('0')
  expect((await send(browser)).bsuc).toBe(true)
  // At most one code a minute goes to a person, and the clock has not moved since the last.
  expect((await send(browser)).msg).toBe('验证码已发送，请稍后再试')

  const { to, code } = lastSms()
  expect(to).toBe(phone)
  // The right code is worth nothing in a browser that didn't give the password: the pending
  // sign-in is found by its cookie.
  expect((await confirm(code, new Browser())).result).toBe('0')
  // Six minutes is past the five of the code, but within the fifteen of the pending sign-in, so a
  // new code can be sent without starting over.
  minutesLater(6)
  expect((await confirm(code)).msg).toBe('短信验证码已失效，请重新发送')
  await send(browser)
  // Five wrong tries use the code up, so that even the right one is then answered as expired.
  for (let tries = 0; tries < 5; tries++) await confirm(other(lastSms().code))
  expect((await confirm(lastSms().code)).msg).toBe('短信验证码已失效，请重新发送')
  minutesLater(2)
  await send(browser)
  const change = { user: 'xumei', oldpwd: password, pwd: 'green-River-3' }
  // The old password is right, but a pending sign-in that is not confirmed doesn't count, and
  // there is no session to stand in for it.
  expect((await browser.ask('savepwd', change)).msg).toBe('请先在登录页面完成短信验证')
  const userinfo = cipher.encode(`xumei&${cipher.encode(password)}&`)
  const openAppPage = async (from = new Browser()) =>
    (await from.ask('sysrun_applogin', { userinfo, check: '1' })).bsuc
  expect(await openAppPage()).toBe(false)

  const { info } = await confirm(lastSms().code)
  expect(await browser.keep('xumei', info).user()).toBe('xumei')
  // Her session stands for the step only where it is: in a header or in a cookie.
  expect(await openAppPage()).toBe(false)
  // A session counts only for its own person; zhangwei's says nothing about xumei.
  expect(await openAppPage(await signedIn('zhangwei'))).toBe(false)
  expect(await openAppPage(new Browser().keep('xumei', info))).toBe(true)
  // With the stored session emptied, the cookie alone has to prove it.
  expect(await openAppPage(browser.keep('', ''))).toBe(true)
  // A matching code ends its pending sign-in, so it works once.
  expect((await confirm(lastSms().code)).result).toBe('0')
})

test('who must change the password gets a session with the new one only', async () => {
  const browser = new Browser()
  const first = await browser.signIn('lina')
  expect(first).toMatchObject({ result: '1', loginpwd: '1', data: { userCode: 'lina' } })
  expect(await new Browser().keep('lina', first.info).user()).toBeUndefined()

  // Whatever others have sent today who have no session either.
  countStored('', now, storedDaily.megabytes * megabyte)
  const save = (pwd: string, user = 'lina') => browser.ask('savepwd', { user, oldpwd: password, pwd })
  expect((await save('short1')).msg).toBe('密码长度不能小于8')
  expect((await save('onlyletters')).msg).toBe('密码复杂度不满足方案个数')
  // The old password with a character added contains the old one whole, and so counts as similar.
  expect((await save(`${password}8`)).msg).toBe('新密码不能与旧密码相似')
  expect((await save(password)).bsuc).toBe(false)
  expect((await browser.ask('savepwd', { user: 'lina', oldpwd: 'wrong', pwd: password })).bsuc).toBe(false)
  // The last argument loses the answer: the server has made the change, but the browser doesn't
  // learn of it. Sent again, the old password is wrong by now, and the request is accepted because
  // the new one already fits and the pending sign-in was kept.
  await browser.ask('savepwd', { user: 'lina', oldpwd: password, pwd: 'green-River-3' }, true)
  // Its answer was lost, and the browser asks again.
  const { result } = await save('green-River-3')
  // The date chosen at the first step has come through the pending sign-in into the session.
  expect(await browser.keep('lina', result).ask('sysrun_logininfo')).toMatchObject({
    result: { opercode: 'lina', logindate: '2026-02-28' },
  })
  expect((await browser.signIn('lina')).result).toBe('0')
  expect(await browser.signIn('lina', {}, 'green-River-3')).toMatchObject({ result: '1', loginpwd: '0' })
  // The demo password of a later start leaves a chosen one alone.
  await prepareCompany(db, password, now)
  expect((await browser.signIn('lina', {}, 'green-River-3')).result).toBe('1')
})

// The sign-in has just taken the old password, so its pending record stands in for it, but only
// while the change is still due.
test('a change that a sign-in asks for needs the old password no second time', async () => {
  db.run("update people set must_change = 1 where code = 'zhaolei'")
  const browser = new Browser()
  await browser.signIn('zhaolei')
  // A copy of the cookies as they are now, with the pending flag that `browser` loses once its
  // change is answered.
  const later = new Browser(new Map(browser.cookies))
  const save = (pwd: string, from = browser, isLost = false) =>
    from.ask('savepwd', { user: 'zhaolei', pwd }, isLost)
  expect((await save(password)).msg).toBe('新密码不能与旧密码相似')
  await save('green-River-3', browser, true)
  expect(await browser.keep('zhaolei', (await save('green-River-3')).result).user()).toBe('zhaolei')
  // The flag is still known, but no change is due any more, so the old password is asked for
  // again.
  expect((await save('brown-Hill-5', later)).msg).toBe('原始密码错误')
})

test('only its owner changes a password, which ends their other sessions', async () => {
  const [here, elsewhere, stranger] = await Promise.all(['sunyue', 'sunyue', 'tangli'].map(signedIn))
  const change = { user: 'sunyue', pwd: 'green-River-3' }
  // Neither their own session, nor a stranger's, nor none at all makes up for the missing old
  // password.
  for (const browser of [here, stranger, new Browser()]) {
    for (const oldpwd of ['', 'wrong']) {
      expect((await browser?.ask('savepwd', { ...change, oldpwd }))?.msg).toBe('原始密码错误')
    }
  }
  expect((await here?.ask('savepwd', { ...change, oldpwd: password }))?.bsuc).toBe(true)
  expect([await here?.user(), await elsewhere?.user()]).toEqual(['sunyue', undefined])
  // Type 1 means signed out for good; a session that has merely timed out gets type 0.
  expect(await elsewhere?.ask('sysrun_checkstate')).toMatchObject({ bsuc: false, type: '1' })
})

test('a session that has just timed out is revived by its own browser, later by its password, a signed-out one never', async () => {
  const browser = new Browser()
  const { info } = await browser.signIn('wufang')
  browser.keep('wufang', info)
  const stored = { code: 'wufang', flag: info, date: '2026/02/28' }
  expect((await browser.ask('sysrun_checkstate', stored)).bsuc).toBe(true)

  // Four minutes past eight hours the session has timed out but can be reconnected; at six minutes
  // past, further down, only the password brings it back.
  minutesLater(8 * 60 + 4)
  expect(await browser.ask('sysrun_checkstate')).toMatchObject({ bsuc: false, type: '0' })
  // Each round spoils one field, as the person and the flag have to belong together.
  for (const wrong of [{ code: 'admin' }, { flag: 'x' }]) {
    expect((await browser.ask('sysrun_relogin', { ...stored, ...wrong })).bsuc).toBe(false)
  }
  expect((await browser.ask('sysrun_relogin', stored)).bsuc).toBe(true)
  expect(await browser.user()).toBe('wufang')

  minutesLater(8 * 60 + 6)
  expect(await browser.ask('sysrun_checkstate')).toMatchObject({ bsuc: false, type: '0' })
  expect((await browser.ask('sysrun_relogin', stored)).bsuc).toBe(false)
  // With the company that was chosen there.
  expect((await browser.signIn('wufang')).info).toBe(info)

  expect((await browser.ask('sysrun_loginout')).bsuc).toBe(true)
  expect(await browser.ask('sysrun_checkstate')).toMatchObject({ bsuc: false, type: '1' })
  expect((await browser.ask('sysrun_relogin', stored)).bsuc).toBe(false)
  // Signing out twice is no error.
  expect((await browser.ask('sysrun_loginout')).bsuc).toBe(true)
})

/** Opens the client in WeChat, with a code for this browser if none is given. */
const openInWeChat = async (browser: InstanceType<typeof Browser>, code?: string) => {
  const sent = { url: 'http://erp.example/', mtype: 'wx', code: code ?? (await authorise(browser)) }
  return (await browser.ask('sysrun_getwxinfo', sent)) as unknown as {
    bsuc: boolean
    result: Record<string, string>
  }
}
const authorise = async (browser: InstanceType<typeof Browser>) => {
  const back = encodeURIComponent('http://erp.example/zolva/go.htm')
  const headers = { host: 'erp.example', cookie: browser.cookie }
  const response = await app.inject({ url: `/demo/authorize?redirect_uri=${back}`, headers })
  // The cookies have to be kept: the code that comes back is accepted only from the browser that
  // asked for it.
  for (const { name, value } of response.cookies) browser.cookies.set(name, value)
  // The redirect is not followed; the code is read from the address it points to.
  return new URL(String(response.headers.location)).searchParams.get('code') ?? ''
}

test('a WeChat user signs in with a password once, and by themselves from then on', async () => {
  const browser = new Browser()
  const code = await authorise(browser)
  expect((await openInWeChat(new Browser(), code)).bsuc).toBe(false)
  const { openid = '' } = (await openInWeChat(browser, code)).result
  // The code has been exchanged once and is spent, even for its own browser.
  expect((await openInWeChat(browser, code)).bsuc).toBe(false)
  expect((await browser.signIn('guojing', { openid }, 'wrong')).result).toBe('0')
  // Somebody has sent the address of their own sign-in page to a colleague.
  expect((await new Browser().signIn('majie', { openid })).bsuc).toBe(false)
  // The failed attempts have not used up the ticket, since binding comes after the password check.
  // This success does, so majie can't use it next.
  expect((await browser.signIn('guojing', { openid })).result).toBe('1')
  expect((await browser.signIn('majie', { openid })).bsuc).toBe(false)

  const { opercode = '', info = '' } = (await openInWeChat(browser)).result
  expect(await browser.keep(opercode, info).user()).toBe('guojing')

  const change = { user: 'guojing', oldpwd: password, pwd: 'green-River-3' }
  expect((await browser.ask('savepwd', change)).bsuc).toBe(true)
  await browser.ask('sysrun_loginout')
  // Changing the password ends the person's other WeChat bindings but spares that of the browser
  // where it was done.
  expect((await openInWeChat(browser)).result.opercode, 'who has changed the password here').toBe('guojing')
})

test('a new password, however it comes, signs its person out everywhere, in WeChat too', async () => {
  const person = 'majie'
  const set = (column: string, value: number) =>
    db.run(`update people set ${column} = ? where code = ?`, value, person)
  const ways = {
    'chosen by themselves': async () => {
      const change = { user: person, oldpwd: password, pwd: 'green-River-3' }
      expect((await new Browser().ask('savepwd', change)).bsuc).toBe(true)
    },
    'given by the administrator': () => handOut(db, folder, [person]),
  }
  // The stored hash is kept so that each round can put the old password back.
  const { password: hash = '' } = db.one<{ password: string }>(
    'select password from people where code = ?',
    person,
  ) ?? { password: '' }
  for (const [way, change] of Object.entries(ways)) {
    // Three things that a new password has to end: a session, a WeChat binding and a sign-in still
    // waiting for its last step.
    const [here, phone, waiting] = [await signedIn(person), new Browser(), new Browser()]
    const { openid = '' } = (await openInWeChat(phone)).result
    await phone.signIn(person, { openid })
    const known = async () => (await openInWeChat(phone)).result.opercode
    // While a code or a new password is required, WeChat alone signs nobody in. The binding itself
    // survives, as the check after the loop shows.
    for (const step of ['sms_check', 'must_change']) {
      set(step, 1)
      expect(await known(), step).toBeUndefined()
      // Signing in while the change is due leaves the pending record that must be gone afterwards.
      if (step === 'must_change') await waiting.signIn(person)
      set(step, 0)
    }
    expect(await known()).toBe(person)

    await change()
    expect(await here.user(), way).toBeUndefined()
    expect(await known(), way).toBeUndefined()
    expect(db.all('select 1 from pending_sign_ins where person = ?', person), way).toEqual([])
    db.run('update people set password = ?, must_change = 0 where code = ?', hash, person)
  }
})
