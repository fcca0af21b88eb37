/*
 * Runs the outside operations through a whole test server, with a small HTTP server, the mirror,
 * playing the other side. The mirror's address is the one entry in RELAY_HOSTS, so relays to it
 * pass while other inner addresses are refused. Most tests call an operation by name through run;
 * those about hanging up, streams or headers send their requests themselves. All tests share the
 * mirror, the server and its database.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, expect, it, vi } from 'vitest'
import { requestHeader } from '../../common/request-names'
import { createApp } from '../app'
import { readSettings } from '../core/settings'
import { startTestServer } from '../testing'

/** Ends the PDF file that is under way. */
let endFile: () => void = () => undefined
/** What is asked for at these addresses is answered when the test says so. */
const held = new Map<string, (() => void)[]>()
/**
 * By default the mirror answers with the method, address, content type and body it got, so that a
 * test can read what was sent. The special paths come first, as they must not be echoed.
 */
const mirror = createServer((request, response) => {
  if (request.url?.startsWith('/held')) {
    if (request.url.endsWith('refused')) response.statusCode = 500
    // Each arrival adds an entry, so the length of the list tells how often the address was asked.
    held.set(request.url, [...(held.get(request.url) ?? []), () => response.end('done')])
    return
  }
  if (request.url === '/file.pdf') {
    // fetchFile waits for 1024 bytes or the end before it hands a file out. With 2000 it can go on
    // while the rest is still due.
    response.write('%PDF-1.7'.padEnd(2000))
    endFile = () => response.end('end')
    return
  }
  if (request.url === '/broken') response.statusCode = 500
  response.write(`${request.method ?? ''} ${request.url ?? ''} ${request.headers['content-type'] ?? ''} `)
  request.pipe(response)
})
// The mirror must listen before the server starts, because its port goes into the server's
// settings.
await new Promise<void>((done) => mirror.listen(0, '127.0.0.1', done))
const outside = `127.0.0.1:${(mirror.address() as AddressInfo).port}`

const server = startTestServer({ RELAY_HOSTS: outside })
const base = await server.app.listen({ port: 0, host: '127.0.0.1' })
const designer = server.signIn('sheji')
const salesman = server.signIn('lina')

// The mirror takes no new connections from here on; the test server is waited for.
afterAll(async () => {
  mirror.close()
  await server.stop()
})

async function run(name: string, values: Record<string, string>, who = designer): Promise<string> {
  // The host header makes erp.example the server's own name, on which the tests of asking itself
  // rely. Whatever stands in who is spread last and wins.
  return (await server.ask(name, values, { host: 'erp.example', ...who })).payload
}

it.each([
  ['GET', '{"a":"1 2","b":null}', 'get', 'GET /x?q=1&a=1+2  '],
  ['a record', '{"a": 1.10}', 'post', 'POST /x?q=1 application/json {"a": 1.10}'],
  ['a text', 'a=1&b=2', 'post', 'POST /x?q=1 application/x-www-form-urlencoded a=1&b=2'],
])('relays %s', async (_, para, method, answer) => {
  // For GET the record goes into the query: null is left out and the space becomes a plus. The two
  // blanks at the end surround an empty content type. In the posted record 1.10 keeps its zero, so
  // the text must go on as it came.
  expect(await run('GetContentFromUrl', { url: `http://${outside}/x?q=1`, para, method })).toBe(answer)
})

