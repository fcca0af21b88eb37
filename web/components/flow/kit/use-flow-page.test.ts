// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { drawingOf } from './drawing'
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

test('what was drawn is taken back step by step, and what nodes were set to since stays', () => {
  const write = () => Promise.resolve({ bsuc: true })
  const page = useFlowPage<{ name: string }, unknown>({
    read: write,
    write,
    blank: () => flowOfText('') as never,
  })
  const shown = () => page.graph.nodeList.map(({ coordinate, meta }) => `${meta.name} ${coordinate.join()}`)
  const draw = (act: () => void) => {
    const before = drawingOf(page.graph)
    act()
    page.touch(before)
  }
  const place = { coordinate: [1, 1] as [number, number], width: 130, height: 70 }
  draw(() => page.graph.nodeList.push({ ...place, id: 'a', meta: { name: '经理' } }))
  draw(() => page.graph.nodeList.forEach((node) => (node.coordinate = [5, 5])))
  draw(() => (page.graph.nodeList = []))
  page.undo()
  expect(shown()).toEqual(['经理 5,5'])
  page.undo()
  expect(shown()).toEqual(['经理 1,1'])
  page.redo()
  expect(shown()).toEqual(['经理 5,5'])
  page.graph.nodeList.forEach(({ meta }) => (meta.name = '总经理'))
  page.touch()
  page.undo()
  expect(shown()).toEqual(['总经理 1,1'])
  page.restart()
  expect(shown()).toEqual([])
  page.undo()
  expect(shown()).toEqual(['总经理 1,1'])
})
