// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { askUser } from './ask-user'

test('the newest question has the dialog, and the one before it is answered with no', async () => {
  const [older, newer] = [askUser('确定要迟到打卡吗'), askUser('单据未保存，是否关闭?')]
  // The second askUser has already called the first one's refuse, so this settles without a click.
  // The dialog renders later, hence the wait.
  expect(await older).toBe(false)
  const yes = await vi.waitUntil(() => document.querySelector<HTMLElement>('.van-dialog__confirm'))
  yes.click()
  expect(await newer).toBe(true)
})
