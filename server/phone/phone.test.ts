/*
 * Drives the phone's operations end to end: simulated phones sign in to one test server and ask it
 * by the names of its operations. All tests share its database and run in the order in which they
 * stand, so what one leaves behind, such as a locked name, a changed password or inserted
 * messages, is still there for the next. Where that matters, a test takes a person or a title of
 * its own. Some also go straight to `db`, to see what was stored or to bring about a state such as
 * a session that has slept for years.
 */
import { afterAll, expect, test } from 'vitest'
import { companyOf } from '../company/company'
import { prepareCompany } from '../setup/prepare'
import { renewStaff } from '../setup/renew'
import { startTestServer } from '../testing'
import { initialOf } from './contacts'
import { createPhone } from './testing'

const password = 'plum-Tree-7'
const server = startTestServer()
const { db, app } = server
// Awaited at the top level, so that the people and their records exist before the first test runs.
// The password given here is the one that the sign-ins below use, apart from wrong and changed
// ones.
await prepareCompany(db, password, new Date())
afterAll(server.stop)

/**
 * A phone that is already signed in. The answer to the sign-in is not looked at, so a refusal
 * would show only in what the test asks afterwards.
 */
const phoneOf = async (code: string) => {
  const phone = createPhone(server)
  await phone.signIn(code, password)
  return phone
}
/**
 * Has to agree with the limit that the server keeps: with a lower one the loop below would meet
 * the lock too early, with a higher one the name would still be open after it.
 */
const mostFailures = 10

test('signing in again goes on with the session and the company chosen in it', async () => {
  const phone = createPhone(server)
  const first = await phone.signIn('zhangwei', password, { cid: 'phone-1' })
  expect(first.data).toEqual({
    userCode: 'zhangwei',
    userName: '张唯一',
    depName: '销售中心',
    posName: expect.any(String) as string,
    mobile: expect.stringMatching(/^\d{11}$/) as string,
    email: 'zhangwei@example.com',
    corpName: '禾屿川贸易有限公司',
  })
  // The choice is kept with the session. The next sign-in sends the cookies of the first one, and
  // its answer already names the chosen company.
  await phone.ask('sysrun_savemycorp', { corpcode: '02' })
  expect((await phone.signIn('zhangwei', password)).data.corpName).toContain('南岭')
  // As the pages in the app's view do.
  const userinfo = decodeURIComponent(phone.userinfo('zhangwei', password))
  // This `userinfo` holds name and password but no session part. Going in with it leaves the
  // chosen company as it was: the second of the two is still the one marked '1'.
  expect(await phone.ask('sysrun_applogin', { userinfo })).toMatchObject({ bsuc: true })
  expect((await phone.ask('sysrun_getmycorp')).result).toMatchObject([{ bck: '0' }, { bck: '1' }])

  // A `push_id` stands in one session at a time. The sign-in without `cid` has not cleared it, the
  // next person who signs in with it takes it over, and signing out removes it. Whole lists are
  // compared, so a row left behind would fail as well.
  const pushIds = "select person from sessions where push_id = 'phone-1'"
  expect(db.all(pushIds)).toEqual([{ person: 'zhangwei' }])
  expect((await phone.signIn('sunyue', password, { cid: 'phone-1' })).data.userCode).toBe('sunyue')
  expect(db.all(pushIds)).toEqual([{ person: 'sunyue' }])
  await phone.ask('sysrun_clearlogin', { usercode: 'sunyue' })
  expect(db.all(pushIds)).toEqual([])
  expect(await phone.ask('sysrun_getmycorp')).toMatchObject({ bsuc: false, nosession: true })
})

test('who needs a text message, or has the wrong password, is plainly refused on the phone', async () => {
  const phone = createPhone(server)
  expect(await phone.signIn('xumei', password)).toMatchObject({ bsuc: false, msg: /短信/ })
  expect(await phone.signIn('sunyue', 'wrong')).toMatchObject({ bsuc: false, msg: '用户名或密码错误' })
  // The password is right here too: whoever needs a text message cannot do without it by naming
  // themselves in `userinfo`.
  expect(await phone.ask('sysrun_myremind', { userinfo: phone.userinfo('xumei', password) })).toMatchObject({
    bsuc: false,
  })
})

