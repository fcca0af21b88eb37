/*
 * Runs the frame's operations and pages against a test server, mostly as signed-in people with
 * different rights. All tests share one database and one clock, so a test that changes what later
 * ones rely on puts it back, and time moves on by assigning `now`. `call` sends an operation under
 * somebody's sign-in and reads the reply, and `menuOf` builds on it to give the parts of a menu.
 */
import { afterAll, expect, onTestFinished, test } from 'vitest'
import type { OpReply } from '../../common/reply'
import { rereadForm } from '../rights/stored-forms'
import { startTestServer } from '../testing'

/**
 * The server's clock reads this variable whenever it is asked, so a test can let time pass without
 * waiting.
 */
let now = new Date()
const { app, ask, db, signIn, stop } = startTestServer({}, { clock: () => now })
afterAll(stop)

/**
 * The sign-in headers by person, made once and sent along with requests.
 */
const people = Object.fromEntries(['lina', 'xumei', 'sheji', 'admin'].map((code) => [code, signIn(code)]))
// Filling the database took a while.
now = new Date()

async function call(person: string, name: string, values: Record<string, string> = {}) {
  return (await ask(name, values, people[person])).json<OpReply & Record<string, unknown>>()
}

interface Node {
  ccode: string
  cname: string
  bfav: string
  items?: Node[]
}

/**
 * Flattens a tree depth first, with a node before those below it, so that a test can look for a
 * name at any level.
 */
const names = (nodes: Node[]): string[] => nodes.flatMap(({ cname, items }) => [cname, ...names(items ?? [])])

/**
 * The menu's reply has four numbered results: the tree, the places opened at the start, the
 * frequent functions and the favourites. With `hidedb` at '1', work items are left out.
 */
async function menuOf(person: string, hidedb = '') {
  const { result, result1, result2, result3 } = await call(person, 'sysrun_getmenu', {
    mcode: 'menu',
    hidedb,
  })
  return {
    all: names(result as Node[]),
    tree: result as Node[],
    start: result1 as { menuname: string }[],
    frequent: names(result2 as Node[]),
    favourites: names(result3 as Node[]),
  }
}

test('the menu holds what its user may open, and work items unless they are hidden', async () => {
  const [clerk, designer, admin] = await Promise.all(['xumei', 'sheji', 'admin'].map((code) => menuOf(code)))
  // The order matters: the clerk sees the first of these, the designer the first three and the
  // administrator all five, so slices of the list are what is expected.
  const places = ['待办事项', '应用设计', '表单设计', '平台管理', '主框架设计']
  // Filtering `places` rather than the menu keeps their order, wherever the menu has them.
  const seen = [clerk, designer, admin].map((menu) => places.filter((name) => menu?.all.includes(name)))
  expect(seen).toEqual([places.slice(0, 1), places.slice(0, 3), places])
  expect(clerk?.tree.every(({ ccode }) => ccode.length === 4)).toBe(true)

  // The position plus one becomes the start place, so 10010202 comes first and 50010103 second.
  const startsWith = "update menu_use set start_place = ? where person = 'lina' and menu = ?"
  ;['10010202', '50010103'].forEach((menu, index) => db.run(startsWith, index + 1, menu))
  const [shown, hidden] = [await menuOf('lina'), await menuOf('lina', '1')]
  expect(shown.start.map(({ menuname }) => menuname)).toEqual(['销售订单列表', '待办审批'])
  // One of the two start places is a work item itself and goes with the others.
  expect(hidden.start).toHaveLength(1)
  expect([hidden.all, hidden.frequent].flat()).not.toContain('待办事项')
})

test('no menu lists a function whose page is closed to its user', async () => {
  const close = (rights: string) => {
    db.run("update forms set rights = ? where id = 'customer_list'", rights)
    // The update goes straight to the table, so the form has to be read again for the new rights
    // to count.
    rereadForm(db, 'customer_list')
  }
  // Asks the menu, the search and both menus for phones. Searching the reply as JSON finds the
  // name at whatever depth it stands.
  const seenBy = async (person: string) => {
    const { result: found } = await call(person, 'sysrun_searchfun', { key: '客户档案' })
    const { result: phone } = await call(person, 'getappmenulist', { userid: person })
    const tiles = await call(person, 'getappmenulist1')
    const lists = [(await menuOf(person)).all, found, phone, tiles]
    return lists.map((list) => JSON.stringify(list).includes('客户档案'))
  }
  // Later tests look for the same function as this clerk, so its rights are restored even if an
  // expectation fails.
  onTestFinished(() => {
    close('user')
  })
  expect(await seenBy('xumei')).toEqual([true, true, true, true])
  close('designer')
  expect(await seenBy('xumei')).toEqual([false, false, false, false])
  expect(await seenBy('sheji')).toEqual([true, true, true, true])
  // Leaving it out of the lists isn't enough: asking for the function by its code is refused too.
  expect(await call('xumei', 'sysrun_menuvalidate', { code: '10010101' })).toMatchObject({ bsuc: false })
})

