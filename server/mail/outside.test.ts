import { once } from 'node:events'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import type { AddressInfo, Socket } from 'node:net'
import { join } from 'node:path'
import { SMTPServer } from 'smtp-server'
import { afterAll, expect, it } from 'vitest'
import { keptPassword, type MailAccount } from '../../common/wire/mail'
import { startTestServer } from '../testing'
import { mailUser } from './testing'

interface Arrived {
  to: string[]
  source: string
}

/** A mail server elsewhere: it refuses some people, and keeps silent about mails with a certain subject. */
const arrived: Arrived[] = []
/**
 * Logging in without encryption has to be allowed here, as the accounts that lead to this server
 * have `smtpssl` set to 'false'.
 */
const smtp = new SMTPServer({
  hideSTARTTLS: true,
  allowInsecureAuth: true,
  onAuth: ({ password, username }, _, done) => {
    done(password === 'right' ? null : new Error('wrong password'), { user: username })
  },
  onRcptTo: ({ address }, _, done) => {
    done(address.startsWith('gone') ? new Error('no such user') : null)
  },
  onData: (stream, { envelope }, done) => {
    const chunks: Buffer[] = []
    stream.on('data', (chunk: Buffer) => chunks.push(chunk))
    stream.on('end', () => {
      const source = Buffer.concat(chunks).toString()
      // The envelope holds only accepted recipients, so nobody whose address starts with 'gone'
      // turns up in `to`.
      arrived.push({ to: envelope.rcptTo.map(({ address }) => address), source })
      // Comes before the answer, so a test can change something while the sender doesn't know yet
      // that the mail was taken.
      onArrival()
      // The mail has been noted by now, but the connection breaks without an answer: the sender
      // can't tell whether it went out.
      if (source.includes('Subject: silence')) lastSocket?.destroy()
      else done()
    })
  },
})
/**
 * The latest connection. This is the right one to cut only while tests send one mail after the
 * other.
 */
let lastSocket: Socket | undefined
let onArrival = () => {}
smtp.server.on('connection', (socket: Socket) => (lastSocket = socket))
// An 'error' event without a listener would be thrown and end the test run, for instance when a
// connection is cut.
smtp.on('error', () => undefined)
// Port 0 lets the system choose a free one. It is known only once the server listens, and the test
// server needs it at its start.
smtp.listen(0, '127.0.0.1')
await once(smtp.server, 'listening')
const { port } = smtp.server.address() as AddressInfo

const server = startTestServer({ RELAY_HOSTS: `127.0.0.1:${port}` })
afterAll(async () => {
  smtp.close()
  await server.stop()
})
const sunyue = mailUser(server, 'sunyue')
const zhangwei = mailUser(server, 'zhangwei')
const refused = { bsuc: false }

/**
 * The form of an account as the calls take it: one JSON text under `data`. An empty id means a new
 * account, and `more` replaces single fields of one that is otherwise in order.
 */
const account = (more: Partial<MailAccount>): Record<string, string> => ({
  data: JSON.stringify({
    id: '',
    email: 'sunyue@example.com',
    defaccount: 'true',
    emailpwd: 'right',
    pop3: 'imap.example.com',
    popssl: 'true',
    popport: 993,
    smtp: 'smtp.example.com',
    smtpssl: 'true',
    smtpport: 465,
    autodel: 'false',
    ...more,
  }),
})
/**
 * Spread into an account, this makes it send through the SMTP server above.
 */
const elsewhere = { smtp: '127.0.0.1', smtpport: port, smtpssl: 'false' } as const
/**
 * Asks with the code of somebody else, yet has to get the accounts of the user who calls, as
 * `opercode` shows in the first test.
 */
const accountOf = async (user: typeof sunyue, email: string) =>
  (await user.call<MailAccount[]>('sysrun_getmailaccount', { code: 'admin' })).result.find(
    (each) => each.email === email,
  )

