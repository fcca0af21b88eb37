// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { confirmRisk } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import QuickCode from './QuickCode.vue'

vi.mock('@/lib/messages')
vi.mock('@/lib/unsaved-work')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))
// The code editor is still on its way.
vi.mock('@/kit/codebox/code-editor', () => ({ loadCodeEditor: () => new Promise(() => undefined) }))

/**
 * Set once the app is mounted, and run by `afterEach` even when an expectation fails halfway, so
 * no mounted page outlives its test.
 */
let leave: (() => void) | undefined
afterEach(() => leave?.())

/**
 * The trimmed text must match exactly. A button that isn't there is passed over silently and shows
 * only in the expectations that follow.
 */
const press = (text: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === text)?.click()
const saved = () => vi.mocked(callOperation).mock.calls.filter(([name]) => name === 'sysrun_savecodedemo')

test('nobody replaces a library that they have not seen without a question', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(confirmRisk).mockResolvedValue(false)
  let fail: (error: Error) => void = () => undefined
  // The first load stays pending until the test rejects it, so the first save is pressed while the
  // library is still unknown.
  vi.mocked(callOperation).mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  const place = document.body.appendChild(document.createElement('div'))
  const app = createApp(QuickCode)
  app.mount(place)
  leave = () => (app.unmount(), place.remove())

  press('保存文档')
  fail(new Error('lost'))
  await vi.waitFor(() => expect(place.textContent).toContain('重新加载'))
  press('保存文档')
  await vi.waitFor(() => expect(confirmRisk).toHaveBeenCalledTimes(1))
  expect(saved()).toEqual([])

  // Answers every later call alike, loads and saves.
  const stored = (result: string) => vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result })
  stored('[{"classname":"单据","items":[]}]')
  press('重新加载')
  await vi.waitFor(() => expect(place.textContent).toContain('单据'))
  press('保存文档')
  // The library has now been seen, so this save goes out; the next count of two questions shows
  // that it raised none.
  await vi.waitFor(() => expect(saved()).toHaveLength(1))

  // Now the server holds a class that this page never loaded. Saving asks again, and the refusal
  // keeps the count of saves at one.
  stored('[{"classname":"别人的","items":[]}]')
  press('保存文档')
  await vi.waitFor(() => expect(confirmRisk).toHaveBeenCalledTimes(2))
  expect(saved()).toHaveLength(1)
})