it.each([
  ['/held', 'done'],
  ['/held/refused', '应答错误 500'],
])('has %s done once when the caller hangs up and asks again', async (path, outcome) => {
  const body = new URLSearchParams({ url: `http://${outside}${path}`, method: 'post', para: 'a=1' })
  // The header is the same for both calls of a case, which marks the second as a repeat, and
  // differs between the cases: "5 1" and "13 1".
  const headers = { ...salesman, [requestHeader]: `${path.length} 1` }
  const send = (signal: AbortSignal | null = null) =>
    fetch(`${base}/plat/GetContentFromUrl`, { method: 'POST', headers, body, signal })

  const hangUp = new AbortController()
  const lost = send(hangUp.signal).catch(() => undefined)
  // Hanging up before the mirror has the request would test nothing, as the work might not have
  // begun.
  await vi.waitFor(() => expect(held.get(path)).toHaveLength(1))
  hangUp.abort()
  // The aborted fetch rejects; the catch above turns that into undefined, so this merely waits for
  // its end.
  await lost
  const repeat = send()
  // Gives a wrongly repeated request time to reach the mirror, where the count at the end would
  // show it.
  await new Promise((later) => setTimeout(later, 50))
  // Nothing was answered until now, so the repeat must have waited for the work that the first
  // call began.
  held.get(path)?.forEach((answer) => answer())
  expect(await (await repeat).text()).toContain(outcome)
  expect(held.get(path)).toHaveLength(1)
})

it('relays what a data set describes', async () => {
  // The entries of urlpara go into the query and those of formdata into the body, where 值 appears
  // as its three UTF-8 bytes.
  const call = { method: 'post', url: `http://${outside}/x`, urlpara: { p: 'p1' }, formdata: { f: '值' } }
  const form = await run('callwebapi', { data: JSON.stringify({ ...call, posttype: 'form' }) })
  expect(form).toBe('POST /x?p=p1 application/x-www-form-urlencoded f=%E5%80%BC')
})

it('passes a file on while it still comes, and nothing but PDF files', async () => {
  // A streamed payload can be read before the answer is complete, which the loop below needs.
  const ask = (file: string) =>
    server.app.inject({
      url: `/sysplat/dataget/data.ashx?type=getcontentfromurl1&url=http://${outside}/${file}`,
      headers: designer,
      payloadAsStream: true,
    })
  const chunks: string[] = []
  for await (const chunk of (await ask('file.pdf')).stream()) {
    chunks.push(String(chunk))
    // The file ends only after a first piece has come through. A server that held the whole file
    // back would leave this loop waiting.
    endFile()
  }
  expect(chunks.join('').trim()).toMatch(/^%PDF-1.7 +end$/)
  // The mirror echoes this request as plain text, which doesn't begin like a PDF file.
  expect((await ask('page')).statusCode).toBe(400)
})

it('asks itself as the caller, with a form', async () => {
  const own = 'http://erp.example/plat/sysrun_getjson?mcode=customers'
  const answer = await run('GetContentFromUrl', { url: own, para: '{"limit":1}', method: 'post' })
  // Arrays must agree in length, too, so a single customer shows that the limit of 1 arrived with
  // the form.
  expect(JSON.parse(answer)).toMatchObject([{ ccode: 'C0001' }])
})

it('never answers with a page of its own, and asks itself once only', async () => {
  const relay = (path: string) =>
    server.ask(
      'GetContentFromUrl',
      { url: `http://erp.example/${path}` },
      { host: 'erp.example', ...designer },
    )
  // The sandbox policy takes scripts and the server's origin from whatever a relayed page
  // contains.
  const sandbox = { 'content-security-policy': 'sandbox' }
  expect((await relay('me/profile.html')).headers).toMatchObject(sandbox)
  expect((await relay('plat/Sysrun_UploadImportData?vo=customer')).headers).toMatchObject({
    ...sandbox,
    'content-disposition': expect.stringMatching(/^attachment/) as string,
  })
  // The inner address would be answered if asked directly. It is refused because a relayed request
  // may not relay again.
  expect((await relay('plat/GetContentFromUrl?url=http://erp.example/plat/pwdrule')).body).toContain(
    '再次转发',
  )
})