it('keeps passwords to itself', async () => {
  expect(await sunyue.call('sysrun_savemailaccount', account({ emailpwd: 'top-secret' }))).toMatchObject({
    bsuc: true,
  })
  const stored = await accountOf(sunyue, 'sunyue@example.com')
  expect(stored).toMatchObject({ emailpwd: keptPassword, opercode: 'sunyue' })
  // Looks through whole rows, so the password may not stand in any other column either.
  expect(JSON.stringify(server.db.all('select * from mail_accounts'))).not.toContain('secret')
  expect(await zhangwei.call('sysrun_savemailaccount', account({ id: stored?.id ?? '' }))).toMatchObject(
    refused,
  )
  // The answer isn't looked at. What counts is that the account of the other user is the same
  // afterwards.
  await zhangwei.call('sysrun_deletemailaccount', { mailid: stored?.id ?? '' })
  expect(await accountOf(sunyue, 'sunyue@example.com')).toEqual(stored)

  // The placeholder comes back in place of the password, as from a form that was left unchanged;
  // the stored password is then used for the test.
  const again = { ...stored, emailpwd: keptPassword }
  expect(await sunyue.call('sysrun_testmailaccount', account(again))).toMatchObject({ bsuc: true })
  // The stored password goes to no server that it was not meant for.
  expect(await sunyue.call('sysrun_testmailaccount', account({ ...again, ...elsewhere }))).toMatchObject({
    msg: expect.stringContaining('重新输入密码') as string,
  })
})

it('takes a new account that comes again for the same one, also when its address was put right meanwhile', async () => {
  const save = (email: string, attempt: number) =>
    zhangwei.call('sysrun_savemailaccount', {
      ...account({ email }),
      ...{ newid: 'new account', attempt: String(attempt) },
    })
  // The third call is the first one arriving late. It must neither add a second account nor bring
  // the misspelt address back.
  for (const [email, attempt] of [
    ['zhangwie@example.com', 1],
    ['zhangwei@example.com', 2],
    ['zhangwie@example.com', 1],
  ] as const)
    expect(await save(email, attempt)).toMatchObject({ bsuc: true })
  const { result } = await zhangwei.call<MailAccount[]>('sysrun_getmailaccount')
  expect(result.map(({ email }) => email)).toEqual(['zhangwei@example.com'])
  await zhangwei.call('sysrun_deletemailaccount', { mailid: result[0]?.id ?? '' })
})

// Each row spoils one thing in a good account and names a part of the message that has to tell of
// it. The last address differs from the one before by a wide letter and a final dot, and still
// counts as the same.
it.each([
  ['an inner host', { smtp: '127.0.0.1', smtpport: 25 }, '内部地址'],
  ['a wrong password', { ...elsewhere, emailpwd: 'wrong' }, '密码错误'],
  ['the port of POP3', { popport: 995 }, 'IMAP'],
  ["a colleague's address", { email: 'zhangwei@example.com' }, '属于其他人'],
  ['the same in other letters', { email: 'zhangwei@ｅxample.com.' }, '属于其他人'],
])('the test of an account tells of %s', async (_, more, reason) => {
  expect(await sunyue.call('sysrun_testmailaccount', account(more))).toMatchObject({
    bsuc: false,
    msg: expect.stringContaining(reason) as string,
  })
})

// Four attempts at one mail: two the same, one with a port that isn't let through, one with the
// refused address replaced. Only the first and the last bring a mail to the server. The line break
// in the title must not start a header of its own.
it('says who got a mail, and sends the rest without sending anything twice', async () => {
  await sunyue.call('sysrun_savemailaccount', account({ email: 'sun@firma.test', ...elsewhere }))
  const mail = sunyue.mail({
    innermail: '0',
    mailfrom: 'sun@firma.test',
    mailto: '安 <a@kunde.test>,gone@KUNDE.测试',
    title: '报价\r\nBcc: all@kunde.test',
    content: '<p>好 <img src="data:image/gif;base64,R0lGODlhAQABAAAAACw="></p>',
  })
  await sunyue.attach(mail.id, '../../报价.txt', 'Preis')
  // The first answer may be lost.
  for (let time = 0; time < 2; time++)
    expect((await sunyue.write('sendmail', mail)).msg).toMatch(
      /已发送给 a@kunde\.test，.*拒绝了 gone@kunde\.测试/,
    )
  const usePort = (number: number) =>
    server.db.run("update mail_accounts set send_port = ? where email = 'sun@firma.test'", number)
  usePort(1)
  expect((await sunyue.write('sendmail', mail)).msg).toMatch(/已发送给 a@kunde\.test。其他收件人：.*内部地址/)
  usePort(port)
  // While one recipient is missing, the mail doesn't count as sent.
  expect(await sunyue.list('mysent')).toEqual([])
  expect(await sunyue.write('sendmail', { ...mail, mailto: 'a@kunde.test,b@kunde.test' })).toMatchObject({
    bsuc: true,
  })
  // Compares the whole list, so no test before this one may send through the SMTP server.
  expect(arrived.map(({ to }) => to)).toEqual([['a@kunde.test'], ['b@kunde.test']])
  const source = arrived[0]?.source ?? ''
  expect(source).not.toMatch(/^Bcc/m)
  // Letters beyond ASCII travel encoded: the name becomes =?UTF-8?B?5a6J?= in front of the
  // address.
  expect(source).toContain(`To: =?UTF-8?B?${Buffer.from('安').toString('base64')}?= <a@kunde.test>`)
  // The picture within the text has become a part of its own, which the text refers to by this id.
  expect(source).toMatch(/Content-Id: <.*>/i)
  expect(source).toContain(Buffer.from('Preis').toString('base64'))

  // The sender's address is an account of sunyue, so zhangwei can't send from it.
  expect(await zhangwei.write('sendmail', { ...mail, id: 'other' })).toMatchObject({
    msg: '请选择自己的发件邮箱',
  })
})