test('`userinfo` stands for a session, and its wrong passwords lock the name', async () => {
  const phone = createPhone(server)
  // `from` is the phone whose cookies go along; whom the question is about stands in `userinfo`
  // alone.
  const poll = (userinfo: string, from = phone) => from.ask('sysrun_myremind', { userinfo })
  const right = phone.userinfo('tangli', password)
  expect(await poll(right)).toMatchObject({ bsuc: true, result: { notecount: expect.any(Number) as number } })
  // The poll that was just answered has left no session on the phone: without `userinfo`, the same
  // phone is told that it has none.
  expect(await phone.ask('sysrun_myremind')).toMatchObject({ bsuc: false, nosession: true })
  expect((await poll('nonsense')).bsuc).toBe(false)
  // `userinfo` carries the time at which it was made. This phone's clock is 48 hours behind, so
  // the right password is refused as expired.
  const old = createPhone(server, () => new Date(Date.now() - 48 * 3_600_000))
  expect((await poll(old.userinfo('tangli', password))).msg).toContain('过期')
  // It names whom the answer is for, whoever else has a session.
  const clerk = await phoneOf('sunyue')
  const wrong = phone.userinfo('tangli', 'wrong')
  // The two phones take turns, five wrong tries each, and still the tenth is the last one before
  // the lock: failures are counted for the name, not for the phone. The clerk's own session does
  // not answer in place of the wrong `userinfo` either.
  for (let tries = 0; tries < mostFailures; tries++) {
    const refused = { msg: '用户名或密码错误', nosession: true }
    expect(await poll(wrong, tries % 2 ? clerk : phone)).toMatchObject(refused)
  }
  // That says nothing about the password, which the phone keeps.
  const locked = { bsuc: false, undecided: true, msg: expect.stringContaining('登录失败次数过多') as string }
  // Once locked, the right password is refused both ways, by polling and by signing in.
  expect([await poll(right), await phone.signIn('tangli', password)]).toMatchObject([locked, locked])
  // Half of the wrong tries came from this phone, yet its own user is not locked.
  expect((await poll(phone.userinfo('sunyue', password), clerk)).bsuc).toBe(true)
})

test('signing out ends the tokens that were given out before, and so does the next user of the phone', async () => {
  const phone = createPhone(server)
  // The `info` of the sign-in becomes the last part of the token, which ties the token to that
  // session.
  const tokenOf = async (person: string) =>
    phone.userinfo(person, password, (await phone.signIn(person, password)).info)
  // Asks from a new phone without cookies each time, so that the token alone decides.
  const mayGoOn = async (token: string) =>
    (await createPhone(server).ask('sysrun_applogin', { userinfo: decodeURIComponent(token) })).bsuc

  const first = await tokenOf('sunyue')
  // The session goes on with its name, however long it slept.
  db.run("update sessions set last_active = '2000-01-01' where person = 'sunyue'")
  // The second sign-in after the long sleep must not cut off the first token: both are expected to
  // work, and both end with the one sign-out.
  const second = await tokenOf('sunyue')
  expect([await mayGoOn(first), await mayGoOn(second)]).toEqual([true, true])
  await phone.ask('sysrun_clearlogin', { usercode: 'sunyue' })
  expect([await mayGoOn(first), await mayGoOn(second)]).toEqual([false, false])

  const third = await tokenOf('sunyue')
  // The same phone, still with the cookies of the person before, signs in somebody else. Nobody
  // signed out, yet the earlier token has ended.
  await tokenOf('zhangwei')
  expect(await mayGoOn(third)).toBe(false)
})

test('the phone of somebody who has left is signed out, and tries out no passwords', async () => {
  const phone = createPhone(server)
  const userinfo = phone.userinfo('dengtao', password, (await phone.signIn('dengtao', password)).info)
  const { staff } = companyOf(db)
  const { people } = staff
  // The person leaves with the first renewal and is back with the second. So at the time of the
  // poll they are on the staff again, and what is refused is the token of a session that ended in
  // between. A new array is set rather than the old one changed, which lets the original be put
  // back for the tests that follow.
  staff.people = people.filter(({ code }) => code !== 'dengtao')
  renewStaff(db)
  staff.people = people
  renewStaff(db)
  const polled = await phone.ask('sysrun_myremind', { userinfo })
  // No failure may be noted for the name: a phone that polls by itself would otherwise lock it
  // after ten rounds.
  expect([polled.msg, db.one("select 1 from failed_sign_ins where person = 'dengtao'")]).toEqual([
    expect.stringContaining('已退出登录'),
    undefined,
  ])
})

