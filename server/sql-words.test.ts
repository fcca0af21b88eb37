/*
 * Runs a small company, whose names are words such as `order`, `select` and `values`, through the
 * operations of a real test server: saving, listing, exporting, importing, flow maps and approval.
 * The definitions in `files` are written to a temporary folder, from which the server is started,
 * and the helpers below turn each operation into one call. The tests share one database and the
 * records `first` and `second`, made before them. They run in the order written, so a test that
 * changes a shared record has to put it back.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import excel from 'exceljs'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { ModelField } from './company/model'
import { companyIn } from './setup/company-in'
import { startTestServer } from './testing'

/** Models, lists, lines and fields may be called like any word of SQL, or like a column of its own functions. */

const field = (name: string, type: ModelField['type'] = 'text', more = {}) => ({
  name,
  title: `The ${name}`,
  type,
  ...more,
})
/**
 * The code of the model is also the id of the node, so the links of the map can name models
 * directly.
 */
const nodeOf = (voucherno: string) => ({
  id: voucherno,
  meta: {
    prop: 'bill',
    id: voucherno,
    title: voucherno,
    viewtmp: '',
    data: { voucherno, formid: voucherno },
  },
})
/**
 * A link leads from a table record to the union record whose `primary` equals its `references`:
 * '10' leads to `u10`.
 */
const condition = [{ from: 'references', to: 'primary' }]
const page = (code: string) => ({ code, name: code, page: `#/show?formid=${code}` })
/**
 * Paths within the company's folder, with the JSON each file gets. The choices '1', '10' and '11'
 * begin alike on purpose of the tests below: a search for '1' that compared only parts of codes
 * would find too much.
 */
const files = {
  'models/table.json': {
    title: 'Table',
    key: 'key',
    numbering: { prefix: 'T', digits: 3 },
    flow: true,
    summary: ['order', 'from'],
    fields: [
      field('key'),
      field('order'),
      field('group'),
      field('type', 'list', {
        choices: ['1', '10', '11'].map((code) => ({ code, name: `Type ${code}` })),
      }),
      field('in', 'text', {
        choices: [
          { code: '1', name: 'One' },
          { code: '10', name: 'Ten' },
        ],
      }),
      field('value', 'number', { precision: 2 }),
      field('limit', 'integer', {
        choices: [7, 9].map((code) => ({ code: `${code}`, name: `No. ${code}` })),
      }),
      field('from', 'date'),
      field('to', 'datetime'),
      field('check', 'flag'),
      field('references', 'text', {
        refer: { type: 'union', from: 'primary,select', to: 'references,join' },
      }),
      field('join'),
    ],
    bodies: [
      {
        name: 'values',
        title: 'Values',
        fields: [field('where'), field('index', 'number', { precision: 4 }), field('as')],
      },
    ],
  },
  'models/union.json': { title: 'Union', key: 'primary', fields: [field('primary'), field('select')] },
  'lists/table_list.json': {
    title: 'Tables',
    model: 'table',
    sort: [{ property: 'limit', direction: 'desc' }],
  },
  'lists/union_list.json': { title: 'Unions', model: 'union' },
  'refers/union.json': { title: 'Unions', model: 'union' },
  'flow-maps/map.json': {
    kind: 'map',
    title: 'Map',
    graph: {
      nodeList: ['table', 'union'].map(nodeOf),
      linkList: [{ id: 'l', startId: 'table', endId: 'union', meta: { condition } }],
    },
  },
  'rows/union.json': [
    { keyid: 'u1', primary: '1', select: 'one' },
    { keyid: 'u10', primary: '10', select: 'ten' },
  ],
  'company/menu.json': [{ code: 'word', name: 'Words', items: ['table_list', 'union_list'].map(page) }],
  'company/people.json': [
    { code: 'ada', name: 'Ada', rights: 'user,designer,admin' },
    { code: 'bo', name: 'Bo' },
  ],
}