const both = ['a@kunde.test', 'b@kunde.test']

it.each<[string, { name?: string; bytes?: string; more?: object; reached?: string[] }]>([
  ['the same', { more: { mailcc: '安 <A@kunde.test>' }, reached: ['b@kunde.test'] }],
  ['another file', { bytes: '1000 Euro' }],
  ['another name of its file', { name: 'Liste.txt' }],
  ['another text', { more: { content: '<p><a href="//b">Preis</a></p>' } }],
  ['another sender', { more: { mailfrom: 'other@firma.test' } }],
])(
  'sends a mail again to those alone who lack it as it is, else under another id: %s',
  async (_, { name = 'Preis.txt', bytes = '100 Euro', more, reached = both }) => {
    await sunyue.call('sysrun_savemailaccount', account({ email: 'other@firma.test', ...elsewhere }))
    const mail = sunyue.mail({
      innermail: '0',
      mailfrom: 'sun@firma.test',
      content: '<p><a href="//a">Preis</a></p>',
    })
    // Earlier tests and rows have left mails in the list; only those after this count.
    const before = arrived.length
    const first = await sunyue.attach(mail.id, 'Preis.txt', '100 Euro')
    await sunyue.write('sendmail', { ...mail, mailto: 'a@kunde.test,gone@kunde.test' })
    // Also the very same file that is attached anew.
    await sunyue.call('sysrun_deletefile', { fileid: first.result[0]?.fileid ?? '' })
    // In the first row name and bytes are as before and only the file's id is new, which must not
    // make it another mail.
    await sunyue.attach(mail.id, name, bytes)
    const last = { ...mail, mailto: both.join(','), ...more }
    await sunyue.write('sendmail', last)
    // It did not go out from there.
    expect(await sunyue.write('sendmail', { ...last, mailfrom: 'sunyue@example.com' })).toMatchObject(refused)
    const sent = arrived.slice(before)
    const ids = new Set(sent.map(({ source }) => /^Message-ID: (.*)$/m.exec(source)?.[1]))
    expect(sent.map(({ to }) => to)).toEqual([['a@kunde.test'], reached])
    // One id when the second mail is the same as the first, two when it is another.
    expect(ids.size).toBe(reached === both ? 2 : 1)
  },
)

it('sends a mail of an older version, which kept no fingerprint, to those alone who lack it as it is', async () => {
  for (const [title, reached] of [
    ['报价', ['b@kunde.test']],
    ['新报价', ['a@kunde.test', 'b@kunde.test']],
  ] as const) {
    const mail = sunyue.mail({
      innermail: '0',
      mailfrom: 'sun@firma.test',
      mailto: 'a@kunde.test,gone@x.test',
    })
    await sunyue.write('sendmail', mail)
    // Leaves the mail as such a version would have: who got it is noted in `delivered`, but not
    // what they got.
    server.db.run("update mails set fingerprint = '', message_id = '' where id = ?", mail.id)
    const last = { ...mail, title, mailto: 'a@kunde.test,b@kunde.test' }
    await sunyue.write('savemail', last)
    expect(await sunyue.write('sendmail', last)).toMatchObject({ bsuc: true })
    expect(arrived.at(-1)?.to).toEqual(reached)
  }
})

