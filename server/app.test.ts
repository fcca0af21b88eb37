/*
 * Drives the whole server through injected requests, from sign-on and rights to a held database, a
 * full disk, expiring sessions and the delivery of client files. One server, one database and one
 * movable clock serve the whole file, so the tests depend on their order: sessions, log lines and
 * clock shifts of one are still there in the next. The helpers encode fields as the web client
 * does, and `signOn` turns a reply into the token that later calls send. A few small operations
 * are added to the real ones to make rights, decoding, size limits and failures visible.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { afterAll, expect, test } from 'vitest'
import { operationAddress, signOnAddress, type Edition } from '../common/addresses'
import { travelsPlain, type Params } from '../common/operations'
import type { OpReply } from '../common/reply'
import { operation, required, text, type Right } from './core/operation'
import { prepareCompany } from './setup/prepare'
import { operations } from './operations'
import { startTestServer } from './testing'

const clientFolder = mkdtempSync(join(tmpdir(), 'client-'))
// The subfolders have to exist before the files are written, as `writeFileSync` creates no
// folders.
for (const folder of ['assets', 'shell']) mkdirSync(join(clientFolder, folder))
const phoneApp = ['shell/index.html', 'shell/index.html.br']
// Each file contains its own name, so a response body tells which file was served, and whether it
// was the `.br` one. These aren't really compressed; nothing here unpacks them.
for (const file of ['go.htm', 'settings.js', 'assets/a.js', 'assets/a.js.br', ...phoneApp]) {
  writeFileSync(join(clientFolder, file), file)
}
/**
 * A second folder beside the first, with `.former` added to its path. It shares `go.htm` with the
 * current client and alone has `b.js`, which shows both which folder wins and when the other is
 * used.
 */
const formerClient = `${clientFolder}.former`
mkdirSync(join(formerClient, 'assets'), { recursive: true })
for (const file of ['go.htm', 'go.htm.br', 'assets/b.js']) writeFileSync(join(formerClient, file), 'former')

/**
 * Collects what the server would otherwise print, so that a test can count and inspect the lines.
 */
const log: string[] = []
/**
 * The server's clock reads this variable anew at each call, so assigning to it moves time for the
 * server. Months count from 0: this is 2 March 2026, 09:00 local time.
 */
let now = new Date(2026, 2, 2, 9)
/**
 * From the least to the most; the expected lists in the test of rights follow this order.
 */
const rights: Right[] = ['open', 'user', 'designer', 'admin']
const server = startTestServer(
  { CLIENT_DIR: clientFolder, CLIENT_SETTINGS: '{"title":"</script>"}' },
  {
    clock: () => now,
    log: (line) => log.push(line),
    operations: [
      ...operations,
      ...rights.map((right) => operation(`may_${right}`, { right: right as 'open' }, () => right)),
      operation(
        'echo',
        { fields: { a: required, b: text }, right: 'open', takesRest: true },
        (values, { rest }) => ({
          ...values,
          rest,
        }),
      ),
      operation('small', { right: 'open', plain: true, bodyLimit: 1000 }, () => 'read'),
      operation('broken', { right: 'open', plain: true }, () => {
        // The text imitates a connection string and a JSON token, two shapes in which a secret
        // could reach the log.
        throw new Error('cannot connect with connstr=Server=x;pwd=secret1 {"token":"secret2"}')
      }),
    ],
  },
)
const { app, db, cipher } = server
const password = 'correct horse'
// As a later start does it.
await prepareCompany(db, password, now)

// The server stops first, so nothing is serving from the folders when they are removed.
afterAll(async () => {
  await server.stop()
  for (const folder of [clientFolder, formerClient]) rmSync(folder, { recursive: true })
})

/**
 * Sends the fields as they are given; encoding them is up to the caller. The token travels as a
 * header, and an empty one stands for a caller without a token.
 */
async function post(url: string, fields: Record<string, string>, token = '') {
  const headers = { 'content-type': 'application/x-www-form-urlencoded', token }
  return app.inject({
    method: 'POST',
    url: `/${url}`,
    payload: new URLSearchParams(fields).toString(),
    headers,
  })
}

