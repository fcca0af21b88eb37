/*
 * Checks that names a caller gives to columns and choices appear in the exported workbook and on
 * the printed page, yet leave filtering as it was. The list is loaded first, because export and
 * print refer to that loaded list by its guid or list key.
 */
import excel from 'exceljs'
import { afterAll, expect, it } from 'vitest'
import { startOddServer } from '../testing'

const server = startOddServer()
const bo = server.signIn('bo')
afterAll(server.stop)

/**
 * Only code 1 of `langs` gets a name, so 11 has to appear as it is.
 */
const columnwords = JSON.stringify({
  langs: { title: 'Speaks', choices: [{ code: '1', name: 'German' }] },
  name: { choices: [{ code: 'Bo', name: 'Robert' }] },
  since: { title: 'From' },
})

async function load(asked: Record<string, string>) {
  const sent = { typeid: 'guide_list', listkey: 'grid', export: '1', selfields: 'langs,since', ...asked }
  const reply = await server.ask('sysrun_getvolistdata', sent, bo)
  return reply.json<{ guidname: string; totalCount: number }>()
}

it('exports and prints a list in its own words, and says what narrows it', async () => {
  const filtermemo = server.cipher.encode('Speaks: German  Open: 是')
  const { guidname } = await load({ columnwords, filtermemo, lockwhere: server.cipher.encode("cno = 'G1'") })

  const { rawPayload } = await server.app.inject({ url: `/file/DownList?guid=${guidname}`, headers: bo })
  const book = new excel.Workbook()
  await book.xlsx.load(Uint8Array.from(rawPayload).buffer)
  // exceljs counts rows and cells from 1, hence the `slice(1)` and the leading `undefined`. The
  // second sheet has the filter's text, split at its double space.
  expect(book.worksheets.map((sheet) => sheet.getSheetValues().slice(1))).toEqual([
    [
      [undefined, 'Speaks', 'From'],
      [undefined, 'German、11', new Date('2024-02-29')],
    ],
    [
      [undefined, 'Speaks: German'],
      [undefined, 'Open: 是'],
    ],
  ])

  const page = await server.app.inject({ url: '/plat/doprint?type=listprint&listkey=grid', headers: bo })
  expect(page.payload).toContain('Speaks: German  Open: 是')
  expect(page.payload).toContain(
    '<span data-text>German</span><span data-text>、</span><span data-text>11</span>',
  )
})

it('finds by a plain filter what it would find without these words', async () => {
  // Bo is now shown as Robert, but the filter still goes by the stored name.
  expect((await load({ name: 'Bo', columnwords })).totalCount).toBe(1)
})