it('brings a mail to the colleague who has the address, once', async () => {
  // Somebody else who enters the address gets nothing, and is in nobody's way.
  for (const user of [sunyue, zhangwei])
    await user.call('sysrun_savemailaccount', account({ email: 'zhangwei@example.com', defaccount: 'false' }))
  const picture = Buffer.from('R0lGODlhAQABAAAAACw=', 'base64')
  const mail = sunyue.mail({
    innermail: '0',
    mailfrom: 'sunyue@example.com',
    mailto: 'zhangwei@example.com,kunde@firma.test',
    content: `<p>好 <img src="data:image/gif;base64,${picture.toString('base64')}"></p>`,
  })
  // Since 7 and 256 share no divisor, each run of 256 bytes holds every value once. Treating the
  // file as text anywhere on its way would change it.
  const bytes = Buffer.from(Array.from({ length: 70_000 }, (_, index) => (index * 7) % 256))
  await sunyue.attach(mail.id, '图 "1".bin', bytes)
  expect(await sunyue.write('sendmail', mail)).toMatchObject({ bsuc: true })
  const box = join(server.folder, 'mailboxes/zhangwei%40example.com')
  // Mails of strangers: one in an old encoding, one with more parts than the parser takes, one that breaks all rules
  // for names.
  const gb = Buffer.concat([
    Buffer.from('From: =?gb2312?B?zfU=?= <w@kunde.test>\r\nSubject: =?gb2312?B?xOO6ww==?=\r\n'),
    Buffer.from('Content-Type: text/plain; charset=gb2312\r\n\r\n'),
    Buffer.from([0xc4, 0xe3, 0xba, 0xc3]),
  ])
  writeFileSync(join(box, '2.eml'), gb)
  // Of this name only the x may remain, without the path, the zero character and the mark that
  // turns the direction of writing.
  const part =
    '--b\r\nContent-Type: text/plain\r\nContent-Disposition: attachment; filename="../../\\\0\u202ex"\r\n\r\ny\r\n'
  for (const [name, parts] of Object.entries({ '3.eml': 1100, '4.eml': 1 }))
    writeFileSync(
      join(box, name),
      `From: "a,b"@c.test\r\nSubject: a\0b\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n${part.repeat(parts)}--b--\r\n`,
    )

  // Two fetches at the same time and one after them: the inbox must hold the four mails once, not
  // again for each fetch.
  const replies = await Promise.all([1, 2].map(() => zhangwei.call('recmail')))
  replies.push(await zhangwei.call('recmail'))
  expect(replies.map(({ msg }) => msg)).toEqual(['', '', ''])
  const inbox = await zhangwei.list('myrec')
  expect(inbox).toHaveLength(4)
  const read = async (title: string) => {
    const row = inbox.find(({ ctitle }) => ctitle?.startsWith(title))
    return zhangwei.call<{ ccontent: string; cfrom: string }>('recmaildata', { mailid: row?.id ?? '' })
  }
  expect((await read('你好')).result.ccontent).toContain('你好')
  // A mail that can't be parsed isn't lost: it appears with a note and its source as an
  // attachment.
  expect((await read('无法显示')).result1).toMatchObject([{ cfilename: '原始邮件.eml' }])
  expect((await read('a')).result1).toMatchObject([{ cfilename: 'x' }])
  const { result, result1 } = await read('报价')
  expect(result).toMatchObject({ cfrom: 'sunyue@example.com', ccontent: mail.content })
  expect(result1).toMatchObject([{ cfilename: '图 "1".bin' }])
  expect((await zhangwei.download(result1[0]?.id ?? '')).rawPayload).toEqual(bytes)
  expect(readFileSync(join(server.folder, 'outbox/mail/1.eml'), 'utf8')).toContain('kunde@firma.test')
})

it('answers in the thread', async () => {
  const mail = sunyue.mail({ innermail: '0', mailfrom: 'sun@firma.test', mailto: 'a@kunde.test' })
  await sunyue.write('savemail', mail)
  const thread = '<first@kunde.test> <second@kunde.test>'
  // Set by hand, as no mail is being answered here. The row exists because the mail was saved
  // first.
  server.db.run('update mails set thread = ? where id = ?', thread, mail.id)
  expect(await sunyue.write('sendmail', mail)).toMatchObject({ bsuc: true })
  // Long headers are folded over several lines, each further one beginning with a space. They are
  // joined again before the comparison.
  const source = arrived.at(-1)?.source.replace(/\r\n /g, ' ')
  expect(source).toMatch(/^In-Reply-To: <second@kunde\.test>\r$/m)
  expect(source).toContain(`References: ${thread}\r\n`)
})