// Each case names a part of the message that tells its reason. __proto__ and constructor exist on
// ordinary objects, so a look-up that indexes an object would find them. The ftp address has the
// server's own name and is refused for its scheme all the same.
it.each([
  ['GetContentFromUrl', { url: `http://${outside}/broken` }, '应答错误 500'],
  ['GetContentFromUrl', { url: 'http://localhost/' }, '内部地址'],
  ['GetContentFromUrl', { url: 'file:///etc/passwd' }, 'http'],
  ['GetContentFromUrl', { url: 'ftp://erp.example/' }, 'http'],
  ['GetContentFromUrl', { url: 'orders' }, '无效'],
  ['sysrun_getjson', { mcode: '__proto__' }, '不存在'],
  ['sysrun_getjson', { mcode: 'customers', limit: '1; drop table people' }, '必须是数字'],
  ['callwebapi', { data: '{"url":{"toString":1}}' }, '不是有效的记录'],
  ['execrespone', { rescode: 'constructor' }, '不存在'],
  ['exreflection', { classname: 'System.IO.File', method: 'Delete', para: '/' }, '不存在'],
  ['sysrun_conntest', { connstr: 'Server=10.0.0.1;Password=x' }, '登记'],
  ['SendWxMessage', { usercode: 'nobody', msg: 'x' }, '不存在'],
])('refuses %s of %o', async (name, sent, message) => {
  // Refusals come as a record with bsuc false, so the answer must be parsed and not just searched.
  const answer = JSON.parse(await run(name, sent)) as { bsuc: boolean; msg: string }
  expect(answer.bsuc).toBe(false)
  expect(answer.msg).toContain(message)
})

it('asks for the right that an operation needs', async () => {
  for (const name of ['exreflection', 'sysrun_conntest', 'testftp']) {
    // sysrun_conntest gets no connstr here, though it needs one. That the answer speaks of rights
    // shows that these are tested before the fields.
    expect(await run(name, { classname: 'Calendar', method: 'WorkingDays' }, salesman)).toContain('权限')
  }
  const days = { classname: 'Calendar', method: 'WorkingDays', para: '2026-03-01,2026-03-31' }
  // March 2026 begins on a Sunday: four whole weeks from the 2nd give 20 working days, the 30th
  // and 31st two more.
  expect(JSON.parse(await run('exreflection', days))).toMatchObject({ bsuc: true, result: 22 })
  expect(await run('GetContentFromUrl', { url: `http://${outside}/` }, { token: '' })).toContain('没有登录')
})

it('turns a platform message into a web message', async () => {
  await run('SendWxMessage', { usercode: 'zhangwei', msg: '请看报价' }, salesman)
  // The operation leaves its message in the server's own table, with the sender's name in the
  // title and not the code.
  const sent = server.db.all("select person, title from web_messages where body = '请看报价'")
  expect(sent).toEqual([{ person: 'zhangwei', title: '来自李娜娜的消息' }])
})

it('sends the browser back from the authorisation page, to this server only', async () => {
  const settings = readSettings({
    ENCODING_KEY: 'k'.repeat(32),
    CLIENT_SETTINGS: '{"wxAuthorizeUrl":"/demo/authorize"}',
  })
  // A second app with its own settings works on the same database as the first.
  const playing = createApp(settings, server.db)
  const visit = (back: string, app = playing) =>
    app.inject({
      url: `/demo/authorize?state=STATE&redirect_uri=${encodeURIComponent(back)}`,
      headers: { host: 'erp.example' },
    })
  const answer = await visit('http://erp.example/zolva/go.htm?fw=1#/show?formid=a')
  // The code and the state join the query, before the fragment; behind the # they would not reach
  // the server.
  expect(answer.headers.location).toMatch(
    /^http:\/\/erp.example\/zolva\/go\.htm\?fw=1&code=[\w-]+&state=STATE#\/show/,
  )
  // An address on another host is refused, so the code can't be sent there.
  expect((await visit('https://elsewhere.example/')).statusCode).toBe(400)
  // Whose settings play no platform have no such page.
  expect((await visit('http://erp.example/', server.app)).statusCode).toBe(404)
})
