/*
 * Tests mail between users of the platform through the server's own operations: delivery, repeated
 * sending, drafts in several windows, attachments and full mailboxes. All tests share one server
 * and its database, and later ones build on what earlier ones left, so their order matters. Most
 * compare a user's lists before and after a request, because the answer alone doesn't show what
 * was stored.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { filesChanged, wentOn, type StoredMail } from '../../common/wire/mail'
import { startTestServer } from '../testing'
import { mailUser } from './testing'

const server = startTestServer()
afterAll(() => server.stop())

/**
 * `map` returns an array of unknown length; the cast tells the compiler that there are three
 * users.
 */
const [sunyue, lina, chenhai] = ['sunyue', 'lina', 'chenhai'].map((code) => mailUser(server, code)) as [
  ReturnType<typeof mailUser>,
  ReturnType<typeof mailUser>,
  ReturnType<typeof mailUser>,
]
/**
 * Lists begin with the latest mail. An empty inbox gives an empty id.
 */
const newest = async (user: typeof lina) => (await user.list('myrec'))[0]?.id ?? ''
const refused = { bsuc: false }

it('brings a mail with its attachments to each recipient, who alone may read theirs', async () => {
  // The sender claims to be somebody else. The mail that arrives must name the user who was signed
  // in, whatever `mailfrom` says.
  const mail = sunyue.mail({ mailto: '[lina]李娜娜', mailcc: '[chenhai]陈海宁', mailfrom: '[admin]周明远' })
  await sunyue.attach(mail.id, '报价.xlsx')
  expect(await sunyue.write('sendmail', mail)).toMatchObject({ bsuc: true })

  const key = await newest(lina)
  const { result, result1 } = await lina.call('recmaildata', { mailid: key })
  expect(result).toMatchObject({
    cfrom: '[sunyue]孙悦',
    cto: mail.mailto,
    ccc: mail.mailcc,
    ccontent: mail.content,
  })
  // Reading the mail has marked it as read. The other rows are compared with themselves, so only
  // the first one is really checked.
  expect(await lina.list('myrec')).toMatchObject([
    { id: key, bread: '1' },
    ...(await lina.list('myrec')).slice(1),
  ])
  const attachment = result1[0]?.id ?? ''
  expect((await lina.download(attachment)).body).toBe('报价.xlsx')
  expect((await lina.download(attachment)).headers['content-disposition']).toMatch(/^attachment/)

  // What one recipient does with theirs is nobody else's concern.
  const others = await newest(chenhai)
  // The attachment's id belongs to the mail of `lina`; having received the same mail doesn't open
  // it to `chenhai`.
  expect((await chenhai.download(attachment)).statusCode).toBe(400)
  expect(await chenhai.call('recmaildata', { mailid: key })).toMatchObject(refused)
  expect(await chenhai.files(key)).toContain('没有')
  expect(await chenhai.attach(key, 'x')).toMatchObject(refused)
  // The list mixes a foreign id with one of their own. The foreign one is passed over, and the
  // trash holds just the other.
  await chenhai.call('delmail', { mailids: `${key},${others}` })
  expect(await chenhai.list('mydel')).toMatchObject([{ id: others, mailto: mail.mailto }])
  await chenhai.call('delmail1', { mailids: `${key},${others}` })
  await sunyue.call('delmysent', { keys: mail.id })
  expect(await lina.files(key)).toEqual(['报价.xlsx'])
  expect((await lina.download(attachment)).body).toBe('报价.xlsx')
  // The sender and `chenhai` have deleted their mails by now. One stored file remains, and `lina`
  // can still download it.
  expect(readdirSync(join(server.folder, 'files/stored'))).toHaveLength(1)
})

it('sends a mail once, however often it is asked to', async () => {
  const before = (await lina.list('myrec')).length
  const mail = sunyue.mail({ mailto: '[lina]李娜娜' })
  // Three requests at once and a fourth afterwards: each is told of success, though one mail is
  // delivered. A page that lost the first answer can therefore ask again.
  const replies = await Promise.all([1, 2, 3].map(() => sunyue.write('sendmail', mail)))
  replies.push(await sunyue.write('sendmail', mail))
  expect(replies.map(({ bsuc }) => bsuc)).toEqual([true, true, true, true])
  // Another title under the same id is another text, so it must not be reported as sent.
  const gone = { ...refused, result: wentOn }
  expect(await sunyue.write('sendmail', { ...mail, title: '改过' })).toMatchObject(gone)
  expect(await sunyue.write('savemail', { ...mail, title: '改过' })).toMatchObject(gone)
  // Saved as another draft, it would soon go out twice.
  expect((await sunyue.write('savemail', mail)).msg).toContain('已经发送成功')
  expect(await sunyue.attach(mail.id, 'x')).toMatchObject(refused)

  const copy = { savetype: '1', editkey: 'opened-once' }
  for (let time = 0; time < 2; time++) await sunyue.write('sendmail', mail, copy)
  // One more for the mail and one for its copy: eight requests in this test, two mails. The copy
  // is recognised the second time by its `editkey`.
  expect(await lina.list('myrec')).toHaveLength(before + 2)
  // The sent mail of the first test was deleted there, so these two are all.
  expect(await sunyue.list('mysent')).toHaveLength(2)
})

