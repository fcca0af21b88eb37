/*
 * Drives the file endpoints of a running test server and checks who may add, list, open, download
 * or remove a file as the record that names it is saved, approved, copied or deleted. Most tests
 * upload under a key, save an order whose field or row holds that key, and then compare what
 * different people get. They share one server, one database, the map of forms and one set of
 * headers. A test that swaps a token, limits forms or approves an order therefore has to undo it
 * where later tests depend on it.
 */
import { randomUUID } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { unzipSync } from 'fflate'
import { afterAll, expect, it, vi } from 'vitest'
import { usesOf } from '../design-reading/design-uses'
import { formsOf, type Form } from '../rights/stored-forms'
import { startTestServer } from '../testing'
import { noteEarlierNames } from './record-files'
import { folderNames } from './zip'

/**
 * One database serves the tests in their written order, so orders and files from one test are
 * still there in the next. Exact lists of files hold only for a key or an order that nothing else
 * has filed under.
 */
const server = startTestServer()
/**
 * The server reads its forms from this same map, so changing a form here changes what the next
 * request may do.
 */
const forms = formsOf(server.db)
const { app, cipher, db, ask } = server
/**
 * upload and call read these headers at the moment they send. Setting headers.token makes both act
 * for somebody else until it is set back, while ask takes a session of its own.
 */
const headers = server.signIn('chenhai')
afterAll(() => server.stop())

/**
 * A refusal has bsuc false and its reason in msg. Its result may be missing whatever the type
 * says, which is why some readers below fall back to an empty list.
 */
interface Reply<Result> {
  bsuc: boolean
  msg: string
  notice?: string
  result: Result
}

/**
 * Place goes encoded into the query, and more goes as plain form fields after the file. A given
 * place replaces the default as a whole, so { field: 'cdrawing' } sends no attclass. The content
 * of the file is its own name, which lets a test recognise it once it is served.
 */
async function upload(
  key: string,
  name: string,
  place: Record<string, string> = { attclass: 'c' },
  more: Record<string, string> = {},
) {
  // Place is spread last, so its vo wins over 'order': { vo: '' } files under no model at all.
  const values = Object.entries({ key, vo: 'order', ...place })
  const query = new URLSearchParams(
    values.map(([name, value]): [string, string] => [name, cipher.encode(value)]),
  )
  const form = new FormData()
  form.set('file', new Blob([name]))
  form.set('filename', name)
  for (const [field, value] of Object.entries(more)) form.set(field, value)
  // Response turns the form into multipart bytes and picks the boundary. The content type has to
  // come from this same object, or the server couldn't split the parts.
  const body = new Response(form)
  const answer = await app.inject({
    method: 'POST',
    url: `/plat/sysrun_savefile?${query.toString()}`,
    headers: { ...headers, 'content-type': body.headers.get('content-type') ?? '' },
    payload: Buffer.from(await body.arrayBuffer()),
  })
  return answer.json<Reply<{ fileid: string; filename: string; url: string }[]>>()
}

/**
 * Always sends the shared headers, so it acts for whoever's token they hold at that moment.
 */
const call = async <Result>(name: string, values: Record<string, string>) =>
  (await ask(name, values, headers)).json<Reply<Result>>()

/**
 * Makes an order of its own for a test that needs an exact list of files or is going to approve
 * the order.
 */
async function newOrder(): Promise<string> {
  const values = { vo: 'order', head: '{}', body: '{"order_lines":[{"cproduct":"P0101"}]}' }
  return (await call<{ KeyID: string }>('sysrun_savevodata', values)).result.KeyID
}

/**
 * Asks for class 'c' under the model order, the same place that upload files to by default. The
 * names come back as they were uploaded, not as they are stored.
 */
async function filesOf(key: string): Promise<string[]> {
  const { result } = await call<{ filename: string }[]>('sysrun_getfiles', {
    vo: 'order',
    key,
    attclass: 'c',
  })
  return result.map(({ filename }) => filename)
}

/**
 * Picks some order that isn't settled yet, without a fixed sequence, so two tests may get the same
 * one. It gives '' when there is none.
 */
const order = () => db.one<{ keyid: string }>("select keyid from vo_order where cstate = ''")?.keyid ?? ''

