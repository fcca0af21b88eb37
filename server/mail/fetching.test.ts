/*
 * Tests fetching against a small IMAP server that runs in the test process and answers from a
 * fixed table. The first two tests go through the application's own calls, from saving an account
 * to receiving, and the last calls `openMailbox` and `fetchMails` directly. They share `box`,
 * which decides what the mailbox lists, and `connection`, the latest socket, so they rely on
 * running one after another and on `box` being put back.
 */
import { once } from 'node:events'
import { createServer, type AddressInfo, type Socket } from 'node:net'
import { createInterface } from 'node:readline'
import { afterAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'
import { fetchMails, openMailbox } from './fetching'
import { mailUser } from './testing'

const source = 'Message-ID: <1@a.test>\r\nSubject: eins\r\n\r\nHallo'
/**
 * Serves as the byte count of the IMAP literal too, which holds because the source is plain ASCII.
 */
const size = source.length

/**
 * One line of a FETCH answer, with the same number as sequence number and UID.
 */
const head = (uid: number, bytes: number, day: string, flags = '') =>
  `* ${uid} FETCH (UID ${uid} FLAGS (${flags}) RFC822.SIZE ${bytes} INTERNALDATE "${day}-Jun-2026 08:00:00 +0000")\r\n`

/** What its mailbox holds, and how the first mail is marked. */
const box = { uids: '1 2 3', flags: '' }

/** A mail server elsewhere. Who asks for the second mail waits for ever, and the last two are broken. */
const answers: [RegExp, string | (() => string)][] = [
  [/ CAPABILITY/, '* CAPABILITY IMAP4rev1\r\n'],
  [/ LIST/, '* LIST () "/" INBOX\r\n'],
  [/ EXAMINE/, '* 3 EXISTS\r\n* OK [UIDVALIDITY 7] ok\r\n'],
  [/ SEARCH SEEN/, () => `* SEARCH${box.flags && ' 1'}\r\n`],
  [/ SEARCH/, () => `* SEARCH ${box.uids}\r\n`],
  [
    / FETCH .*HEADER/,
    () =>
      head(1, size, '02', box.flags) +
      head(2, 20_000_000, '01') +
      head(3, size, '03') +
      head(5, size, '04', '\\Seen \\Deleted'),
  ],
  [/ FETCH 1 /, `* 1 FETCH (UID 1 BODY[] {${size}}\r\n${source})\r\n`],
  [/ FETCH 4 /, '* 4 FETCH (UID 4 BODY[] NIL)\r\n'],
]
let connection: Socket | undefined
const imap = createServer((socket) => {
  // Tests cut connections on purpose, and a socket error without a listener would end the process.
  connection = socket.on('error', () => undefined)
  socket.write('* OK hi\r\n')
  createInterface(socket).on('line', (line) => {
    if (/ FETCH 2 /.test(line)) imap.emit('waiting')
    else if (/ FETCH 3[ ,]/.test(line)) socket.write(`${line.split(' ')[0]} NO broken\r\n`)
    else {
      // The first match counts, so SEARCH SEEN has to stand before SEARCH in the table. Commands
      // without an entry, such as a login, get a bare OK under their tag.
      const answer = answers.find(([command]) => command.test(line))?.[1] ?? ''
      socket.write(`${typeof answer === 'string' ? answer : answer()}${line.split(' ')[0]} OK\r\n`)
    }
  })
}).listen(0, '127.0.0.1')
await once(imap, 'listening')
const { port } = imap.address() as AddressInfo

/**
 * The server listens on a loopback address, which has to be listed here to be reachable. Its port
 * is known only once it listens.
 */
const server = startTestServer({ RELAY_HOSTS: `127.0.0.1:${port}` })
afterAll(async () => {
  imap.close()
  await server.stop()
})

it('takes over what was read or deleted elsewhere, also after a mail has come', async () => {
  const sunyue = mailUser(server, 'sunyue')
  const place = { pop3: '127.0.0.1', popport: port, popssl: 'false', smtp: '127.0.0.1', smtpport: 25 }
  const data = JSON.stringify({ id: '', email: 'sunyue@firma.test', emailpwd: 'x', ...place })
  await sunyue.call('sysrun_savemailaccount', { data })
  const states = async () => {
    expect(await sunyue.call('recmail')).toMatchObject({ bsuc: true })
    return server.db
      .all<{ title: string; read: number }>(
        "select title, read from mails where account = 'sunyue@firma.test'",
      )
      .map(({ title, read }) => `${title} ${read}`)
  }
  // Mail 5 is marked as deleted, so only mail 1 may arrive.
  box.uids = '1 5'
  expect(await states()).toEqual(['eins 0'])
  box.flags = '\\Seen'
  expect(await states()).toEqual(['eins 1'])
  // Forgetting both the mail and the note that it was fetched makes it come as new, this time
  // already read on the server.
  server.db.run("delete from mails where account = 'sunyue@firma.test'")
  server.db.run("delete from fetched_mails where email = 'sunyue@firma.test'")
  expect(await states()).toEqual(['eins 1'])
  Object.assign(box, { uids: '1 2 3', flags: '' })
})

it('stops when the account is deleted, and keeps what has arrived', async () => {
  const lina = mailUser(server, 'lina')
  const place = { pop3: '127.0.0.1', popport: port, popssl: 'false', smtp: '127.0.0.1', smtpport: 25 }
  const data = JSON.stringify({ id: '', email: 'lina@firma.test', emailpwd: 'x', ...place })
  await lina.call('sysrun_savemailaccount', { data })
  const [account] = (await lina.call<{ id: string }[]>('sysrun_getmailaccount')).result

  // Listens before the call starts, or the event could pass unnoticed. The race lets the test fail
  // instead of hang if receiving ends early.
  const waiting = once(imap, 'waiting')
  const reply = lina.call('recmail')
  await Promise.race([waiting, reply])
  const titles = async () => (await lina.list('myrec')).map(({ ctitle }) => ctitle)
  await expect.poll(titles).toEqual(['eins'])
  // Also set up beforehand, since the deletion may close the connection before its own reply is
  // here.
  const closed = once(connection as Socket, 'close')
  await lina.call('sysrun_deletemailaccount', { mailid: account?.id ?? '' })
  expect((await reply).msg).toContain('邮箱账号已更改，收取已停止')
  await closed
})

it('names the mails that the server does not hand over, whatever it answers', async () => {
  const place = { hostname: '127.0.0.1', port, secure: false, relayHosts: [`127.0.0.1:${port}`] }
  await openMailbox({ ...place, auth: { user: 'lina', pass: 'x' } })
  // Asking for 3, 1 and 4 together is answered with NO, so they are split into 3,1 and 4. The
  // first pair fails again and is split once more: 3 alone is withheld as "broken", 1 arrives, and
  // 4 comes back without content.
  const mails = [3, 1, 4].map((uid) => ({ uid, size, received: new Date(), identity: '', isRead: false }))
  expect(await fetchMails({ mails, folder: server.folder })).toMatchObject({
    mails: [{ uid: 1 }],
    withheld: ['broken', expect.stringContaining('没有邮件内容')],
  })
  // `openMailbox` ran in this process and left its connection open.
  connection?.destroy()
})
