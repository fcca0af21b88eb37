/*
 * Checks how copies of a mail share one stored text, and how texts of an older table layout are
 * moved. The first test goes through the operations, the second writes rows by hand and calls
 * settleTexts itself. Both use one database; the first ends by emptying mails, so the second
 * starts with none.
 */
import { afterAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'
import { mailUser } from './testing'
import { settleTexts } from './texts'

const server = startTestServer()
const { db } = server
afterAll(() => server.stop())

const file = crypto.randomUUID()
/** Longer than what is written at once, which would end within a character or within the name of a file. */
const long = [`${'a '.repeat(249_990)}${file}`, `.${'😀'.repeat(250_001)}`]
const count = (table: string) => db.one<{ n: number }>(`select count(*) as n from ${table}`)?.n

// The first content has 500,016 characters: the cut at 500,000 falls into the id, so the piece
// takes the last 16 along and one row is enough. The second has 500,003, is cut after a whole
// character and needs two rows.
it.each(long)('keeps one text for all copies of a mail until the last is gone', async (content) => {
  const [sunyue, lina] = [mailUser(server, 'sunyue'), mailUser(server, 'lina')]
  const mail = sunyue.mail({ mailto: '[lina]李娜娜,[chenhai]陈海宁', content })
  expect(await sunyue.write('sendmail', mail)).toMatchObject({ bsuc: true })
  expect(count('mail_texts')).toBe(content.includes(file) ? 1 : 2)
  await sunyue.call('delmysent', { keys: mail.id })
  const key = (await lina.list('myrec'))[0]?.id ?? ''
  const { result } = await lina.call<{ ccontent: string }>('recmaildata', { mailid: key })
  expect(result.ccontent === content).toBe(true)
  db.run('delete from mails')
  expect(count('mail_texts')).toBe(0)
})

it('takes texts of an older version out of its mails, and none that an end left without one', async () => {
  db.script("alter table mails add column content text not null default ''")
  db.run("insert into mails (id, owner, time, content) values ('a', 'lina', '', '好'), ('b', 'lina', '', '')")
  db.run("insert into mail_texts values ('lost', 0, 'x')")
  // The first round drops 'lost', which no mail names, and moves the 3 bytes of 'a'; 'b' has
  // nothing to move. The second finds no content column any more.
  for (let start = 0; start < 2; start++) await settleTexts(db)
  expect(db.all('select id, size, content from mails left join mail_texts using (text)')).toEqual([
    { id: 'a', size: 3, content: '好' },
    { id: 'b', size: 0, content: null },
  ])
  expect(count('mail_texts')).toBe(1)
  expect(db.one('pragma synchronous')).toEqual({ synchronous: 2 })
})