const folder = mkdtempSync(join(tmpdir(), 'words-'))
for (const [path, content] of Object.entries(files)) {
  // Several files share a directory, and with `recursive` one that exists already is no error.
  mkdirSync(dirname(join(folder, path)), { recursive: true })
  writeFileSync(join(folder, path), JSON.stringify(content))
}
/**
 * As this is not the demo company, `startTestServer` copies no shared demo data. The database gets
 * a temporary folder of its own, apart from `folder`.
 */
const server = startTestServer({}, {}, companyIn(folder))
const { app, cipher, db } = server
const people = { ada: server.signIn('ada'), bo: server.signIn('bo') }
// Stopping closes the database and removes the server's own folder. Only the definitions are left
// to remove here.
afterAll(async () => {
  await server.stop()
  rmSync(folder, { recursive: true })
})

type Row = Record<string, unknown>

/**
 * Doesn't check whether the operation succeeded, so it also serves where a refusal is expected.
 * `ask` encodes the values as the operation wants them and turns whatever is not a string into
 * JSON. The `never` of the default reply lets `done` return the result as any type without a cast.
 */
async function call<Reply = { bsuc: boolean; msg: string; result: never }>(
  name: string,
  values: Row,
  person: keyof typeof people = 'ada',
): Promise<Reply> {
  return (await server.ask(name, values, people[person])).json()
}

/** The result of an operation that must succeed. */
async function done<Result = unknown>(...asked: Parameters<typeof call>): Promise<Result> {
  const { result, ...reply } = await call(...asked)
  expect(reply).toMatchObject({ bsuc: true })
  return result
}

/**
 * Without `keyid` in the head a new record is made; with it, that record is changed. `values` here
 * are the lines of the body of that name. Gives the id of the record, not its numbered `key`.
 */
async function save(head: Row, values: Row[] = []): Promise<string> {
  return (await done<{ KeyID: string }>('sysrun_savevodata', { vo: 'table', head, body: { values } })).KeyID
}

/**
 * The head comes as a list too: one row for a record that exists, none after it was deleted.
 */
const load = async (key: string) =>
  (await done<{ data: { head: Row[]; values: Row[] } }>('sysrun_voucherdata', { formid: 'table', key })).data

async function post(address: string, name: string, content: Blob) {
  // `Response` encodes the form as multipart. The header has to come from the same `Response` as
  // the bytes, since it names the boundary that separates the parts.
  const form = new FormData()
  form.set('file', content)
  form.set('filename', name)
  const body = new Response(form)
  const answer = await app.inject({
    method: 'POST',
    url: `/plat/${address}`,
    headers: { ...people.ada, 'content-type': body.headers.get('content-type') ?? '' },
    payload: Buffer.from(await body.arrayBuffer()),
  })
  return answer.json<{ bsuc: boolean; result: Row[] }>()
}

/**
 * Stores a small text file for a field, under a key that needs no record yet. The values of the
 * address are encoded one by one, while their names stay readable.
 */
async function upload(key: string, field: string) {
  const place = Object.entries({ key, vo: 'table', field })
  const query = new URLSearchParams(
    place.map(([name, value]): [string, string] => [name, cipher.encode(value)]),
  )
  const [file = {}] = (await post(`sysrun_savefile?${query.toString()}`, 'a.txt', new Blob([field]))).result
  return file as { filename: string; url: string }
}
const isThere = async ({ url }: { url: string }) =>
  (await app.inject({ url: `/${url}`, headers: people.ada })).statusCode === 200

/**
 * A value for each field of the head but `key`, which the server numbers, and `group`, which the
 * test of files uses. `type` holds two choices at once.
 */
const all: Row = {
  order: 'first',
  type: '1,11',
  in: '10',
  value: 2.25,
  limit: 7,
  from: '2026/03/02',
  to: '2026/03/02 08:05:00',
  check: 1,
  references: '10',
  join: 'ten',
}
let first = ''
let second = ''
// The order of saving counts: `first` gets the number ending in 001, and `second` is what follows
// it. The values are chosen to be told apart by every search below.
beforeAll(async () => {
  first = await save(all, [{ where: 'here', index: 1.2345 }, { where: 'there' }])
  second = await save({ order: 'second', type: '10', in: '1', value: 1.5, limit: 9 })
})