test('an image menu tells its picture, which is sent, and where its parts are', async () => {
  // `result` is the name under which the picture is fetched below.
  const { result, result1 } = await call('xumei', 'sysrun_imgmenuinfo', { code: 'company' })
  expect(result1).toHaveLength(3)
  const picture = await app.inject({
    url: `/sysplat/dataget/files/${result as string}`,
    headers: people.xumei ?? {},
  })
  expect([picture.statusCode, picture.headers['content-type']]).toEqual([200, 'image/svg+xml'])
  expect(await call('xumei', 'sysrun_imgmenuinfo', { code: 'nothing' })).toMatchObject({ bsuc: false })
})

test('functions used and starred come back as frequent and favourite ones', async () => {
  // The order entry is used twice and the customer list once, which is why the former leads the
  // frequent functions although it was opened later.
  for (const menucode of ['10010101', '10010201', '10010201']) {
    await call('xumei', 'sysrun_menulog', { menucode })
  }
  await call('xumei', 'sysrun_menufav', { menucode: '10010101', bfav: '1' })
  const { frequent, favourites } = await menuOf('xumei')
  expect({ frequent, favourites }).toEqual({
    frequent: ['销售订单录入', '客户档案'],
    favourites: ['客户档案'],
  })
})

// The last two rows search for the same words and differ in the person's rights alone. The
// upper-case key has to find what the Chinese one finds.
test.each([
  ['xumei', '客户', ['客户档案~#/show?formid=customer_list']],
  ['xumei', 'CUSTOMER', ['客户档案~#/show?formid=customer_list']],
  ['xumei', '主框架设计', []],
  ['admin', '主框架设计', ['主框架设计~#/mainformset?key=demo']],
])('%s searches for %s', async (person, key, expected) => {
  const { result } = await call(person, 'sysrun_searchfun', { key })
  // A value is code, name and address joined by "~". The code is cut off, and the rest is put
  // together again for comparison.
  const values = (result as { value: string }[]).map(({ value }) => value.split('~').slice(1).join('~'))
  expect(values).toEqual(expected)
})

test('a function called "1~6月客户" has the three parts by which the search opens it', async () => {
  const rename = (name: string) => db.run("update menu set name = ? where code = '10010101'", name)
  rename('1~6月客户')
  onTestFinished(() => void rename('客户档案'))
  const { result } = await call('xumei', 'sysrun_searchfun', { key: '1~6月' })
  // In the value the "~" of the name becomes a full-width "～", so that splitting still gives three
  // parts; the label keeps the name as it is.
  expect(result).toEqual([{ label: '1~6月客户', value: '10010101~1～6月客户~#/show?formid=customer_list' }])
})

test('the control panel shows the cards of its module', async () => {
  const { result } = await call('xumei', 'sysrun_platmenu', { key: '02' })
  // The first card is checked by its label, its items just for being a list; the second is
  // compared in full.
  expect(result).toEqual([
    { label: '日常办公', items: expect.any(Array) as unknown },
    {
      label: '个人设置',
      items: [
        { label: '修改密码', value: '50010201', url: '#/pwd', type: 'inner' },
        { label: '个性化主框架', value: '50010203', url: 'zolva/go.htm#/main?key=demo', type: 'newwin' },
      ],
    },
  ])
})

test('a message is shown once, stays unread, and others arrive while one works', async () => {
  const poll = async () => {
    const { result } = await call('lina', 'sysrun_getwebmsg', { sys_auto: '1' })
    return result as { icount: number; msg: { id: number; title: string }[] }
  }
  const first = await poll()
  expect(first).toMatchObject({ icount: 1, msg: [{ title: '销售例会' }] })
  const keys = first.msg.map(({ id }) => id).join(',')
  // Somebody else's request with the same keys must not hide the messages of their recipient.
  await call('xumei', 'sysrun_hidwebmsg', { keys })
  expect((await poll()).msg).toHaveLength(1)
  await call('lina', 'sysrun_hidwebmsg', { keys })
  // Hidden is not read: the message is gone from the list but still counted.
  expect(await poll()).toMatchObject({ icount: 1, msg: [] })

  // One message is sent after the clock has moved 61 seconds, yet two new ones are expected, which
  // takes the count from 1 to 3.
  now = new Date(now.getTime() + 61_000)
  await call('xumei', 'SendWxMessage', { usercode: 'lina', msg: '请看报价' })
  expect(await poll()).toMatchObject({ icount: 3, msg: [{}, {}] })
})

