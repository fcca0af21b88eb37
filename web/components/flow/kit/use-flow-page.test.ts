// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { flowOfText } from './stored-flow'
import { useFlowPage } from './use-flow-page'

vi.mock('@/lib/messages')
vi.mock('@/lib/unsaved-work')

test('what is drawn while a save is on its way stays unsaved', async () => {
  let cflowdata = '{}'
  const page = useFlowPage({
    read: () => Promise.resolve({ bsuc: true, result: { cflowdata } }),
    write(data) {
      cflowdata = data
      return Promise.resolve({ bsuc: true })
    },
    blank: () => flowOfText(''),
  })
  await page.load()
  page.touch()
  const saving = page.save('{"height":1}')
  page.touch()
  expect([await saving, page.isUnsaved]).toEqual([true, true])
  expect([await page.save('{"height":2}'), page.isUnsaved]).toEqual([true, false])
})
