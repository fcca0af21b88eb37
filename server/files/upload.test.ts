/*
 * Sends uploads to a running server over HTTP and checks the replies, the rows in `files`, the
 * folder of received files and what the addresses in a reply give back. Most requests go through
 * `upload` and `open` as one signed-in person. The server, its database and its folder serve all
 * the tests together, so these keep apart by record keys and upload ids. Those that expect an
 * empty `incoming` folder also rely on earlier uploads having left nothing in it.
 */
import { readdirSync } from 'node:fs'
import { connect, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { startTestServer } from '../testing'

const server = startTestServer()
const headers = server.signIn('lina')
/**
 * Port 0 lets the system choose a free one. The server has to listen for real, since the tests use
 * `fetch` and a bare socket.
 */
const base = await server.app.listen({ port: 0, host: '127.0.0.1' })
afterAll(() => server.stop())

interface UploadReply {
  bsuc: boolean
  msg: string
  result: { filename: string; url: string; downloadurl: string }[]
}

/**
 * `fetch` sets the content type with its boundary itself, so the headers carry the sign-in alone.
 * A Blob without a name goes out as "blob", while a File keeps its own name. What concerns the
 * record travels in the query.
 */
async function upload(fields: Record<string, string | Blob>, query = ''): Promise<UploadReply> {
  const body = new FormData()
  for (const [name, value] of Object.entries(fields)) body.set(name, value)
  const answer = await fetch(`${base}/plat/sysrun_savefile?${query}`, { method: 'POST', headers, body })
  return (await answer.json()) as UploadReply
}

const open = (address: string | undefined) => fetch(`${base}/${address ?? ''}`, { headers })

// The content is the same script in all three cases, so the name alone decides the type and
// whether a browser may show the file in place. An SVG keeps its type but must be downloaded, as
// it can run scripts.
it.each([
  ['报价 "终稿" & 50%/2026.png', 'image/png', 'inline'],
  ['page.HTML', 'application/octet-stream', 'attachment'],
  ['drawing.svg', 'image/svg+xml', 'attachment'],
])('keeps %s and shows only what is harmless', async (name, type, disposition) => {
  const file = new Blob(['<script>alert(1)</script>'])
  const { result } = await upload({ file, filename: name })
  const shown = await open(result[0]?.url)
  expect(await shown.text()).toBe('<script>alert(1)</script>')
  expect(shown.headers.get('content-type')).toBe(type)
  expect(shown.headers.get('x-content-type-options')).toBe('nosniff')
  expect(shown.headers.get('content-disposition')).toMatch(disposition)
  const saved = (await open(result[0]?.downloadurl)).headers.get('content-disposition') ?? ''
  expect(saved).toMatch(/^attachment/)
  // The encoded name follows two single quotes in the header. Quotes, a space, a percent sign and
  // a slash must all survive the way there and back.
  expect(decodeURIComponent(saved.split("''")[1] ?? '')).toBe(name)
})

it('shows texts of older programs in their own encoding', async () => {
  // Both go up as a.txt, so the bytes must decide. The second text can't be UTF-8: 0xc4 opens a
  // character of two bytes, and 0xe3 can't continue it.
  const texts = [Buffer.from('你好'), Buffer.from([0xc4, 0xe3, 0xba, 0xc3])]
  const types = texts.map(async (text) => {
    const { result } = await upload({ file: new Blob([text]), filename: 'a.txt' })
    return (await open(result[0]?.url)).headers.get('content-type')
  })
  expect(await Promise.all(types)).toEqual(['text/plain; charset=utf-8', 'text/plain; charset=gb18030'])
})

it('files an upload under its record', async () => {
  const query = new URLSearchParams({ key: server.cipher.encode('SO-1'), vo: server.cipher.encode('order') })
  await upload({ photo: new File(['x'], '送货单.jpg') }, query.toString())
  expect(
    server.db.all("select name, maker from files where model = 'order' and record_key = 'SO-1'"),
  ).toEqual([{ name: '送货单.jpg', maker: 'lina' }])
  // A key that the server's cipher didn't encode is refused, not taken as it stands.
  expect(await upload({ file: new Blob(['x']) }, 'key=plain')).toMatchObject({ bsuc: false })
})

it('takes for a cell the types that its column names, and tells what was read when asked', async () => {
  const send = (filename: string, more: object = {}) => {
    const values = Object.entries({ key: 'cell', vo: 'order', field: 'cdrawing', ...more })
    const query = new URLSearchParams(
      values.map(([name, value]): [string, string] => [name, server.cipher.encode(value)]),
    )
    return upload({ file: new Blob(['x']), filename }, query.toString())
  }
  expect(await send('a.exe')).toMatchObject({ bsuc: false })
  expect(await send('a.PNG', { ocrtype: 'ocrcard&idcard' })).toMatchObject({
    result1: { number: expect.any(String) },
  })
  // The refused a.exe left no row behind, and the accepted name keeps its capitals.
  expect(server.db.all("select name from files where record_key = 'cell'")).toEqual([{ name: 'a.PNG' }])
})

it('names a file once all its pieces are there', async () => {
  const pieces = ['第一', '第二', '第三']
  const replies = await Promise.all(
    pieces.map((text, index) =>
      upload({
        chunkinfo: new Blob([text]),
        chunk: String(index),
        chunks: '3',
        guid: 'one-upload',
        filename: '大文件.txt',
      }),
    ),
  )
  // Every piece is answered with success, but only one reply names a file. Which one that is
  // depends on the order of arrival, so the results are flattened before they are counted.
  expect(replies.map(({ bsuc }) => bsuc)).toEqual([true, true, true])
  const files = replies.flatMap(({ result }) => result)
  expect(files).toHaveLength(1)
  expect(await (await open(files[0]?.url)).text()).toBe('第一第二第三')
})

it('names the file once more when a piece comes again', async () => {
  const send = (chunk: string) => {
    const piece = { chunkinfo: new Blob([chunk]), chunk, chunks: '2', filename: 'a.txt' }
    return upload({ ...piece, guid: 'unheard', uploadid: 'one' })
  }
  // Piece 0 twice is still one piece of two, so both replies name no file.
  const answers = [await send('0'), await send('0')]
  // The last one comes twice at once, while the pieces are joined.
  answers.push(...(await Promise.all([send('1'), send('1')])), await send('0'))
  const [file] = answers[2]?.result ?? []
  expect(file).toBeDefined()
  // Both senders of the last piece learn of the same file, and so does piece 0 when it comes after
  // the end, instead of starting a new upload.
  expect(answers.map(({ result }) => result)).toEqual([[], [], [file], [file], [file]])
})

it('keeps no file that its sender has called off, whenever it arrives', async () => {
  const { db, cipher, ask } = server
  const query = new URLSearchParams({ key: cipher.encode('off'), vo: cipher.encode('order') }).toString()
  const send = (uploadid: string) => upload({ file: new Blob(['x']), filename: uploadid, uploadid }, query)
  const callOff = async (uploadid: string, person = headers) =>
    (await ask('sysrun_calloffupload', { uploadid }, person)).json<UploadReply>().bsuc
  const kept = () => db.all<{ name: string }>("select name from files where record_key = 'off'")

  for (const name of ['stored', 'other']) expect(await send(name)).toMatchObject({ bsuc: true })
  // Somebody else's call is answered with success too, but it doesn't touch this sender's upload:
  // "other" is still there at the end.
  expect(await callOff('other', server.signIn('chenhai'))).toBe(true)
  // "stored" has arrived already and loses its row; "late" is called off before it was ever sent.
  // Sending either one afterwards is refused.
  expect([await callOff('stored'), await callOff('late')]).toEqual([true, true])
  for (const name of ['stored', 'late']) expect(await send(name)).toMatchObject({ bsuc: false })
  expect(kept()).toEqual([{ name: 'other' }])
})

it('tells of a stored file also when its record has been submitted meanwhile', async () => {
  const { db, cipher } = server
  const { keyid = '' } = db.one<{ keyid: string }>("select keyid from vo_order where cstate = ''") ?? {}
  const query = new URLSearchParams({ key: cipher.encode(keyid), vo: cipher.encode('order') }).toString()
  const send = (uploadid: string) => upload({ file: new Blob(['x']), uploadid, late: '1' }, query)
  const first = await send('photo')
  expect(first.bsuc).toBe(true)
  db.run("update vo_order set cstate = '审批中' where keyid = ?", keyid)
  // The repeated id gets the very reply of the first time, although the record now takes no new
  // file, as the refusal of "another" shows. A sender who missed the first answer can thus ask
  // again.
  expect([await send('photo'), (await send('another')).bsuc]).toEqual([first, false])
})

// Two pieces have the numbers 0 and 1, so 2 lies beyond the last. The large file is one byte over
// 30 MiB and comes without piece fields.
it.each([
  ['no file', { filename: 'x' }],
  ['a piece without its number', { file: new Blob(['x']), chunks: '2', guid: 'x' }],
  ['a piece beyond the last', { file: new Blob(['x']), chunks: '2', chunk: '2', guid: 'x' }],
  ['a name that no answer could carry', { file: new Blob(['x']), filename: 'x'.repeat(5000) }],
  ['two files', { a: new Blob(['x']), b: new Blob(['x']) }],
  ['a whole file that is too large', { file: new Blob([new Uint8Array(30 * 1024 * 1024 + 1)]) }],
])('refuses %s', async (_, fields) => {
  expect(await upload(fields)).toMatchObject({ bsuc: false })
  // Some of these are refused after their bytes have begun to arrive, so the folder shows whether
  // they were removed again.
  expect(readdirSync(join(server.folder, 'files/incoming'))).toEqual([])
})

it('never takes a broken upload for a finished one', async () => {
  const count = () => server.db.one('select count(*) from files')
  const before = count()
  const waiting = () => readdirSync(join(server.folder, 'files/incoming'))
  const socket = connect((server.app.server.address() as AddressInfo).port, '127.0.0.1')
  // The head promises 9000 bytes and far fewer follow, so the server goes on waiting for the rest.
  // The request is written by hand to a socket that can be cut in the middle of the file.
  const head = `POST /plat/sysrun_savefile HTTP/1.1\r\nHost: x\r\ntoken: ${headers.token}\r\nContent-Length: 9000\r\n`
  const part = 'Content-Disposition: form-data; name="file"; filename="x.txt"\r\n\r\nhalf'
  socket.write(`${head}Content-Type: multipart/form-data; boundary=B\r\n\r\n--B\r\n${part}`)
  // The file must have appeared before the connection is cut; otherwise the empty folder below
  // would prove nothing.
  await vi.waitFor(() => expect(waiting()).toHaveLength(1))
  socket.destroy()
  await vi.waitFor(() => expect(waiting()).toEqual([]))
  expect(count()).toEqual(before)
})

it('gives files to people who are signed in only', async () => {
  const { result } = await upload({ file: new Blob(['x']), filename: 'x.txt' })
  expect((await fetch(`${base}/${result[0]?.url ?? ''}`)).status).toBe(403)
  expect((await open('plat/GetAttFile?fileid=../../platform.db')).status).toBe(404)
})

it('shows files to the viewers of both editions', async () => {
  const [pdf, doc] = await Promise.all(
    ['a.pdf', '合同 1.docx'].map((filename) => upload({ file: new Blob(['x']), filename }, 'atttype=deals')),
  )
  const { filename = '' } = pdf?.result[0] ?? {}
  const files = [
    `sysplat/dataget/files/${filename}`,
    `file/GetPDF?path=&name=${filename}&atttype=`,
    `sysplat/dataget/data.ashx?type=sysrun_getpdf&path=&name=${filename}`,
    `sysplat/dataget/data.ashx?type=sysrun_getfile&path=&name=${filename}`,
    `file/getfile?path=&name=${filename}`,
    `file/DwonAttFile/route?fileid=${filename.replace('.pdf', '')}`,
  ]
  for (const address of files) expect(await (await open(address)).text()).toBe('x')

  const { filename: name = '' } = doc?.result[0] ?? {}
  const para = (text: string) => `officeshow.aspx?para=${encodeURIComponent(server.cipher.encode(text))}`
  const pages = [
    `file/showoffice?path=&name=${name}&atttype=`,
    para(`doc&sysplat/dataget/files/${name}`),
    para(`doc&sysplat/dataget/deals/${name}`),
    para(`doc&sysrun_getfile&path=&name=${name}&atttype=`),
    para(`doc&sysrun_getfile&path=&name=${name}&atttype=deals`),
  ]
  for (const address of pages) expect(await (await open(address)).text()).toContain('合同 1.docx')
  // A path that leads elsewhere, or an unknown folder, is a bad request inside the encoded
  // parameter. As a plain address the unknown folder is simply not found.
  for (const source of ['../../platform.db', `../${name}`, `sysplat/dataget/other/${name}`]) {
    expect((await open(para(`doc&${source}`))).status).toBe(400)
  }
  expect((await open(`sysplat/dataget/other/${filename}`)).status).toBe(404)
})
