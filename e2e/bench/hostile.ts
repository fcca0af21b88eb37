// How long one person's list takes at worst while another person asks for as much as the server lets them.
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { createCipher } from '../../common/encoding'
import { operations } from '../../server/operations'
import { password, type TestServer } from '../harness'
import { note } from './figures'

type Fields = Record<string, string>

export async function waitBesideHostileRequests(server: TestServer): Promise<void> {
  const outside = await serveFile()
  const host = `127.0.0.1:${(outside.address() as AddressInfo).port}`
  await server.stop()
  await server.start({ RELAY_HOSTS: host, PROXY: '127.0.0.1' })
  const settings = await (await fetch(`${server.origin}/zolva/settings.js`)).text()
  const { encode } = createCipher(/"encodingKey":"([^"]+)"/.exec(settings)?.[1] ?? '')

  /** Bodies are made beforehand, so that the waits are the server's own. */
  const requestOf = (cookie: string, name: string, fields: Fields, address = '198.51.100.1') => ({
    url: `${server.origin}/plat/${name}`,
    method: 'POST',
    headers: {
      ...{ cookie, 'x-forwarded-for': address },
      'content-type': 'application/x-www-form-urlencoded',
    },
    body: new URLSearchParams(fields).toString(),
  })

  function request(cookie: string, name: string, fields: Fields): () => Promise<Response> {
    const { url, ...rest } = requestOf(cookie, name, fields)
    return async () => {
      const reply = await fetch(url, rest)
      await reply.body?.pipeTo(new WritableStream())
      if (!reply.ok) throw new Error(`${name} answered ${reply.status}`)
      return reply
    }
  }

  const signInAs = (person: string) => ({
    userinfo: encode(`${person}&${encode(password)}&`),
    check: '1',
  })
  async function signIn(person: string) {
    const { headers } = await request('', 'sysrun_applogin', signInAs(person))()
    const cookies = headers.getSetCookie().map((cookie) => cookie.split(';')[0])
    return cookies.length ? cookies.join('; ') : Promise.reject(new Error(`${person} was not signed in`))
  }

  /** Whatever it says: many are meant to be refused. */
  async function answerTo(cookie: string, name: string, fields: Fields = {}): Promise<string> {
    const { url, ...rest } = requestOf(cookie, name, fields)
    return (await fetch(url, rest)).text()
  }

  /** Opens the approval steps of an order whose approver somebody has reminded as often as they are let to. */
  async function stepsWithReminders(clerk: string): Promise<() => Promise<unknown>> {
    const waiting = await answerTo(await signIn('zhangwei'), 'sysrun_mywork')
    const { result } = JSON.parse(waiting) as { result: Fields[] }
    const {
      cvoucherid: key = '',
      cvoucherno: voucherno = '',
      cversion: version = '',
      cnodeid: nodeid = '',
    } = result[0] ?? {}
    const asked = { key, voucherno, version, nodeid, veryoper: 'zhangwei', level: 'h' }
    const reminder = { ...asked, msg: encode('急'.repeat(10_000)) }
    for (let sent = 0; sent < 3000; sent++)
      if (!(await answerTo(clerk, 'saveflowmsg', reminder)).includes('"bsuc":true')) break
    return request(clerk, 'sysrun_getapprove', { vo: encode(voucherno), version: encode(version) })
  }

  async function fillEachField(clerk: string, list = numberList(700_000)): Promise<void> {
    const usual = { vo: 'order', formid: 'order', gridkey: 'orders', guid: 'a', list }
    const encoded = { ...usual }
    for (const name of Object.keys(usual) as (keyof typeof usual)[]) encoded[name] = encode(usual[name])
    for (const { name, declaration } of operations) {
      const { fields = {}, plain, right } = declaration
      const { list: sent, ...others } = plain ? usual : encoded
      for (const field of right === 'user' ? Object.keys(fields) : [])
        await answerTo(clerk, name, { ...others, [field]: sent })
    }
  }

  const orders = requestOf(await signIn('chenhai'), 'sysrun_getvolistdata', { typeid: 'order_list' })
  const cookie = await signIn('hezuo')
  const hostile = (name: string, fields: Fields) => request(cookie, name, fields)
  const stock = (fields: Fields) => hostile('sysrun_getvolistdata', { typeid: 'stock_list', ...fields })
  const longFilter = stock({ lockwhere: encode(Array(400).fill(`iprice like '%x1%'`).join(' or ')) })
  const sentRows = Array.from({ length: 200_000 }, (_, row) => ({
    code: `C${row}`,
    note: '注'.repeat(40),
    row,
  }))
  await stock({ listkey: 'stock' })()
  const imported = Array.from({ length: 20_000 }, (_, row) => ({ ccode: `C${row}`, cname: '名'.repeat(20) }))
  const importCheck = hostile('uploadimportdatacheck', {
    vo: encode('customer'),
    data: encode(JSON.stringify(imported)),
  })
  const nobody = { code: 'nobody', pwd: encode('wrong') }
  const signInAsNobody = request('', 'sysrun_login', nobody)
  const askAll = (requests: ReturnType<typeof requestOf>[]) => async () => {
    await Promise.all(requests.map(async ({ url, ...rest }) => (await fetch(url, rest)).text()))
  }
  const fromHouseholds = Array.from({ length: 800 }, (_, at) =>
    requestOf('', 'sysrun_login', nobody, `203.0.113.${at % 200}`),
  )
  const relayed = hostile('getcontentfromurl1', { url: `http://${host}/file.pdf` })
  const designer = await signIn('sheji')
  const map = { flowcode: encode('sales_map') }
  await request(designer, 'sysrun_saveflowmap', { ...map, data: encode(longMap(1000)) })()
  const together = (count: number, ask: () => Promise<unknown>) => () =>
    Promise.all(Array.from({ length: count }, ask))
  const often = (perSecond: number, ask: () => Promise<unknown>) => async () => {
    const asked = Array.from({ length: 4 * perSecond }, async (_, at) => {
      await setTimeout((at / perSecond) * 1000)
      await ask()
    })
    await Promise.all(asked)
  }
  const clerk = await signIn('sunyue')
  const numbers = encode(numberList(6_000_000))
  const saveOfNumbers = (field: string) =>
    request(clerk, 'sysrun_savevodata', { vo: encode('order'), editkey: encode('a'), [field]: numbers })

  const json = (value: unknown) => encode(JSON.stringify(value))
  const order = { vo: encode('order'), formid: encode('order') }
  const draft = { ...order, data: json({ head: [{ cmemo: 'm'.repeat(9_900_000) }] }) }
  for (let count = 0; count < 4; count++) await answerTo(clerk, 'sysrun_savetempdata', draft)
  const line = { cproduct: 'P0101', cproductname: 'x'.repeat(60), iquantity: 1, cmemo: 'm'.repeat(100) }
  const head = json({ ddate: '2026-12-31', ccustomer: 'C0003' })
  const body = json({ order_lines: Array(10_000).fill(line) })
  const saved = await answerTo(clerk, 'sysrun_savevodata', { ...order, head, body })
  const key = encode((JSON.parse(saved) as { result: { KeyID: string } }).result.KeyID)

  /** Goes on until the server hangs up, or four seconds long. */
  async function sendInPieces(head: string, piece: string): Promise<void> {
    const socket = connect(Number(new URL(server.origin).port), '127.0.0.1')
    socket.on('error', () => undefined).resume()
    socket.write(`POST /plat/sysrun_date HTTP/1.1\r\nHost: a\r\n${head}\r\n\r\n`)
    const pieces = piece.repeat(10_000)
    for (const end = Date.now() + 4000; Date.now() < end && !socket.destroyed; await setTimeout(1))
      if (socket.writableLength < pieces.length) socket.write(pieces)
    socket.destroy()
  }
  /** A script that opens a connection for each call. */
  async function callFromMany(connections: number): Promise<void> {
    const call = `POST /plat/sysrun_menuvalidate HTTP/1.1\r\nHost: a\r\nCookie: ${clerk}\r\n${small}\r\n\r\n`
    const sockets = Array.from({ length: connections }, () =>
      connect(Number(new URL(server.origin).port), '127.0.0.1'),
    )
    for (const socket of sockets)
      socket
        .on('error', () => undefined)
        .resume()
        .write(call)
    await setTimeout(4000)
    for (const socket of sockets) socket.destroy()
  }
  /** A data set with a query of the designer's own. */
  const savedQuery = (csql: string) => {
    const ds = json({ formid: 'customer', id: '', cdscode: 'hostile', ctype: 'userdef', csql })
    return () => answerTo(designer, 'sysrun_savedatacollection', { ds })
  }
  const endless = 'with recursive n (i) as (select 1 union all select i + 1 from n) select max(i) as i from n'
  const savedEndless = await savedQuery(endless)()
  if (!savedEndless.includes('"bsuc":true')) throw new Error(savedEndless)
  const askEndless = () =>
    answerTo(designer, 'sysrun_userdefdata', { formid: encode('customer'), dscode: encode('hostile') })
  const sendLongMail = (recipient: object) => () => {
    const content = 'm'.repeat(20_000_000)
    return request(clerk, 'sendmail', {
      data: json({ id: randomUUID(), title: 'm', content, ...recipient }),
    })()
  }
  const colleague = { mailto: '[zhangwei]', innermail: '1' }
  const stranger = { mailto: 'li@elsewhere.test', mailfrom: 'sunyue@example.com' }
  const small = 'Content-Length: 0'
  const nextRequest = `POST /plat/sysrun_date HTTP/1.1\r\nHost: a\r\n${small}\r\n\r\n`
  const inChunks = 'Transfer-Encoding: chunked'

  const loads = {
    nothing: () => setTimeout(500),
    // Only the first one after a start has something to load.
    'the first import template': hostile('Sysrun_UploadImportData', { vo: 'customer' }),
    "30 dates a second for strangers' sign-in pages": often(30, request('', 'sysrun_date', {})),
    "a stranger's requests that wait for no answer": together(4, () => sendInPieces(small, nextRequest)),
    "a stranger's endless bodies": together(8, () => sendInPieces(inChunks, `64\r\n${'a'.repeat(100)}\r\n`)),
    "a stranger's endless crumbs": together(8, () => sendInPieces(inChunks, '1\r\na\r\n')),
    '8,000 connections with a request each': () => callFromMany(8000),
    'a save with 6,000,000 numbers for a head': saveOfNumbers('head'),
    'a save with 6,000,000 numbers for its lines': saveOfNumbers('body'),
    'the approval steps of an order with all reminders': await stepsWithReminders(clerk),
    '700,000 numbers in each field of each operation': () => fillEachField(clerk),
    '100,000 brackets in each field of each operation': () => fillEachField(clerk, '['.repeat(100_000)),
    '120 requests for 40 MB of drafts': together(120, request(clerk, 'sysrun_loadtempdata', order)),
    '400 requests for an order of 10,000 lines': together(
      400,
      request(clerk, 'sysrun_voucherdata', { ...order, key }),
    ),
    'a filter of 400 parts': longFilter,
    '20 such filters at once': together(20, longFilter),
    'a filter of 10,000 values': stock({ lockwhere: encode(`keyid in (${Array(10_000).fill(1).join()})`) }),
    'a filter of 400 KB': stock({ lockwhere: encode(`ccode = '${"''".repeat(200_000)}'`) }),
    'a chart for 700,000 choices': hostile('sysrun_userdefdata', {
      ...{ formid: encode('sales_board'), dscode: encode('people') },
      params: json({ ccity: numberList(700_000).slice(1, -1) }),
    }),
    'a sort of 15,000 columns': stock({ sort: JSON.stringify(Array(15_000).fill({ property: 'ccode' })) }),
    '100,000 rows on one page': stock({ limit: '100000' }),
    'their export': hostile('download_list', { listkey: 'stock' }),
    'their print': hostile('doprint', { type: 'listprint', listkey: 'stock' }),
    'their cross table': hostile('analysereport', { listkey: 'stock', by: 'ccode', across: 'ccode' }),
    '200,000 rows sent for analysis': hostile('Sysrun_savemddata', {
      data: encode(JSON.stringify(sentRows)),
      guid: encode('sent'),
    }),
    '24 checks of 20,000 rows to import': together(24, importCheck),
    '12 relayed files of 60 MB': together(12, relayed),
    'the check of a map of 1,000 nodes': request(designer, 'sysrun_testflowmap', map),
    'four mails of 20 MB': together(4, sendLongMail(colleague)),
    'two such mails to an outside address': together(2, sendLongMail(stranger)),
    "20 of a designer's queries that never end": together(20, askEndless),
    "a designer's query of 6,000,000 characters": savedQuery(`select ${'{a}'.repeat(2_000_000)}`),
    "1,000 of a stranger's sign-ins": together(1000, signInAsNobody),
    'their analysis': hostile('analysereport', { flag: 'sent', by: 'note', sum: 'row' }),
  }
  for (const [name, load] of Object.entries(loads)) {
    note({ [`longest list beside ${name}`]: await longestWait(orders, load) })
  }
  const known = requestOf(await signIn('hejun'), 'sysrun_applogin', signInAs('hejun'))
  for (const [name, load] of Object.entries({
    nothing: () => setTimeout(500),
    "400 strangers' in the same house": together(400, signInAsNobody),
    "800 strangers' from 200 households": askAll(fromHouseholds),
  }))
    note({ [`longest sign-in beside ${name}`]: await longestWait(known, load) })
  // Last, since everybody's list shows them from then on.
  const long = json({ ddate: '2099-12-31', ccustomer: 'C0003', cmemo: 'm'.repeat(4_400_000) })
  const lines = json({ order_lines: [line] })
  for (let count = 0; count < 50; count++) {
    const answer = await answerTo(clerk, 'sysrun_savevodata', { ...order, head: long, body: lines })
    if (!answer.includes('"bsuc":true')) throw new Error(answer)
  }
  note({ 'longest list that shows 50 long remarks': await longestWait(orders, () => setTimeout(2000)) })
  outside.close()
}