// The page makes up a key before the record exists, and the save passes it as vofileid. From then
// on the made-up key and the record's own KeyID have to lead to the same files, in lists, archives
// and refusals alike.
it('a file that arrives after the first save lands with the record', async () => {
  await upload('made-up', '先到.txt')
  const { result } = await call<{ KeyID: string }>('sysrun_savevodata', {
    vo: 'order',
    head: JSON.stringify({ ccode: '自动编号', ddate: '2026/03/02', vofileid: 'made-up' }),
    body: JSON.stringify({ order_lines: [{ cproduct: 'P0101' }] }),
  })
  await upload('made-up', '后到.txt')
  expect(await filesOf(result.KeyID)).toEqual(['先到.txt', '后到.txt'])
  // The form doesn't know the record's key when the answer of its save was lost.
  expect(await filesOf('made-up')).toEqual(['先到.txt', '后到.txt'])
  const archive = await app.inject({
    url: '/file/batchattachmentdownload?keyid=made-up&classcode=c',
    headers,
  })
  expect(Object.keys(unzipSync(archive.rawPayload))).toEqual(['先到.txt', '后到.txt'])
  // Approving the record also closes the made-up key, though the upload never mentions the KeyID.
  db.run("update vo_order set cstate = '通过' where keyid = ?", result.KeyID)
  expect(await upload('made-up', '太晚.txt')).toMatchObject({ bsuc: false })
})

// The uploadid tells a repeated upload from a new one, and late marks one that is only welcome
// once its record is stored.
it('a file that comes again is stored once, and a late one only for a record that was saved', async () => {
  const send = (uploadid: string, more = {}) =>
    upload('made up on a phone', '照片.jpg', { attclass: 'c' }, { uploadid, ...more })
  // The first two go out together, so the second can't count on finding the first one already
  // finished.
  const twice = await Promise.all([send('one'), send('one')])
  const [first, second] = [...twice, await send('one')].map(({ result }) => result[0])
  expect(second).toEqual(first)
  // The filename in a reply is the name on the server's disk, not the name that the user gave.
  expect(readdirSync(join(server.folder, 'files/stored'))).toContain(first?.filename)
  // A browser may compress a picture otherwise the next time.
  const smaller = await upload('made up on a phone', '图.jpg', { attclass: 'c' }, { uploadid: 'one' })
  // The uploadid decides alone: another name and other bytes still give back the first file.
  expect(smaller.result[0]).toEqual(first)
  // No record has taken this key yet, so a late upload has nowhere to go. The same call passes
  // after the save below.
  expect(await send('two', { late: '1' })).toMatchObject({ bsuc: false })
  const { result } = await call<{ KeyID: string }>('sysrun_savevodata', {
    vo: 'order',
    head: JSON.stringify({ vofileid: 'made up on a phone' }),
    body: JSON.stringify({ order_lines: [{ cproduct: 'P0101' }] }),
  })
  await send('one')
  await send('two', { late: '1' })
  // 'one' counts once in spite of its repeats, and 'two' was added after the save. That makes two
  // entries of the same name, and none for 图.jpg.
  expect(await filesOf(result.KeyID)).toEqual(['照片.jpg', '照片.jpg'])
})

// Approval blocks adding to a class, adding to a field and deleting. Taking the state back opens
// the record again, so the lock follows the current cstate and isn't stored with the file.
it('what is settled about a record is settled about its files', async () => {
  const key = order()
  const fileid = (await upload(key, 'a.txt')).result[0]?.fileid ?? ''
  db.run("update vo_order set cstate = '通过' where keyid = ?", key)
  const refused = { bsuc: false, msg: expect.stringContaining('通过') as string }
  expect(await upload(key, 'b.txt')).toMatchObject(refused)
  expect(await upload(key, 'b.txt', { attclass: 'c', field: 'cmemo' })).toMatchObject(refused)
  expect(await call('sysrun_deletefile', { fileid })).toMatchObject(refused)
  expect(await filesOf(key)).toEqual(['a.txt'])
  db.run("update vo_order set cstate = '' where keyid = ?", key)
  expect(await call('sysrun_deletefile', { fileid })).toMatchObject({ bsuc: true })
  expect(await filesOf(key)).toEqual([])
})

// chenhai uploads the file each time. sunyue may open it but not remove it, while its maker and
// admin may do both. After a removal it answers 404, otherwise still 200.
it.each([
  ['sunyue', false],
  ['chenhai', true],
  ['admin', true],
])('a file of no model is read by %s, and removed: %s', async (person, bsuc) => {
  const fileid = (await upload('loose', 'a.txt', { vo: '' })).result[0]?.fileid ?? ''
  const session = server.signIn(person)
  const read = async () => (await ask('GetAttFile', { fileid }, session)).statusCode
  expect(await read()).toBe(200)
  expect((await ask('sysrun_deletefile', { fileid }, session)).json()).toMatchObject({ bsuc })
  expect(await read()).toBe(bsuc ? 404 : 200)
})

