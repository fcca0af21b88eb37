// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { confirm, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { getLoginInfo } from '@/lib/session'
import { folders } from './folders'
import { createMailList } from './mail-list'

vi.mock('@/lib/messages')
vi.mock('@/lib/session')
vi.mock(import('@/lib/request/operation'), async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

const mails = (count: number) =>
  Array.from({ length: count }, (_, place) => ({
    ...{ id: String(place), bread: '0', ctitle: `标题${place}`, cfrom: 'a@b.cn' },
  }))
let answers: Record<string, unknown>
/**
 * Keeps just the name and values of each call, so that further arguments don't matter to the
 * comparisons.
 */
const asked = () => vi.mocked(callOperation).mock.calls.map(([name, values]) => [name, values])

beforeEach(() => {
  // Eleven mails are one more than a page holds, so the list has a second page.
  answers = { myrec: { result: mails(11) } }
  // Calls left from an earlier test would show up in asked().
  vi.mocked(callOperation).mockReset()
  // The answers are looked up at each call, so a test can change them midway. An operation without
  // an entry simply succeeds.
  vi.mocked(callOperation).mockImplementation(async (name) => answers[name] ?? { bsuc: true })
  vi.mocked(getLoginInfo).mockResolvedValue(true)
  vi.mocked(confirm).mockResolvedValue(true)
})

async function listOf(name: string) {
  const folder = folders[name]
  if (!folder) throw new Error(name)
  const list = createMailList(folder, {})
  await list.start()
  return list
}

test('a search starts on page 1, and only what is in view can be deleted', async () => {
  const list = await listOf('myrec')
  list.selection = ['0', '1']
  // Turning the page drops the ticks on mails 0 and 1, which are no longer in view.
  list.showPage(2)
  expect([list.pagecount, list.selection, list.shown.map(({ id }) => id)]).toEqual([2, [], ['10']])

  list.selection = ['10']
  // With ten mails left there is no page 2 any more, so the list has to fall back to page 1.
  answers.myrec = { result: mails(10) }
  await list.remove()
  // The first call is the listing by start(), which is left out here.
  expect(asked().slice(1)).toEqual([
    ['delmail', { mailids: '10' }],
    ['myrec', {}],
  ])
  expect([list.curpage, list.shown.length]).toEqual([1, 10])

  // Typing alone filters nothing: all ten mails stay found until search() runs.
  list.inputfilter = '标题7'
  expect(list.found).toHaveLength(10)
  list.search()
  expect(list.shown.map(({ id }) => id)).toEqual(['7'])
})

test('nothing is deleted without a tick and a yes, and a refusal leaves the list as it is', async () => {
  const list = await listOf('mysent')
  await list.remove()
  expect(toast.warning).toHaveBeenLastCalledWith('请选择删除邮件')
  list.selection = ['a', 'b']
  vi.mocked(confirm).mockResolvedValue(false)
  await list.remove()
  // Neither the missing tick nor the declined question has sent anything; the one call is the
  // first listing.
  expect(asked()).toEqual([['mysent', {}]])

  vi.mocked(confirm).mockResolvedValue(true)
  answers.delmysent = { bsuc: false, msg: '不行' }
  await list.remove()
  // No second listing follows the refused deletion. The ids travel as one string joined by commas.
  expect(asked().slice(1)).toEqual([['delmysent', { keys: 'a,b' }]])
  expect(toast.warning).toHaveBeenLastCalledWith('不行')
})

test('an opened mail counts as read at once, and its answer takes the place of the view', async () => {
  const list = await listOf('myrec')
  const [mail] = list.shown
  if (!mail) throw new Error('no mail')
  // The row itself changes from 0 to 1, without a new listing.
  list.open(mail)
  expect([mail.bread, list.mailid, list.editvisible]).toEqual(['1', '0', true])
  list.resend()
  expect([list.editvisible, list.sendvisible]).toEqual([false, true])
})

test('the drafts show a mail as it was saved last', async () => {
  answers.mydraft = { result: [{ id: '0', title: '初稿' }] }
  const list = await listOf('mydraft')
  answers.mydraft = { result: [{ id: '0', title: '定稿' }] }
  list.draftsaved()
  // The new listing runs on after draftsaved() has returned, so the test waits until the row has
  // changed.
  await vi.waitFor(() => expect(list.shown).toMatchObject([{ title: '定稿' }]))
})