test('nobody asks in the name of somebody else', async () => {
  const phone = await phoneOf('sunyue')
  const other = 'zhangwei'
  // The operations name the person in different fields (`userid`, `code`, `usercode`, `opercode`),
  // so each has to be tried with its own.
  for (const [name, values] of Object.entries<Record<string, string>>({
    getappmenulist: { userid: other },
    sysrun_getappmsg: { code: other },
    sysrun_saveappmsg: { code: other, msg: '{}' },
    sysrun_getckgroup: { usercode: other },
    sysrun_getcheck: { opercode: other },
    sysrun_clearlogin: { usercode: other },
  })) {
    // The second argument of `expect` names the operation in the message when one of the rounds
    // fails.
    expect(await phone.ask(name, values), name).toMatchObject({ bsuc: false, msg: /其他用户/ })
  }
})

test('a password changes with the old one alone, also before there is a session', async () => {
  const phone = createPhone(server)
  const change = { usercode: 'lina', pwd1: 'green-River-3' }
  expect(await phone.signIn('lina', password)).toMatchObject({ loginpwd: '1' })
  // Four tries in a row: no old password, a wrong one, the right one with a new password that is
  // too weak, and finally both in order. The last can succeed only if the refused ones have left
  // the old password in force.
  expect((await phone.ask('saveUserPwdForApp', change)).bsuc).toBe(false)
  expect((await phone.ask('saveUserPwdForApp', { ...change, pwd: 'wrong' })).msg).toBe('原始密码错误')
  expect((await phone.ask('saveUserPwdForApp', { ...change, pwd: password, pwd1: 'short1' })).bsuc).toBe(
    false,
  )
  expect((await phone.ask('saveUserPwdForApp', { ...change, pwd: password })).bsuc).toBe(true)
  expect(await phone.signIn('lina', 'green-River-3')).toMatchObject({ bsuc: true, loginpwd: '0' })
})

/**
 * Just the fields that the tests look at. `place` is what goes back to the server as `after`.
 */
interface Item {
  ctitle: string
  place: string
  cdescription: string
  cstate: string
  bread: string
  cformid: string
  cvoucherid: string
  cnodeid: string
}

test('the work lists come page by page, narrowed by their filter', async () => {
  const phone = await phoneOf('chenhai')
  // Asks for one page and puts the counts of `result1` beside its items. Empty fields in `unset`
  // narrow nothing, so a test names only what it filters by.
  const list = async (name: string, filter: object = {}, pagenum = '1', after = '') => {
    const unset = { commitcode: '', verytype: ['', ''], readstate: [], range: ['', ''], des: '', title: '' }
    const answer = await phone.ask(name, { pagenum, after, filter: JSON.stringify({ ...unset, ...filter }) })
    return { items: answer.result as Item[], ...(answer.result1 as { pagecount: number; notecount: number }) }
  }
  const open = await list('sysrun_mywork')
  const { result } = await phone.ask('sysrun_myremind')
  expect(open.notecount).toBeGreaterThan(0)
  // The number in the reminder is the sum of what the two lists report as waiting.
  expect(result).toMatchObject({ notecount: open.notecount + (await list('sysrun_mynotice')).notecount })

  const done = await list('sysrun_myapproved')
  expect(done).toMatchObject({ items: { length: 20 }, notecount: 0 })
  // `pagecount` is rounded up, so the last page has at least one row, and that row must not have
  // been on the first page already.
  const last = await list('sysrun_myapproved', {}, String(done.pagecount))
  expect(last.items.length).toBeGreaterThan(0)
  expect(done.items.map(({ cvoucherid }) => cvoucherid)).not.toContain(last.items.at(-1)?.cvoucherid)
  // Without a filter the page is cut by the database, with `verytype` only after the records were
  // read; both ways have to go on behind the named row. Behind the fifth of 20 rows come rows 6 to
  // 20, the 15 that are compared. The page number '2' has no say once `after` is given.
  for (const filter of [{}, { verytype: ['通过'] }]) {
    const { items } = await list('sysrun_myapproved', filter)
    const behind = await list('sysrun_myapproved', filter, '2', items[4]?.place)
    expect(behind.items.slice(0, items.length - 5)).toEqual(items.slice(5))
  }
  const rejected = await list('sysrun_myapproved', { verytype: ['驳回'] })
  // Comparing sets also fails for an empty list, which a check of each row would let pass.
  expect(new Set(rejected.items.map(({ cstate }) => cstate))).toEqual(new Set(['驳回']))

  const [first] = open.items
  const same = await list('sysrun_mywork', { title: first?.ctitle, des: first?.cdescription })
  expect(same.items).toEqual([first])
  expect(first?.cnodeid).toBeTruthy()
  expect((await list('sysrun_mywork', { range: ['2000-01-01', '2000-12-31'] })).items).toEqual([])
  // Changes all open tasks of this person, hence the last step. The mark for urged tasks takes the
  // place of the record's state.
  db.run("update flow_tasks set urged = 'h' where person = 'chenhai' and ready = 1")
  expect((await list('sysrun_mywork')).items[0]?.cstate).toBe('加急')
})

