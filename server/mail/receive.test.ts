/*
 * Fetches mails end to end on a test server whose mailboxes are folders of .eml files: arrive puts
 * a file there, recmail fetches it, and the checks read lists, downloads and database rows. The
 * tests share one server, one database and one counter of file names, so their order counts. The
 * account that the quota test hands to lina, for example, is the one with which she receives the
 * answer in the last test.
 */
import { mkdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { fillMails } from '../demo/mails'
import { startTestServer } from '../testing'
import { mailUser } from './testing'

const server = startTestServer()
afterAll(() => server.stop())
await fillMails(server.db, server.folder, new Date())

/**
 * Counted up before use, so the first file is 101.eml. The tests share it, which keeps the names
 * apart across mailboxes.
 */
let last = 100
/** A mail that waits in somebody's mailbox. */
function arrive(person: string, head: string, age = 0): void {
  const box = join(server.folder, 'mailboxes', `${person}%40example.com`)
  mkdirSync(box, { recursive: true })
  const path = join(box, `${++last}.eml`)
  // The empty line ends the head. The two spaces and the tab in the body come back in the last
  // test, which checks how they are shown.
  writeFileSync(path, `${head}\r\n\r\na  b\tc`)
  // The age is in minutes. The file's time stands for the arrival, by which fetching sorts the
  // newest first.
  const received = new Date(Date.now() - age * 60_000)
  utimesSync(path, received, received)
}
const titles = async (user: ReturnType<typeof mailUser>) =>
  (await user.list('myrec')).map(({ ctitle }) => ctitle)

it('fetches no mail twice, whatever its server is called and wherever the mail has gone', async () => {
  const zhangwei = mailUser(server, 'zhangwei')
  // Clears what the demo filled in, so that the list below holds the six mails of this test and
  // nothing else.
  server.db.run("delete from mails where owner = 'zhangwei'")
  const heads = [
    'Message-ID: <1@a.test>\r\nSubject: eins',
    // What careless programs send: the same id for all, or none.
    'Message-ID: <1@a.test>\r\nDate: Mon, 1 Jun 2026 08:00:00 +0000\r\nSubject: zwei',
    'Subject: drei',
    'Subject: vier',
    // The same mail, sent directly and by a mailing list.
    'Message-ID: <5@a.test>',
    'Message-ID: <5@a.test>',
  ]
  for (const head of heads) arrive('zhangwei', head)
  await zhangwei.call('recmail')
  const fetched = await zhangwei.list('myrec')
  expect(fetched).toHaveLength(heads.length)

  const mailids = fetched.map(({ id }) => id).join(',')
  // After both calls the mails are gone from the lists, so what keeps them from coming again is
  // what was noted when they were fetched.
  for (const name of ['delmail', 'delmail1']) await zhangwei.call(name, { mailids })
  // The new host still ends in example.com, so serverAt picks the played server and the mailbox is
  // the same under another name.
  server.db.run("update mail_accounts set fetch_host = 'mail.example.com' where owner = 'zhangwei'")
  // An older version noted less about them.
  server.db.run('update fetched_mails set identity = substr(identity, 1, 22) where uid % 2')
  arrive('zhangwei', 'Subject: neu')
  await zhangwei.call('recmail')
  expect(await titles(zhangwei)).toEqual(['neu'])

  // Another mail has the id, date and sender of one that has left the mailbox.
  rmSync(join(server.folder, 'mailboxes/zhangwei%40example.com'), { recursive: true })
  server.db.run("update mail_accounts set fetch_host = 'imap.example.com' where owner = 'zhangwei'")
  // Has the Message-ID and date of "zwei" but another subject. It must come although the mail it
  // resembles was fetched and deleted.
  arrive('zhangwei', heads[1]?.replace('zwei', 'acht') ?? '')
  await zhangwei.call('recmail')
  expect((await titles(zhangwei)).sort()).toEqual(['acht', 'neu'])
})

it('knows the mailbox of an account at its new address, and another one by its mails', async () => {
  const dengtao = mailUser(server, 'dengtao')
  const boxOf = (name: string) => join(server.folder, `mailboxes/${name}%40example.com`)
  const account = { pop3: 'imap.example.com', popport: 993, smtp: 'smtp.example.com', smtpport: 465 }
  // The first call has no id and makes the account. The later ones name it, so the same account
  // gets another address. The titles are sorted because the order of arrival doesn't matter here.
  const save = async (name: string, id = '') => {
    const data = JSON.stringify({ id, ...account, email: `${name}@example.com`, emailpwd: 'x' })
    expect(await dengtao.call('sysrun_savemailaccount', { data })).toMatchObject({ bsuc: true })
    await dengtao.call('recmail')
    return (await titles(dengtao)).sort()
  }
  arrive('li-old', 'Subject: eins')
  arrive('li-old', 'Subject: zwei')
  expect(await save('li-old')).toEqual(['eins', 'zwei'])
  const [{ id = '' } = {}] = (await dengtao.call<{ id: string }[]>('sysrun_getmailaccount')).result
  // The same files under another address: nothing may be fetched a second time.
  renameSync(boxOf('li-old'), boxOf('li-new'))
  expect(await save('li-new', id)).toEqual(['eins', 'zwei'])
  // A mail fetched under the old address now answers with the account's new one.
  const [mail] = await dengtao.list('myrec')
  expect((await dengtao.call('maildata1', { key: mail?.id ?? '' })).result).toMatchObject({
    email: 'li-new@example.com',
  })

  // Its mails have the numbers of those that are known.
  last -= 2
  arrive('li-other', 'Subject: drei')
  expect(await save('li-other', id)).toEqual(['drei', 'eins', 'zwei'])
  // Makes up for the step back. Run in order, the file has used 109 and 110 for "eins" and "zwei",
  // went back to 108 and gave 109 to "drei". This returns to 110, so the next mail gets the unused
  // 111.
  last += 1
})

it('brings an invitation as a file that calendars know, also to whom it is forwarded', async () => {
  const sunyue = mailUser(server, 'sunyue')
  const part = (type: string, text = '') => `--b\r\nContent-Type: ${type}\r\n\r\n${text}\r\n`
  const parts = [
    part('text/plain'),
    part('text/html'),
    part('text/calendar; method=REQUEST', 'BEGIN:VCALENDAR'),
  ]
  const type = 'Content-Type: multipart/alternative; boundary=b'
  // arrive adds its usual body after the closing boundary, where a reader of multipart mails
  // ignores it.
  arrive('sunyue', `Subject: Termin\r\n${type}\r\n\r\n${parts.join('')}--b--`)
  await sunyue.call('recmail')
  const id = (await sunyue.list('myrec')).find(({ ctitle }) => ctitle === 'Termin')?.id ?? ''
  const { result1 } = await sunyue.call('recmaildata', { mailid: id })
  // The plain and HTML parts are alternatives of the text, so the calendar part is the one file.
  expect(result1).toMatchObject([{ cfilename: '日程.ics' }])
  const { headers, body } = await sunyue.download(result1[0]?.id ?? '')
  expect([headers['content-type'], body]).toEqual(['text/calendar; charset=utf-8', 'BEGIN:VCALENDAR'])

  const more = { id, innermail: '0', mailfrom: 'sunyue@example.com', mailto: 'kunde@firma.test' } as const
  await sunyue.write('sendmail', sunyue.mail(more), { savetype: '1', editkey: 'forward' })
  // The name 1.eml rests on no earlier test having sent a mail outside. The flag m lets the
  // pattern match a header of an inner part.
  expect(readFileSync(join(server.folder, 'outbox/mail/1.eml'), 'utf8')).toMatch(
    /^Content-Type: text\/calendar/m,
  )
})

it('leaves room for new mails, and tells how many old ones stayed behind', async () => {
  const lina = mailUser(server, 'lina')
  // The account gets a new owner and address, so its mailbox counts as never opened.
  server.db.run(
    "update mail_accounts set owner = 'lina', email = 'lina@example.com' where owner = 'zhangwei'",
  )
  server.db.run("delete from mails where owner = 'lina'")
  // Fills the mailbox up to a few mails below its limit. Rows in "sent" take up room without
  // showing in the inbox.
  server.db.run(
    `insert into mails (id, owner, folder, time) with recursive n (i) as
       (select 1 union all select i + 1 from n where i < 9496) select 'old' || i, 'lina', 'sent', '' from n`,
  )
  for (const age of [50, 10, 40, 20, 30]) arrive('lina', `Subject: ${age}`, age)
  // On a first opening the mails without room are noted and announced, not refused, so there is no
  // message. The three newest fit, those of 10, 20 and 30 minutes, and 40 and 50 stay behind.
  expect((await lina.call('recmail')).msg).toBe('')
  expect(await titles(lina)).toEqual(['2 封较早的邮件没有收取', '10', '20', '30'])

  // There is room again, yet 40 and 50 must not come: leaveBehind has noted them as known.
  server.db.run("delete from mails where id like 'old%'")
  arrive('lina', 'Subject: 0')
  await lina.call('recmail')
  // Sorted as text, where the space after the 2 comes before the 0 of "20".
  expect((await titles(lina)).sort()).toEqual(['0', '10', '2 封较早的邮件没有收取', '20', '30'])
})

it('shows no stranger as a colleague', async () => {
  const sunyue = mailUser(server, 'sunyue')
  arrive('sunyue', 'From: Boss <[[zhangwei]Zhang>\r\nSubject: Konto')
  await sunyue.call('recmail')
  const mail = (await sunyue.list('myrec')).find(({ ctitle }) => ctitle === 'Konto')
  // storableMail strips the leading brackets, so "[[zhangwei]Zhang" can't pass for a colleague's
  // "[code]name".
  expect(mail).toMatchObject({ cfrom: 'zhangwei]Zhang' })

  const [colleague = {}] = server.db.all("select email, name from people where code = 'zhangwei'")
  arrive('sunyue', `From: Bank <${colleague.email}>`)
  await sunyue.call('recmail')
  // The mail bears the colleague's address under the name "Bank", but the contact keeps the name
  // from people.
  expect((await sunyue.call('mycontact')).result).toContainEqual(colleague)
})

it('answers where a mail asks for it, and in its thread', async () => {
  const sunyue = mailUser(server, 'sunyue')
  arrive(
    'sunyue',
    [
      'From: Shop <noreply@shop.test>',
      'Reply-To: Kunde <kunde@firma.test>, <shop@shop.test>',
      'Message-ID: <2@shop.test>',
      'References: (shop) <0@shop.test>,\r\n <1@shop.test>',
      'Subject: Anfrage',
    ].join('\r\n'),
  )
  await sunyue.call('recmail')
  const id = (await sunyue.list('myrec')).find(({ ctitle }) => ctitle === 'Anfrage')?.id ?? ''
  const { result } = await sunyue.call('maildata1', { key: id })
  // Two spaces become a no-break space and a plain one, and the tab three no-break spaces and a
  // plain one, so HTML doesn't fold them.
  expect(result).toMatchObject({
    mailfrom: 'noreply@shop.test',
    replyto: 'kunde@firma.test,shop@shop.test',
    content: '<p>a\u00a0 b\u00a0\u00a0\u00a0 c</p>',
  })

  const answer = sunyue.mail({
    id,
    innermail: '0',
    mailfrom: 'sunyue@example.com',
    mailto: 'lina@example.com',
  })
  await sunyue.write('sendmail', answer, { savetype: '1', editkey: 'answer' })
  const lina = mailUser(server, 'lina')
  await lina.call('recmail')
  // The title is the default that mailUser gives a mail, which is how the answer is found.
  const stored = server.db.one("select thread, message_id from mails where owner = 'lina' and title = '报价'")
  // The thread is the References of the answered mail, without the comment and the comma, followed
  // by that mail's own id.
  expect(stored).toEqual({
    thread: '<0@shop.test> <1@shop.test> <2@shop.test>',
    message_id: expect.stringMatching(/^<\w+@example\.com>$/) as string,
  })
})