// Under a random key that no record holds, the file is closed to others. The order saved further
// down names the key in caddress, and from then on whoever may open that order may open the file.
it.each([
  ['a page without a data model', { vo: '', attclass: 'c' }],
  ['a field of such a page', { vo: '', field: 'caddress' }],
  ['a comparison', { vo: randomUUID(), field: 'doccompare' }],
])('a file of %s is its maker’s until a record names it', async (_, place) => {
  const key = randomUUID()
  const { fileid = '' } = (await upload(key, 'a.txt', place)).result[0] ?? {}
  const colleague = server.signIn('lina')
  // Returns how many files the list shows and the status of opening one, so [0, 400] means hidden
  // both ways. A refused list has no result and counts as 0.
  const isSeen = async (session: { token: string }) => {
    const listed = (await ask('sysrun_getfiles', { key, ...place }, session)).json<Reply<unknown[]>>().result
    return [listed?.length ?? 0, (await ask('GetAttFile', { fileid }, session)).statusCode]
  }
  expect([await isSeen(headers), await isSeen(colleague)]).toEqual([
    [1, 200],
    [0, 400],
  ])
  // upload and call know no other session than the shared headers, so the colleague's token is
  // lent to them for these two requests.
  const own = headers.token
  headers.token = colleague.token
  const others = [await upload(key, 'b.txt', place), await call('sysrun_deletefile', { fileid })]
  headers.token = own
  expect(others.map(({ bsuc }) => bsuc)).toEqual([false, false])

  const order = await saveOrder({ caddress: key })
  expect(await isSeen(colleague)).toEqual([1, 200])
  // The file was filed without the order's model, yet the order that names it now decides: even
  // the maker can't delete it while that order is approved.
  db.run("update vo_order set cstate = '通过' where keyid = ?", order)
  expect(await call('sysrun_deletefile', { fileid })).toMatchObject({ bsuc: false })
  db.run("update vo_order set cstate = '' where keyid = ?", order)
  expect(await call('sysrun_deletefile', { fileid })).toMatchObject({ bsuc: true })
})

// Here vofileid is the key of a stored order instead of a made-up one. The new record must not
// take over its files, neither those already there nor one that arrives later.
it('a new record takes no files away from another one', async () => {
  const key = order()
  await upload(key, 'a.txt')
  const { result } = await call<{ KeyID: string }>('sysrun_savevodata', {
    vo: 'order',
    head: JSON.stringify({ vofileid: key }),
    body: JSON.stringify({ order_lines: [{ cproduct: 'P0101' }] }),
  })
  await upload(key, 'b.txt')
  expect([await filesOf(key), await filesOf(result.KeyID)]).toEqual([['a.txt', 'b.txt'], []])
})

/** What the save of an order brings along, beside its head and one row. */
async function saveOrder(head: object, row: object = {}, more: Record<string, string> = {}): Promise<string> {
  // A keyid in the head changes that order, and without one a new order is made. The row is spread
  // over the default product. If the save is refused without a result, reading KeyID throws.
  const body = JSON.stringify({ order_lines: [{ cproduct: 'P0101', ...row }] })
  const values = { vo: 'order', head: JSON.stringify(head), body, ...more }
  return (await call<{ KeyID: string }>('sysrun_savevodata', values)).result.KeyID
}

// A row may hold the key that the file was uploaded under or the stored name from the reply. Both
// have to find the same file, keep it alive and lock it.
it.each(['key', 'name'])('a file that a row knows by its %s belongs to the row', async (by) => {
  const place = { field: 'cdrawing' }
  const file = (await upload(`by its ${by}`, '图纸.txt', place)).result[0]
  const value = by === 'key' ? 'by its key' : (file?.filename ?? '')
  const listed = async () => {
    const asked = { vo: 'order', key: value, ...place }
    return (await call<{ fileid: string }[]>('sysrun_getfiles', asked)).result.map(({ fileid }) => fileid)
  }
  // Two orders hold the same value. Giving it up in the copy, and then deleting the copy, must
  // leave the file to the first order.
  const keyid = await saveOrder({}, { cdrawing: value })
  const copy = await saveOrder({}, { cdrawing: value })
  // The user may still give up the change, and the copy has it too.
  await call('sysrun_deletefile', { fileid: file?.fileid ?? '' })
  await saveOrder({ keyid: copy }, { cdrawing: '' })
  await ask('sysrun_deletevo', { vo: 'order', key: copy }, server.signIn('admin'))
  expect(await listed()).toEqual([file?.fileid])
  const shown = await app.inject({ url: `/sysplat/dataget/files/${value}`, headers })
  // The content equals the uploaded name, because upload writes the name into the file.
  expect(shown.payload).toBe('图纸.txt')

  db.run("update vo_order set cstate = '通过' where keyid = ?", keyid)
  expect(await upload(value, '太晚.txt', place)).toMatchObject({ bsuc: false })
})