it('keeps a copy apart from its original', async () => {
  const original = await newest(lina)
  // The id is that of a received mail. With `savetype` 1 the text is saved under a new key, which
  // the answer returns, and the original stays as it is.
  const forward = lina.mail({ id: original, mailto: '[nobody]', title: 'Fw:报价' })
  const { result: key } = await lina.write<string>('savemail', forward, { savetype: '1', editkey: 'a' })
  await lina.attach(key, '补充.txt')
  expect(await lina.files(key)).toEqual(['补充.txt'])
  expect(await lina.files(original)).toEqual([])
  // A mail that can't be sent stays what it was: a draft, with all that was written.
  const [draft] = await lina.list('mydraft')
  expect(await lina.write('sendmail', { ...forward, id: key })).toMatchObject({
    msg: '找不到收件人 [nobody]',
  })
  expect(await lina.list('mydraft')).toMatchObject([{ id: draft?.id }])
  // Knowing the key of a draft doesn't let another user write on it.
  expect(await chenhai.write('savemail', { ...forward, id: key })).toMatchObject(refused)
})

it('replaces no draft that another window has written on', async () => {
  const draft = lina.mail({ title: '初稿' })
  // `editkey` names the window that writes, `basekey` the state of the draft that it opened.
  const save = (title: string, editkey: string, basekey = '') =>
    lina.write('savemail', { ...draft, title }, { editkey, basekey })
  const open = async () => (await lina.call<StoredMail>('maildata', { key: draft.id })).result.editkey
  await save('初稿', 'a')
  const opened = await open()
  // The same window may go on without a `basekey`. This also makes `opened` out of date for any
  // other window.
  await save('写信人继续写', 'a')
  // Window b started from the text before the last change, so it is refused. After opening the
  // draft again it may save, and from then on window a is the one refused.
  expect(await save('改自另一窗口', 'b', opened)).toMatchObject({ ...refused, result: wentOn })
  expect(await save('改自另一窗口', 'b', await open())).toMatchObject({ bsuc: true })
  expect(await save('改自第一个窗口', 'a')).toMatchObject({ ...refused, result: wentOn })
  // `opened` is long out of date, but b wrote last and so needs no fresh `basekey`.
  expect(await save('再改', 'b', opened)).toMatchObject({ bsuc: true })
})

it('does not pass another text for sent that comes while the mail is on its way', async () => {
  const mail = sunyue.mail({ mailto: '[lina]李娜娜' })
  // Delivery waits while the attachment is copied, which leaves time for the second request to
  // come in between.
  await sunyue.attach(mail.id, '报价.xlsx')
  const replies = await Promise.all(
    ['报价', '改过'].map((title) => sunyue.write('sendmail', { ...mail, title })),
  )
  // Either text may win; sorted, the answers are one refusal and one success.
  expect(replies.map(({ bsuc }) => bsuc).sort()).toEqual([false, true])
  expect(replies.find(({ bsuc }) => !bsuc)?.result).toBe(wentOn)
})

it('names the attachments that another window has deleted with the draft', async () => {
  const mail = sunyue.mail({ mailto: '[lina]李娜娜' })
  const { result } = await sunyue.attach(mail.id, '报价.xlsx')
  // The attachments that the page shows, as names under their file ids. The server compares them
  // with those it holds.
  const files = JSON.stringify({ [result[0]?.fileid ?? '']: '报价.xlsx' })
  // However long the page has been open.
  server.db.run("update mails set time = '' where id = ?", mail.id)
  expect(await sunyue.write('savemail', mail, { files })).toMatchObject({ bsuc: true })
  expect(await sunyue.files(mail.id)).toEqual(['报价.xlsx'])
  await sunyue.call('delmysent', { keys: mail.id })
  // The draft is gone with its file. Saving or sending it quietly would lose an attachment that
  // the writer still sees, so the answer names it.
  for (const name of ['savemail', 'sendmail'] as const)
    expect(await sunyue.write(name, mail, { files })).toMatchObject({
      result: filesChanged,
      msg: expect.stringContaining('报价.xlsx') as string,
    })
  // Whoever answers a mail that is deleted meanwhile loses nothing.
  expect(await sunyue.write('sendmail', mail, { savetype: '1' })).toMatchObject({ bsuc: true })
})

