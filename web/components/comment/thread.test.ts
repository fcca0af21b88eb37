// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { newTries } from '@/lib/request/tries'
import { toasts } from '@/lib/testing'
import { formHost } from '@/components/host/testing'
import { analyzeEmoji } from './faces'
import { ageText, createThread, type Comment } from './thread'

// Only the call to the server is replaced. The helpers that unpack a reply or throw a Refusal stay
// real, so the tests exercise them together with the thread.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')
const server = vi.mocked(callOperation)
beforeEach(() => {
  vi.clearAllMocks()
  // Clearing forgets the calls; the reset also drops implementations and queued replies, which
  // would otherwise answer the next test.
  server.mockReset()
})

/**
 * The spaces around the target are deliberate: send passes it on as it stands, while loadComment
 * trims it.
 */
const config = { key: 'k', name: 'n', field: 'keyid', target: ' order ' }
const comment = (id: string): Comment => ({
  id,
  commentUser: { id: `u${id}`, nickName: `name ${id}` },
  content: '',
  createDate: '',
})

function threadOf(more: object = {}) {
  const form = formHost()
  form.loginInfo.loginCode = 'me'
  const thread = createThread(form, { ...config, ...more }, false)
  thread.souceid = 'r1'
  // The list is set without a load, so isLoaded is still false and the thread counts no record as
  // listed. The first loadComment therefore empties it before asking the server.
  thread.commentList = [comment('1'), comment('2')]
  return { form, thread, list: thread.commentList as [Comment, Comment] }
}

test('faces are the words of the picker in square brackets', () => {
  const picture = (file: string, title: string) =>
    `<img class="iconimg" src="img/face/${file}.gif" alt="${title}">`
  expect(analyzeEmoji('[微笑][哈哈] [你好] [ok]')).toBe(
    `${picture('weixiao', '微笑')}${picture('haha', '哈哈')} [你好] [ok]`,
  )
})

// These are the edges of ageText: a clock that runs behind and anything under an hour read as just
// now, 3.9 is rounded down, 24 still counts as today and 25 shows the date. In the last row
// createDate is seven hours later than moment; going by it would give just now, so the row proves
// that moment wins.
test.each([
  [-1, '刚刚'],
  [0.5, '刚刚'],
  [3.9, '3小时前'],
  [24, '24小时前'],
  [25, '2026-3-2 12:00:00'],
  [3.9, '3小时前', '2026-3-2 19:00:00'],
])('%d hours later a comment reads "%s"', (hours, text, createDate = '2026-3-2 12:00:00') => {
  const written = new Date(2026, 2, 2, 12)
  const comment = { id: '1', commentUser: { id: '1', nickName: '' }, content: '', createDate }
  const now = written.getTime() + hours * 3_600_000
  expect(ageText({ ...comment, moment: written.toISOString() }, now)).toBe(text)
})

test('an answer joins its comment, hidden until its reader unfolds it', async () => {
  const { thread, list } = threadOf({ clickevent: 'this.form.userdata.said = [content, sourceid, parentid]' })
  const [first, second] = list
  thread.doReply(first)
  thread.doReply(second)
  // Opening the second closes the first, because nothing has been written in it.
  expect(list.map(({ show }) => show)).toEqual([false, true])

  server.mockResolvedValue({ bsuc: true, result: comment('3') })
  expect(await thread.send('hello', second)).toBe(true)
  // The parent and the addressee come from the answered comment; the record's id comes from the
  // thread.
  expect(JSON.parse(String(server.mock.calls[0]?.[1]?.comment))).toEqual({
    ccontent: 'hello',
    cparentid: '2',
    ctousercode: 'u2',
    ctousername: 'name 2',
    csourceid: 'r1',
    ctarget: ' order ',
  })
  expect(thread.form?.userdata).toEqual({ said: ['hello', 'r1', '2'] })
  expect(second).toMatchObject({ commentList: [{ id: '3' }] })
  // An undefined collapse means folded, so a new answer doesn't unfold its comment. The first
  // doCopplapse then sets false, which shows the answers.
  expect(second.collapse).toBeUndefined()
  thread.doCopplapse(second)
  expect(second.collapse).toBe(false)
})