// With withsave the delete request is only acknowledged, and the file goes when a save lists its
// id in filedel. A user who leaves without saving loses nothing.
it('what is removed from a class of files goes with the save that says so', async () => {
  const key = await newOrder()
  const other = await newOrder()
  const idOf = async (owner: string, name: string) => (await upload(owner, name)).result[0]?.fileid ?? ''
  const [gone, foreign] = [await idOf(key, '删除.txt'), await idOf(other, '别人.txt')]
  await idOf(key, '保留.txt')
  expect(await call('sysrun_deletefile', { fileid: gone, withsave: '1' })).toMatchObject({ bsuc: true })
  await saveOrder({ keyid: key })
  expect(await filesOf(key)).toEqual(['删除.txt', '保留.txt'])
  // filedel names a file of this order and one of another. Only the first goes, as a save can't
  // remove what belongs to a different record.
  await saveOrder({ keyid: key }, {}, { filedel: JSON.stringify([gone, foreign]) })
  expect([await filesOf(key), await filesOf(other)]).toEqual([['保留.txt'], ['别人.txt']])

  // The file is still filed under the made-up key when the save both adopts that key and removes
  // the file, so the new order ends up without it.
  const early = await idOf('of a new record', '选错.txt')
  const made = await saveOrder({ vofileid: 'of a new record' }, {}, { filedel: JSON.stringify([early]) })
  expect(await filesOf(made)).toEqual([])

  // The same for a key that a row brings in its own vofileid.
  const inLine = await idOf('of a new line', '选错.txt')
  await saveOrder({ keyid: key }, { vofileid: 'of a new line' }, { filedel: JSON.stringify([inLine]) })
  expect(await filesOf('of a new line')).toEqual([])
})

// Checks each way to a file, by address, archive, list and deletion, before and after the order's
// forms are reserved for admin.
it('nobody gets files of records that they may not use', async () => {
  const key = order()
  const { url = '', fileid = '' } = (await upload(key, 'a.txt')).result[0] ?? {}
  const archive = `/file/batchattachmentdownload/route?keyid=${key}&classcode=c`
  const open = async (address: string) => (await app.inject({ url: address, headers })).statusCode
  // A reference has brought the key of the order's drawing.
  await upload('a drawing', 'b.txt', { field: 'cdrawing' })
  // Asks for the drawing's key as if it belonged to a customer's field. It is found while the
  // order's forms are open, and is gone from the list once they are closed.
  const brought = async () =>
    (await call<unknown[]>('sysrun_getfiles', { vo: 'customer', key: 'a drawing', field: 'cmemo' })).result
      .length
  expect([await open(`/${url}`), await open(archive), await brought()]).toEqual([200, 200, 1])

  // The form objects are changed in place, so their former rights are kept by position and put
  // back at the end. Otherwise later tests would be refused as well.
  const closed = [...forms.values()].filter(({ models }) => models.includes('order'))
  const rights = closed.map((form) => form.rights)
  for (const form of closed) form.rights = 'admin'
  expect([await open(`/${url}`), await open(archive), await brought()]).toEqual([400, 400, 0])
  for (const [name, values] of [
    ['sysrun_getfiles', { vo: 'order', key }],
    ['sysrun_deletefile', { fileid }],
  ] as const) {
    expect(await call(name, values)).toMatchObject({ bsuc: false })
  }
  // A field can be emptied all the same, also where its file is gone.
  for (const named of ['a drawing', '旧照片.jpg']) {
    expect(await call('sysrun_deletefile', { fileid: named, withsave: '1' })).toMatchObject({ bsuc: true })
  }
  closed.forEach((form, place) => (form.rights = rights[place] ?? 'user'))
})

it('an archive holds nothing that was filed under the key for another model', async () => {
  const key = await newOrder()
  await upload(key, 'none.txt', { vo: '', attclass: 'c' })
  await upload(key, 'other.txt', { vo: 'customer', attclass: 'c' })
  await upload(key, 'own.txt')
  const answer = await app.inject({ url: `/file/batchattachmentdownload?keyid=${key}&classcode=c`, headers })
  expect(Object.keys(unzipSync(answer.rawPayload))).toEqual(['own.txt'])
})

// The approval falls in the middle of the transfer. A check at the start alone would let the file
// through, so the record's state has to count again at the end.
it('drops an upload that ends after its record was approved', async () => {
  const key = await newOrder()
  const form = new FormData()
  form.set('file', new Blob(['x'.repeat(1000)]))
  const body = new Response(form)
  const bytes = Buffer.from(await body.arrayBuffer())
  async function* slowly() {
    yield bytes.subarray(0, 500)
    // Waits until the server has begun to write the incoming file, which proves that the first
    // check has passed. It relies on the folder being empty before, so finished uploads must leave
    // nothing there.
    await vi.waitFor(() => expect(readdirSync(join(server.folder, 'files/incoming'))).toHaveLength(1))
    db.run("update vo_order set cstate = '通过' where keyid = ?", key)
    yield bytes.subarray(500)
  }
  const query = new URLSearchParams({ key: cipher.encode(key), vo: cipher.encode('order') })
  const answer = await app.inject({
    method: 'POST',
    url: `/plat/sysrun_savefile?${query.toString()}`,
    headers: { ...headers, 'content-type': body.headers.get('content-type') ?? '' },
    payload: Readable.from(slowly()),
  })
  expect(answer.json()).toMatchObject({ bsuc: false, msg: expect.stringContaining('通过') as string })
  // The refusal must also leave no row behind, or the file would turn up in the order's list.
  expect(db.all('select 1 from files where record_key = ?', key)).toEqual([])
})