/** Calls an operation with the address, the method and the encoding that the web client uses. */
async function call(
  name: string,
  params: Params = {},
  edition: Edition = 'core',
  token = '',
): Promise<OpReply> {
  const { url, method } = operationAddress(edition, name, params)
  const fields = Object.fromEntries(
    Object.entries(params).map(([field, value]) => [field, cipher.encode(value)]),
  )
  // A GET address already carries a query, hence the `&` before the fields instead of a `?`.
  if (method === 'post') return (await post(url, fields, token)).json()
  return (
    await app.inject({ url: `/${url}&${new URLSearchParams(fields).toString()}`, headers: { token } })
  ).json()
}

/**
 * The password is encoded by itself and then again inside the whole. The time after the last `&`
 * stays empty, which is accepted because `check` is sent; the table of sign-on times below covers
 * both cases.
 */
async function signOn(person: string, typed = password, edition: Edition = 'core') {
  const userinfo = cipher.encode(`${person}&${cipher.encode(typed)}&`)
  const response = await post(signOnAddress(edition), { userinfo, check: '1' })
  const reply = response.json<OpReply & { info?: string }>()
  // A token is the person and the session's `info`, joined by `&` and encoded. After a refusal
  // there is no `info`, and the token names a person without a session.
  return { response, reply, token: cipher.encode(`${person}&${reply.info ?? ''}`) }
}

test.each(['framework', 'core'] as const)(
  '%s: a session from sign-on to the work it allows',
  async (edition) => {
    const { reply, response, token } = await signOn('zhangwei', password, edition)
    expect(reply).toMatchObject({ bsuc: true, info: expect.any(String) as string })
    expect(response.headers['set-cookie']?.[0]).toMatch(/HttpOnly; SameSite=Strict/)

    const { result } = await call('sysrun_logininfo', {}, edition, token)
    // At 09:00 there are 15 hours left of the day, and 15 × 3600 is 54000 seconds.
    expect(result).toMatchObject({
      opercode: 'zhangwei',
      logindate: '2026-03-02',
      loginmonth: '03',
      dayleft: '54000',
      storetype: 'local',
    })
    // Takes a menu entry open to ordinary users from the prepared data, so the test doesn't depend
    // on a particular code.
    const menucode = db.one<{ code: string }>("select code from menu where rights = 'user' limit 1")?.code
    expect(await call('sysrun_menufav', { menucode, bfav: 1 }, edition, token)).toMatchObject({
      bsuc: true,
    })
    expect(db.all("select menu from menu_use where person = 'zhangwei' and favourite")).toEqual([
      { menu: menucode },
    ])
    expect(await call('sysrun_menuvalidate', { code: 'nowhere' }, edition, token)).toMatchObject({
      bsuc: false,
    })
  },
)

test('the table of texts has the version that is asked for first', async () => {
  const version = (await call('sysrun_getlangver')).result
  const { result3 } = (await call('sysrun_date')) as { result3: Record<string, Record<string, string>[]> }
  expect(result3.langset).toEqual([{ clangdef1: 'English', cversion: version }])
  expect(result3.langinfo).toContainEqual({ cdes: '保存', clang1: 'Save' })
})

test('every right is asked for', async () => {
  // For each person, the answers in the order of `rights`, with `-` where a refusal brought no
  // result.
  const allowed: Record<string, string[]> = {}
  for (const person of ['', 'hejun', 'sheji', 'admin']) {
    // An empty person skips the sign-on and leaves the token empty, which gives the row for a
    // visitor.
    const token = person && (await signOn(person)).token
    const replies = await Promise.all(rights.map((right) => post(`plat/may_${right}`, {}, token)))
    allowed[person] = replies.map((reply) => reply.json<{ result?: string }>().result ?? '-')
  }
  expect(allowed).toEqual({
    '': ['open', '-', '-', '-'],
    hejun: ['open', 'user', '-', '-'],
    sheji: ['open', 'user', 'designer', '-'],
    admin: ['open', 'user', 'designer', 'admin'],
  })
})