it('saves, shows, copies and deletes records, with files in their fields', async () => {
  const { head, values } = await load(first)
  expect(head).toMatchObject([{ ...all, key: expect.stringMatching(/^T\d{6}001$/) as unknown }])
  expect(values).toMatchObject([{ where: 'here', index: 1.2345 }, { where: 'there' }])
  expect(await done('sysrun_tovouher', { formid: 'table', key: first, direction: 'next' })).toBe(second)
  // Leads back from the number people see, such as T, six digits and 001, to the id of the record.
  expect(await done('execrespone', { rescode: 'recordkey', model: 'table', name: head[0]?.key })).toBe(first)

  // The head's field holds the key its file was uploaded under, the line's field the name of the
  // file itself. Both ways are tried with one record.
  const ofHead = randomUUID()
  const [inHead, inLine] = [await upload(ofHead, 'group'), await upload(randomUUID(), 'as')]
  const key = await save({ group: ofHead }, [{ as: inLine.filename }])
  await save({ ...all, keyid: first, order: 'changed' })
  expect((await load(first)).head).toMatchObject([{ ...all, order: 'changed' }])
  // Puts the old `order` back, since the lists and the condition of the flow below look for
  // 'first'.
  await save({ ...all, keyid: first })
  // A copy starts with `group` empty, so it doesn't share the files of its source.
  expect(await done('sysrun_copyvouher', { vo: 'table', key })).toMatchObject({
    data: { head: [{ group: '' }] },
  })
  await done('sysrun_deletevo', { vo: 'table', key })
  expect((await load(key)).head).toEqual([])
  // The files can still be fetched when the record is gone.
  expect([await isThere(inHead), await isThere(inLine)]).toEqual([true, true])
})

const list = (asked: Row) =>
  call<{ data: Row[]; totalCount: number; summary: Row; guidname: string }>('sysrun_getvolistdata', {
    typeid: 'table_list',
    limit: '10',
    ...asked,
  })

// With no wish of its own the list sorts by `limit` downwards, so 9 (`second`) comes before 7
// (`first`). Choosing '1' finds '1,11' but not '10', as whole codes are compared. In the filter
// with a meaning, `values` decides and not the text beside it: '1,10' would also fit `second`, yet
// only `first` is found.
it.each<[string, Row, found: string[]]>([
  ['in their own order', {}, ['second', 'first']],
  ['sorted', { sort: [{ property: 'order', direction: 'asc' }] }, ['first', 'second']],
  ['by a condition', { lockwhere: cipher.encode("{in} = '1' and m.order like 's%'") }, ['second']],
  ['by one of several choices', { lockwhere: cipher.encode("m.type = '1'") }, ['first']],
  [
    'by some of several choices',
    { filtervalues: { type: { value: '1,10', meaning: { kind: 'any', values: ['1'] } } } },
    ['first'],
  ],
  ['by any text', { filterval: 'secon' }, ['second']],
  ['by a filter', { value: '2.25' }, ['first']],
])('lists records %s', async (_, asked, found) => {
  expect((await list(asked)).data.map(({ order }) => order)).toEqual(found)
})

it('sums and exports lists', async () => {
  const { summary, guidname } = await list({
    ...{ summarytype: 'server', summarycols: 'value,limit', export: '1', cols: 'order,value,limit' },
  })
  // 2.25 + 1.5 and 7 + 9, over both records.
  expect(summary).toMatchObject({ value: 3.75, limit: 16 })
  // The reply to the list names the export that belongs to it, so the list has to be asked for
  // first.
  const url = `/file/DownList?filename=x&date=x&guid=${guidname}`
  const book = new excel.Workbook()
  // `Uint8Array.from` copies the bytes. The `buffer` of a Node `Buffer` may be larger than its
  // content and hold other data around it.
  await book.xlsx.load(Uint8Array.from((await app.inject({ url, headers: people.ada })).rawPayload).buffer)
  // Row 1 has the titles. Columns count from 1, which leaves index 0 undefined. `limit` appears by
  // the name of its choice, not as 9.
  expect(book.worksheets[0]?.getRow(2).values).toEqual([undefined, 'second', 1.5, 'No. 9'])
})