// The submitter's files are evidence for the decision, so an approver can't remove them. Files
// that the approver added can go.
it('an approver removes their own files alone', async () => {
  const key = await newOrder()
  const [submitted, own] = [await upload(key, 'a.txt'), await upload(key, 'b.txt')].map(
    ({ result }) => result[0]?.fileid ?? '',
  )
  await ask('sysrun_flowcommit', { vo: 'order', key, formid: 'order' }, server.signIn('sunyue'))
  const task = db.one('select run, person from flow_tasks where ready = 1 order by id desc')
  const approver = String(task?.person)
  // Makes b.txt the approver's by changing its maker directly, since both files were uploaded by
  // chenhai. An empty msg below stands for a removal that worked.
  db.run('update files set maker = ? where id = ?', approver, own ?? '')
  const remove = async (fileid = '') =>
    (await ask('sysrun_deletefile', { fileid }, server.signIn(approver))).json<Reply<never>>().msg
  expect([await remove(submitted), await remove(own)]).toEqual(['审批人只能删除自己上传的附件', ''])

  // What goes with the decision has a key that the page has made up.
  headers.token = server.signIn(approver).token
  // The flow's run takes the place of the model here, together with a random key that no record
  // has.
  const added = await upload(randomUUID(), 'c.txt', { vo: String(task?.run), attclass: 'c' })
  headers.token = server.signIn('chenhai').token
  expect(added).toMatchObject({ bsuc: true })
})

it('approvers see the files of what they decide on, also where forms show people their own records', async () => {
  const key = await newOrder()
  await upload(key, 'a.txt')
  await ask('sysrun_flowcommit', { vo: 'order', key, formid: 'order' }, server.signIn('sunyue'))
  const task = db.one('select person from flow_tasks where ready = 1 order by id desc')
  const over = [...forms.values()].filter(({ models }) => models.includes('order'))
  const limits = over.map((form) => form.limits)
  // Each form gets a new limits object, so the ones kept above stay as they were and can be put
  // back. sunyue submitted the order but chenhai made it, so 'self' shuts sunyue out while the
  // open task lets the approver in.
  for (const form of over) form.limits = { ...form.limits, records: new Map([['order', { makers: 'self' }]]) }
  const read = async (person: string) =>
    (await ask('sysrun_getfiles', { vo: 'order', key, attclass: 'c' }, server.signIn(person))).json<
      Reply<unknown[]>
    >().bsuc
  expect([await read(String(task?.person)), await read('sunyue')]).toEqual([true, false])
  over.forEach((form, place) => (form.limits = limits[place] ?? form.limits))
})

// Each case gives the place to upload to and the column that later holds the file: the class key
// in vofileid, the key in a head field, or the stored name in a row.
it.each([
  ['an attachment', { attclass: 'c' }, 'vofileid'],
  ['a file of a field', { field: 'caddress' }, 'caddress'],
  ['a picture in a line', { field: 'cdrawing' }, 'cdrawing'],
] as const)('%s is for those who may open a record that holds it', async (_, place, column) => {
  const key = randomUUID()
  const { fileid = '', filename = '' } = (await upload(key, 'a.png', place)).result[0] ?? {}
  const named = column === 'cdrawing' ? filename : key
  // Listing and opening have to agree for files of a field, and 'in part' makes the test fail when
  // they don't. For an attachment only the opening counts.
  const mayRead = async (person: string) => {
    const session = server.signIn(person)
    const files = await ask('sysrun_getfiles', { vo: 'order', key: named, ...place }, session)
    const isListed = (files.json<Reply<unknown[]>>().result ?? []).length > 0
    const isShown = (await ask('GetAttFile', { fileid }, session)).statusCode === 200
    return column === 'vofileid' || isListed === isShown ? isShown : 'in part'
  }
  const colleague = 'lina'
  expect([await mayRead('chenhai'), await mayRead(colleague)]).toEqual([true, false])

  const record = { [column]: named }
  // The same value goes into head and row, so one call serves columns of either.
  const order = await saveOrder(record, record)
  await call('sysrun_flowcommit', { vo: 'order', key: order, formid: 'order' })
  const approver = String(db.one('select person from flow_tasks where ready = 1 order by id desc')?.person)
  expect(await mayRead(colleague)).toBe(true)
  const over = [...forms.values()].filter(({ models }) => models.includes('order'))
  const limits = over.map((form) => form.limits)
  for (const form of over) form.limits = { ...form.limits, records: new Map([['order', { makers: 'self' }]]) }
  // It stays closed to somebody who writes its key into an order of their own.
  const values = { head: JSON.stringify(record), body: JSON.stringify({ order_lines: [record] }) }
  await ask('sysrun_savevodata', { vo: 'order', ...values }, server.signIn(colleague))
  // The maker and the approver can open the first order, so they keep the file. lina can now open
  // only her own order, and naming the key there gives her nothing.
  const readers = [await mayRead('chenhai'), await mayRead(approver), await mayRead(colleague)]
  // Limits go back before the expectation, so a failure here doesn't spoil the tests after it.
  over.forEach((form, place) => (form.limits = limits[place] ?? form.limits))
  expect(readers).toEqual([true, true, false])
})