const numberList = (count: number) => `[${Array(count).fill(1).join()}]`

/** Each of its nodes leads to the next. */
function longMap(count: number): string {
  const data = { voucherno: 'order', formid: 'order' }
  const nodeList = Array.from({ length: count }, (_, at) => ({ id: `n${at}`, meta: { prop: 'vo', data } }))
  const condition = [{ from: 'ccode', to: 'ccode' }]
  const linkList = nodeList
    .slice(1)
    .map(({ id }, at) => ({ startId: `n${at}`, endId: id, meta: { condition } }))
  return JSON.stringify({ nodeList, linkList })
}

/** Another server, whose one file is large. */
async function serveFile(): Promise<Server> {
  const file = Buffer.alloc(60 * 1024 * 1024, '%PDF-')
  const server = createServer((_, response) => response.end(file)).listen(0, '127.0.0.1')
  await once(server, 'listening')
  return server
}

/** In a thread of its own, which the load doesn't slow down. */
async function longestWait(asked: object, load: () => Promise<unknown>): Promise<number> {
  const asker = new Worker(new URL('asker.mjs', import.meta.url), { workerData: asked })
  try {
    await load()
    asker.postMessage('stop')
    const [longest] = (await once(asker, 'message')) as [number]
    return longest
  } finally {
    await asker.terminate()
  }
}
