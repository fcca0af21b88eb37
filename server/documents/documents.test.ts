/*
 * Tests the document code, mostly over HTTP against one server that is started at the top and
 * shared by the tests, while a second small server stands for a foreign site. Uploads go through
 * `send`, reads through `open` and most other operations through `server.ask`, as lina unless
 * another person's headers are given. Records, files and noted versions outlive the test that made
 * them, so several tests pick a record by its own offset or use a path of their own. The
 * comparison, the text reader, the path check and the map address are called directly.
 */
import { randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { strToU8, zipSync } from 'fflate'
import { afterAll, expect, it, onTestFinished, test } from 'vitest'
import { requestHeader } from '../../common/request-names'
import { storeFormFile } from '../setup/form-files'
import { mapRequest } from '../outside/maps'
import { formsOf } from '../rights/stored-forms'
import { startTestServer } from '../testing'
import { differences } from './differences'
import { documentPath } from './places'
import { readLines } from './read-text'

/** Another server with a PDF file and a page. */
const other = createServer((request, response) => {
  // Both answers claim to be a PDF, so the relay test shows that the content decides: `<script>`
  // is refused in spite of this header.
  response.setHeader('content-type', 'application/pdf')
  response.end(request.url === '/a.pdf' ? '%PDF-1.7 …' : '<script>')
}).listen(0, '127.0.0.1')
// Port 0 lets the system choose a free port, and `address()` gives null until the server listens.
await new Promise((listening) => other.once('listening', listening))
const outside = `127.0.0.1:${(other.address() as AddressInfo).port}`

/**
 * The foreign address goes in as a setting at the start, so the other server has to be listening
 * before this one is made.
 */
const server = startTestServer({ RELAY_HOSTS: outside })
const forms = formsOf(server.db)
const lina = server.signIn('lina')
const base = await server.app.listen({ port: 0, host: '127.0.0.1' })
afterAll(async () => {
  other.close()
  await server.stop()
})

/**
 * The slash is put in here, so addresses are written without one in front.
 */
const open = (address: string, headers = lina) => fetch(`${base}/${address}`, { headers })

/**
 * Returns the parsed answer whatever its HTTP status, so that refusals can be checked by `bsuc`
 * and `msg`. The headers must not bring a content type: fetch writes it for a FormData body, with
 * the boundary that separates the parts.
 */
async function send(address: string, text: string, name = 'a.txt', headers = lina) {
  const body = new FormData()
  body.set('docfile', new File([text], name))
  return (await (await fetch(`${base}/${address}`, { method: 'POST', headers, body })).json()) as {
    bsuc: boolean
    msg: string
    result: { filename: string; fileid: string; downloadurl: string }[]
  }
}

it('keeps one document for each field of a record, for those who may use the record', async () => {
  // An order with an empty `cstate`, because the state matters for saving: further down, a save is
  // refused once it is 通过.
  const { keyid } =
    server.db.one<{ keyid: string }>("select keyid from vo_order where cstate = '' limit 1") ?? {}
  const place = `typeid=&key=${keyid}&vo=order&f=bcontract`
  const check = async () =>
    (
      await server.ask('sysrun_checkvodocument', { key: String(keyid), vo: 'order', f: 'bcontract' }, lina)
    ).json()
  expect(await check()).toMatchObject({ result: '0' })
  // The check above has noted an empty version for lina. The first save matches it and notes the
  // id of the new file, which is why the second save passes too.
  for (const text of ['初稿', '终稿']) {
    expect(await send(`plat/sysrun_savevodocument?${place}&mode=blob&folder=&fname=`, text)).toMatchObject({
      bsuc: true,
    })
  }
  expect(await check()).toMatchObject({ result: '1' })
  const stored = await open(`sysplat/dataget/data.ashx?type=loadvodocument&${place}`)
  expect(await stored.text()).toBe('终稿')
  // The second save removes the row of the first, so one row is left for the record.
  expect(server.db.all('select 1 from files where record_key = ?', String(keyid))).toHaveLength(1)
  // In `blob` mode a save without a key is refused before its upload is read.
  expect(await send('plat/sysrun_savevodocument?typeid=&mode=blob&vo=order&f=x', '无主')).toMatchObject({
    bsuc: false,
  })
})

it('keeps documents in folders, and nowhere else', async () => {
  const save = (folder: string, fname: string) =>
    send(
      `plat/sysrun_savevodocument?typeid=&mode=file&folder=${folder}&fname=${encodeURIComponent(fname)}`,
      '内容',
    )
  // Empty parts are dropped: `/doc/files/` and the name become `doc/files/报价 1.txt`, the path that
  // is opened next.
  expect(await save('/doc/files/', '报价 1.txt')).toMatchObject({ bsuc: true })
  expect(await (await open('doc/files/报价 1.txt')).text()).toBe('内容')
  expect(await save('doc/../..', 'a.txt')).toMatchObject({ bsuc: false, msg: '文档路径无效' })
  // The dots and the slash are percent-encoded because fetch resolves a plain `..` itself, and the
  // server would get a different path.
  expect((await open('doc/%2e%2e%2fplatform.db')).status).toBe(400)
  // Two plain parts pass the path check, but `findDocument` takes files only: hence 404 and not
  // 400.
  expect((await open('doc/samples')).status).toBe(404)
  // The first save has made `doc/files` a folder. `placeDocument` reports a file system error of
  // this kind as an invalid path.
  expect(await save('doc', 'files')).toMatchObject({ msg: '文档路径无效' })
})

// The rows cover a part that starts with a dot, on either side, a first part other than `doc`, a
// backslash and colon, an empty name and a control character.
test.each([
  ['doc', '../a'],
  ['doc/..', 'a'],
  ['data', 'a'],
  ['doc', 'c:\\a'],
  ['doc', ''],
  ['doc', 'a\0.txt'],
])('the path %j/%j is refused', (folder, name) => {
  expect(() => documentPath(folder, name)).toThrow('文档路径无效')
})

it('makes a document of a record', async () => {
  const order = server.db.one<{ keyid: string; ccode: string }>('select keyid, ccode from vo_order limit 1')
  const values = { keyid: order?.keyid ?? '', tempid: 'contract', path: '' }
  // Each attempt has a header value of its own, as the second must be carried out anew and show
  // the row as changed by then.
  const build = async (attempt: number) =>
    (await server.ask('sysrun_builddoc', values, { ...lina, [requestHeader]: `build ${attempt}` })).json()
  const built = await build(1)
  expect(built.result1.ccode).toBe(order?.ccode)
  // The template's first table names a body of the record, and the rows must stand in `result1`
  // under that same name. At least one row is needed to pass.
  expect(built.result1[built.result2[0].cbodytitle]).toEqual(expect.arrayContaining([expect.anything()]))
  const { basepath, filename } = built.result
  // Building copies the template as it is. `[ccode]` stays in the file, and the value for it
  // travels in `result1`.
  expect(await (await open(basepath + filename)).text()).toContain('[ccode]')
  const found = await server.ask('sysrun_getdocid', { path: basepath, filename }, lina)
  // `Writer` is what an extension outside the table of editor types falls back to.
  expect(found.json()).toMatchObject({ result: { appid: 'demo', doctype: 'Writer' } })
  expect((await server.ask('sysrun_getdocid', { path: 'doc', filename: 'none' }, lina)).json().bsuc).toBe(
    false,
  )

  // `result1` holds what people read in place of stored values: the code `cash` comes out as 款到发货
  // and 1260 as `1,260.00`.
  server.db.run("update vo_order set cpayment = 'cash', itotal = 1260 where keyid = ?", values.keyid)
  expect((await build(2)).result1).toMatchObject({ cpayment: '款到发货', itotal: '1,260.00' })
})

/**
 * Cuts the path at its last slash into folder and name. No `mode` is sent, and whatever isn't
 * `blob` is stored in a folder. The text keeps `[ccode]` because the next test overwrites a
 * template with it and later looks for that mark in a built document.
 */
async function saved(path: string, headers = lina) {
  const at = path.lastIndexOf('/')
  const address = `plat/savevodocument?folder=${path.slice(0, at)}&fname=${path.slice(at + 1)}`
  return (await send(address, '[ccode] 改过', 'a.txt', headers)).bsuc
}

it('leaves templates to designers, and a built document to the rules of its record', async () => {
  const keyid = String(server.db.one("select keyid from vo_order where cstate = '' limit 1 offset 1")?.keyid)
  const path = `doc/own/contract-${keyid}.txt`
  const built = async (folder = 'doc/own') =>
    (await server.ask('sysrun_builddoc', { keyid, tempid: 'contract', path: folder }, lina)).json().bsuc

  // Another spelling with capitals and a final dot is refused like the template's own name, and so
  // is a place below the name of a built document.
  for (const taken of [
    'doc/samples/contract.txt',
    'doc/Samples/CONTRACT.txt.',
    'doc/samples/delivery.pdf',
    'doc/samples',
    `${path}/a`,
  ]) {
    expect(await saved(taken), taken).toBe(false)
  }
  expect(await saved('doc/samples/contract.txt', server.signIn('sheji'))).toBe(true)
  // Both calls give the name of a file as the folder to build in.
  expect([await built(path), await built('doc/samples/delivery.pdf')]).toEqual([false, false])
  expect([await built(), await saved(path)]).toEqual([true, true])
  const workOn = () => send(`plat/savevodocument?folder=doc/own&fname=contract-${keyid}.txt`, '工作稿')
  await workOn()
  // While lina may still write the document, building again replaces her working copy with a fresh
  // one of the template.
  await built()
  expect(await (await open(path)).text()).toContain('[ccode]')
  await workOn()
  server.db.run("update vo_order set cstate = '通过' where keyid = ?", keyid)
  // With the state at 通过 she can't save any more. Building still succeeds, but it drops the new
  // copy and leaves the existing file alone, so the text is still 工作稿.
  expect([await saved(path), await built()]).toEqual([false, true])
  expect(await (await open(path)).text()).toBe('工作稿')

  const form = forms.get('order')
  // With the form left to designers, lina loses the record's document too, also when its name is
  // spelled with capitals and an invisible soft hyphen.
  if (form) forms.set('order', { ...form, rights: 'designer' })
  // The other tests use the same forms, so the old one is put back even if an expectation fails.
  onTestFinished(() => void (form && forms.set('order', form)))
  for (const spelled of [path, path.replace('contract', 'con\u00adTRACT')])
    expect((await open(spelled)).status, spelled).toBe(400)
  const compared = await server.ask('sysrun_doccompare', { fromdoc: path, todoc: path }, lina)
  expect(compared.json().msg).toContain('权限')
})

it('leaves a document to its maker, unless the editor of a form shares it', async () => {
  const [hezuo, sheji] = [server.signIn('hezuo'), server.signIn('sheji')]
  const path = 'doc/team/plan.txt'
  // Nobody has read the file, so there is no noted version to compare and rights alone decide. The
  // save by sheji doesn't take the document from lina, whose last one still passes.
  expect([await saved(path), await saved(path, hezuo), await saved(path, sheji), await saved(path)]).toEqual([
    true,
    false,
    true,
    true,
  ])
  onTestFinished(() => void forms.delete('team'))
  // hezuo may write when a form open to users has an editor for this file, or one in this folder
  // that names no file. Another file name, or a form for designers, shares nothing.
  for (const [rights, filename, isShared] of [
    ['user', 'plan.txt', true],
    ['user', '', true],
    ['user', 'other.txt', false],
    ['designer', 'plan.txt', false],
  ] as const) {
    const list = [{ type: 'office', key: 'plan', savemode: 'file', docpath: '/doc/team/', filename }]
    storeFormFile(server.db, 'team', { title: '计划', rights, design: { form: {}, list } })
    expect(await saved(path, hezuo), `${rights} ${filename}`).toBe(isShared)
  }
})

it('nobody overwrites what a colleague has saved since they opened the document', async () => {
  const path = 'doc/team/minutes.txt'
  const sheji = server.signIn('sheji')
  await saved(path)
  const read = async (who = lina) => (await open(path, who)).text()
  await Promise.all([read(), read(sheji)])
  // Both have noted the same version. The first save by sheji changes it and notes the new one for
  // sheji, so the second passes, while lina still holds the old version and is refused.
  expect([await saved(path, sheji), await saved(path, sheji), await saved(path)]).toEqual([true, true, false])
  // Reading again notes the current version for lina, which makes the next save valid.
  await read()
  expect(await saved(path)).toBe(true)
})

it('whatever else a person reads or saves, an editor replaces the version that it holds and no other', async () => {
  const path = 'doc/team/plan-b.txt'
  const save = async (editor: string) =>
    (await send(`plat/savevodocument?folder=doc/team&fname=plan-b.txt&editor=${editor}`, editor)).bsuc
  const read = async (editor: string) => (await open(`${path}?editor=${editor}`)).status
  // Both begin the document.
  expect([await read('desk'), await read('home')]).toEqual([404, 404])
  expect([await save('desk'), await save('desk'), await save('home')]).toEqual([true, true, false])
  // This read names no editor and is noted apart from the other two, so `home` remains out of date
  // and its next save fails.
  await open(path)
  // The calls run one after the other: `home` gets through once it has read the file, and its save
  // in turn outdates `desk`.
  expect([await save('home'), await read('home'), await save('home'), await save('desk')]).toEqual([
    false,
    200,
    true,
    false,
  ])
})

it('documents are opened and saved once another program leaves the database', async () => {
  await saved('doc/team/held.txt')
  // `holdDatabase()` runs at once, and the function it returns is called after 300 ms. The request
  // arrives in between and has to wait, since opening a document also writes the version seen.
  setTimeout(server.holdDatabase(), 300)
  expect((await open('doc/team/held.txt')).status).toBe(200)
  setTimeout(server.holdDatabase(), 300)
  // The read above has left a noted version, so the second save passes only if the first one noted
  // its own after the wait.
  expect([await saved('doc/team/held.txt'), await saved('doc/team/held.txt')]).toEqual([true, true])
})

it('nobody replaces what a colleague has made of the document of a record', async () => {
  const { keyid } = server.db.one("select keyid from vo_order where cstate = '' limit 1 offset 2") ?? {}
  const place = `vo=order&f=bcontract&key=${String(keyid)}`
  const sunyue = server.signIn('sunyue')
  const save = async (who = lina) =>
    (await send(`plat/savevodocument?mode=blob&${place}`, '合同', 'a.txt', who)).bsuc
  const read = async (who = lina) => (await open(`plat/loadvodocument?${place}`, who)).text()
  // Both begin the record's first one.
  const key = String(keyid)
  const isThere = async (who = lina) =>
    (await server.ask('sysrun_checkvodocument', { key, vo: 'order', f: 'bcontract' }, who)).json().result
  // The answer `0` also notes for each of them that there is no document yet. Without that, the
  // second person's save would have nothing to be compared with and would replace the first.
  expect([await isThere(), await isThere(sunyue)]).toEqual(['0', '0'])
  expect([await save(), await save(sunyue)]).toEqual([true, false])
  // After reading, sunyue may replace the document. That gives it a new id, so lina's noted
  // version no longer fits until she reads it again.
  expect([await read(sunyue), await save(sunyue), await save()]).toEqual(['合同', true, false])
  await read()
  expect([await save(), await save()]).toEqual([true, true])
})

it('an approver who may change nothing gives the record no document, nor an attachment in its place', async () => {
  const order = { vo: 'order', head: '{}', body: '{"order_lines":[{"cproduct":"P0101"}]}' }
  const key = String((await server.ask('sysrun_savevodata', order, lina)).json().result.KeyID)
  await server.ask('sysrun_flowcommit', { vo: 'order', key, formid: 'order' }, server.signIn('sunyue'))
  // The newest ready task is taken as that of the order just committed, and its person becomes the
  // approver.
  const task = server.db.one('select person from flow_tasks where ready = 1 order by id desc')
  const approver = server.signIn(String(task?.person))
  const sent = async (address: string) => (await send(address, '换掉', 'a.txt', approver)).bsuc
  // This address expects its values encoded by the server's cipher, unlike the plain ones that
  // `savevodocument` takes.
  const attached = (attclass: string) => {
    const values = Object.entries({ key, vo: 'order', attclass })
    const query = values.map(([name, value]) => `${name}=${encodeURIComponent(server.cipher.encode(value))}`)
    return sent(`plat/sysrun_savefile?${query.join('&')}`)
  }
  // An ordinary class is accepted from the approver, but not the one that would put the attachment
  // where the document of the field `cdoc` belongs.
  expect([await attached('c'), await attached('document cdoc')]).toEqual([true, false])
  expect(await sent(`plat/savevodocument?mode=blob&vo=order&key=${key}&f=cdoc`)).toBe(false)
})

it('compares what somebody uploaded, for nobody else', async () => {
  const page = server.cipher.encode(randomUUID())
  const upload = async (text: string) => {
    const place = {
      key: server.cipher.encode(randomUUID()),
      vo: page,
      field: server.cipher.encode('doccompare'),
    }
    const query = new URLSearchParams(place).toString()
    return (await send(`plat/sysrun_savefile?${query}`, text)).result[0]
  }
  const [before, after] = [await upload('甲\n<乙>'), await upload('甲\n丙')]
  // One side is named by its download address and the other by its file name, as both forms are
  // accepted.
  const question = { fromdoc: before?.downloadurl ?? '', todoc: after?.filename ?? '' }
  const { result } = (await server.ask('sysrun_doccompare', question, lina)).json()
  // The texts end up in an HTML page, so `<乙>` must arrive there escaped and not as a tag.
  expect(await (await open(result)).text()).toContain('<span>甲</span><del>&#60;乙&#62;</del><ins>丙</ins>')
  const zhangwei = server.signIn('zhangwei')
  expect((await server.ask('sysrun_doccompare', question, zhangwei)).json().bsuc).toBe(false)
  expect((await open(result, zhangwei)).status).toBe(400)
})

it('lists what two texts share, in order', () => {
  const marks = { added: '+', removed: '-' }
  const compare = (before: string, after: string) =>
    differences([...before], [...after])
      .map(({ text, change }) => (change ? marks[change] : '') + text)
      .join('')
  // Between the shared `a` and `e`, `bcd` is compared with `xcy`. Dropping `b` or taking `x`
  // leaves one common line either way, and on such a tie the removal comes first.
  expect(compare('abcde', 'axcye')).toBe('a-b+xc-d+ye')
  // The shared start uses up both lines of the shorter text, so none may be counted again from the
  // end.
  expect(compare('aa', 'aaa')).toBe('aa+a')
  expect(compare('', 'b')).toBe('+b')
})

it('reads the paragraphs of Word documents and refuses what is no text', () => {
  // The tab becomes a space after the one that the first run ends with, hence two in the result.
  // The second closing tag ends a paragraph without text, which gives an empty line.
  const xml =
    '<w:p><w:r><w:t xml:space="preserve">甲 &amp; </w:t><w:tab/><w:t>乙&#x4e00;</w:t></w:r></w:p><w:p/></w:p>'
  const file = zipSync({ 'word/document.xml': strToU8(xml) })
  expect(readLines(file)).toEqual(['甲 &  乙一', ''])
  // Each unclosed tag has to be given up at the next `<`, or so many would take very long.
  // `constructor` is no entity although plain objects have a property of that name, and a number
  // beyond Unicode becomes U+FFFD.
  const unclosed = `${'<w:t '.repeat(200_000)}<w:t>&constructor;&#99999999;</w:t></w:p>`
  expect(readLines(zipSync({ 'word/document.xml': strToU8(unclosed) }))).toEqual(['&constructor;\ufffd'])
  // A zip without `word/document.xml` falls through to the plain text reader, which has to turn it
  // down like the other two.
  const others = [
    zipSync({ 'xl/workbook.xml': strToU8(xml) }),
    new Uint8Array([0xff, 0]),
    strToU8('%PDF-1.3\n'),
  ]
  for (const content of others) expect(() => readLines(content)).toThrow('只能比对')
})

// `\r\n` must count as one break, and the byte order mark in the last row must not end up in the
// first line.
it.each([
  ['UTF-8', Buffer.from('甲\r\n乙')],
  ['the older Chinese encoding', Buffer.from([0xbc, 0xd7, 0x0d, 0x0a, 0xd2, 0xd2])],
  ['UTF-16', Buffer.from('\ufeff甲\r\n乙', 'utf16le')],
])('reads the lines of a text in %s', (_, content) => {
  expect(readLines(content)).toEqual(['甲', '乙'])
})

it('hands PDF files of other servers on, and nothing else', async () => {
  // The inner address is encoded as a whole so that it stays one parameter.
  const relay = (path: string) =>
    open(`plat/getcontentfromurl1?url=${encodeURIComponent(`http://${outside}/${path}`)}`)
  const pdf = await relay('a.pdf')
  expect([pdf.status, pdf.headers.get('content-type'), await pdf.text()]).toEqual([
    200,
    'application/pdf',
    '%PDF-1.7 …',
  ])
  expect((await relay('page')).status).toBe(400)
  expect((await open('plat/getcontentfromurl1?url=http://127.0.0.1:1/a.pdf')).status).toBe(400)
})

it('sends map requests to the map service alone, with the code', () => {
  // Only the address is built here, and no request goes out.
  const request = (path: string) => mapRequest(path, { key: 'K', callback: 'a b' }, 'CODE').href
  expect(request('v3/geocode/regeo')).toBe(
    'https://restapi.amap.com/v3/geocode/regeo?key=K&callback=a+b&jscode=CODE',
  )
  expect(request('v4/map/styles')).toMatch(/^https:\/\/webapi\.amap\.com\/v4/)
  // Resolved as a relative address, a path that begins with `//` would replace the host.
  expect(new URL(request('//evil.example/x')).host).toBe('restapi.amap.com')
})