/** From now on, forms show people only their own records of the model. */
function limitTo(model: string): void {
  // Puts copies into the map and leaves the old form objects alone. A copy of the map taken
  // beforehand is therefore enough to restore everything.
  for (const form of [...forms.values()])
    if (form.models.includes(model))
      forms.set(form.id, {
        ...form,
        limits: { ...form.limits, records: new Map([[model, { makers: 'self' }]]) },
      })
}

/**
 * A table over the data source 'list' with the single column ctrade, and the given settings decide
 * whether it counts as a picture.
 */
const grid = (column: object) => ({
  type: 'table',
  datasource: 'list',
  cols: [{ field: 'ctrade', ...column }],
})
/**
 * The two lists pair up by position: ccode fills ccustomer, and ctrade fills caddress. Whether the
 * customer's picture is shown thus depends on the control that caddress has.
 */
const reference = (refertype: string) => ({
  type: 'refer',
  field: 'ccustomer',
  options: { refertype, referfield: 'ccode,ctrade', retfield: 'ccustomer,caddress' },
})
/**
 * The page shows 'faces' by the column face, so the way back to ctrade leads through the alias in
 * the select.
 */
const query = (csql: string): Partial<Form> => ({
  definitions: [{ formid: 'customer_list', id: 'x', cdscode: 'faces', ctype: 'userdef', csql }],
})
/**
 * Limits the list itself and not the records, so the picture column alone opens nothing made by
 * others.
 */
const limitedList: Partial<Form> = {
  limits: { records: new Map(), lists: new Map([['customer_list', { makers: 'self' }]]) },
}

// The file hangs on a customer that lina didn't make, and customer forms show people only their
// own. She may still see it where another page she can open displays the picture. Showing the bare
// key as text isn't enough, as the case with the title 'ctrade (key)' tells.
it.each([
  ['a list of pictures', 'customer_list', [grid({ edittype: 'image' })], {}, true],
  [
    'a column with a picture in it',
    'customer_list',
    [grid({ options: { custom: [{ type: 'image', field: 'ctrade' }] } })],
    {},
    true,
  ],
  [
    'a script that draws it',
    'customer_list',
    [grid({ format: 'return `<img src=${row.ctrade}>`' })],
    {},
    true,
  ],
  ['a list of its key', 'customer_list', [grid({ title: 'ctrade (key)' })], {}, false],
  ['a list that opens it', 'customer_list', [grid({}), { rowdblclick: 'showPreview(row.ctrade)' }], {}, true],
  ['a list of their own pictures', 'customer_list', [grid({ edittype: 'image' })], limitedList, false],
  [
    'a page that they may not open',
    'customer_list',
    [grid({ edittype: 'image' })],
    { rights: 'admin' },
    false,
  ],
  [
    'a reference that fills a picture',
    'order',
    [reference('customer'), { type: 'upload', field: 'caddress' }],
    {},
    true,
  ],
  [
    'a reference that fills a text',
    'order',
    [reference('customer'), { type: 'text', field: 'caddress' }],
    {},
    false,
  ],
  [
    'a query with other names',
    'customer_list',
    [{ type: 'carousel', options: { datasource: 'faces', field: 'face' } }],
    query("select 'sysplat/dataget/files/' || ifnull(ctrade, 'none.png') as face from vo_customer"),
    true,
  ],
] as const)('a file of a limited form is seen through %s, or not', async (_, id, design, more, isSeen) => {
  const key = randomUUID()
  const { fileid = '' } = (await upload(key, 'a.png', { vo: 'customer', field: 'ctrade' })).result[0] ?? {}
  const head = JSON.stringify({ ccode: key.slice(0, 8), cname: 'x', ctrade: key })
  await call('sysrun_savevodata', { vo: 'customer', head })
  const before = new Map(forms)
  // The limit comes first and the page is built on top of it. Settings in more, such as
  // limitedList, thus replace the general limit, and usesOf reads the test's design in place of
  // the stored one.
  limitTo('customer')
  const page = forms.get(id)
  if (page) forms.set(id, { ...page, ...more, uses: usesOf(design) })
  const status = (await ask('GetAttFile', { fileid }, server.signIn('lina'))).statusCode
  for (const [name, form] of before) forms.set(name, form)
  expect(status === 200).toBe(isSeen)
})

