import { expect, test, vi } from 'vitest'
import * as kit from '@/kit/feedback'
import { confirm, error, info, msg, notify, suc } from './messages'

vi.mock('@/kit/feedback')
vi.mock('../translation', () => ({ getLang: (text: string) => `${text}!`, isChinese: () => true }))

test.each([
  [() => msg('好'), ['好!', 'primary', 3000]],
  [() => msg('好', 1, 500), ['好!', 'primary', 500]],
  [() => msg('好', '3'), ['好!', 'info', 3000]],
  [() => msg('好', 5), ['好!', 'error', 3000]],
  [() => msg('好', 9), ['好!', 'primary', 3000]],
  [() => msg({ a: '<b>' }), ['{"a":"&lt;b>"}', 'primary', 3000]],
  [() => msg(undefined), ['', 'primary', 3000]],
  [() => error('好'), ['好!', 'warning', 3000]],
  [() => info('好'), ['好!', 'primary', 3000]],
])('%s', (show, toast) => {
  show()
  expect(kit.toast).toHaveBeenLastCalledWith(...toast)
})

test.each([() => msg('保存成功', '2', 5000), () => suc('保存成功')])('a success is brief: %s', (show) => {
  show()
  expect(kit.notification).toHaveBeenLastCalledWith('操作提示', '保存成功!', 'success', 1500)
})

test.each([
  [undefined, 'info'],
  [1, 'info'],
  ['2', 'success'],
  [3, 'warning'],
  ['4', 'error'],
])('a note of level %s has the look "%s"', (level, look) => {
  notify('单据', '已审批', level)
  expect(kit.notification).toHaveBeenLastCalledWith('单据', '已审批', look, 4500)
})

test('a question calls back with its answer', async () => {
  const answers: string[] = []
  const ask = () =>
    confirm(
      '删除?',
      () => answers.push('yes'),
      () => answers.push('no'),
    )
  vi.mocked(kit.confirmBox).mockResolvedValueOnce(true).mockResolvedValue(false)
  expect([await ask(), await ask(), await confirm('删除?')]).toEqual([true, false, false])
  expect(answers).toEqual(['yes', 'no'])
})