test('messages are their reader’s: read, found and deleted', async () => {
  const [phone, other] = [await phoneOf('sunyue'), await phoneOf('wufang')]
  // All 25 get the same time, so only their ids put them in order, and the year 2099 places them
  // above the prepared messages.
  db.run(
    `insert into web_messages (person, title, body, address, created)
     with recursive n(i) as (select 1 union all select i + 1 from n where i < 25)
     select 'sunyue', 'news ' || i, 'text', '#/show?formid=x', '2099-01-01T00:00:00.000Z' from n`,
  )
  type Message = Record<'id' | 'ctitle' | 'curl' | 'bread', string>
  const load = async (more: Record<string, string> = {}) => {
    const { result, result1 } = await phone.ask('sysrun_getappmsg', { code: 'sunyue', page: '1', ...more })
    return { messages: result as Message[], ...(result1 as { next: boolean; unread: number }) }
  }
  // Upper case finds the lower-case titles. 25 matches make a page of 20 with another to come,
  // then one of 5.
  const { messages, next, unread } = await load({ cmsg: 'NEWS' })
  expect([messages.length, next, messages[0]?.curl]).toEqual([20, true, 'zolva/go.htm#/show?formid=x'])
  expect(await load({ cmsg: 'news', page: '2' })).toMatchObject({ messages: { length: 5 }, next: false })

  const [{ id = '' } = {}, second] = messages
  // Another reader tries to mark and to delete the message, then its owner deletes an empty list
  // of ids. The unread number stays the same after all three.
  for (const name of ['sysrun_setmsgread', 'sysrun_delwxmsg']) await other.ask(name, { key: id, ids: id })
  await phone.ask('sysrun_delwxmsg', { ids: '' })
  expect((await load()).unread).toBe(unread)
  await phone.ask('sysrun_setmsgread', { key: id })
  expect((await load({ cmsg: 'news', bunread: '1' })).messages[0]?.id).toBe(second?.id)
  await phone.ask('sysrun_delwxmsg', { ids: `${id},${second?.id}` })
  // One of the two was read before it was deleted, the other was deleted unread: each lowers the
  // number by one. Of the 25 messages 23 are left, so the first page is still full.
  expect(await load({ cmsg: 'news' })).toMatchObject({ messages: { length: 20 }, unread: unread - 2 })
})

test('a record that is submitted again moves up in its list, and the next page leaves nothing out', async () => {
  const phone = await phoneOf('sunyue')
  const load = async (pagenum = '1', after = '') => {
    const { result } = await phone.ask('sysrun_myapply', { pagenum, after, filter: '{}' })
    return (result as Item[]).map(({ cvoucherid, place }) => ({ cvoucherid, place }))
  }
  const [first, second, third, again, ...others] = await load()
  expect(others.length).toBeGreaterThan(0)
  // Submits the fourth record once more. Its new run moves to the top of the list and the old one
  // drops out, as a record is listed by its latest run only.
  db.run(
    `insert into flow_runs (flow, model, record_key, title, form, submitter, submitted, urgent, running)
     select flow, model, record_key, title, form, submitter, '2099-01-01 00:00:00', 0, 0
     from flow_runs where record_key = ? order by id desc limit 1`,
    again?.cvoucherid ?? '',
  )
  // The list now runs again, first, second, third, others. Behind `second` the third one follows,
  // though by its number the page would start elsewhere. The exact comparison needs this person's
  // records to fit on one page.
  expect(await load('2', second?.place)).toEqual([third, ...others])
  expect((await load()).map(({ cvoucherid }) => cvoucherid).slice(0, 2)).toEqual([
    again?.cvoucherid,
    first?.cvoucherid,
  ])
})

