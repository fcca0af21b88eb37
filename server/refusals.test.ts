/*
 * Runs a server on a small company with English titles, written to a temporary folder, and
 * provokes refusals in it. Answers to named calls pass through hear on arrival, and read then puts
 * their messages into English with the translations from the server's own database. A message has
 * to be Chinese before that step and free of it afterwards, with titles and names kept. The tests
 * share one database, so a record that one case saves is still there for the next.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import excel from 'exceljs'
import { afterAll, expect, it } from 'vitest'
import { hear, heardSentence } from '../common/heard'
import { companyIn } from './setup/company-in'
import { startTestServer } from './testing'

/** Whoever reads English finds no Chinese in what the server refuses, with names of their company in it. */

const files = {
  'models/part.json': {
    title: 'Part',
    key: 'code',
    fields: [
      { name: 'code', title: 'Part no.', type: 'text' },
      { name: 'weight', title: 'Weight', type: 'number' },
    ],
    bodies: [
      {
        name: 'uses',
        title: 'Uses',
        required: true,
        fields: [{ name: 'purpose', title: 'Purpose', type: 'text' }],
      },
    ],
  },
  'lists/part_list.json': { title: 'Parts', model: 'part' },
  'company/menu.json': [
    { code: 'part', name: 'Parts', items: [{ code: 'p', name: 'P', page: '#/show?formid=part' }] },
  ],
  'company/people.json': [
    { code: 'ada', name: 'Ada', rights: 'user,designer,admin' },
    { code: 'bo', name: 'Bo' },
  ],
}

const folder = mkdtempSync(join(tmpdir(), 'refusals-'))
for (const [path, content] of Object.entries(files)) {
  // Two of the files lie in company, and recursive also keeps the second call from failing on a
  // folder that exists.
  mkdirSync(dirname(join(folder, path)), { recursive: true })
  writeFileSync(join(folder, path), JSON.stringify(content))
}
const server = startTestServer({}, {}, companyIn(folder))
afterAll(async () => {
  // The server has to be down before its folder goes, hence the await.
  await server.stop()
  rmSync(folder, { recursive: true })
})
const people = { ada: server.signIn('ada'), bo: server.signIn('bo') }

interface Answer {
  msg: string
  result: { KeyID: string }
}

/**
 * Bo is the default because people.json gives him no rights: sysrun_getdesigns is refused to him
 * without further setup.
 */
async function call(name: string, values: Record<string, unknown>, person: keyof typeof people = 'bo') {
  const answer = await server.ask(name, values, people[person])
  return hear(answer.json<Answer>())
}

const english = new Map(
  server.db
    .all('select source, translation from translations')
    .map((row) => [row.source, String(row.translation)]),
)
/**
 * A sentence is translated part by part, and a part without a translation, such as a name, stays
 * as it is. Other text is looked up whole. What has no translation at all comes back unchanged, so
 * that a forgotten one shows up as Chinese in the tests.
 */
const read = (text: string) =>
  heardSentence(text)?.in((part) => english.get(part) ?? part) ?? english.get(text) ?? text

/**
 * The model requires rows in "uses", so a save without a fault of its own needs at least this one.
 */
const uses = [{ purpose: 'x' }]
const save = (head: object, rows: object[] = uses, person?: keyof typeof people) =>
  call('sysrun_savevodata', { vo: 'part', head, body: { uses: rows } }, person)

it.each<[what: string, refused: () => Promise<Answer>, names: string[]]>([
  ['required rows that are missing', () => save({ code: 'A' }, []), ['Uses']],
  [
    'a number that is taken',
    async () => {
      // The first save takes the number and has to be finished before the second can be refused
      // for it.
      await save({ code: 'OIL' })
      return save({ code: 'OIL' })
    },
    ['Part no.', 'OIL'],
  ],
  ['a text for a number', () => save({ code: 'B', weight: 'heavy' }), ['Weight']],
  [
    'what somebody else has changed meanwhile',
    async () => {
      const { KeyID: keyid } = (await save({ code: 'C' })).result
      // Ada saves between Bo's two steps, so the refusal has her name to give, and the stamp "old"
      // below can't match the record any more.
      await save({ keyid, weight: 1 }, [], 'ada')
      return save({ keyid, weight: 2, zolva_timstamp: 'old' })
    },
    ['Ada'],
  ],
  ['a list that is gone', () => call('sysrun_getvolistdata', { typeid: 'gone_list' }), ['gone_list']],
  ['a right that somebody lacks', () => call('sysrun_getdesigns', {}), []],
])('refuses in English %s', async (_, refused, names) => {
  const { msg } = await refused()
  // Without this, a message that never was Chinese would pass the next check and prove nothing
  // about translations.
  expect(msg).toMatch(/\p{Script=Han}/u)
  // Chinese quotation marks, commas and colons count too: a sentence whose words are translated
  // but whose punctuation isn't would fail.
  expect(read(msg)).not.toMatch(/[\p{Script=Han}“”，：]/u)
  for (const name of names) expect(read(msg)).toContain(name)
})

it('shows a refusal as a page where a browser opens the address itself, and as text where a client does', async () => {
  const url = '/plat/doprint?type=listprint&listkey=gone'
  // The two requests differ in the accept header alone, so that header decides between page and
  // text.
  const open = (accept: string) => server.app.inject({ url, headers: { ...people.bo, accept } })
  const [page, text] = [await open('text/html,*/*'), await open('*/*')]
  expect([page.statusCode, text.statusCode]).toEqual([400, 400])
  expect(page.payload).toContain(`">${text.payload}</p>`)
})

it('tells in English what is wrong with the rows of an import', async () => {
  const book = new excel.Workbook()
  book.addWorksheet('1').addRows([
    ['Part no.', 'Weight'],
    ['OIL', 'heavy'],
  ])
  const form = new FormData()
  form.set('file', new Blob([await book.xlsx.writeBuffer()]))
  form.set('filename', 'parts.xlsx')
  // Response encodes the form and picks the boundary between its parts. The content type names
  // that boundary, so header and payload must both come from this one object.
  const body = new Response(form)
  const answer = await server.app.inject({
    method: 'POST',
    url: '/plat/uploadimportdata1?vo=part&class=',
    headers: { ...people.bo, 'content-type': body.headers.get('content-type') ?? '' },
    payload: Buffer.from(await body.arrayBuffer()),
  })
  const { result } = hear(answer.json<{ result: { cerror_msg: string }[] }>())
  // The rows go back as the upload returned them, messages included, and are judged a second time
  // on saving.
  const saved = hear(
    (
      await server.ask(
        'savebatchimportdata',
        { vo: 'part', data: JSON.stringify(result), bfast: '0' },
        people.bo,
      )
    ).json<{
      result: typeof result
    }>(),
  )
  const faults = [...result, ...saved.result].map((row) => row.cerror_msg)
  // One row from the upload and one from the save, each with a "；" in its message. That makes the
  // check below meaningful, since the mark must be gone after translation.
  expect(faults).toEqual([expect.stringContaining('；'), expect.stringContaining('；')])
  for (const fault of faults) expect(read(fault)).not.toMatch(/[\p{Script=Han}“”；]/u)
})