it('sends the attachments that the page shows, and no others', async () => {
  const mail = sunyue.mail({ mailto: '[lina]李娜娜' })
  const shown: Record<string, string> = {}
  const attach = async (name: string) => {
    const { result } = await sunyue.attach(mail.id, name)
    return { [result[0]?.fileid ?? '']: name }
  }
  // `shown` is read at each call, so files added to it later count. A `files` in `more` replaces
  // it.
  const send = (more = {}) => sunyue.write('sendmail', mail, { files: JSON.stringify(shown), ...more })
  Object.assign(shown, await attach('报价.xlsx'))
  const another = await attach('成本.xlsx')
  // The second file is attached but not yet shown, as when another window has added it. Nothing is
  // sent until the page shows it too.
  expect(await send()).toMatchObject({ result: filesChanged, msg: '邮件中还有附件 成本.xlsx' })
  Object.assign(shown, another)
  for (let time = 0; time < 2; time++) expect(await send()).toMatchObject({ bsuc: true })
  // The mail has been sent with two files. The same request again succeeds, but one with a
  // different list counts as a changed mail.
  expect(await send({ files: JSON.stringify(another) })).toMatchObject({ ...refused, result: wentOn })

  // A copy has files of its own, which its page doesn't know before it gets an answer.
  const copy = { savetype: '1', editkey: 'copied' }
  for (let time = 0; time < 2; time++) expect(await send(copy)).toMatchObject({ bsuc: true })
  // Nobody learns what strangers attach.
  const foreign = lina.write('savemail', lina.mail({ id: mail.id }), { ...copy, files: '{}' })
  expect((await foreign).msg).not.toContain('xlsx')
})

it('loses nothing when a mailbox is full', async () => {
  // Counts from 1 to 10000 within SQLite and gives `chenhai` that many mails, which fills the
  // mailbox.
  server.db.run(
    `insert into mails (id, owner, folder, time) with recursive n (i) as
       (select 1 union all select i + 1 from n where i < 10000) select 'full' || i, 'chenhai', 'inbox', '' from n`,
  )
  const mail = sunyue.mail({ mailto: '[lina]李娜娜,[chenhai]陈海宁' })
  const before = (await lina.list('myrec')).length
  expect(await sunyue.write('sendmail', mail)).toMatchObject({ msg: '邮件没有发送：陈海宁 的邮箱已满' })
  // `lina` is named first and has room, yet gets nothing, because one full mailbox stops the whole
  // mail. It stays with the sender as a draft.
  expect(await lina.list('myrec')).toHaveLength(before)
  expect(await sunyue.list('mydraft')).toMatchObject([{ id: mail.id }])
})

it('leaves room for others in a mailbox that a colleague fills', async () => {
  // Half as many as in the test before, all from one sender: too many for `sunyue` to add another,
  // but with room left for `lina`. The sender must be written just as in real mails.
  server.db.run(
    `insert into mails (id, owner, folder, internal, sender, time) with recursive n (i) as
       (select 1 union all select i + 1 from n where i < 5000)
       select 'many' || i, 'zhangwei', 'inbox', 1, '[sunyue]孙悦', '' from n`,
  )
  const send = (user: typeof lina) => user.write('sendmail', user.mail({ mailto: '[zhangwei]张唯一' }))
  expect(await send(sunyue)).toMatchObject({
    ...refused,
    msg: expect.stringContaining('您的邮件太多') as string,
  })
  expect(await send(lina)).toMatchObject({ bsuc: true })
})

it('refuses a mail to somebody who has left', async () => {
  server.db.run("update people set kind = 'gone' where code = 'wufang'")
  // One recipient who has left is enough to refuse the mail, even as a copy beside somebody who is
  // still there.
  for (const more of [{ mailto: '[wufang]吴方' }, { mailto: '[lina]李娜娜', mailcc: '[wufang]吴方' }])
    expect((await sunyue.write('sendmail', sunyue.mail(more))).msg).toBe('找不到收件人 [wufang]吴方')
})

it('offers whom a user has written to outside', async () => {
  server.db.run(
    "insert into mails (id, owner, folder, time, recipients) values ('out', 'lina', 'sent', '', 'a@sunmao.example')",
  )
  // The address was written without a name, so the contact has an empty one.
  expect((await lina.call('mycontact')).result).toContainEqual({ email: 'a@sunmao.example', name: '' })
})
