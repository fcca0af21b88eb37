// @vitest-environment happy-dom
import '@/lib/test-page'
import { reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { callOperation } from '@/lib/request/operation'
import { commands } from './commands'
import type { Frame } from './frame'

vi.mock('@/lib/request/operation')

const openTab = vi.fn()
/**
 * Only the parts of the frame that these commands touch are built. The commands are then put on
 * the same reactive object they were created with, since they read and write their state through
 * it.
 */
const frame = reactive({ options: { design: false }, openTab }) as unknown as Frame
Object.assign(frame, commands(frame))

test('only the newest search fills the list, and an emptied field clears it', async () => {
  const answers: ((reply: object) => void)[] = []
  // Every call leaves its resolver here in order, so the test can answer the searches in any order
  // it likes.
  vi.mocked(callOperation).mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const [older, newer] = [frame.funSearch('单'), frame.funSearch('单据')]
  answers[1]?.({ result: [{ label: '单据', value: '1~单据~#/a' }] })
  // The older search answers last and with nothing; if it counted, the one found entry would be
  // gone.
  answers[0]?.({ result: [] })
  await Promise.all([older, newer])
  expect(frame.found).toHaveLength(1)

  const late = frame.funSearch('单')
  await frame.funSearch('')
  // The emptied field made no call, so index 2 still belongs to the late search.
  answers[2]?.({ result: [{ label: '单据', value: '' }] })
  await late
  expect(frame.found).toEqual([])
})

test('what is chosen already asks for nothing and loads no page anew', async () => {
  Object.assign(frame, { loginInfo: { corpCode: '01' }, displaySize: 'zolva_standard', mayDrop: vi.fn() })
  await frame.saveMyCorp('01')
  await frame.setSize('zolva_standard')
  expect(frame.mayDrop).not.toHaveBeenCalled()
})

test('a found function opens when its value has exactly three parts', () => {
  // Two parts and four parts are passed over, and only the last value opens a tab.
  for (const value of ['1~单据', '1~单据~#/a~b', '1~单据~#/a']) frame.openMenu(value)
  expect(openTab.mock.calls).toEqual([[{ ccode: '1', cname: '单据', cpage: '#/a' }]])
})