test('fields arrive decoded, by name, whatever the name is', async () => {
  // `constructor` is a name that plain objects inherit, so a lookup that confuses inherited and
  // own fields would fail here. It isn't declared by `echo` and must come back in `rest`; the
  // empty `b` must stay empty and not count as undecodable.
  const sent = { a: cipher.encode('订单&1'), b: '', constructor: cipher.encode(0) }
  const expected = { a: '订单&1', b: '', rest: { constructor: '0' } }
  const query = new URLSearchParams(sent).toString()
  // A JSON body sent below under the content type of a form: the record has to be recognised
  // although the header says otherwise.
  const json = { method: 'POST', url: '/plat/echo/route', payload: JSON.stringify(sent) } as const
  // The same fields by a form, by an address and by a JSON record. `type` and `typeid` name the
  // operation and must not turn up in `rest`.
  const answers = [
    await post('sysplat/dataget/data.ashx?type=echo&typeid=', sent),
    await app.inject(`/mail/echo?type=echo&typeid=&${query}`),
    await app.inject({ ...json, headers: { 'content-type': 'application/x-www-form-urlencoded' } }),
  ]
  for (const answer of answers) expect(answer.json()).toEqual({ bsuc: true, msg: '', result: expected })
})

test('operations agree with the client on what travels encoded', () => {
  // Lists operations whose fields the client sends plain while the server would try to decode
  // them. Comparing names with an empty list makes a failure show which ones differ.
  const differing = operations.filter(
    ({ name, declaration }) => travelsPlain(name, 'promise') && !declaration.plain,
  )
  expect(differing.map(({ name }) => name)).toEqual([])
})

// The third column is the body; undefined makes the request a GET. An empty string is still a
// POST, with nothing in it.
test.each<[string, string, string | undefined, RegExp]>([
  ['an unknown operation', 'plat/__proto__', '', /没有操作 __proto__/],
  ['a name that every record has', 'sysplat/dataget/data.ashx?type=constructor', '', /没有操作 constructor/],
  ['other capitals', 'sysplat/dataget/data.ashx?type=Sysrun_date', undefined, /没有操作/],
  ['no operation', 'sysplat/dataget/data.ashx', 'a=1', /没有指明/],
  ['a plain value in place of an encoded one', 'plat/echo', 'a=1', /a 无法解码/],
  ['a missing field', 'plat/echo?a=', undefined, /缺少参数 a/],
  ['a field with two values', 'plat/echo?a=x&a=y', undefined, /a 重复/],
  ['a broken record', 'plat/echo', '{"a":', /JSON/],
  ['a body above the limit', 'plat/small', 'x'.repeat(1001), /太大/],
  ['a form where a file belongs', 'plat/sysrun_savefile', 'file=x', /登录/],
])('refuses %s', async (_, url, payload, message) => {
  const response = await app.inject({
    method: payload === undefined ? 'GET' : 'POST',
    url: '/' + url,
    payload,
  })
  // A refusal is a normal reply with status 200; `bsuc` and `msg` carry the outcome.
  expect(response.statusCode).toBe(200)
  expect(response.json()).toMatchObject({ bsuc: false, msg: expect.stringMatching(message) as string })
})

test('a failure of the server tells its caller nothing and the log no secrets', async () => {
  const response = await app.inject('/plat/broken?pwd=secret3')
  expect(response.json()).toEqual({ bsuc: false, undecided: true, msg: expect.any(String) as string })
  expect(response.body).not.toContain('connect')
  // Counts the lines since the file began, so an earlier test that makes the server log a failure
  // would break this one too.
  expect(log).toHaveLength(1)
  expect(log[0]).toMatch(/broken: Error: cannot connect.* at /)
  // Covers the two secrets in the error's text as well as `secret3`, which came with the address.
  expect(log[0]).not.toMatch(/secret|Server=x/)
})