test('an answer that is being written stays open whatever else happens, until it is sent or given up', async () => {
  const { thread } = threadOf()
  server.mockResolvedValueOnce({ bsuc: true, result: [comment('1'), comment('2')] })
  await thread.loadComment()
  const [first, second] = thread.commentList as [Comment, Comment]
  // The answer being written sits one level down, so the first comment is protected only through
  // the search at any depth.
  first.commentList = [{ ...comment('3'), show: true, isWritten: true }]
  first.collapse = false
  thread.doReply(second)
  second.isWritten = true
  // Going to and fro would close the second comment if isWritten didn't hold it open. The first
  // has nothing written in itself, so its own box does close.
  thread.doReply(first)
  thread.doReply(second)
  // Folding is refused while an answer below is being written, so collapse stays false.
  thread.doCopplapse(first)
  const open = () =>
    thread.commentList.map(({ id, show, collapse, commentList }) => [
      id,
      show,
      collapse,
      commentList?.[0]?.show,
    ])
  const all = [
    ['1', false, false, true],
    ['2', true, undefined, undefined],
  ]
  expect(open()).toEqual(all)

  vi.spyOn(console, 'error').mockReturnValueOnce()
  server.mockRejectedValueOnce(new Error('connection lost'))
  // A failed load of the record already listed keeps the comments, and with them what is being
  // written.
  await thread.loadComment()
  server.mockResolvedValue({
    bsuc: true,
    result: [comment('4'), { ...comment('1'), commentList: [comment('3')] }, comment('2')],
  })
  // The fresh list has a new comment in front, so the state has to be carried over by id and not
  // by position. Only written answers are carried: the first comment's show of false is gone
  // afterwards.
  await thread.loadComment()
  expect(open().map(([id, show]) => [id, show])).toEqual([
    ['4', undefined],
    ['1', undefined],
    ['2', true],
  ])
  expect(thread.commentList[1]).toMatchObject({ collapse: false, commentList: [{ show: true }] })
})

test('strangers and refused comments run the script made for them', async () => {
  const { form, thread } = threadOf({
    unloginevent: 'this.form.userdata.times = (this.form.userdata.times ?? 0) + 1',
  })
  // A refusal runs the unlogin script. The lost connection below is no Refusal, so it is told as a
  // failure and the count stays at 1.
  server.mockResolvedValue({ bsuc: false, msg: 'no' })
  expect(await thread.send('hello')).toBe(false)
  server.mockRejectedValue(new Error('connection lost'))
  expect(await thread.send('hello')).toBe(false)
  expect(form.userdata.times).toBe(1)
  form.loginInfo.loginCode = ''
  expect(await thread.send('hello')).toBe(false)
  // The third attempt runs the script a second time but ends before the server is asked, hence two
  // calls.
  expect([form.userdata.times, server.mock.calls.length]).toEqual([2, 2])
})

test('comments that did not arrive are no empty list; refused ones are', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { thread } = threadOf()
  const load = async () => {
    await thread.loadComment()
    return [thread.commentList.length, thread.isLoaded, thread.fault]
  }
  const fault = new TransportError('lost')
  server.mockRejectedValueOnce(fault)
  expect(await load()).toEqual([0, false, fault.message])
  server.mockResolvedValueOnce({ bsuc: true, result: [comment('1')] })
  expect(await load()).toEqual([1, true, ''])
  server.mockRejectedValueOnce(fault)
  // The record is the same as before, so its one comment stays, yet isLoaded turns false because
  // the list may be out of date.
  expect(await load()).toEqual([1, false, fault.message])
  server.mockResolvedValueOnce({ bsuc: false, msg: 'no' })
  // A refusal is an answer: the list is empty, counts as loaded and has no fault to show.
  expect(await load()).toEqual([0, true, ''])
})

test.each([
  ['stored', 'hello', true, 0],
  ['lost', 'hello, you', false, 1],
])('a comment without an answer that was %s is told so', async (_, said, isSent, failures) => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { thread, list } = threadOf()
  const mine = { ...comment('3'), commentUser: { id: 'me', nickName: '' } }
  // The same user has already said the same words under id 0. Without the ids noted before
  // sending, that older answer would pass for the new one.
  const before = [{ ...comment('1'), commentList: [{ ...mine, id: '0', content: 'hello' }] }, comment('2')]
  server.mockResolvedValueOnce({ bsuc: true, result: before })
  await thread.loadComment()
  // Only a TransportError leaves open whether the comment was stored, so send loads the list again
  // and looks for it, which takes the third reply.
  server.mockRejectedValueOnce(new TransportError('status', 502))
  const answers = [...(before[0]?.commentList ?? []), { ...mine, content: said }]
  server.mockResolvedValueOnce({
    bsuc: true,
    result: [{ ...comment('1'), commentList: answers }, comment('2')],
  })
  const tries = newTries()
  expect(await thread.send('hello', list[0], tries)).toBe(isSent)
  expect(toasts().filter(([tone]) => tone === 'warning')).toHaveLength(failures)
  // Two in both cases: the stored answer comes with the reloaded list and is not appended a second
  // time.
  expect(thread.commentList[0]?.commentList).toHaveLength(2)
})

test('comments of the record shown before are dropped', async () => {
  const { thread } = threadOf()
  const late: ((reply: object) => void)[] = []
  // The resolvers are kept in the order of the calls, so the test can answer the later load first.
  server.mockImplementation(() => new Promise((answer) => late.push(answer as (reply: object) => void)))
  const loads = [thread.loadComment()]
  thread.souceid = 'r2'
  loads.push(thread.loadComment())
  late[1]?.({ bsuc: true, result: [comment('new')] })
  // The reply for r1 comes last and must not overwrite the list of r2.
  late[0]?.({ bsuc: true, result: [comment('old')] })
  await Promise.all(loads)
  expect(thread.commentList.map(({ id }) => id)).toEqual(['new'])

  // A blank id empties the list without asking the server, so the number of calls stays at 2.
  thread.souceid = ' '
  await thread.loadComment()
  expect([thread.commentList.length, late.length]).toEqual([0, 2])
})