test('however much is sent to somebody, their pages ask for little', async () => {
  const poll = async () => (await call('xumei', 'sysrun_getwebmsg', { sys_auto: '1' })).result
  const { icount: before } = (await poll()) as { icount: number }
  // A text of 10,001 characters is refused, so the flood below is written into the table directly.
  expect((await call('lina', 'SendWxMessage', { usercode: 'xumei', msg: '长'.repeat(10_001) })).bsuc).toBe(
    false,
  )
  // The recursive query counts from 1 to 300 and uses the number as title. With 20,000 characters
  // in each body, that makes 6 million in all.
  db.run(
    `insert into web_messages (person, title, body, created)
     with recursive n(i) as (select 1 union all select i + 1 from n where i < 300)
     select 'xumei', i, printf('%.*c', 20000, 'x'), '2099-01-01' from n`,
  )
  const { icount, msg } = (await poll()) as { icount: number; msg: { id: number; title: string }[] }
  // All 300 are counted, but 100 are sent, and the last of them is number 300.
  expect([icount, msg.length, msg.at(-1)?.title]).toEqual([before + 300, 100, '300'])
  // A hundred full bodies would be 2 million characters, so the texts have to arrive shortened.
  expect(JSON.stringify(msg).length).toBeLessThan(200_000)
  // What was too much to be shown does not come up later.
  await call('xumei', 'sysrun_hidwebmsg', { keys: msg.map(({ id }) => id).join(',') })
  await call('xumei', 'sysrun_delwxmsg', { ids: String(msg.at(-1)?.id) })
  // The deleted message lowers the count by one. The 200 that were never sent stay counted but are
  // not shown now that the first 100 are hidden.
  expect(await poll()).toMatchObject({ icount: icount - 1, msg: [] })
})

test('only administrators change the record of a main frame', async () => {
  // Asks without a sign-in, as a page does before anybody has signed in.
  const read = async () => (await ask('vue_getmainform', { key: 'new' })).json<OpReply>().result
  expect(await read()).toEqual({})
  const change = { key: 'new', config: JSON.stringify({ title: '工作台' }) }
  expect((await call('sheji', 'vue_savemainform', change)).bsuc).toBe(false)
  // Told before anybody has drawn.
  expect((await call('sheji', 'vue_getmainform', { key: 'new', design: '1' })).msg).toContain('权限')
  // Still empty, so the refused save has left nothing behind.
  expect(await read()).toEqual({})
  expect((await call('admin', 'vue_savemainform', change)).bsuc).toBe(true)
  expect(await read()).toEqual({ title: '工作台' })
  // A frame without a record is answered with an empty text and not refused, whereas the empty
  // record above gives an object.
  expect((await ask('vue_getmainform', { key: 'none' })).json()).toMatchObject({ bsuc: true, result: '' })
})

test.each([
  ['zolva/go.htm#/menu', ''],
  ['/zolva/go.htm#/menuu', '没有对应的页面'],
  ['#/pshow?formid=sales_board', ''],
  ['#/pshow?formid=sales_bord', '没有对应的页面'],
  ['/zolva/go.htm#/show?formid=business_screen', '#/scshow?formid=business_screen'],
  ['#/pshow?formid=order', '#/show?formid=order，否则不能保存单据'],
  ['www.example.com', '没有对应的页面'],
  ['https://example.com/#/menuu', ''],
  ['', ''],
])('whoever saves a frame with the home page "%s" reads "%s"', async (homeurl, told) => {
  const save = (config: object) =>
    call('admin', 'vue_savemainform', { key: 'home', config: JSON.stringify(config) })
  // An address that is in order must give an empty notice, not merely one without the expected
  // words.
  expect(await save({ homeurl })).toMatchObject({ notice: told ? expect.stringContaining(told) : '' })
  // A home page that isn't shown is not checked, whatever its address.
  expect(await save({ homeurl, hidehomepage: true })).toMatchObject({ notice: '' })
  expect(await save({ homeurl, loginurl: '' })).toMatchObject({ notice: expect.stringContaining('登录路由') })
})

test('pages show their own user, with names as text', async () => {
  // Besides the markup, the name holds `$&`, which String.replace would turn into the matched text
  // if the name were its replacement string.
  db.run("update people set name = '<b>$&' where code = 'lina'")
  const profile = await app.inject({ url: '/me/profile.html', headers: people.lina })
  expect(profile.body).toContain('<h1>&#60;b&#62;$&#38;</h1>')
  // The profile needs a sign-in; the list page below answers with HTML without one.
  expect((await app.inject('/me/profile.html')).statusCode).toBe(403)
  expect((await app.inject('/touch/list.aspx?listcode=a&agentid=')).headers['content-type']).toMatch(
    'text/html',
  )
  // Both older addresses lead to the one password page.
  for (const url of ['/sysplat/changepwd.aspx', '/plat/changepwd']) {
    expect((await app.inject(url)).headers.location).toBe('/zolva/go.htm#/pwd')
  }
})
