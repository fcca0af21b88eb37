// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp } from 'vue'
import { expect, test, vi } from 'vitest'
import { confirmRisk } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import DataPara from './DataPara.vue'

vi.mock('@/lib/back-entry')
vi.mock('@/lib/messages')
// The rest of the module stays real; `callOperation` alone is replaced, so no request leaves the
// test.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

const find = <Found extends HTMLElement>(selector: string, text = '') =>
  vi.waitFor(() => {
    // An element without text of its own is matched by its title, and an empty `text` accepts the
    // first element that the selector finds.
    const found = [...document.querySelectorAll<Found>(selector)].find((one) =>
      (one.textContent.trim() || one.title).includes(text),
    )
    // `vi.waitFor` tries again as long as its callback throws, so this is what makes the search
    // wait for the dialog.
    if (!found) throw new Error(`${selector} ${text}`)
    return found
  })

test('whoever renames a parameter hears of menus and links, although no script of the form names it', async () => {
  const row = { id: '1', formid: 'f', cparaname: 'who', cparatitle: 'Who' }
  const asked: string[] = []
  vi.mocked(callOperation).mockImplementation(async (name) => {
    asked.push(name)
    return { bsuc: true, result: name === 'vue_getformpara' ? [row] : '[]' }
  })
  // The user says no, so the rename has to end before anything is saved.
  vi.mocked(confirmRisk).mockResolvedValue(false)
  const design = { controls: { form: {}, list: [] } }
  createApp(DataPara, { formid: 'f', design }).mount(document.body.appendChild(document.createElement('div')))

  ;(await find('button', '编辑')).click()
  const { htmlFor } = await find<HTMLLabelElement>('label', '参数名称')
  const input = await find<HTMLInputElement>(`#${htmlFor}`)
  input.value = 'person'
  // Setting `value` from a script fires no event, so the dialog would still hold the old name.
  input.dispatchEvent(new Event('input'))
  ;(await find('button', '确 定')).click()
  // The question has to be awaited first: checked earlier, the missing save would prove nothing.
  await vi.waitFor(() => expect(vi.mocked(confirmRisk).mock.lastCall?.[0]).toContain('菜单'))
  expect(asked).not.toContain('vue_saveformpara')
})