// Records may hold a full address, a list such as 'a.png,' followed by the stored name, or the key
// itself. Each spelling has to lead back to the file.
it.each([
  ['by its address', ({ url }) => ({ caddress: url })],
  ['among others', ({ filename }) => ({ caddress: `a.png,${filename}` })],
  ['by the key of a class', ({ key }) => ({ cdrawing: key }), {}],
] as const satisfies [string, (file: { key: string; url: string; filename: string }) => object, object?][])(
  'a file that a record names %s is open to its readers, also after an upgrade',
  async (_, naming, place: object = { field: 'caddress' }) => {
    const key = randomUUID()
    const file = (await upload(key, 'a.png', { attclass: '', ...place })).result[0]
    const record = naming({ key, url: file?.url ?? '', filename: file?.filename ?? '' })
    await saveOrder(record, record)
    const read = async () =>
      (await ask('GetAttFile', { fileid: file?.fileid ?? '' }, server.signIn('lina'))).statusCode
    const saved = await read()
    // Empties the noted names, as in a database from before they were kept. Opening fails with 400
    // until noteEarlierNames has gathered them from the stored orders, and then gives 200 again.
    db.script('delete from record_files; delete from upgrades')
    const between = await read()
    noteEarlierNames(db)
    expect([saved, between, await read()]).toEqual([200, 400, 200])
  },
)

// Knowing a key must not be enough to add to, remove or read what is filed under it. The approved
// order made here names both keys and has an attachment of its own.
it('nobody gets at the files of others by their key', async () => {
  const [inLine, brought] = [randomUUID(), randomUUID()]
  const face = { vo: 'customer', field: 'ctrade' }
  const { fileid = '' } = (await upload(inLine, 'a.png')).result[0] ?? {}
  await upload(brought, 'b.png', face)
  const head = JSON.stringify({ ccode: brought.slice(0, 8), cname: 'x', ctrade: brought })
  const customer = (await call<{ KeyID: string }>('sysrun_savevodata', { vo: 'customer', head })).result
  const approved = await saveOrder({ caddress: brought }, { cdrawing: inLine })
  const attached = (await upload(approved, 'c.png')).result[0]?.fileid ?? ''
  await ask('sysrun_deletevo', { vo: 'customer', key: customer.KeyID }, server.signIn('admin'))
  db.run("update vo_order set cstate = '通过' where keyid = ?", approved)

  // By a customer's picture that orders still show, and as the attachment of a new order.
  expect(await upload(brought, 'false.png', face)).toMatchObject({ bsuc: false })
  // The new order claims the approved order's key and asks to remove its attachment. The save may
  // be refused without a result, so the error is swallowed and only the remaining file counts.
  await saveOrder({ vofileid: approved }, {}, { filedel: JSON.stringify([attached]) }).catch(() => '')
  expect(await filesOf(approved)).toEqual(['c.png'])

  const before = new Map(forms)
  limitTo('order')
  headers.token = server.signIn('lina').token
  const added = await upload(inLine, 'own.png', { vo: '', field: 'caddress' })
  // Files a row for lina under the same key directly, since the upload above is refused. Even with
  // a file of her own there, her order must not open chenhai's. The values follow the column order
  // of files, so a new column there has to be added here too.
  db.run(
    "insert into files select ?, ?, name, size, '', record_key, 'caddress', '', '', 'lina', created, '', '' from files where id = ?",
    randomUUID(),
    randomUUID(),
    fileid,
  )
  await saveOrder({ caddress: inLine })
  const { statusCode } = await ask('GetAttFile', { fileid }, headers)
  headers.token = server.signIn('chenhai').token
  for (const [name, form] of before) forms.set(name, form)
  expect([added.bsuc, statusCode]).toEqual([false, 400])
})

