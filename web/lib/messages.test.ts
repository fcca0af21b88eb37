// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import * as kit from '@/kit/feedback'
import { backEntry } from './back-entry'
import * as messages from './messages'
import { isChinese } from './translation'

vi.mock('@/kit/feedback')
vi.mock('./back-entry')
vi.mock('./translation', () => ({ getLang: (text: string) => `${text}!`, isChinese: vi.fn() }))

test.each([
  ['as its readers know it', true, { title: '提示', ok: '确定!' }],
  ['by the act alone', false, { title: '', ok: '删除!' }],
])('a question is named %s', async (_how, chinese, names) => {
  vi.mocked(isChinese).mockReturnValue(chinese)
  await messages.confirm('删除?', '删除')
  const question = { text: '删除?!', cancel: '取消!', isRisky: true, ...names }
  expect(kit.confirmBox).toHaveBeenLastCalledWith(question)
})

test.each([
  ['关闭', true],
  ['提交', false],
  [undefined, false],
])('Enter agrees at once only to what can be undone: %s', async (act, isRisky) => {
  await messages.confirm('?', act)
  expect(vi.mocked(kit.confirmBox).mock.lastCall?.[0].isRisky).toBe(isRisky)
})

test('the HTML window of a host keeps what is not given', () => {
  const host = { pop: { width: '500px', modal: true, title: '', html: '', Visible: false } }
  messages.pop(host, { width: '', modal: false, title: '明细' }, '<b>1</b>')
  expect(host.pop).toEqual({ width: '500px', modal: true, title: '明细', html: '<b>1</b>', Visible: true })
})

test("pictures over the page answer to a phone's Back button until they close", async () => {
  const [close, remove] = [vi.fn(), vi.fn()]
  vi.mocked(kit.imageViewer).mockResolvedValue(close)
  vi.mocked(backEntry).mockReturnValue({ remove })
  await messages.preViewImg(0, ['a.png'])
  expect(backEntry).toHaveBeenCalledWith(close)
  vi.mocked(kit.imageViewer).mock.calls[0]?.[2]()
  expect(remove).toHaveBeenCalledOnce()
})

test('the user reads why the picture viewer does not come', async () => {
  vi.mocked(kit.imageViewer).mockRejectedValueOnce(new Error('Unable to preload CSS'))
  await messages.preViewImg(0, ['a.png'])
  expect(vi.mocked(kit.toast).mock.lastCall?.[0]).toContain('页面加载失败')
})