test('while another program holds the database everybody can read, and save afterwards', async () => {
  const { token } = await signOn('zhangwei')
  // The latest over all sessions of this person, since earlier tests have left some behind.
  const lastActive = () => db.one("select max(last_active) as at from sessions where person = 'zhangwei'")?.at
  const menucode = db.one<{ code: string }>("select code from menu where rights = 'user' limit 1")?.code
  const head = '{"ccode":"held","cname":"甲"}'
  // Functions rather than promises, because the same requests are made again once the database is
  // free.
  const requests = [
    () => call('sysrun_savevodata', { vo: 'customer', head, body: '{}', bodydel: '{}' }, 'core', token),
    () => call('sysrun_menufav', { menucode, bfav: 1 }, 'core', token),
    async () => (await signOn('hejun')).reply,
  ]
  const release = server.holdDatabase()
  // Activity has to be noted by now.
  now = new Date(now.getTime() + 60_000)
  // `undecided` distinguishes this from a refusal on the merits: the same requests succeed at the
  // end of the test.
  for (const ask of requests)
    expect(await ask()).toMatchObject({
      ...{ bsuc: false, undecided: true },
      msg: '数据正被其他程序占用，请稍后再试',
    })
  // Reading must work throughout, even though a call would also like to note the activity of its
  // session.
  const readings = {
    sysrun_logininfo: {},
    sysrun_getwebmsg: {},
    sysrun_voucherdata: { formid: 'order', key: 'order-1' },
  }
  for (const [name, fields] of Object.entries(readings))
    expect(await call(name, fields, 'core', token), name).toMatchObject({ bsuc: true })
  // The minute that has passed made a note due, but it couldn't be written, and the readings were
  // answered regardless.
  expect(lastActive()).not.toBe(now.toISOString())
  // Only whoever saves waits.
  db.script('pragma busy_timeout = 1000')
  let isSaved = false
  // Not awaited, so that the save is still waiting for the database while the next lines run.
  const saving = requests[1]?.().finally(() => (isSaved = true))
  await setTimeout(100)
  // Would hang behind the save if waiting for the lock blocked the whole server. The pause of 100
  // ms lies well within the timeout of 1000, so `isSaved` must still be false afterwards.
  expect(await call('sysrun_logininfo', {}, 'core', token)).toMatchObject({ bsuc: true })
  expect(isSaved).toBe(false)
  release()
  expect(await saving).toMatchObject({ bsuc: true })
  expect(await call('sysrun_logininfo', {}, 'core', token)).toMatchObject({ bsuc: true })
  // The first reading after the release makes up for the note that was skipped.
  expect(lastActive()).toBe(now.toISOString())
  for (const ask of requests) expect(await ask()).toMatchObject({ bsuc: true })
})

test('on a disk that another program has filled everybody can read, and hears why nothing is saved', async () => {
  const { token } = await signOn('zhangwei')
  const isAnswered = () => call('sysrun_logininfo', {}, 'core', token)
  // SQLite doesn't lower this limit beneath the present size, so 1 means that the file can't grow
  // any further. The filler table has to be created before that.
  db.script('create table filler (content); pragma max_page_count = 1')
  // A small write might still fit into free space of existing pages. The triggers add a blob of
  // 100 MB to each insert or update of a session, so that it surely runs into the limit.
  for (const write of ['insert', 'update'])
    db.script(
      `create temp trigger full_${write} after ${write} on sessions begin insert into filler values (zeroblob(1e8)); end`,
    )
  now = new Date(now.getTime() + 60_000)
  // The minute makes a note of activity due; its failure must not spoil the answer. A sign-on,
  // which can't do without its new session, is refused with the reason.
  expect(await isAnswered()).toMatchObject({ bsuc: true })
  expect((await signOn('hejun')).reply).toMatchObject({
    bsuc: false,
    msg: expect.stringContaining('磁盘空间不足'),
  })
  // The limit, the triggers and the table are undone because the following tests sign on to the
  // same database.
  db.script(
    'pragma max_page_count = 1000000; drop trigger full_insert; drop trigger full_update; drop table filler',
  )
  expect((await signOn('hejun')).reply).toMatchObject({ bsuc: true })
})