// While the order exists, whoever may open it still gets the file that it used to name. After the
// deletion only the maker and those who had opened the record keep it: lina did so through
// sysrun_voucherdata, zhangwei never did.
it('whoever has a record open still gets a file that it has lost, also after an upgrade or its deletion', async () => {
  const key = randomUUID()
  const { fileid = '' } = (await upload(key, 'a.png', { field: 'caddress' })).result[0] ?? {}
  const order = await saveOrder({ caddress: key })
  const read = async (person: string) =>
    (await ask('GetAttFile', { fileid }, server.signIn(person))).statusCode === 200
  const colleague = server.signIn('lina')
  db.script('delete from record_files; delete from upgrades')
  noteEarlierNames(db)
  await ask('sysrun_voucherdata', { formid: 'order', key: order }, colleague)
  await saveOrder({ keyid: order, caddress: '' })
  expect([await read('lina'), await read('zhangwei')]).toEqual([true, true])
  await ask('sysrun_deletevo', { vo: 'order', key: order }, server.signIn('admin'))
  expect([await read('chenhai'), await read('lina'), await read('zhangwei')]).toEqual([true, true, false])
})

// A copy has to tell a key of files from plain text in the same field. Although ccustomername once
// held a key with a file, the company name is copied, while the key in caddress is emptied.
it('a copy leaves out files, and no text whatever was filed under its field', async () => {
  const [key, odd] = [randomUUID(), randomUUID()]
  await upload(key, 'a.png', { field: 'caddress' })
  await upload(odd, 'b.png', { field: 'ccustomername' })
  expect(await upload('河畔公司', 'c.png', { field: 'ccustomername' })).toMatchObject({ bsuc: false })
  await saveOrder({ ccustomername: odd })
  const order = await saveOrder({ ccustomername: '河畔公司', caddress: key })
  const copy = await call<{ data: unknown }>('sysrun_copyvouher', { vo: 'order', key: order })
  expect(copy.result.data).toMatchObject({ head: [{ ccustomername: '河畔公司', caddress: '' }] })

  // A phone may still have to send what an upload control has taken.
  const form = forms.get('order')
  // With an upload control on caddress, even a key without any file yet is left out of the copy,
  // as its files may still arrive under the first order.
  if (form) forms.set('order', { ...form, uses: usesOf([{ type: 'upload', field: 'caddress' }]) })
  const awaiting = await saveOrder({ ccustomername: '河畔公司', caddress: randomUUID() })
  const early = await call<{ data: unknown }>('sysrun_copyvouher', { vo: 'order', key: awaiting })
  if (form) forms.set('order', form)
  expect(early.result.data).toMatchObject({ head: [{ ccustomername: '河畔公司', caddress: '' }] })
})

// The notice covers a drawing named in a row as well as an attachment filed under the order's key.
// An order without files gives an empty notice.
it('whoever copies a record with files, its own or those of its lines, reads that they were left out', async () => {
  const drawing = randomUUID()
  await upload(drawing, 'a.png', { field: 'cdrawing' })
  const [plain, drawn, withContract] = [
    await saveOrder({}),
    await saveOrder({}, { cdrawing: drawing }),
    await saveOrder({}),
  ]
  await upload(withContract, 'contract.pdf')
  const noticeFor = async (key: string) => (await call('sysrun_copyvouher', { vo: 'order', key })).notice
  expect(await noticeFor(plain)).toBe('')
  for (const key of [drawn, withContract]) expect(await noticeFor(key)).toContain('没有复制')
})

it('an archive is as large as it says, with every name once', async () => {
  const key = order()
  for (const name of ['同名.txt', '同名.txt']) await upload(key, name)
  const answer = await app.inject({ url: `/file/batchattachmentdownload?keyid=${key}&classcode=c`, headers })
  // The announced length has to match the bytes sent, or a download would look cut off or never
  // finish.
  expect(answer.rawPayload.length).toBe(Number(answer.headers['content-length']))
  // Names that differ only in case count as the same, so 'A.txt' becomes 'A (2).txt' and the
  // second 'a.txt' moves on to 3. Slashes and leading dots turn into underscores, so '../b/c'
  // can't leave the folder it is unpacked to.
  expect(folderNames(['a.txt', 'A.txt', '../b/c', '.env', 'a.txt'])).toEqual([
    'a.txt',
    'A (2).txt',
    '__b_c',
    '_env',
    'a (3).txt',
  ])
})

// The lone '%' is no valid encoding, and a request with a mediaid has to succeed in spite of it.
// Without a mediaid the picture would come from imgurl, and one that points to the server's own
// machine is refused.
it('takes the pictures that a phone handed to its platform', async () => {
  const { bsuc, result } = await call<{ filename: string }[]>('sysrun_savewxfile', {
    mediaid: cipher.encode('m'),
    imgurl: '%',
  })
  expect([bsuc, result[0]?.filename]).toEqual([true, expect.stringMatching(/\.png$/)])
  expect(
    await call('sysrun_savewxfile', { imgurl: encodeURIComponent('http://127.0.0.1/a.png') }),
  ).toMatchObject({
    bsuc: false,
  })
})