it('keeps a mail that can not go out', async () => {
  const picture = '<img src="data:image/gif;base64,R0lGODlhAQABAAAAACw=">'
  const mail = sunyue.mail({ innermail: '0', mailfrom: 'sun@firma.test', mailto: 'a@kunde.test' })
  const before = arrived.length
  // One picture more than the limit of 500, and an address with two @ signs beside a good one.
  // Both must be refused before anything is sent, even to the good address.
  const cases: [Partial<typeof mail>, string][] = [
    [{ content: picture.repeat(501) }, '最多 500 个'],
    [{ mailto: 'a@kunde.test,b@kunde.test@kunde.test' }, 'b@kunde.test@kunde.test 不是有效的邮箱地址'],
  ]
  for (const [more, reason] of cases) {
    const { msg } = await sunyue.write('sendmail', { ...mail, ...more })
    expect(msg).toContain(reason)
    // Exactly one draft: the mails that sunyue sent in earlier tests must all have left the
    // drafts.
    expect(await sunyue.list('mydraft')).toMatchObject([{ id: mail.id }])
  }
  expect(arrived).toHaveLength(before)
  // A refused mail leaves no half-written file behind.
  expect(readdirSync(join(server.folder, 'files/incoming'))).toEqual([])
})

it('says so when nobody knows whether a mail went out', async () => {
  const mail = sunyue.mail({ innermail: '0', mailfrom: 'sun@firma.test', mailto: 'a@kunde.test' })
  const unsure = { bsuc: false, msg: expect.stringContaining('不能确定') as string }
  expect(await sunyue.write('sendmail', { ...mail, title: 'silence' })).toMatchObject(unsure)
  // Counted only now, because the silent mail did arrive.
  const before = arrived.length
  // What a server leaves behind that ends in the middle of sending.
  server.db.run("update mails set sending = 'x' where id = ?", mail.id)
  // Finds the mark of the broken sending, clears it and refuses without sending. So the next
  // attempt, made knowingly, goes out.
  expect(await sunyue.write('sendmail', mail)).toMatchObject(unsure)
  expect(arrived).toHaveLength(before)
  expect(await sunyue.write('sendmail', mail)).toMatchObject({ bsuc: true })
  expect(arrived).toHaveLength(before + 1)
})

it('sends a mail once though another program holds the database when it has gone out', async () => {
  const mail = sunyue.mail({ innermail: '0', mailfrom: 'sun@firma.test', mailto: 'a@kunde.test' })
  const before = arrived.length
  // Takes hold of the database once the mail has arrived and lets go after 300 milliseconds, so
  // noting the result has to wait. It first puts the empty function back, so later mails don't
  // trigger it.
  onArrival = () => {
    onArrival = () => {}
    setTimeout(server.holdDatabase(), 300)
  }
  for (let time = 0; time < 2; time++)
    expect(await sunyue.write('sendmail', mail)).toMatchObject({ bsuc: true })
  // The second call succeeds without sending, so the first must have noted who got the mail in
  // spite of the wait.
  expect(arrived).toHaveLength(before + 1)
  expect(await sunyue.list('mysent')).toContainEqual(expect.objectContaining({ id: mail.id }))
})

it('knows an address in any spelling', async () => {
  const [lina, wufang] = [mailUser(server, 'lina'), mailUser(server, 'wufang')]
  // The Kelvin sign, which once opened the mailbox to others, and letters as wide as Chinese ones.
  const spellings = ['KASSE@EXAMPLE.COM', '\u212aasse@example.com', 'ｋasse@example.com']
  await lina.call('sysrun_savemailaccount', account({ email: 'kasse@example.com' }))
  for (const email of spellings) {
    // Whether saving succeeds is left open; fetching has to be refused, since the address is
    // lina's in each spelling.
    await wufang.call('sysrun_savemailaccount', account({ email }))
    expect((await wufang.call('recmail')).msg).toContain('属于其他人')
  }
  for (const mailto of spellings)
    await sunyue.write(
      'sendmail',
      sunyue.mail({ innermail: '0', mailfrom: 'sunyue@example.com', mailto, title: mailto }),
    )
  await lina.call('recmail')
  // Each title is the spelling its mail was sent to, so a missing one shows by name. Both lists
  // are sorted because the order of arrival doesn't matter.
  expect((await lina.list('myrec')).map(({ ctitle }) => ctitle).sort()).toEqual([...spellings].sort())
})