it('finds what references offer', async () => {
  const asked = { refertype: 'union', field: 'primary', val: '1' }
  // Exactly one row may come back: '10' also begins with '1' but must not be offered.
  expect(await done('sysdesign_refercheck', asked)).toMatchObject([{ primary: '1', select: 'one' }])
})

it('takes imports, and knows whose key is taken', async () => {
  const book = new excel.Workbook()
  // Columns are recognized by the titles of the fields. '10' exists from `rows/union.json`, '11'
  // is new.
  book.addWorksheet('1').addRows([
    ['The primary', 'The select'],
    ['10', 'again'],
    ['11', 'eleven'],
  ])
  const { result } = await post(
    'uploadimportdata1?vo=union&class=',
    'a.xlsx',
    new Blob([await book.xlsx.writeBuffer()]),
  )
  expect(result.map(({ cerror_msg: fault }) => fault)).toEqual(['The primary“10”已经存在', ''])
  // The upload only reports on the rows; this saves them. `slice(1)` leaves out the row whose key
  // is taken.
  await done('savebatchimportdata', { vo: 'union', data: result.slice(1), bfast: '0' })
  // Both columns are SQL keywords and need their quotes.
  expect(db.all('select "select" from vo_union where "primary" = ?', '11')).toEqual([{ select: 'eleven' }])
})

it('forwards records and draws what belongs to them', async () => {
  await done('sysrun_savecirculate', { formid: 'table', vo: 'table', keyid: first, to: 'bo', memo: 'look' })
  const found = await done('sysrun_computeflowmap', {
    flowcode: 'map',
    vo: 'table',
    formid: 'table',
    key: first,
  })
  // One entry for each node, `table` before `union`. `first` refers to '10', which is the
  // `primary` of `u10`.
  expect(found).toMatchObject([{ keys: [first] }, { keys: ['u10'], viewdata: [{ data: '10' }] }])
})

// The flow runs from n0 through n1 (bo) and n2 (ada) to n3. `first` has '10' in `in`, known as
// 'Ten', and 'first' in `order`, so the condition of bo's step holds and ada's does not.
it('submits records by conditions on their fields, and asks for what a step requires', async () => {
  const flow = {
    nodeList: [
      { id: 'n0', meta: { prop: 'start' } },
      ...['bo', 'ada'].map((copercode, index) => ({
        id: `n${index + 1}`,
        meta: {
          prop: 'approval',
          desc: copercode,
          data: {
            pertype: '2',
            veryperson: [{ copercode }],
            // As people know the choice, which is stored otherwise.
            incond: index ? "{in} = 'One'" : "{in} = 'Ten' and m.order = 'first'",
            editinfo: [{ FieldName: 'as', ViewName: 'values', IsHead: '否', Editable: 1, Notnull: 1 }],
          },
        },
      })),
      { id: 'n3', meta: { prop: 'end' } },
    ].map((node) => ({ width: 1, height: 1, coordinate: [0, 0], ...node })),
    linkList: [0, 1, 2].map((at) => ({ id: `l${at}`, startId: `n${at}`, endId: `n${at + 1}` })),
  }
  // Saved, then published, then used: the record is submitted to the published flow.
  await done('sysrun_saveflowdata', { voucherno: 'table', data: flow })
  await done('sysrun_pubflowdata', { voucherno: 'table' })
  await done('sysrun_flowcommit', { vo: 'table', key: first, comtype: '1', formid: 'table' })
  const [task, ...others] = db.all<{ run: number; person: string }>('select run, person from flow_tasks')
  // A single task, and it is bo's.
  expect([task?.person, others]).toEqual(['bo', []])
  const info = `table^${first}^n1^${task?.run}^sp^`
  // `call` and not `done`, as this approval must be refused: the step requires `as` in the lines,
  // which `first` was never given. The message names the field by its title.
  const decision = await call('sysrun_flowvery', { info, ispass: '1' }, 'bo')
  expect(decision.msg).toContain('[The as]没有填写')
})
