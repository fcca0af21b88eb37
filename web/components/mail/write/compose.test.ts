// @vitest-environment happy-dom
import '@/lib/test-page'
import '@/components/host/testing'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { wentOn, type MailMessage, type StoredMail } from '@common/wire/mail'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { getLoginInfo } from '@/lib/session'
import type { MailPara } from '../folders'
import { createCompose } from './compose'
import { isEntry, typedEntries } from './entries'

vi.mock('@/lib/messages')
// Only the login check is replaced; the rest of the module stays real. The same goes for
// `callOperation` below, so `accepted` still judges the replies as it does on the page.
vi.mock(import('@/lib/session'), async (original) => ({ ...(await original()), getLoginInfo: vi.fn() }))
vi.mock(import('@/lib/request/operation'), async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

/**
 * The sender's name holds markup, which a quotation has to escape.
 */
const received: StoredMail = {
  id: 'original',
  innermail: '1',
  mailfrom: '[li]<b>李</b>',
  mailto: '[wang]王',
  mailcc: '',
  title: '报价',
  content: '<p>正文</p>',
  ddate: '2026-01-02 03:04:05',
  email: '',
}
/**
 * Answers are looked up by operation at the moment of the call, so a test can swap one between two
 * steps. `asked` holds the requests that carry a mail, which are the saves and sendings.
 */
let answers: Record<string, () => unknown>
let asked: { name: string; data: MailMessage; savetype: unknown; editkey: unknown }[]

beforeEach(() => {
  asked = []
  answers = {
    maildata: () => received,
    maildata1: () => received,
    savemail: () => 'copy',
    person: () => [{ code: 'li', name: '李' }],
  }
  vi.mocked(getLoginInfo).mockResolvedValue(true)
  vi.mocked(callOperation).mockImplementation(async (name, params = {}) => {
    // Recorded before the answer is awaited, so a request that is then lost is listed too. The
    // mail is parsed at once and so shows the text as it was when asked.
    if (params.data)
      asked.push({ name, ...params, data: JSON.parse(String(params.data)) as MailMessage } as never)
    // An operation without an answer succeeds with an undefined result. That is why `sendmail`
    // works by default.
    return { bsuc: true, result: await answers[name]?.() }
  })
})

async function open(mailpara?: MailPara) {
  const host = createCompose(mailpara, {})
  await host.start()
  await nextTick()
  return host
}
/**
 * With both a type and a table, the mail is read by `maildata1`; tests that open a stored draft
 * leave the type empty and get `maildata`.
 */
const forwarded: MailPara = { keyid: 'original', type: 'redirect', tb: 'recdata' }

// The key is still the original's, since nothing has been stored for the reply. The state can be
// read right after the title is set because its watcher runs synchronously.
test('a reply quotes the mail, and asks nothing when it is left as it is', async () => {
  const host = await open({ ...forwarded, type: 'remail' })
  expect(host.mailinfo).toMatchObject({ title: 'Fw:报价', mailto: [received.mailfrom], keyid: 'original' })
  expect(host.mailinfo.content).toContain('<div>发件人:[li]&lt;b>李&lt;/b></div>')
  expect(host.vostate).toBe('browse')
  host.mailinfo.title = '新报价'
  expect(host.vostate).toBe('edit')
})

test('a mail that names no account of its writer is sent from the default one', async () => {
  answers.myaccount = () =>
    ['a@b.cn', 'own@b.cn'].map((email, place) => ({ email, defaccount: String(place > 0) }))
  const senders = []
  for (const email of ['a@b.cn', 'former@b.cn']) {
    answers.maildata1 = () => ({ ...received, innermail: '0', email })
    const { mailinfo, vostate } = await open(forwarded)
    senders.push(mailinfo.mailfrom, vostate)
  }
  expect(senders).toEqual(['a@b.cn', 'browse', 'own@b.cn', 'browse'])
})

// A reply prefers `replyto` to `mailfrom` and splits it into two recipients, while the quotation
// still names the real sender. A forwarded mail starts with no recipients.
test('an answer goes where the mail asks for it, and names who sent the mail', async () => {
  const mail = { ...received, innermail: '0', mailfrom: 'noreply@a.cn', replyto: 'li@a.cn,wang@a.cn' }
  answers.maildata1 = () => mail
  const { mailinfo } = await open({ ...forwarded, type: 'remail' })
  expect(mailinfo.mailto).toEqual(['li@a.cn', 'wang@a.cn'])
  expect(mailinfo.content).toContain('<div>发件人:noreply@a.cn</div>')
  expect((await open(forwarded)).mailinfo.mailto).toEqual([])
})

// The copy must be stored under its own key before its files are touched, or the change would hit
// those of the original.
test('the files of a forwarded mail are its own before the first change', async () => {
  const host = await open(forwarded)
  const file = { name: 'a', size: 1, fileid: 'of original' }
  const own = { ...file, fileid: 'of copy' }
  const pick = vi.fn()
  const remove = vi.fn()
  // Listing the files again after the save yields the copy's file: same name and size, but another
  // id.
  const upload = { fileList: [file], pick, remove, loadImageList: () => (upload.fileList = [own]) }
  host.attachment.upload_01 = upload as never
  await nextTick()

  // When the save is lost, the mail still has the original's key, so neither the pick nor the
  // removal may go through.
  answers.savemail = () => Promise.reject(new TransportError('lost'))
  await upload.pick([])
  await upload.remove(file)
  expect(pick).not.toHaveBeenCalled()
  expect(remove).not.toHaveBeenCalled()

  answers.savemail = () => 'copy'
  // The caller passes the file it saw, with the original's id; what is removed must be its
  // counterpart in the copy.
  await upload.remove(file)
  expect(remove).toHaveBeenCalledWith(own)
  await upload.pick([])
  expect(pick).toHaveBeenCalledOnce()
  host.mailinfo.mailto = ['[li]李']
  expect(await host.send()).toBe(true)
  // Two lost attempts and the successful one make three saves, all under the original's key with
  // savetype 1. The later pick finds the key already its own and saves nothing, and the sending
  // uses the new key.
  expect(asked.map(({ name, data, savetype }) => [name, data.id, savetype])).toEqual([
    ['savemail', 'original', '1'],
    ['savemail', 'original', '1'],
    ['savemail', 'original', '1'],
    ['sendmail', 'copy', ''],
  ])
  // One edit key for all four, so that a request which arrived although its answer was lost is not
  // taken for another mail.
  expect(new Set(asked.map(({ editkey }) => editkey)).size).toBe(1)
})

test('what is typed during a save stays unsaved, and a lost sending loses nothing', async () => {
  const host = await open()
  Object.assign(host.mailinfo, { innermail: '1', mailto: ['[li]李'], title: 'a', content: '<p>b</p>' })
  // The title changes while the save is under way. `store` keeps the message as it was at the
  // start, so a is compared with ab and the draft still counts as changed.
  answers.savemail = () => void (host.mailinfo.title = 'ab')
  await host.saveDraft()
  expect(host.isChanged).toBe(true)

  answers.sendmail = () => Promise.reject(new TransportError('lost'))
  expect(await host.send()).toBe(false)
  expect(host.sendingFault).not.toBe('')
  expect(host.mailinfo.title).toBe('ab')
  expect(host.isChanged).toBe(true)
  delete answers.sendmail
  expect(await host.send()).toBe(true)
  expect(host.vostate).toBe('browse')
})

// The second call joins the running save, finds that ab was not in it and saves once more. Both
// titles therefore reach the server, in order.
test('a draft that is saved again during a save is stored as it stands', async () => {
  const host = await open()
  host.mailinfo.title = 'a'
  const first = host.saveDraft()
  host.mailinfo.title = 'ab'
  await Promise.all([first, host.saveDraft()])
  expect(asked.map(({ data }) => data.title)).toEqual(['a', 'ab'])
  expect(host.isChanged).toBe(false)
})

test('what is written after the mail has gone out unheard is saved and sent as a mail of its own', async () => {
  const gone = { bsuc: false, result: wentOn }
  // Refuses a single request as already gone out; the next one gets the usual answer again.
  const refuseOnce = () =>
    vi.mocked(callOperation).mockImplementationOnce(async (name, params = {}) => {
      asked.push({ name, ...params, data: JSON.parse(String(params.data)) as MailMessage } as never)
      return gone
    })
  const host = await open()
  const first = host.mailinfo.keyid
  Object.assign(host.mailinfo, { innermail: '1', mailto: ['[li]李'], title: 'a', content: '<p>b</p>' })
  refuseOnce()
  expect(await host.send()).toBe(false)
  // This time `store` meets the refusal itself. It takes a new edit key and asks again at once, so
  // one `saveDraft` accounts for both saves in the list below.
  refuseOnce()
  await host.saveDraft()
  expect(host.isChanged).toBe(false)
  expect(await host.send()).toBe(true)
  expect(asked.map(({ name, data, savetype }) => [name, data.id, savetype])).toEqual([
    ['sendmail', first, ''],
    ['savemail', first, '1'],
    ['savemail', first, '1'],
    ['sendmail', 'copy', ''],
  ])
  // Under the same one the server would find the mail that has gone.
  expect(new Set(asked.slice(0, 3).map(({ editkey }) => editkey)).size).toBe(3)
})

test('no mail goes without a file that its writer sees', async () => {
  const host = await open()
  Object.assign(host.mailinfo, { innermail: '1', mailto: ['[li]李'], title: 'a', content: '<p>b</p>' })
  const failed = { file: { name: '工资表.txt' }, fault: '断开' }
  host.attachment.upload_01 = { fileList: [], sending: [failed] } as never
  // The elements are evaluated in order, so the fault is read after the sending has ended. The
  // empty list shows that the failed file stopped the mail before any request.
  expect([await host.send(), host.sendingFault, asked]).toEqual([
    false,
    expect.stringContaining('工资表.txt'),
    [],
  ])
  // Who leaves a saved draft is asked all the same.
  await host.saveDraft()
  // Saving succeeds, yet the failed file alone keeps the draft changed. Once it is gone from
  // `sending`, nothing is left to save.
  expect(host.isChanged).toBe(true)
  host.attachment.upload_01 = { fileList: [], sending: [] } as never
  expect([host.isChanged, await host.send()]).toEqual([false, true])
})

test('a name that several people have waits for its writer, and any name for the list of people', async () => {
  let arrive = () => {}
  const persons = [
    { code: 'li', name: '李' },
    { code: 'li2', name: '李' },
    { code: 'wang', name: '王' },
  ]
  // The list stays pending until `arrive` is called. The page opens all the same, because `start`
  // does not wait for the people.
  answers.person = () => new Promise((resolve) => (arrive = () => resolve(persons)))
  const host = await open()
  Object.assign(host.mailinfo, { innermail: '1', title: 'a', content: '<p>b</p>' })
  host.typed.mailto = '李, 王'
  const sending = host.send()
  await nextTick()
  // Nothing is decided while the list is out: 李 could still turn out to be one person or several.
  expect(host.mailinfo.mailto).toEqual([])
  arrive()
  expect(await sending).toBe(false)
  // 王 fits one person and becomes an entry; 李 fits two, stays in the field as typed and gets the
  // fault.
  expect(host).toMatchObject({
    mailinfo: { mailto: ['[wang]王'] },
    typed: { mailto: '李' },
    faults: { mailto: '有多个“李”，请从列表中选择' },
  })
  expect(asked).toEqual([])

  // The same rule for mail to outside addresses: two contacts share the name but not the address,
  // so neither is taken.
  host.setInner(false)
  host.mycontactdata = ['a', 'b'].map((firm) => ({ email: `li@${firm}.example`, name: '李' }))
  host.typed.mailto = '李'
  expect([await host.send(), host.mailinfo.mailto, host.faults.mailto]).toEqual([
    false,
    [],
    '有多个“李”，请从列表中选择',
  ])
})

// `start` catches the failure before it sets `isReady`, so the empty draft is never offered for
// writing under the stored mail's key.
test('a stored mail that could not be read is not written over', async () => {
  answers.maildata = () => Promise.reject(new TransportError('lost'))
  const host = await open({ keyid: 'draft', type: '' })
  expect(host.isReady).toBe(false)
  expect(host.openingFault).not.toBe('')
})

// Recipients travel as one string joined by commas and are split again on opening. A comma left
// bare in the name would turn one person into two.
test('a picked person whose name holds a comma is one recipient of the draft, too', async () => {
  const host = await open()
  host.setInner(true)
  host.afterRefer('', { code: 'bo', name: 'O’Neil, Bo' })
  const { mailto } = host.message
  answers.maildata = () => ({ ...received, mailto })
  expect((await open({ keyid: 'original', type: '' })).mailinfo.mailto).toHaveLength(1)
})

test('only who can receive a mail stays among the recipients', () => {
  const users = [{ code: 'A01', name: '安' }]
  // Entry, whether the mail is internal, the known people, and whether it stays. Without a list of
  // people, an unknown code such as B02 is given the benefit of the doubt; with one, it is
  // dropped.
  const cases: [string, boolean, typeof users | undefined, boolean][] = [
    ['[A01]安', true, users, true],
    ['A01', true, users, false],
    ['[B02]白', true, users, false],
    ['[B02]白', true, undefined, true],
    ['安 <an@firma.cn>', false, users, true],
    ['an@firma', false, users, false],
    // A page stood still for it.
    ['a'.repeat(200_000), false, users, false],
  ]
  for (const [entry, isInternal, persons, stays] of cases)
    expect([entry, isEntry(entry, isInternal, persons)]).toEqual([entry, stays])
  // Full-width letters and signs become plain ones, and the full-width semicolon separates like a
  // comma. The comma inside the quotes turns into a space, hence two in a row, and the trailing
  // separators leave no empty entry.
  expect(typedEntries('ａ＠b．cn； "Li, An" <c@d.cn>,\n')).toEqual(['a@b.cn', '"Li  An" <c@d.cn>'])
})