test('a session ends after hours without a person', async () => {
  const { response, token } = await signOn('hejun')
  // Cuts off the attributes after the first `;` and keeps the name and value, as a browser sends
  // them back.
  const cookie = String(response.headers['set-cookie']).split(';')[0]
  const isAlive = async (headers: Record<string, string>, query = '') =>
    (await app.inject({ url: `/plat/may_user?${query}`, headers })).json<{ bsuc: boolean }>().bsuc
  // Moves the shared clock and leaves it there; the steps below add up.
  const later = (hours: number) => (now = new Date(now.getTime() + hours * 3_600_000))

  expect(await isAlive({ cookie: cookie ?? '' })).toBe(true)
  // A token goes before the cookie: one that names nobody isn't rescued by a valid cookie.
  expect(await isAlive({ cookie: cookie ?? '', token: cipher.encode('&') })).toBe(false)
  // Joins the session of `hejun` with the name `admin`; a session counts for its own person and no
  // other.
  expect(await isAlive({ token: cipher.encode(`admin&${cipher.decode(token).split('&')[1] ?? ''}`) })).toBe(
    false,
  )
  later(7)
  expect(await isAlive({ token })).toBe(true)
  later(7)
  // `sys_auto` marks a call that the page makes by itself. It is answered after 7 idle hours but
  // doesn't count as activity, so 2 hours later 9 have passed since the last call by a person, and
  // the session is over.
  expect(await isAlive({ token }, new URLSearchParams({ sys_auto: cipher.encode(1) }).toString())).toBe(true)
  later(2)
  expect(await isAlive({ token })).toBe(false)
})

// With the clock at 09:00 on 2 March, the accepted time is an hour and a half ahead and the
// refused one 49 hours behind. A missing time passes with `check` but not with `app`.
test.each([
  ['the right time', '2026/03/02 10:30:00', { app: '1' }, true],
  ['an old time', '2026/02/28 08:00:00', { app: '1' }, false],
  ['no time', '', { app: '1' }, false],
  ['no time but a password check', '', { check: '1' }, true],
])('sign-on with %s', async (_, time, fields, accepted) => {
  // Set back because the tests before have moved the clock by many hours.
  now = new Date(2026, 2, 2, 9)
  const userinfo = cipher.encode(`admin&${cipher.encode(password)}&${time}`)
  expect((await post('token/applogin', { userinfo, ...fields })).json()).toMatchObject({ bsuc: accepted })
})

test('wrong passwords lock a name for a while, whether somebody has it or not', async () => {
  // `nobody` has to get the very same replies as an existing person, or the texts would reveal
  // which names exist.
  for (const person of ['hejun', 'nobody']) {
    const texts = []
    // Ten wrong tries get the usual text and the eleventh is told that there were too many. The
    // set of the first ten has one member only if they all read alike.
    for (let tries = 0; tries < 11; tries++) texts.push((await signOn(person, 'wrong')).reply.msg)
    expect(new Set(texts.slice(0, 10))).toEqual(new Set(['用户名或密码错误']))
    expect(texts[10]).toMatch(/次数过多/)
  }
  // While the lock lasts, even the right password is refused; 11 minutes later it is accepted.
  expect((await signOn('hejun')).reply.bsuc).toBe(false)
  now = new Date(now.getTime() + 11 * 60_000)
  expect((await signOn('hejun')).reply.bsuc).toBe(true)
})

test('the client comes from the same server', async () => {
  const picture = await app.inject('/assets/img/card-1.jpg')
  expect(picture.headers.location).toBe('/zolva/img/card-1.jpg')
  const settings = await app.inject('/zolva/settings.js')
  // The `<` of the title is escaped, since a literal `</script>` would end a script element in
  // which the settings stand.
  expect(settings.body).toContain('"title":"\\u003c/script>"')
  const asset = await app.inject({ url: '/zolva/assets/a.js', headers: { 'accept-encoding': 'br' } })
  expect(asset.headers).toMatchObject({
    'content-encoding': 'br',
    'cache-control': expect.stringMatching('immutable'),
  })
  // The page is revalidated by its `etag`, unlike the assets above, which may be kept for good.
  // The current folder has no `go.htm.br`, and the one in the former folder must not be served in
  // its place.
  const page = await app.inject({ url: '/zolva/go.htm', headers: { 'accept-encoding': 'br' } })
  expect(page.headers).toMatchObject({ 'cache-control': 'no-cache', etag: expect.any(String) as string })
  expect(page.body).toBe('go.htm')
  // A page opened before an update may still ask for an asset that the current client no longer
  // has.
  expect((await app.inject('/zolva/assets/b.js')).body).toBe('former')
  expect((await app.inject('/')).headers.location).toBe('/zolva/go.htm#/login')
  const phone = await app.inject({ url: '/shell/', headers: { 'accept-encoding': 'br' } })
  expect(phone.body).toBe('shell/index.html.br')
})
