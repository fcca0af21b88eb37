// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { callOperation } from '@/lib/request/operation'
import { people } from './lists'
import PickDialog from './PickDialog.vue'
// The dialog asks for it late, which would count as time of the test.
import './PickList.vue'

vi.mock('@/lib/back-entry')
vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

const find = <Found extends HTMLElement>(selector: string, text = '') =>
  vi.waitFor(() => {
    const found = [...document.querySelectorAll<Found>(selector)].find(({ textContent }) =>
      textContent.trim().startsWith(text),
    )
    if (!found) throw new Error(`${selector} ${text}`)
    return found
  })

test('people are ticked page by page, and a page that fails leaves the rows and the pager', async () => {
  const asked: unknown[] = []
  vi.mocked(callOperation).mockImplementation(async (name, params) => {
    if (name !== 'sysrun_getpersonjson') return { bsuc: true }
    asked.push(params)
    const page = Number(params?.page)
    if (page === 3) return { bsuc: false, msg: '无权限' }
    return { bsuc: true, result: { data: [{ copercode: `p${page}`, copername: `P${page}` }], count: 250 } }
  })
  const take = vi.fn()
  const place = document.body.appendChild(document.createElement('div'))
  const dialog = () => h(PickDialog, { open: true, options: people, filter: ' x ', onTake: take })
  createApp(dialog).mount(place)

  for (const page of [1, 2]) {
    ;(await find('td', `p${page}`)).click()
    ;(await find('nav button', String(page + 1))).click()
  }
  await vi.waitFor(() => expect(asked).toHaveLength(3))
  expect(asked.at(-1)).toEqual({ depcode: '', cond: 'x', page: 3, psize: 100 })
  await find('td', 'p2')
  expect((await find('nav [aria-current]')).textContent.trim()).toBe('2')

  ;(await find('button', '确 定')).click()
  const person = (page: number) => ({ copercode: `p${page}`, copername: `P${page}` })
  expect(take.mock.lastCall).toStrictEqual([[person(1), person(2)]])
})