test('who reads the unread messages one by one meets each of them once', async () => {
  const phone = await phoneOf('wufang')
  const add = (title: string, created: string) =>
    db.run(
      'insert into web_messages (person, title, body, created) values (?, ?, ?, ?)',
      'wufang',
      title,
      '',
      created,
    )
  // Only two times for 45 messages, 23 of one and 22 of the other, so pages end in the middle of
  // rows with equal times, where the id has to decide.
  for (let i = 0; i < 45; i++) add(`once ${i}`, `2098-01-01T00:00:0${i % 2}.000Z`)
  const met: string[] = []
  for (let page = 1, after = '', next = true; next; page++) {
    const question = { code: 'wufang', bunread: '1', cmsg: 'once', page: String(page), after }
    const { result, result1 } = await phone.ask('sysrun_getappmsg', question)
    const messages = result as { id: string; ctitle: string; place: string }[]
    met.push(...messages.map(({ ctitle }) => ctitle))
    after = messages.at(-1)?.place ?? ''
    next = (result1 as { next: boolean }).next
    // Deleting the first and reading the others takes the whole page out of the unread list. Going
    // by page numbers would then pass over 20 messages that were never shown.
    const [first, ...others] = messages.map(({ id }) => id)
    await phone.ask('sysrun_delwxmsg', { ids: first ?? '' })
    for (const key of others) await phone.ask('sysrun_setmsgread', { key })
    // Matches the search too, but stands above everything already shown, so no later page may
    // bring it.
    add('once more', '2099-01-01T00:00:00.000Z')
  }
  expect(met).toHaveLength(45)
  // With 45 in all and none twice, nothing was left out either.
  expect(new Set(met).size).toBe(45)
})

test('menu, contacts and banners have the shape that the app reads', async () => {
  const phone = await phoneOf('sunyue')
  const entry = {
    ...{ id: expect.any(String), text: expect.any(String), url: expect.any(String) },
    ...{ imgurl: expect.any(String), children: expect.any(Array) },
  } as Record<string, unknown>
  const groups = (await phone.ask('getappmenulist', { userid: 'sunyue' })).result as { children: unknown[] }[]
  // Groups and the entries below them have the same fields, and `toEqual` fails on an additional
  // one as well.
  for (const each of groups.flatMap((group) => [group, ...group.children])) expect(each).toEqual(entry)

  const { result, result1 } = await phone.ask('GetContactList')
  const letters = result1 as { letter: string; data: { name: string; code: string }[] }[]
  expect(letters.find(({ letter }) => letter === 'S')?.data).toContainEqual({ name: '孙悦', code: 'sunyue' })
  // The contacts under the letters add up to the plain list.
  expect(letters.flatMap(({ data }) => data)).toHaveLength((result as unknown[]).length)

  const { imglist } = (await phone.ask('appimg')).result as { imglist: string[] }
  expect(imglist).toHaveLength(2)
  for (const path of [...imglist, '../images/banner.png']) {
    // The paths are relative to a page one level down; without the two dots they are addresses on
    // the server itself.
    const picture = await app.inject({ url: path.replace('..', '') })
    expect([picture.statusCode, picture.headers['content-type']]).toEqual([
      200,
      expect.stringMatching(/^image/),
    ])
  }
})

// Each pair is the start of a name and the letter it belongs under. 曾 has two readings and is
// expected under that of the surname; a small letter becomes a capital, and a digit goes under
// '#'.
test.each(['张Z', '欧O', '曾Z', '阿A', 'aA', '7#'])('%s', (pair) => {
  expect(initialOf(pair.charAt(0))).toBe(pair.charAt(1))
})
